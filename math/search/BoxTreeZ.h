// An R-tree in space over pieces of any kind, which callers know by their numbers: the nearest pieces, those in the way
// of a ray, and the nearest pairs of two trees, without looking at all of them.
//
//     tree.VisitNear(limit, [&](const WKSEnvelopeZ& box) { return ...; }, [&](uint32_t i, double limit) { ... });
//     VisitNearPairs(treeA, treeB, limit, [&](uint32_t i, uint32_t k, double limit) { ...; return newLimit; });
//
// The pieces may come in any order: each node halves them along its longest side. Making the tree takes n log n steps,
// a search for one point mostly log n.

#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "math/base/Envelopes.h"

namespace ZEPH {

class BoxTreeZ {
public:
    struct Node {
        WKSEnvelopeZ box;
        uint32_t first;  // of its pieces in the tree's order; or of its two children, which are neighbours
        uint32_t count;  // of pieces; 0 for a node with children
        bool IsLeaf() const { return count > 0; }
    };

    explicit BoxTreeZ(std::vector<WKSEnvelopeZ> boxes);

    bool IsEmpty() const { return nodes_.empty(); }
    const Node& Root() const { return nodes_.front(); }
    std::span<const Node, 2> Children(const Node& node) const {
        return std::span<const Node, 2>(&nodes_[node.first], 2);
    }
    std::span<const uint32_t> Pieces(const Node& leaf) const { return {&order_[leaf.first], leaf.count}; }
    const WKSEnvelopeZ& BoxOf(uint32_t piece) const { return boxes_[piece]; }

    // Calls visit(piece) for those in boxes for which isWanted(box) holds.
    template <class IsWanted, class Visit>
    void ForEach(IsWanted&& isWanted, Visit&& visit) const {
        if (!IsEmpty()) ForEachBelow(Root(), isWanted, visit);
    }

    // Calls measure(piece, limit) for pieces whose boxes lie within the limit, roughly the nearest ones first. It answers
    // with the limit from then on; a negative one ends the search. No piece may be nearer than distanceOf(its box).
    template <class DistanceOf, class Measure>
    void VisitNear(double limit, DistanceOf&& distanceOf, Measure&& measure) const {
        if (!IsEmpty() && distanceOf(Root().box) <= limit) VisitNearBelow(Root(), limit, distanceOf, measure);
    }

private:
    static constexpr uint32_t kLeafSize = 4;

    template <class IsWanted, class Visit>
    void ForEachBelow(const Node& node, IsWanted& isWanted, Visit& visit) const {
        if (!isWanted(node.box)) return;
        if (!node.IsLeaf()) {
            for (const Node& child : Children(node)) ForEachBelow(child, isWanted, visit);
            return;
        }
        for (const uint32_t piece : Pieces(node)) {
            if (isWanted(boxes_[piece])) visit(piece);
        }
    }

    template <class DistanceOf, class Measure>
    void VisitNearBelow(const Node& node, double& limit, DistanceOf& distanceOf, Measure& measure) const {
        if (node.IsLeaf()) {
            for (const uint32_t piece : Pieces(node)) {
                if (distanceOf(boxes_[piece]) <= limit) limit = measure(piece, limit);
            }
            return;
        }
        const auto children = Children(node);
        const double distances[] = {distanceOf(children[0].box), distanceOf(children[1].box)};
        const size_t nearer = distances[1] < distances[0];
        for (const size_t i : {nearer, 1 - nearer}) {
            if (distances[i] <= limit) VisitNearBelow(children[i], limit, distanceOf, measure);
        }
    }

    std::vector<WKSEnvelopeZ> boxes_;  // by piece
    std::vector<uint32_t> order_;
    std::vector<Node> nodes_;  // the root stands first
};

template <class DistanceOf, class Measure>
class NearPairWalk {
public:
    NearPairWalk(const BoxTreeZ& a, const BoxTreeZ& b, double limit, DistanceOf& distanceOf, Measure& measure)
        : a_(a), b_(b), limit_(limit), distanceOf_(distanceOf), measure_(measure) {}

    void Visit(const BoxTreeZ::Node& a, const BoxTreeZ::Node& b) {
        if (a.IsLeaf() && b.IsLeaf()) return Compare(a, b);
        // Of the two, the larger one is opened, and its nearer child is visited first.
        const bool opensA = !a.IsLeaf() && (b.IsLeaf() || SizeOf(a) >= SizeOf(b));
        const auto children = opensA ? a_.Children(a) : b_.Children(b);
        const WKSEnvelopeZ& other = opensA ? b.box : a.box;
        const double distances[] = {distanceOf_(children[0].box, other), distanceOf_(children[1].box, other)};
        const size_t nearer = distances[1] < distances[0];
        for (const size_t i : {nearer, 1 - nearer}) {
            if (distances[i] <= limit_) opensA ? Visit(children[i], b) : Visit(a, children[i]);
        }
    }

private:
    static double SizeOf(const BoxTreeZ::Node& node) {
        return std::max({node.box.xMax - node.box.xMin, node.box.yMax - node.box.yMin, node.box.zMax - node.box.zMin});
    }

    void Compare(const BoxTreeZ::Node& a, const BoxTreeZ::Node& b) {
        for (const uint32_t i : a_.Pieces(a)) {
            if (distanceOf_(a_.BoxOf(i), b.box) > limit_) continue;
            for (const uint32_t k : b_.Pieces(b)) {
                if (distanceOf_(a_.BoxOf(i), b_.BoxOf(k)) <= limit_) limit_ = measure_(i, k, limit_);
            }
        }
    }

    const BoxTreeZ &a_, &b_;
    double limit_;
    DistanceOf& distanceOf_;
    Measure& measure_;
};

// Calls measure(i, k, limit) for pairs of pieces whose boxes lie within the limit. It answers with the limit from then on;
// a negative one ends the walk. No pieces may be nearer to each other than distanceOf(their boxes).
template <class DistanceOf, class Measure>
void VisitNearPairs(const BoxTreeZ& a, const BoxTreeZ& b, double limit, DistanceOf&& distanceOf, Measure&& measure) {
    if (a.IsEmpty() || b.IsEmpty()) return;
    using Walk = NearPairWalk<std::remove_reference_t<DistanceOf>, std::remove_reference_t<Measure>>;
    Walk(a, b, limit, distanceOf, measure).Visit(a.Root(), b.Root());
}
template <class Measure>
void VisitNearPairs(const BoxTreeZ& a, const BoxTreeZ& b, double limit, Measure&& measure) {
    const auto inSpace = [](const WKSEnvelopeZ& p, const WKSEnvelopeZ& q) { return Distance(p, q); };
    VisitNearPairs(a, b, limit, inSpace, measure);
}

}  // namespace ZEPH
