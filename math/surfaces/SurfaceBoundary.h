// The boundary of a surface, seen from above.

#pragma once

#include <optional>
#include <span>

#include "math/polycurves/PolycurveData.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// The sides that belong to one triangle only, joined to rings with heights: clockwise round the surface,
// counter-clockwise round its holes. Rings touch themselves nowhere, and each other in vertices alone. With a
// tolerance, cracks between triangles that are no wider are closed, and neighbours may share only a piece of a side.
// Triangles that overlap give rings that cross, or nothing. Takes n log n steps.
std::optional<PolycurveData> BoundaryOf(std::span<const TriangleZ> triangles, double tolerance = 0);

}  // namespace ZEPH
