// An R-tree, packed into arrays, over the segments of a polycurve or over points: the index behind all relations,
// distances and hits.
//
// Neighbouring segments follow one another in the arrays, so that runs of them make good boxes as they stand: building
// takes one pass and no sorting (only parts and points are sorted, along a Hilbert curve). The tree holds boxes and
// indexes. Whoever asks brings the same view again that it was built from, wherever its arrays lie by then.

#pragma once

#include <cstdint>
#include <vector>

#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

class SegmentTree {
public:
    static constexpr uint32_t kFanOut = 8;

    struct Node {
        WKSEnvelope box;
        // Where the way through the segments begins and ends. When the box lies to the right of a point, these two tell
        // whether a ray from there crosses the way an odd number of times. Equal for whole rings, and for points.
        double startY, endY;
        uint32_t first;  // child, or element
        uint16_t count;
        bool isLeaf;
    };

    SegmentTree() = default;  // over nothing
    explicit SegmentTree(const PolycurveView& view, const Tolerances& tolerances);
    explicit SegmentTree(std::span<const WKSPoint> points);

    bool IsEmpty() const { return nodes_.empty(); }
    const Node& Root() const { return nodes_.back(); }
    std::span<const Node> Children(const Node& node) const { return {nodes_.data() + node.first, node.count}; }

    // The elements of a leaf stand at consecutive positions. An element is the index of a point, or of the vertex that a
    // segment starts at.
    uint32_t ElementAt(uint32_t position) const { return order_.empty() ? position : order_[position]; }

    size_t BytesInUse() const { return nodes_.capacity() * sizeof(Node) + order_.capacity() * sizeof(uint32_t); }

private:
    Node Above(uint32_t first, uint32_t count) const;
    void Raise(size_t levelStart);

    std::vector<Node> nodes_;  // the root stands last
    std::vector<uint32_t> order_;
};

// Indexes in the order in which a Hilbert curve passes the points, or the centres of the boxes. Points that are very near
// each other come by their coordinates, so that the order is theirs alone.
std::vector<uint32_t> HilbertOrder(std::span<const WKSPoint> points);
std::vector<uint32_t> HilbertOrder(std::span<const WKSEnvelope> boxes);

}  // namespace ZEPH
