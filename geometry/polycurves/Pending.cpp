// What polylines and polygons cannot do yet. Each method has its place in a file of its own; this one shrinks to nothing.

#include "geometry/polycurves/PolyBase.h"

namespace ZEPH {

// ICurve2
HRESULT PolyBase::PutEndPoints(IPoint*, IPoint*) { return E_NOTIMPL; }

// IWin32Shape
HRESULT PolyBase::QueryWin32Shape(ITransformation*, IGeometry*, uint32_t*, uint8_t**, VARIANT_BOOL, VARIANT_BOOL*) {
    return E_NOTIMPL;
}

// IWin32Shape2
HRESULT PolyBase::QueryWin32ShapeToFill(VARIANT_BOOL, ITransformation*, IGeometry*, uint32_t*, uint8_t**, VARIANT_BOOL,
                                        VARIANT_BOOL*) {
    return E_NOTIMPL;
}

// IRelationalOperator
HRESULT PolyBase::Equals(IGeometry*, VARIANT_BOOL*) { return E_NOTIMPL; }

// ITopologicalOperator
HRESULT PolyBase::QueryTzShape(void**) { return E_NOTIMPL; }

// IOpenGLShape
HRESULT PolyBase::QueryArraysSize(uint32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryArrays(uint32_t*, int32_t*, int32_t*, uint8_t**, uint32_t*, VARIANT_BOOL*) { return E_NOTIMPL; }

// ITriangulatedShape
HRESULT PolyBase::QueryTrianglesSize(uint32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryTriangles(int32_t*, TriangleZ**, uint32_t*, VARIANT_BOOL*) { return E_NOTIMPL; }

// IYnkShape
HRESULT PolyBase::CreateYnkShape(IUnknown*, const WKSEnvelope*, uint32_t, IUnknown*, IUnknown**) { return E_NOTIMPL; }

// IZ
HRESULT PolyBase::InterpolateZsFromSurface(ISurface*) { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateZsBetween(int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }
HRESULT PolyBase::CalculateNonSimpleZs() { return E_NOTIMPL; }

// IConstructCurve4
HRESULT PolyBase::ConstructOffsetEx(IPolycurve*, double, double, OffsetHow, int32_t, double) { return E_NOTIMPL; }

// IVertexAttribute
HRESULT PolyBase::InterpolateAttributesBetween(VertexAttributeType, int32_t, int32_t, int32_t, int32_t) {
    return E_NOTIMPL;
}
HRESULT PolyBase::ExtrapolateAttributes(VertexAttributeType, Extrapolation, int32_t, int32_t, int32_t, int32_t) {
    return E_NOTIMPL;
}
HRESULT PolyBase::CalculateNonSimpleAttributes(VertexAttributeType) { return E_NOTIMPL; }
HRESULT PolyBase::InterpolateAttributesFromCurve(ICurve*) { return E_NOTIMPL; }

// IVertexAttribute2
HRESULT PolyBase::CalculateNonSimpleAttributesEx(VertexAttributeType, VARIANT_BOOL, VARIANT_BOOL) { return E_NOTIMPL; }
HRESULT PolyBase::ReplaceAttributeValues(VertexAttributeType, double, double) { return E_NOTIMPL; }

// IInternalGeometryMethods
HRESULT PolyBase::AttachRasterFilter() { return E_NOTIMPL; }
HRESULT PolyBase::ResetRasterFilter() { return E_NOTIMPL; }
HRESULT PolyBase::QueryRasterHit(IGeometry*, int32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryRasterRegion(IEnvelope*, double, double, uint8_t*, int32_t) { return E_NOTIMPL; }

// IArea3D
HRESULT PolyBase::GetArea3D(double*) { return E_NOTIMPL; }
HRESULT PolyBase::GetCentroid3D(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetLabelPoint3D(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryCentroid3D(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryLabelPoint3D(IPoint*) { return E_NOTIMPL; }

// IConstructCurve
HRESULT PolyBase::ConstructOffset(IPolycurve*, double, const VARIANT*, const VARIANT*) { return E_NOTIMPL; }
HRESULT PolyBase::ConstructFractalCurve(ISegmentCollection*, int32_t) { return E_NOTIMPL; }

// IConstructCurve2
HRESULT PolyBase::ConstructBezierFit(IGeometry*, const VARIANT*, const VARIANT*) { return E_NOTIMPL; }

// IMSegmentation
HRESULT PolyBase::GetMMonotonic(int32_t*) { return E_NOTIMPL; }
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
HRESULT PolyBase::SetMsAsDistanceFromPoint(IPoint*, double, double, VARIANT_BOOL) { return E_NOTIMPL; }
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

// IMSegmentation3
HRESULT PolyBase::OrientByMs() { return E_NOTIMPL; }

// IMSegmentation4
HRESULT PolyBase::CalibrateByDistanceAtPoints3D(IEnumVertex*, uint32_t, VARIANT_BOOL, double, IEnumSplitPoint**) {
    return E_NOTIMPL;
}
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
