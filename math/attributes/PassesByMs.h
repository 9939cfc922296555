// Points with measures beside a line that comes by some of them several times.

#pragma once

#include "math/search/NearestIndexed.h"

namespace ZEPH {

struct MeasuredPoint {
    double m;
    std::vector<Pass> passes;  // at least one, in the order of the line
};

// Tells for each point which of its passes counts. In the order of their measures, the points follow each other along the line, or
// against it where that takes fewer steps back, with as few of these as possible. Of all such choices the one with the least
// distances holds; of equal ones that in which the fewest points share a pass, and then the first. `tolerance` is that of
// distances.
//
// It is the shortest path through layers, the passes of one point after those of another, and takes as many steps as there are
// passes.
std::vector<size_t> PassesByMs(std::span<const MeasuredPoint> points, double tolerance);

}  // namespace ZEPH
