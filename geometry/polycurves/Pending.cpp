// What polylines and polygons cannot do yet. Each method has its place in a file of its own; this one shrinks to nothing.

#include "geometry/polycurves/PolyBase.h"

namespace ZEPH {

// ICurve2
HRESULT PolyBase::PutEndPoints(IPoint*, IPoint*) { return E_NOTIMPL; }

// IWin32Shape
HRESULT PolyBase::QueryWin32Shape(ITransformation*, IGeometry*, uint32_t*, uint8_t**, VARIANT_BOOL, VARIANT_BOOL*) {
    // Returns before it looks at the arguments: size, buffer and dice keep what the caller had in
    // them, so the result has to be tested before they are read.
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
// No buffer is made and allocated is not written, so after this result a caller has nothing to
// free.
HRESULT PolyBase::QueryArrays(uint32_t*, int32_t*, int32_t*, uint8_t**, uint32_t*, VARIANT_BOOL*) { return E_NOTIMPL; }

// ITriangulatedShape
HRESULT PolyBase::QueryTrianglesSize(uint32_t*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryTriangles(int32_t*, TriangleZ**, uint32_t*, VARIANT_BOOL*) { return E_NOTIMPL; }

// IYnkShape
HRESULT PolyBase::CreateYnkShape(IUnknown*, const WKSEnvelope*, uint32_t, IUnknown*, IUnknown**) { return E_NOTIMPL; }

// IZ
HRESULT PolyBase::InterpolateZsFromSurface(ISurface*) { return E_NOTIMPL; }

// IInternalGeometryMethods
HRESULT PolyBase::AttachRasterFilter() { return E_NOTIMPL; }
HRESULT PolyBase::ResetRasterFilter() { return E_NOTIMPL; }
// The hit stays as it was; a caller that starts it at 0 must not take that for an answer.
HRESULT PolyBase::QueryRasterHit(IGeometry*, int32_t*) { return E_NOTIMPL; }
// The cells are not touched either, so an array filled beforehand keeps its values.
HRESULT PolyBase::QueryRasterRegion(IEnvelope*, double, double, uint8_t*, int32_t) { return E_NOTIMPL; }

// IArea3D
HRESULT PolyBase::GetArea3D(double*) { return E_NOTIMPL; }
// The pointer is left alone rather than set to null, so a caller that looks at it afterwards has
// to start it as null.
HRESULT PolyBase::GetCentroid3D(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::GetLabelPoint3D(IPoint**) { return E_NOTIMPL; }
HRESULT PolyBase::QueryCentroid3D(IPoint*) { return E_NOTIMPL; }
HRESULT PolyBase::QueryLabelPoint3D(IPoint*) { return E_NOTIMPL; }

}  // namespace ZEPH
