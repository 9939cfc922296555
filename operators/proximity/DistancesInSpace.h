// Distances between geometries with heights.

#pragma once

#include "math/search/ClosestApproach.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

// Both operands have points and one spatial reference. An element is a vertex's index, none on surfaces and boxes. Nothing
// farther than the limit is found.
ApproachZ NearestInSpace(IGeometry& a, IGeometry& b, double limit);

}  // namespace ZEPH::operators
