// Arcs that come by centre, radius and angles miss the next side by some of their last digits. Whoever closes the outline joins
// the two by a tiny side that nobody has drawn. In an offset, it would get mitres like any other.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Takes their length from sides that are tiny beside the distance of the offset, lie between a curve and what goes on from it nearly
// straight, and would lead the mitres astray. One of their neighbours then ends where the other does, rather a line than a curve.
// Vertices keep their values. The distance is positive to the right. Nothing when there is no such side.
std::optional<PolycurveData> WithoutTinySides(const PolycurveView& view, double distance, const Tolerances& tolerances);

}  // namespace ZEPH
