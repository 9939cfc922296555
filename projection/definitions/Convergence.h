// How far a map's own north lies from the true one.

#pragma once

#include "projection/definitions/Definitions.h"

namespace ZEPH::projection {

// The azimuth of the map's y axis at a point in the system's own coordinates: radians, clockwise from true
// north. NaN where the point has no position or north is no direction.
double ConvergenceAngle(const ProjCS&, WKSPoint point);

}  // namespace ZEPH::projection
