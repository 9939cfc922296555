// The convex hull of a set of points, which keeps track of where its vertices came from.

#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "zeph/Coordinates.h"

namespace ZEPH {

// Moves the vertices of the convex hull to the front, clockwise, and answers how many there are:
// - none, when every point is empty;
// - 1, when all lie within the tolerance of each other: the first point that is not empty;
// - 2, when they lie along a line: its ends;
// - else three or more.
// `order`, when it is not empty, is as long as `points` and receives for each point the index that it had before.
// No point is lost.
size_t ConvexHull(std::span<WKSPoint> points, std::span<int32_t> order, double tolerance);

}  // namespace ZEPH
