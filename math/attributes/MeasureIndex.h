// Finds the segments of a polycurve that have a measure (M) from a range, in order along the way: a tree of ranges over
// the segments as they follow each other. Measures may rise and fall as they like. A query takes logarithmic time for each
// stretch that it finds; making the tree, linear time and an eighth of the memory that the measures have.

#pragma once

#include <span>
#include <vector>

namespace ZEPH {

class MeasureIndex {
public:
    // One measure for each vertex. Segment i runs from vertex i to the next one, between parts too.
    explicit MeasureIndex(std::span<const double> ms);

    // Where one end lacks a measure, the other one's is all that the segment has.
    std::vector<size_t> SegmentsWithin(std::span<const double> ms, double low, double high) const;

private:
    static constexpr size_t kFanOut = 16;

    struct Range {
        double low, high;
        bool Meets(double first, double last) const { return low <= last && high >= first; }
    };
    std::vector<std::vector<Range>> levels_;  // the first one over the segments
};

// The same without an index.
std::vector<size_t> SegmentsWithin(std::span<const double> ms, double low, double high);

}  // namespace ZEPH
