// The nearest point or vertex of a polycurve that is asked again and again.

#pragma once

#include <optional>
#include <vector>

#include "math/polycurves/DistanceIndex.h"
#include "math/search/TreeSlot.h"

namespace ZEPH {

// As NearestPointOn, without extensions. There are segments. Without `wantsDistanceAlong` that stays 0.
NearestOnPolycurve NearestIndexed(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances,
                                  const WKSPointZ& p, Measure measure, bool wantsDistanceAlong,
                                  const Tolerances& tolerances);

// Where the way comes by within the radius of a point: the positions before and after which it is farther away, in their order.
std::vector<NearestOnPolycurve> PassesNear(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances,
                                           const WKSPointZ& p, double radius, Measure measure,
                                           const Tolerances& tolerances);

// The first of several that are equally near, no farther away than the radius.
std::optional<uint32_t> NearestVertexInPlane(const PolycurveView& view, TreeSlot& index, const WKSPoint& p,
                                             double radius, const Tolerances& tolerances);

}  // namespace ZEPH
