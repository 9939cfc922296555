// Arcs that come by centre, radius and angles miss the next side by some of their last digits, and recorded lines step back a
// little. The tiny side between the two is nothing that anybody has drawn, but in an offset it would get corners like any other.

#pragma once

#include <optional>

#include "math/polycurves/OffsetCurve.h"

namespace ZEPH {

// Takes their length from sides that are tiny beside the distance of the offset, lie between two that go on from each other nearly
// straight, and would lead the offset astray. Nothing when there is no such side.
std::optional<PolycurveData> WithoutTinySides(const PolycurveView& view, const OffsetStyle& style,
                                              const Tolerances& tolerances);

}  // namespace ZEPH
