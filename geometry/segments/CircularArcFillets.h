// Fillets: arcs that touch two segments, each a line or a circular arc, or what they run on along.

#pragma once

#include <optional>

#include "geometry/segments/AnySegment.h"

namespace ZEPH {

// The hint lies in the corner that the fillet rounds off: on its side of both segments, and nearer to it than to
// another corner of theirs. An empty one stands for the corner at the end that both segments share, or where two lines
// would meet.

std::optional<CircularArcCore> FilletOfRadius(const LineOrArc& first, const LineOrArc& second, double radius,
                                              const WKSPoint& hint, const Tolerances& tolerances);

// Starts on the segment that is nearer to the point, at the position that is nearest to it.
std::optional<CircularArcCore> FilletThrough(const LineOrArc& first, const LineOrArc& second, const WKSPoint& point,
                                             const WKSPoint& hint, const Tolerances& tolerances);

// The radii of fillets that touch both segments themselves. Both are -1 when none does, and the largest is when
// there is no end to them.
struct RadiusRange {
    double smallest = -1, largest = -1;
};
std::optional<RadiusRange> FilletRadii(const LineOrArc& first, const LineOrArc& second, const WKSPoint& hint,
                                       const Tolerances& tolerances);

}  // namespace ZEPH
