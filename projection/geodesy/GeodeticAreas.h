// What rings on an ellipsoid enclose.

#pragma once

#include <span>

#include "projection/geodesy/Geodesics.h"

namespace ZEPH::projection {

// In square units of the axis, up to the whole surface: of the area to the right of the ring, or to its left. Angles are
// in radians, and the last vertex may repeat the first. A ring may run round a pole. Geodesics and rhumb lines are exact
// to GeographicLib's accuracy; other curves are followed by short geodesics.
enum class RingRun { Clockwise, CounterClockwise };
double GeodeticArea(const Ellipsoid& ellipsoid, std::span<const WKSPoint> ring, CurveType type, RingRun run);

double SurfaceArea(const Ellipsoid& ellipsoid);

}  // namespace ZEPH::projection
