// Parallels of polylines and polygons: every segment moves sideways, lines to lines and circular arcs to arcs about the
// same centre. Corners are closed on the outer side by a mitre, as far as the limit lets it reach out, else by a bevel or
// by an arc. The cost is linear.
//
// On the inner side of a corner neighbours are trimmed where they cross. Short ones may not cross, and leave a loop.

#pragma once

#include <optional>
#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct OffsetStyle {
    double distance;  // to the right of the way when positive
    double limit;     // how far from its corner of the source a join may reach; at least the distance
    bool rounds;      // beyond the limit, else bevels
    double deviation =
        kNoValue;  // of lines from curves that have no parallel of their own kind; else goes by the distance
};

// Segments within the tolerance are passed over, and parts that have no others; so are arcs that would shrink to less
// than their centre.
PolycurveData OffsetOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances);

// The same, unless a segment is too short for the corners at its ends, or an arc for the distance.
std::optional<PolycurveData> OffsetWithAllSegments(const PolycurveView& view, const OffsetStyle& style,
                                                   const Tolerances& tolerances);

// The same with loops left in: an inner corner that is not trimmed leads over the corner of the source. What the
// outline winds round is just what the segments have passed over on their way, together with the area of the source.
struct Sweep {
    PolycurveData outline;
    std::vector<size_t> links{};  // the vertices from which a line leads to or from a corner of the source
    std::vector<size_t> jumps{};  // those that lie where the one before does, with another height or measure
};
Sweep SweepOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances);

}  // namespace ZEPH
