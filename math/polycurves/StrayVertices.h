// Vertices that nobody has drawn: overlays leave some where an old side crossed a new one, with the values of either.

#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// The segment of a source that leads from one end of a stretch to the other and all along it, if there is one.
using SegmentAlong = std::function<std::optional<AnySegment>(const PolycurveView& stretch)>;

// Leaves out vertices that are marked as strays and lie within the tolerance of the line between those that are not. Beside
// curves they go where a source has a single segment all along. A stray stays where a planar polycurve has another vertex; its
// values are then those between its neighbours.
PolycurveData WithoutStrays(const PolycurveView& view, const std::vector<bool>& isStray, bool isPlanar,
                            const Tolerances& tolerances, const SegmentAlong& segmentAlong);

}  // namespace ZEPH
