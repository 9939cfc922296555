// Fillets: arcs that touch two segments, each a line or a circular arc, or what they run on along.

#pragma once

#include <optional>
#include <variant>

#include "geometry/CircularArcCore.h"

namespace ZEPH {

using FilletSegment = std::variant<LineCore, CircularArcCore>;

// The hint lies in the corner that the fillet rounds off: on its side of both segments, and nearer to it than to
// another corner of theirs. An empty one stands for the corner at the end that both segments share, or where two lines
// would meet.

std::optional<CircularArcCore> FilletOfRadius(const FilletSegment& first, const FilletSegment& second, double radius,
                                              const WKSPoint& hint, const Tolerances& tolerances);

// Starts on the segment that is nearer to the point, at the place that is nearest to it.
std::optional<CircularArcCore> FilletThrough(const FilletSegment& first, const FilletSegment& second,
                                             const WKSPoint& point, const WKSPoint& hint, const Tolerances& tolerances);

// The radii of fillets that touch both segments themselves; -1 when none does.
struct RadiusRange {
    double smallest = -1, largest = -1;
};
std::optional<RadiusRange> FilletRadii(const FilletSegment& first, const FilletSegment& second, const WKSPoint& hint,
                                       const Tolerances& tolerances);

}  // namespace ZEPH
