// What waits for a part of the library that is not built yet. Each function is declared where it will stand for good;
// this file shrinks to nothing.

#include "geometry/curves/BezierCurve.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/curves/EllipticArc.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/base/OperatorBodies.h"
#include "operators/environment/EnvironmentBodies.h"

namespace ZEPH {

namespace operators {

HRESULT PolesInGeometry(IGeometry*, IProjectedCoordinateSystem*, uint32_t*, uint32_t*) { return E_NOTIMPL; }
HRESULT PolesInEnvelope(const WKSEnvelope*, IProjectedCoordinateSystem*, uint32_t*, uint32_t*) { return E_NOTIMPL; }

}  // namespace operators

}  // namespace ZEPH
