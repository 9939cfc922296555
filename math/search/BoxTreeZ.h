// A tree of boxes in space over pieces in a row, and the walk through two such trees towards the nearest pairs.
//
//     VisitNearPairs(treeA, treeB, limit, [&](uint32_t i, uint32_t k, double limit) { ...; return newLimit; });
//
// Neighbours in the row should lie near each other. With n pieces on each side, the walk takes about n log n steps.

#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "math/base/Envelopes.h"

namespace ZEPH {

class BoxTreeZ {
public:
    static constexpr uint32_t kFanOut = 8;

    struct Node {
        WKSEnvelopeZ box;
        uint32_t first;  // child, or piece
        uint16_t count;
        bool isLeaf;
    };

    explicit BoxTreeZ(std::vector<WKSEnvelopeZ> boxes);

    bool IsEmpty() const { return nodes_.empty(); }
    const Node& Root() const { return nodes_.back(); }
    std::span<const Node> Children(const Node& node) const { return {nodes_.data() + node.first, node.count}; }
    const WKSEnvelopeZ& BoxOf(uint32_t piece) const { return boxes_[piece]; }

private:
    std::vector<WKSEnvelopeZ> boxes_;
    std::vector<Node> nodes_;  // the root stands last
};

template <class Measure>
class NearPairWalk {
public:
    NearPairWalk(const BoxTreeZ& a, const BoxTreeZ& b, double limit, Measure& measure)
        : a_(a), b_(b), limit_(limit), measure_(measure) {}

    void Visit(const BoxTreeZ::Node& a, const BoxTreeZ::Node& b) {
        if (a.isLeaf && b.isLeaf) return Compare(a, b);
        // Of the two, the larger one is opened, and its children are visited from the nearest on.
        const bool openA = !a.isLeaf && (b.isLeaf || SizeOf(a) >= SizeOf(b));
        const BoxTreeZ::Node& closed = openA ? b : a;
        std::array<std::pair<double, const BoxTreeZ::Node*>, BoxTreeZ::kFanOut> entries;
        size_t count = 0;
        for (const BoxTreeZ::Node& child : openA ? a_.Children(a) : b_.Children(b)) {
            entries[count++] = {Distance(child.box, closed.box), &child};
        }
        std::sort(entries.begin(), entries.begin() + static_cast<ptrdiff_t>(count));
        for (size_t i = 0; i < count && entries[i].first <= limit_; ++i) {
            openA ? Visit(*entries[i].second, b) : Visit(a, *entries[i].second);
        }
    }

private:
    static double SizeOf(const BoxTreeZ::Node& node) {
        return std::max({node.box.xMax - node.box.xMin, node.box.yMax - node.box.yMin, node.box.zMax - node.box.zMin});
    }

    void Compare(const BoxTreeZ::Node& a, const BoxTreeZ::Node& b) {
        for (uint32_t i = a.first; i < a.first + a.count; ++i) {
            if (Distance(a_.BoxOf(i), b.box) > limit_) continue;
            for (uint32_t k = b.first; k < b.first + b.count; ++k) {
                if (Distance(a_.BoxOf(i), b_.BoxOf(k)) <= limit_) limit_ = measure_(i, k, limit_);
            }
        }
    }

    const BoxTreeZ &a_, &b_;
    double limit_;
    Measure& measure_;
};

// Calls measure(i, k, limit) for pairs of pieces whose boxes lie within the limit. It answers with the limit from then on;
// a negative one ends the walk.
template <class Measure>
void VisitNearPairs(const BoxTreeZ& a, const BoxTreeZ& b, double limit, Measure&& measure) {
    if (a.IsEmpty() || b.IsEmpty()) return;
    NearPairWalk<std::remove_reference_t<Measure>>(a, b, limit, measure).Visit(a.Root(), b.Root());
}

}  // namespace ZEPH
