// Points with measures on a line that comes by some of them several times, as buses do.

#pragma once

#include <span>
#include <vector>

namespace ZEPH {

struct MeasuredPoint {
    double m;
    std::vector<double> passes;  // distances along the line, at least one, rising
};

struct ChosenPasses {
    std::vector<size_t> passes;  // by point
    size_t conflicts = 0;        // steps back, or 1 if different measures all lie at one position
};

// Tells for each point to which of its passes the measure belongs. In the order of their measures, the points follow each
// other along the line, or against it, with as few steps back as possible. Where that leaves a choice, the most even pace
// decides, and then the first pass.
//
// It is the shortest path through layers, the passes of one point after those of another (Viterbi). A point takes as many
// steps as it has passes, times those of the point before it. Where no step need lead back, only passes count that allow it.
ChosenPasses PassesByMs(std::span<const MeasuredPoint> points, double lineLength, double tolerance);

}  // namespace ZEPH
