// What rings on an ellipsoid enclose.

#pragma once

#include <span>

#include "projection/geodesy/Geodesics.h"

namespace ZEPH::projection {

// In square units of the axis: what lies between the ring and the equator, positive where the ring runs east in the north or west
// in the south. So a ring that comes back to its longitude has its own area, a clockwise one a positive area; and to the right of
// one that runs round a pole lies this and half of the surface.
//
// Angles are in radians, and the last vertex may repeat the first. Sides lead the shorter way round, and half a turn as the
// longitudes say. Geodesics and rhumb lines are exact to GeographicLib's accuracy; other curves are followed by short geodesics.
double AreaBelow(const Ellipsoid& ellipsoid, std::span<const WKSPoint> ring, CurveType type);

double SurfaceArea(const Ellipsoid& ellipsoid);

}  // namespace ZEPH::projection
