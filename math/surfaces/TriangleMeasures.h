// What a surface measures, from its triangles.

#pragma once

#include <span>

#include "math/base/Points.h"
#include "zeph/Shapes.h"

namespace ZEPH {

double Area(std::span<const TriangleZ> triangles);

// The mean of all triangles by their area; empty without any.
WKSPointZ Centroid(std::span<const TriangleZ> triangles);

// Of the body that a closed surface encloses, whose triangles all turn the same way. Never negative.
double Volume(std::span<const TriangleZ> triangles);

}  // namespace ZEPH
