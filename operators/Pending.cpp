// What waits for a part of the library that is not built yet. Each function is declared where it will stand for good;
// this file shrinks to nothing.

#include "geometry/curves/BezierCurve.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/curves/EllipticArc.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/base/OperatorBodies.h"
#include "geometry/primitives/RayHits.h"

namespace ZEPH {

// geometry/primitives/RayHits.cpp

std::vector<SightHit> HitsOnPolyline(const SightLine&, IGeometry&, const Tolerances&) { throw FailedCall{E_NOTIMPL}; }
std::vector<SightHit> HitsOnTriangles(const SightLine&, IGeometry&, const Tolerances&) { throw FailedCall{E_NOTIMPL}; }

namespace operators {

HRESULT Touches(IGeometry*, IGeometry*, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Contains(IGeometry*, IGeometry*, ContainsMode, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Disjoint(IGeometry*, IGeometry*, Space, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Crosses(IGeometry*, IGeometry*, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Overlaps(IGeometry*, IGeometry*, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Relation(IGeometry*, IGeometry*, const char16_t*, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT IsWithinDistance(IGeometry*, IGeometry*, double, Space, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Distance(IGeometry*, IGeometry*, Space, double*) { return E_NOTIMPL; }
HRESULT Intersect(bool, IGeometry*, IGeometry*, GeometryDimension, IGeometry**) { return E_NOTIMPL; }
HRESULT IntersectToBag(bool, IGeometry*, IGeometry*, IGeometry**) { return E_NOTIMPL; }
HRESULT Union(bool, IGeometry*, IGeometry*, IGeometry**) { return E_NOTIMPL; }
HRESULT ConstructUnion(bool, IGeometry*, IEnumGeometry*) { return E_NOTIMPL; }
HRESULT Difference(bool, IGeometry*, IGeometry*, IGeometry**) { return E_NOTIMPL; }
HRESULT SymmetricDifference(bool, IGeometry*, IGeometry*, IGeometry**) { return E_NOTIMPL; }

}  // namespace operators

}  // namespace ZEPH
