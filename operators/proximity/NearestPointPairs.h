// Where two geometries come nearest to each other in the plane.

#pragma once

#include <utility>

#include "operators/relational/Operand.h"

namespace ZEPH::operators {

// Of points and points, the first of equally near pairs counts, else the last one; areas count with their insides. An
// element is a point's or a vertex's index, none for what lies inside an area. Nothing farther than the limit is found.
// With `anyNearest`, any of them does: thousands that are equally near then cost no more than one.
Approach NearestPointPairs(Operand& a, Operand& b, double limit, const Tolerances& tolerances, bool anyNearest = false);

// Along one axis, the nearest coordinates of two ranges. Where these overlap, the middle of what they share is as near as
// any other.
std::pair<double, double> NearestInRanges(double aMin, double aMax, double bMin, double bMax);

// A point in the middle of what both geometries share: of the highest dimension that they meet in.
WKSPoint SharedPoint(IGeometry& a, IGeometry& b, const WKSPoint& anySharedPoint);

}  // namespace ZEPH::operators
