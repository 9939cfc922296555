// The identifiers of the classes that programs can create, in the order of the class table.

#pragma once

#include "zeph/Guid.h"

namespace ZEPH {

inline constexpr GUID CLSID_CircularArc = Uuid("CD3A614E-BC4B-11D0-8303-0000F8034032");
inline constexpr GUID CLSID_EllipticArc = Uuid("E54925BB-16D9-11D2-AA7A-00C04FA37BA4");
inline constexpr GUID CLSID_BezierCurve = Uuid("C8970BDC-B15B-11D1-A2D3-0000F8775FBF");
inline constexpr GUID CLSID_Line = Uuid("6F4E63E0-5AB4-11D0-A8F6-00608C85EDE5");
inline constexpr GUID CLSID_Polyline = Uuid("30707210-52D5-11D0-A8F2-00608C85EDE5");
inline constexpr GUID CLSID_Polygon = Uuid("00A5CB42-52DA-11D0-A8F2-00608C85EDE5");
inline constexpr GUID CLSID_MultiPatch = Uuid("F3C041C6-AE4D-11D2-9C93-00C04FB17838");
inline constexpr GUID CLSID_TriangleStrip = Uuid("8B55549A-1D26-11D4-9F5C-00C04F6BDF0D");
inline constexpr GUID CLSID_TriangleFan = Uuid("8B555499-1D26-11D4-9F5C-00C04F6BDF0D");
inline constexpr GUID CLSID_Triangles = Uuid("5100F0A0-CF23-11D5-9FA1-00C04F6BDF0D");
inline constexpr GUID CLSID_Vector3D = Uuid("B3FA5973-ADA3-11D2-9FAE-00C04F8ECE3D");
inline constexpr GUID CLSID_Ray = Uuid("83A20D9D-1C70-11D4-9F5C-00C04F6BDF0D");
inline constexpr GUID CLSID_Sphere = Uuid("ECFB3332-9869-11D3-9F5E-00C04F6BC5F4");
inline constexpr GUID CLSID_Path = Uuid("CF010BA2-4414-53FB-B5B2-FA0B03B57C3C");
inline constexpr GUID CLSID_Ring = Uuid("B9BC6BCE-7891-11D0-82F4-0000F8034032");
inline constexpr GUID CLSID_Point = Uuid("00A5CB41-52DA-11D0-A8F2-00608C85EDE5");
inline constexpr GUID CLSID_Multipoint = Uuid("00A5CB40-52DA-11D0-A8F2-00608C85EDE5");
inline constexpr GUID CLSID_Envelope = Uuid("30707212-52D5-11D0-A8F2-00608C85EDE5");
inline constexpr GUID CLSID_AffineTransformation2D = Uuid("6FA1A8D6-D264-11D2-9F29-00C04F6BDD7F");
inline constexpr GUID CLSID_AffineTransformation3D = Uuid("C55F63F7-27B9-11D5-9F84-00C04F6BDF0D");
inline constexpr GUID CLSID_ProjectiveTransformation2D = Uuid("F82EB04A-4E5A-43C7-9A54-457439AA8E9E");
inline constexpr GUID CLSID_GeometryBag = Uuid("3BA3F5E8-F111-5B87-9133-08A62AF87CFE");
inline constexpr GUID CLSID_LinePolygonHelper = Uuid("2E53C850-5AE3-4B79-8E72-FA0C0018F861");
inline constexpr GUID CLSID_SegmentGraph = Uuid("EC1B5BD7-B0A9-55A1-9302-04E638C744AB");
inline constexpr GUID CLSID_GeometryEnvironment = Uuid("11735DAE-816C-11D0-82F5-0000F8034032");
inline constexpr GUID CLSID_AngularUnit = Uuid("74AD43F4-D31C-11D1-BC9B-0000F875BCCE");
inline constexpr GUID CLSID_LinearUnit = Uuid("DE162780-1DD1-11B2-BF4F-08002022F573");
inline constexpr GUID CLSID_AreaUnit = Uuid("54502DF0-8B77-43AA-BC72-CCD25852558D");
inline constexpr GUID CLSID_Spheroid = Uuid("2B929480-1DD2-11B2-BF4F-08002022F573");
inline constexpr GUID CLSID_Datum = Uuid("862BF080-1DD2-11B2-BF4F-08002022F573");
inline constexpr GUID CLSID_PrimeMeridian = Uuid("C55A4180-1DD1-11B2-BF50-08002022F573");
inline constexpr GUID CLSID_GeographicCoordinateSystem = Uuid("A6A87A80-1DD1-11B2-BF51-08002022F573");
inline constexpr GUID CLSID_Parameter = Uuid("E2DBDB00-1DD1-11B2-BF51-08002022F573");
inline constexpr GUID CLSID_ProjectedCoordinateSystem = Uuid("2A626700-1DD2-11B2-BF51-08002022F573");
inline constexpr GUID CLSID_Projection = Uuid("7CA36480-C8F4-11D1-BC93-0000F875BCCE");
inline constexpr GUID CLSID_UnknownCoordinateSystem = Uuid("B286C06B-0879-11D2-AACA-00C04FA33C20");
inline constexpr GUID CLSID_GeocentricTranslation = Uuid("0F024430-C1F8-11D2-BD07-0000F875BCCE");
inline constexpr GUID CLSID_CoordinateFrameTransformation = Uuid("0F024431-C1F8-11D2-BD07-0000F875BCCE");
inline constexpr GUID CLSID_PositionVectorTransformation = Uuid("0CDF92B1-C2A0-11D2-BD08-0000F875BCCE");
inline constexpr GUID CLSID_MolodenskyTransformation = Uuid("0CDF92B0-C2A0-11D2-BD08-0000F875BCCE");
inline constexpr GUID CLSID_AbridgedMolodenskyTransformation = Uuid("DD2F68D0-C6B0-11D2-BD09-0000F875BCCE");
inline constexpr GUID CLSID_LongitudeRotationTransformation = Uuid("6F3C0002-DA7F-11D3-9F60-00C04F6BDD7F");
inline constexpr GUID CLSID_NADCONTransformation = Uuid("D661941C-DA8A-11D3-9F60-00C04F6BDD7F");
inline constexpr GUID CLSID_HARNTransformation = Uuid("DF146878-DA8A-11D3-9F60-00C04F6BDD7F");
inline constexpr GUID CLSID_GEOCONTransformation = Uuid("66D01872-722C-47D0-AAFD-C83CB3612023");
inline constexpr GUID CLSID_NullTransformation = Uuid("1C5A7B90-E68E-11DE-8A39-0800200C9A66");
inline constexpr GUID CLSID_UnitChangeTransformation = Uuid("1C5A7B91-E68E-11DE-8A39-0800200C9A66");
inline constexpr GUID CLSID_Geographic2DOffsetTransformation = Uuid("1C5A7B92-E68E-11DE-8A39-0800200C9A66");
inline constexpr GUID CLSID_CompositeGeoTransformation = Uuid("5847FB82-DBAE-11D3-9F60-00C04F6BDD7F");
inline constexpr GUID CLSID_GeoTransformationOperationSet = Uuid("38AC4B99-A4C9-41E8-88E0-CEEA37888932");
inline constexpr GUID CLSID_NTv2Transformation = Uuid("52B971E2-EBEC-11D4-9FD6-00C04F6BDD7F");
inline constexpr GUID CLSID_HVDatumTransformation = Uuid("FB1264C1-0688-4903-8F00-8FAD2B725112");
inline constexpr GUID CLSID_HVCompositeDatumTransformation = Uuid("8D07F20D-B8B2-4BFD-B483-23CA07C67D6F");
inline constexpr GUID CLSID_HVCompositeDatumTransformationEditor = Uuid("A6547F09-CA42-482A-97E7-945EFE253A9F");
inline constexpr GUID CLSID_XMLCircularArc = Uuid("4573462D-7861-4441-8684-E4FE6580CD46");
inline constexpr GUID CLSID_XMLEllipticArc = Uuid("3FFD6B70-DA49-4F91-BD9D-0F2F0A8FEC13");
inline constexpr GUID CLSID_XMLBezierCurve = Uuid("EE0FA7B4-D251-4ABC-B1AA-B54734277438");
inline constexpr GUID CLSID_XMLLine = Uuid("34424759-A985-4482-9830-566A4CF8491F");
inline constexpr GUID CLSID_SpatialReferenceEnvironment = Uuid("7B5B7020-C4F6-11D1-BC92-0000F875BCCE");
inline constexpr GUID CLSID_SegmentArray = Uuid("52DF7050-29D7-47B4-B5CB-5DD4686A7AEF");
inline constexpr GUID CLSID_PointArray = Uuid("D111F9D0-6C3A-4F9C-A378-D227483BEC1F");
inline constexpr GUID CLSID_PathArray = Uuid("24E7B125-8F3B-4BE1-A129-6DD417E544EE");
inline constexpr GUID CLSID_RingArray = Uuid("88A65891-AB76-44D0-9E0B-1989DCE0D41A");
inline constexpr GUID CLSID_SurfacePatchArray = Uuid("52351DD8-70AD-495A-AE97-5C548248CC5D");
inline constexpr GUID CLSID_PolylineArray = Uuid("31D19FD8-1836-464C-9CBE-1B9108DF70D2");
inline constexpr GUID CLSID_PolygonArray = Uuid("A04DDF71-54E6-4232-937C-E22C6F75939A");
inline constexpr GUID CLSID_MolodenskyBadekasTransformation = Uuid("E739E629-0D22-48F7-841C-54111CA6D666");
inline constexpr GUID CLSID_VerticalDatum = Uuid("2594A37F-575D-4EAB-9809-94F4B56EF3FB");
inline constexpr GUID CLSID_VerticalCoordinateSystem = Uuid("6D7EF7C6-40DB-48FB-B5BB-BADFDCA5A2D8");
inline constexpr GUID CLSID_TexturePersistenceProperties = Uuid("01CFEAF1-4D26-4084-84F8-7D2FDA7C40D9");
inline constexpr GUID CLSID_GMLPoint = Uuid("BE68B104-88F4-46D4-A46F-558EA64FCB16");
inline constexpr GUID CLSID_GMLMultiPoint = Uuid("11825AB8-1F9D-4049-AC43-6414799BD6B4");
inline constexpr GUID CLSID_GMLEnvelope = Uuid("A0B69EF9-6D3F-44B0-A644-CE1E5D17C8B2");
inline constexpr GUID CLSID_GMLPolygon = Uuid("2AEBCB9F-5DA4-44F0-9DB8-E8D296018F3B");
inline constexpr GUID CLSID_GMLPolyline = Uuid("6ABA7115-C36E-464B-BFAE-931CA224F545");
inline constexpr GUID CLSID_GeometryServerImpl = Uuid("0C38B104-A3A8-4BDE-858F-4231430F2101");
inline constexpr GUID CLSID_GeometryArray = Uuid("664ABF52-70E1-469F-AAD3-5A7C2505528E");
inline constexpr GUID CLSID_ArrayOfCompositeHVDatumTransformation = Uuid("7DB15130-670A-43F5-B170-E5A3FF320F97");
inline constexpr GUID CLSID_GeoTransformation = Uuid("843C4D40-BD7E-4542-A126-24AEBA43AF20");
inline constexpr GUID CLSID_RelationResultArray = Uuid("59505FFC-6516-472D-BF32-861EC5F37B04");
inline constexpr GUID CLSID_XMLRelationResult = Uuid("93BB4504-1DB9-4DDE-AC82-653C356431F8");
inline constexpr GUID CLSID_BufferConstruction = Uuid("EB9555F6-CC3E-5584-B19F-C600BA6BDF6B");
inline constexpr GUID CLSID_RelationResult = Uuid("DAF613AC-F215-5EB1-B217-F28CE75180E8");
inline constexpr GUID CLSID_JSONConverterGeometry = Uuid("AD041A31-21A7-4FB7-9309-3836A7333E6C");
inline constexpr GUID CLSID_ShapePreservingProject = Uuid("549C9E21-1315-49C1-9B6E-81AF8E5EEA56");
inline constexpr GUID CLSID_ArrayOfTransformationItem = Uuid("5489A532-0E05-4516-9AF5-BCEA12568A2F");
inline constexpr GUID CLSID_TransformationItem = Uuid("A65D78BE-72A3-455E-99C4-8386B37E0A27");

}  // namespace ZEPH
