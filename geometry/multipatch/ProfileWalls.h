// Upright walls between two lines that follow an outline at different heights, as over two draped surfaces.

#pragma once

#include <span>
#include <vector>

#include "math/polycurves/PolycurveView.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// The triangles over each side of the outline, in its order; sides without any are left out. Where the top lies above the
// base they turn clockwise when seen from the left of the outline, which is outside of an area. Their corners are the
// vertices of the two lines, which have heights and as many parts as the outline, and run as its parts do. Throws FailedCall
// when they do not fit.
std::vector<std::vector<TriangleZ>> WallsBetween(const PolycurveView& outline, const PolycurveView& base,
                                                 const PolycurveView& top);

}  // namespace ZEPH
