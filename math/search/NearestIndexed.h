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

// The same where the nearest segment is known, by the vertex that it starts at.
NearestOnPolycurve NearestOnSegmentIndexed(const PolycurveView& view, uint32_t segment, DistancesAlong& distances,
                                           const WKSPointZ& p, Measure measure, bool wantsDistanceAlong,
                                           const Tolerances& tolerances);

// A position before and after which a way is farther from a point.
struct Pass {
    uint32_t segment;  // by the vertex that it starts at
    double ratio;      // along the segment
    double along;      // the way
    double distance;   // from the point
};
// All within the radius, in their order. `measure` is for the distances from the point, `way` for those along the line.
std::vector<Pass> PassesNear(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances, const WKSPointZ& p,
                             double radius, Measure measure, Measure way, const Tolerances& tolerances);

// The first of several that are equally near, no farther away than the radius.
std::optional<uint32_t> NearestVertexInPlane(const PolycurveView& view, TreeSlot& index, const WKSPoint& p,
                                             double radius, const Tolerances& tolerances);

}  // namespace ZEPH
