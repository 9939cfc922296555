// The classes that programs create by class ID.

#pragma once

#include <span>

#include "runtime/Object.h"
#include "zeph/Types.h"

namespace ZEPH {

// How objects of a class are made. Each class's own source file defines its row.
struct ClassRow {
    Identity& (*make)();
    bool refusesOuter = false;  // no other object may take it into itself
    bool onePerThread = false;  // every request on a thread gets the same object
};

template <class Class>
constexpr ClassRow RowOf() {
    return {[]() -> Identity& { return (new Class)->OwnIdentity(); }};
}

// Every class that programs can create, in the order of registration. The source file of a class Point defines
// kPointClass.
// clang-format off
#define CREATABLE_CLASSES(X) \
    X(CircularArc) X(EllipticArc) X(BezierCurve) X(Line) X(Polyline) X(Polygon) X(MultiPatch) X(TriangleStrip) \
    X(TriangleFan) X(Triangles) X(Vector3D) X(Ray) X(Sphere) X(Path) X(Ring) X(Point) X(Multipoint) X(Envelope) \
    X(AffineTransformation2D) X(AffineTransformation3D) X(ProjectiveTransformation2D) X(GeometryBag) \
    X(LinePolygonHelper) X(SegmentGraph) X(GeometryEnvironment) X(AngularUnit) X(LinearUnit) X(AreaUnit) X(Spheroid) \
    X(Datum) X(PrimeMeridian) X(GeographicCoordinateSystem) X(Parameter) X(ProjectedCoordinateSystem) X(Projection) \
    X(UnknownCoordinateSystem) X(GeocentricTranslation) X(CoordinateFrameTransformation) \
    X(PositionVectorTransformation) X(MolodenskyTransformation) X(AbridgedMolodenskyTransformation) \
    X(LongitudeRotationTransformation) X(NADCONTransformation) X(HARNTransformation) X(GEOCONTransformation) \
    X(NullTransformation) X(UnitChangeTransformation) X(Geographic2DOffsetTransformation) \
    X(CompositeGeoTransformation) X(GeoTransformationOperationSet) X(NTv2Transformation) X(HVDatumTransformation) \
    X(HVCompositeDatumTransformation) X(HVCompositeDatumTransformationEditor) X(XMLCircularArc) X(XMLEllipticArc) \
    X(XMLBezierCurve) X(XMLLine) X(SpatialReferenceEnvironment) X(SegmentArray) X(PointArray) X(PathArray) \
    X(RingArray) X(SurfacePatchArray) X(PolylineArray) X(PolygonArray) X(MolodenskyBadekasTransformation) \
    X(VerticalDatum) X(VerticalCoordinateSystem) X(TexturePersistenceProperties) X(GMLPoint) X(GMLMultiPoint) \
    X(GMLEnvelope) X(GMLPolygon) X(GMLPolyline) X(GeometryServerImpl) X(GeometryArray) \
    X(ArrayOfCompositeHVDatumTransformation) X(GeoTransformation) X(RelationResultArray) X(XMLRelationResult) \
    X(BufferConstruction) X(RelationResult) X(JSONConverterGeometry) X(ShapePreservingProject) \
    X(ArrayOfTransformationItem) X(TransformationItem)
// clang-format on

#define DECLARE_ROW(name) extern const ClassRow k##name##Class;
CREATABLE_CLASSES(DECLARE_ROW)
#undef DECLARE_ROW

struct ClassEntry {
    GUID classId;
    const char16_t* name;
    const ClassRow* row;
};

std::span<const ClassEntry> ClassTable();
const ClassEntry* FindClass(const GUID& classId);
HRESULT CreateFromRow(const ClassRow& row, IUnknown* outer, const GUID& id, void** object);

}  // namespace ZEPH
