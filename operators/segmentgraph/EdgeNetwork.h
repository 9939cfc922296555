// Segments as the edges of a network. They meet along their line, and at vertices where some line ends: two that only
// pass through the same vertex do not meet there.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "math/search/SegmentTree.h"

namespace ZEPH::operators {

class EdgeNetwork {
public:
    // An end of an edge: twice the edge's number for where it starts, and one more for where it ends.
    using End = uint32_t;

    enum class Lines : uint8_t {
        Arcs,    // which have nothing in common but their ends
        Routes,  // which may end at any vertex of another one
    };

    EdgeNetwork() = default;
    // Sorts the edges: n log n.
    EdgeNetwork(PolycurveData lines, Lines kind);

    const PolycurveData& Data() const { return lines_; }
    size_t EdgeCount() const { return vertices_.size(); }
    // Edges run to greater x, or if upright, to greater y, and come in the order of where they start.
    AnySegment ShapeOf(uint32_t edge) const;
    SegmentAttributeBlock ValuesOf(uint32_t edge) const;
    // The edges nearest to a point, and perhaps some that are nearly as near. Never none. Costs about the logarithm of the count.
    std::vector<uint32_t> EdgesAbout(const WKSPoint& p) const;

    // The next end at the same node, clockwise. The only one is its own next.
    End NextAtNode(End end) const { return next_[end]; }
    bool IsFree(End end) const { return next_[end] == end; }
    // The end of the edge that begins at a vertex of the lines.
    End EndAt(size_t edgeVertex, bool atTo) const {
        const uint32_t edge = edges_[edgeVertex];
        return 2 * edge + (atTo != IsTurned(edge));
    }

private:
    struct EndAtPoint {
        WKSPoint point;
        End end;
    };

    bool IsTurned(uint32_t edge) const { return isTurned_[edge]; }
    PolySegment SegmentOf(uint32_t edge) const { return SegmentFrom(lines_.View(), vertices_[edge]); }
    void LinkAlongLines();
    std::vector<EndAtPoint> EndsAtNodes(Lines kind) const;
    void LinkStars(std::vector<EndAtPoint> ends);

    PolycurveData lines_;
    std::vector<uint32_t> vertices_;  // by edge: where its segment starts in the lines
    std::vector<uint32_t> edges_;     // the other way round
    std::vector<bool> isTurned_;      // the edge runs against its segment
    std::vector<End> next_;
    SegmentTree tree_;
};

}  // namespace ZEPH::operators
