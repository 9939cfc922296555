// Points with measures on a line that comes by some of them several times, as buses do.

#pragma once

#include <span>
#include <vector>

namespace ZEPH {

struct MeasuredPoint {
    struct Pass {
        double along;       // the line
        double remoteness;  // from 0 for the nearest to 1 for one that hardly ever counts
    };
    double m;
    std::vector<Pass> passes;  // at least one, rising
};

// Tells for each point to which of its passes the measure belongs. In the order of their measures, the points follow each
// other along the line, or against it, with as few steps back as possible. Where that leaves a choice, the most even pace
// decides, with near passes preferred to remote ones, and then the first pass.
//
// It is the shortest path through layers, the passes of one point after those of another (Viterbi). A point takes as many
// steps as it has passes, times those of the point before it. Where no step need lead back, only passes count that allow it.
std::vector<size_t> PassesByMs(std::span<const MeasuredPoint> points, double lineLength, double tolerance);

}  // namespace ZEPH
