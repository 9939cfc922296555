// Segments as the edges of a network. They meet where their ends have the same coordinates, and nowhere else.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH::operators {

class EdgeNetwork {
public:
    // An end of an edge: twice the edge's number for where it starts, and one more for where it ends.
    using End = uint32_t;

    EdgeNetwork() = default;
    // Sorts the ends: n log n.
    explicit EdgeNetwork(PolycurveData lines);

    const PolycurveData& Lines() const { return lines_; }
    size_t EdgeCount() const { return vertices_.size(); }
    // Edges run to greater x, or if upright, to greater y, and come in the order of where they start.
    AnySegment ShapeOf(uint32_t edge) const;
    SegmentAttributeBlock ValuesOf(uint32_t edge) const;

    // The next end at the same node, clockwise. The only one is its own next.
    End NextAtNode(End end) const { return next_[end]; }
    bool IsFree(End end) const { return next_[end] == end; }
    // The end of an edge that begins or ends at a vertex of the lines.
    End EndAt(size_t edgeVertex, bool atTo) const;

private:
    bool IsTurned(uint32_t edge) const { return isTurned_[edge]; }
    PolySegment SegmentOf(uint32_t edge) const { return SegmentFrom(lines_.View(), vertices_[edge]); }
    void LinkEnds();

    PolycurveData lines_;
    std::vector<uint32_t> vertices_;  // by edge: where its segment starts in the lines
    std::vector<bool> isTurned_;      // the edge runs against its segment
    std::vector<End> next_;
};

}  // namespace ZEPH::operators
