// Vertices that nobody has drawn: overlays leave some where an old side crossed a new one, with the values of either.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Leaves out vertices that are marked as strays and lie within the tolerance of the line between those that are not. A
// stray stays beside a curve, and where a planar polycurve has another vertex; its values are then those between its
// neighbours.
PolycurveData WithoutStrays(const PolycurveView& view, const std::vector<bool>& isStray, bool isPlanar,
                            const Tolerances& tolerances);

}  // namespace ZEPH
