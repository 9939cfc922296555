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

std::vector<SightHit> HitsOnTriangles(const SightLine&, IGeometry&, const Tolerances&) { throw FailedCall{E_NOTIMPL}; }

}  // namespace ZEPH
