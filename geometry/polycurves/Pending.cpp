// What polylines and polygons cannot do yet. Each method has its place in a file of its own; this one shrinks to nothing.

#include "geometry/polycurves/PolyBase.h"

namespace ZEPH {
void PolyBase::WriteElements(IXMLSerializeData&) { throw FailedCall{E_NOTIMPL}; }
void PolyBase::ReadElements(IXMLSerializeData&) { throw FailedCall{E_NOTIMPL}; }

// IGeometry
HRESULT PolyBase::SnapToSpatialReference() { return E_NOTIMPL; }
HRESULT PolyBase::NormalizeLongitude() { return E_NOTIMPL; }
HRESULT PolyBase::NormalizeLongitudeFrom(double) { return E_NOTIMPL; }

// IGeometry5
HRESULT PolyBase::GetCentroid(IPoint**) { return E_NOTIMPL; }

// ICurve
HRESULT PolyBase::GetFromPoint(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::PutFromPoint(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryFromPoint(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::GetToPoint(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::PutToPoint(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryToPoint(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryPoint(uint32_t, double, VARIANT_BOOL, IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryPointAndDistance(uint32_t, IPoint*, VARIANT_BOOL, IPoint*, double*, double*, VARIANT_BOOL*) {
    return E_NOTIMPL;
}
HRESULT PolyBase::QueryTangent(uint32_t, double, VARIANT_BOOL, double, ILine*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryNormal(uint32_t, double, VARIANT_BOOL, double, ILine*) { return E_NOTIMPL; }
HRESULT PolyBase::GetSubcurve(double, double, VARIANT_BOOL, ICurve**) { return E_NOTIMPL; }
HRESULT PolyBase::ReverseOrientation() { return E_NOTIMPL; }
HRESULT PolyBase::IsClosed(VARIANT_BOOL*) { return E_NOTIMPL; }

// IPolycurve
HRESULT PolyBase::Generalize(double) { return E_NOTIMPL; }
HRESULT PolyBase::GeneralizeByToleranceFactor(double) { return E_NOTIMPL; }
HRESULT PolyBase::Smooth(double) { return E_NOTIMPL; }
HRESULT PolyBase::SplitAtPoint(IPoint*, VARIANT_BOOL, VARIANT_BOOL, VARIANT_BOOL*, int32_t*, int32_t*) {
    return E_NOTIMPL;
}
HRESULT PolyBase::SplitAtDistance(double, VARIANT_BOOL, VARIANT_BOOL, VARIANT_BOOL*, int32_t*, int32_t*) {
    return E_NOTIMPL;
}

// IPolygon
HRESULT PolyBase::GetExteriorRingCount(int32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryExteriorRings(IRing**) { return E_NOTIMPL; }
HRESULT PolyBase::GetInteriorRingCount(IRing*, int32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryInteriorRings(IRing*, IRing**) { return E_NOTIMPL; }
HRESULT PolyBase::Close() { return E_NOTIMPL; }
HRESULT PolyBase::SimplifyPreserveFromTo() { return E_NOTIMPL; }

// IPolygon2
HRESULT PolyBase::QueryInteriorRingsEx(IRing*, int32_t, IRing**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryConnectedComponents(int32_t, IPolygon**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryConnectedComponentsEx(int32_t, int32_t*, IPolygon**, VARIANT_BOOL*) { return E_NOTIMPL; }

// IPolygon3
HRESULT PolyBase::SimplifyEx(VARIANT_BOOL, VARIANT_BOOL) { return E_NOTIMPL; }

// IPolygon4
HRESULT PolyBase::GetInteriorRingBag(IRing*, IGeometryBag**) { return E_NOTIMPL; }
HRESULT PolyBase::GetConnectedComponentBag(IGeometryBag**) { return E_NOTIMPL; }
HRESULT PolyBase::GetConnectedComponentBagEx(IGeometryBag**) { return E_NOTIMPL; }

// IPolyline
HRESULT PolyBase::SimplifyNonPlanar() { return E_NOTIMPL; }

// IPolyline6
HRESULT PolyBase::IsSimpleNonPlanar(NonSimpleReason*, VARIANT_BOOL*) { return E_NOTIMPL; }

// IPolycurve2
HRESULT PolyBase::SplitAtDistances(int32_t, const double*, VARIANT_BOOL, VARIANT_BOOL, IEnumSplitPoint**) {
    return E_NOTIMPL;
}
HRESULT PolyBase::DensifyByAngle(double, double) { return E_NOTIMPL; }

// IPolycurve3
HRESULT PolyBase::DensifyWithSources(double, double, VARIANT_BOOL, int32_t*, DensifySource**) { return E_NOTIMPL; }


// ITopologicalOperator
HRESULT PolyBase::Simplify() { return E_NOTIMPL; }
HRESULT PolyBase::Buffer(double, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::ConvexHull(IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::Clip(IEnvelope*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryClipped(IEnvelope*, IGeometry*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryClippedDense(IEnvelope*, double, IGeometry*) { return E_NOTIMPL; }
HRESULT PolyBase::Cut(IPolyline*, IGeometry**, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::Boundary(IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::ClipDense(IEnvelope*, double) { return E_NOTIMPL; }
HRESULT PolyBase::QueryTzShape(void**) { return E_NOTIMPL; }

// ITopologicalOperator2
HRESULT PolyBase::ClipToDomain() { return E_NOTIMPL; }

// ITopologicalOperator3
HRESULT PolyBase::SnapEx(ISpatialReference*, double) { return E_NOTIMPL; }

// ISegmentCollection
HRESULT PolyBase::GetSegment(int32_t, ISegment**) { return E_NOTIMPL; }
HRESULT PolyBase::AddSegment(ISegment*, const VARIANT*, const VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::QuerySegments(int32_t, int32_t, ISegment**) { return E_NOTIMPL; }
HRESULT PolyBase::AddSegments(int32_t, ISegment* const*) { return E_NOTIMPL; }
HRESULT PolyBase::AddSegmentCollection(ISegmentCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertSegments(int32_t, int32_t, ISegment* const*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertSegmentCollection(int32_t, ISegmentCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertSegmentCollectionEx(int32_t, int32_t, int32_t, ISegmentCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::ReplaceSegments(int32_t, int32_t, int32_t, ISegment* const*) { return E_NOTIMPL; }
HRESULT PolyBase::ReplaceSegmentCollection(int32_t, int32_t, ISegmentCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::RemoveSegments(int32_t, int32_t, VARIANT_BOOL) { return E_NOTIMPL; }
HRESULT PolyBase::SetCircle(IPoint*, double) { return E_NOTIMPL; }
HRESULT PolyBase::SetRectangle(IEnvelope*) { return E_NOTIMPL; }
HRESULT PolyBase::SetSegments(int32_t, ISegment* const*) { return E_NOTIMPL; }
HRESULT PolyBase::SetSegmentCollection(ISegmentCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::GetEnumSegments(IEnumSegment**) { return E_NOTIMPL; }
HRESULT PolyBase::GetEnumCurve(IEnumCurve**) { return E_NOTIMPL; }
HRESULT PolyBase::HasNonLinearSegments(VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT PolyBase::GetIndexedEnumSegments(IGeometry*, IEnumSegment**) { return E_NOTIMPL; }
HRESULT PolyBase::FillJointAttributes() { return E_NOTIMPL; }
HRESULT PolyBase::SegmentsChanged() { return E_NOTIMPL; }

// IPointCollection
HRESULT PolyBase::GetPoint(int32_t, IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::AddPoint(IPoint*, const VARIANT*, const VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::UpdatePoint(int32_t, IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryPoints(int32_t, int32_t, IPoint* const*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertPoints(int32_t, int32_t, IPoint* const*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertPointCollection(int32_t, IPointCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::AddPoints(int32_t, IPoint* const*) { return E_NOTIMPL; }
HRESULT PolyBase::AddPointCollection(IPointCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::SetPoints(int32_t, IPoint* const*) { return E_NOTIMPL; }
HRESULT PolyBase::SetPointCollection(IPointCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::RemovePoints(int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::GetEnumVertices(IEnumVertex**) { return E_NOTIMPL; }
HRESULT PolyBase::AddWKSPoints(int32_t, const WKSPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::SetWKSPoints(int32_t, const WKSPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryWKSPoints(int32_t, int32_t, WKSPoint*) { return E_NOTIMPL; }

// IPointCollection2
HRESULT PolyBase::ReplacePoints(int32_t, int32_t, int32_t, IPoint* const*) { return E_NOTIMPL; }
HRESULT PolyBase::ReplacePointCollection(int32_t, int32_t, IPointCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryPointAt(int32_t, IPoint*) { return E_NOTIMPL; }

// IPointCollection4
HRESULT PolyBase::SetWKSPointZs(int32_t, const WKSPointZ*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryWKSPointZs(int32_t, int32_t, WKSPointZ*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertWKSPointZs(int32_t, int32_t, const WKSPointZ*) { return E_NOTIMPL; }

// IGeometryCollection
HRESULT PolyBase::GetGeometry(int32_t, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::AddGeometry(IGeometry*, const VARIANT*, const VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryGeometries(int32_t, int32_t, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::AddGeometries(int32_t, IGeometry* const*) { return E_NOTIMPL; }
HRESULT PolyBase::AddGeometryCollection(IGeometryCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertGeometries(int32_t, int32_t, IGeometry* const*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertGeometryCollection(int32_t, IGeometryCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::SetGeometries(int32_t, IGeometry* const*) { return E_NOTIMPL; }
HRESULT PolyBase::SetGeometryCollection(IGeometryCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::RemoveGeometries(int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::GeometriesChanged() { return E_NOTIMPL; }

// IWkb
HRESULT PolyBase::WriteWkb(uint32_t*, uint8_t*) { return E_NOTIMPL; }
HRESULT PolyBase::ReadWkb(uint32_t*, const uint8_t*) { return E_NOTIMPL; }

// ITransform2D
HRESULT PolyBase::MoveVector(ILine*) { return E_NOTIMPL; }
HRESULT PolyBase::Scale(IPoint*, double, double) { return E_NOTIMPL; }
HRESULT PolyBase::Rotate(IPoint*, double) { return E_NOTIMPL; }
HRESULT PolyBase::Transform(TransformDirection, ITransformation*) { return E_NOTIMPL; }

// ITransform3D
HRESULT PolyBase::MoveVector3D(IVector3D*) { return E_NOTIMPL; }
HRESULT PolyBase::Scale3D(IPoint*, double, double, double) { return E_NOTIMPL; }
HRESULT PolyBase::RotateVector3D(IVector3D*, double) { return E_NOTIMPL; }
HRESULT PolyBase::Transform3D(TransformDirection, ITransformation*) { return E_NOTIMPL; }
HRESULT PolyBase::ProjectToPlane(IPoint*, IVector3D*, IVector3D*, IGeometry**) { return E_NOTIMPL; }

// IOpenGLShape
HRESULT PolyBase::QueryArrays(uint32_t*, int32_t*, int32_t*, uint8_t**, uint32_t*, VARIANT_BOOL*) { return E_NOTIMPL; }

// ITriangulatedShape
HRESULT PolyBase::QueryTriangles(int32_t*, TriangleZ**, uint32_t*, VARIANT_BOOL*) { return E_NOTIMPL; }

// ICurve3D
HRESULT PolyBase::QueryPoint3D(uint32_t, double, VARIANT_BOOL, IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::GetSubcurve3D(double, double, VARIANT_BOOL, ICurve3D**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryPointAndDistance3D(uint32_t, IPoint*, VARIANT_BOOL, IPoint*, double*, double*) {
    return E_NOTIMPL;
}
HRESULT PolyBase::IsClosed3D(VARIANT_BOOL*) { return E_NOTIMPL; }

// IPolycurve3D
HRESULT PolyBase::Generalize3D(double) { return E_NOTIMPL; }
HRESULT PolyBase::GeneralizeByToleranceFactor3D(double) { return E_NOTIMPL; }

// IAttributeAwareness
HRESULT PolyBase::QueryAttributesWithValues(uint32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryAttributesWithValuesAtBothEnds(uint32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::ClearAttributeValues(uint32_t) { return E_NOTIMPL; }
HRESULT PolyBase::DropAttributeBlock() { return E_NOTIMPL; }

// IHitTest3D
HRESULT PolyBase::HitTestRay(IRay*, double, HitPart, IPoint*, double*, int32_t*, int32_t*, VARIANT_BOOL*) {
    return E_NOTIMPL;
}

// IGeometryCollectionImpl
HRESULT PolyBase::SetFromPartMask(const uint8_t*, IGeometryCollection*) { return E_NOTIMPL; }
HRESULT PolyBase::SetFromGeometryArray(int32_t, IGeometry* const*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryPartPointCounts(int32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::SplitIntoPieces(int32_t, IGeometry**) { return E_NOTIMPL; }

// ITopologicalOperator6
HRESULT PolyBase::IntersectEx(IGeometry*, VARIANT_BOOL, GeometryDimension, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::UnionEx(IGeometry*, VARIANT_BOOL, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::IntersectToBagEx(IGeometry*, VARIANT_BOOL, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::DifferenceEx(IGeometry*, VARIANT_BOOL, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::SymmetricDifferenceEx(IGeometry*, VARIANT_BOOL, IGeometry**) { return E_NOTIMPL; }
HRESULT PolyBase::SimplifyWithZ() { return E_NOTIMPL; }

// IZCollection
HRESULT PolyBase::GetZMax(double*) { return E_NOTIMPL; }
HRESULT PolyBase::MultiplyZs(double) { return E_NOTIMPL; }
HRESULT PolyBase::OffsetZs(double) { return E_NOTIMPL; }

// IZ
HRESULT PolyBase::InterpolateZsFromSurface(ISurface*) { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateZsBetween(int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::CalculateNonSimpleZs() { return E_NOTIMPL; }

// IZ2
HRESULT PolyBase::SetNonSimpleZs(double) { return E_NOTIMPL; }

// IVertexAttribute
HRESULT PolyBase::QueryAttributeLow(VertexAttributeType, double*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryAttributeHigh(VertexAttributeType, double*) { return E_NOTIMPL; }
HRESULT PolyBase::MultiplyAttribute(VertexAttributeType, double) { return E_NOTIMPL; }
HRESULT PolyBase::OffsetAttribute(VertexAttributeType, double) { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateAttributesBetween(VertexAttributeType, int32_t, int32_t, int32_t, int32_t) {
    return E_NOTIMPL;
}
HRESULT PolyBase::ExtrapolateAttributes(VertexAttributeType, Extrapolation, int32_t, int32_t, int32_t, int32_t) {
    return E_NOTIMPL;
}
HRESULT PolyBase::CalculateNonSimpleAttributes(VertexAttributeType) { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateAttributesFromCurve(ICurve*) { return E_NOTIMPL; }

// IVertexAttribute2
HRESULT PolyBase::ReplaceAttributeValues(VertexAttributeType, double, double) { return E_NOTIMPL; }

// IInternalGeometryMethods
HRESULT PolyBase::ResetRasterFilter() { return E_NOTIMPL; }
HRESULT PolyBase::QueryRasterHit(IGeometry*, int32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryRasterRegion(IEnvelope*, double, double, uint8_t*, int32_t) { return E_NOTIMPL; }

// ITransform3D2
HRESULT PolyBase::ConvertFromGeocentric(ISpatialReference*) { return E_NOTIMPL; }

// IPointCollection6
HRESULT PolyBase::GetVertexAttributeAt(int32_t, VertexAttributeType, double*) { return E_NOTIMPL; }

// IArea
HRESULT PolyBase::GetLabelPoint(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryCentroid(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryLabelPoint(IPoint*) { return E_NOTIMPL; }

// IArea3D
HRESULT PolyBase::GetCentroid3D(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetLabelPoint3D(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryCentroid3D(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryLabelPoint3D(IPoint*) { return E_NOTIMPL; }

// IConstructCurve
HRESULT PolyBase::ConstructFractalCurve(ISegmentCollection*, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::ConstructExtendedCopy(ICurve*, ICurve*, uint32_t, VARIANT_BOOL*) { return E_NOTIMPL; }

// IMCollection
HRESULT PolyBase::GetMMax(double*) { return E_NOTIMPL; }
HRESULT PolyBase::MultiplyMs(double) { return E_NOTIMPL; }
HRESULT PolyBase::OffsetMs(double) { return E_NOTIMPL; }

// IMSegmentation
HRESULT PolyBase::GetMsAtDistance(double, VARIANT_BOOL, VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::InsertMAtDistance(double, double, VARIANT_BOOL, VARIANT_BOOL, VARIANT_BOOL*, int32_t*, int32_t*) {
    return E_NOTIMPL;
}
HRESULT PolyBase::GetDistancesAtM(VARIANT_BOOL, double, VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::ReverseMsOrder() { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateMsBetween(int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::SetMsFromTo(double, double) { return E_NOTIMPL; }
HRESULT PolyBase::SetMsAsDistance(VARIANT_BOOL) { return E_NOTIMPL; }
HRESULT PolyBase::ExtrapolateMs(Extrapolation, int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::CalculateNonSimpleMs() { return E_NOTIMPL; }
HRESULT PolyBase::GetPointsAtM(double, double, IMultipoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetSubcurveBetweenMs(double, double, IPolyline**) { return E_NOTIMPL; }

// IMSegmentation2
HRESULT PolyBase::CalibrateByDistanceBetweenVertices(int32_t, int32_t, int32_t, int32_t, double, double, uint32_t,
                                                     VARIANT_BOOL) {
    return E_NOTIMPL;
}
HRESULT PolyBase::CalibrateByMsBetweenVertices(int32_t, int32_t, int32_t, int32_t, double, double, uint32_t) {
    return E_NOTIMPL;
}
HRESULT PolyBase::CalibrateByDistanceAtPoints(IEnumVertex*, uint32_t, VARIANT_BOOL, double, IEnumSplitPoint**) {
    return E_NOTIMPL;
}
HRESULT PolyBase::CalibrateByMsAtPoints(IEnumVertex*, uint32_t, double, IEnumSplitPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetSubcurveBetweenMsEx(double, double, uint32_t*, uint32_t*, IPolyline**) { return E_NOTIMPL; }
HRESULT PolyBase::SetMsAsMDistanceFromPoint(IPoint*, double, double, VARIANT_BOOL) { return E_NOTIMPL; }
HRESULT PolyBase::GetSegmentsAtM(double, double, IGeometryBag**) { return E_NOTIMPL; }
HRESULT PolyBase::GetMMonotonicity(uint32_t*) { return E_NOTIMPL; }

// IMSegmentation3
HRESULT PolyBase::OrientByMs() { return E_NOTIMPL; }

// IMSegmentation4
HRESULT PolyBase::CalibrateByMsAtPoints3D(IEnumVertex*, uint32_t, double, IEnumSplitPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetDistancesAtM3D(VARIANT_BOOL, double, VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::GetMsAtDistance3D(double, VARIANT_BOOL, VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateMsBetween3D(int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::SetMsFromTo3D(double, double) { return E_NOTIMPL; }
HRESULT PolyBase::InsertMAtDistance3D(double, double, VARIANT_BOOL, VARIANT_BOOL, VARIANT_BOOL*, int32_t*, int32_t*) {
    return E_NOTIMPL;
}
HRESULT PolyBase::GetPointsAtM3D(double, IVector3D*, IMultipoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetSubcurveBetweenMs3D(double, double, IPolyline**) { return E_NOTIMPL; }
HRESULT PolyBase::GetSubcurveBetweenMsEx3D(double, double, uint32_t*, uint32_t*, IPolyline**) { return E_NOTIMPL; }
HRESULT PolyBase::ExtrapolateMs3D(Extrapolation, int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::SetMsAsDistance3D(VARIANT_BOOL) { return E_NOTIMPL; }

}  // namespace ZEPH
