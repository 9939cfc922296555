// A path in the place of a stretch of a line or ring, between two points where both meet. Nothing when they meet less than twice.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// The longest stretch of the ring between two intersections with the path stays. The path between these two closes it, with its own
// attributes, or with those of the ring changing evenly along it.
std::optional<PolycurveData> ReshapedRing(const PolycurveView& ring, const PolycurveView& path, bool interpolates,
                                          ISpatialReference* reference, const Tolerances& tolerances);

// The path counts from its first to its last intersection with the polyline, and takes the place of what lies between these. Where
// they lie on two parts, the earlier one goes on as the later one. A closed part is reshaped as a ring if the shorter way round it
// leads over its ends. Attributes can change evenly between the old vertices on either hand; else they are those of the path.
std::optional<PolycurveData> ReshapedLine(const PolycurveView& polyline, const PolycurveView& path, bool interpolates,
                                          ISpatialReference* reference, const Tolerances& tolerances);

}  // namespace ZEPH
