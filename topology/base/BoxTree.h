// A tree over the boxes of things in a row, of which neighbours lie near each other. It finds all pairs whose boxes meet
// in n log n steps for things that do not crowd.

#pragma once

#include <bit>
#include <span>
#include <vector>

#include "topology/base/Arrays.h"
#include "topology/base/ZOrder.h"

namespace ZEPH::topology {

class BoxTree {
public:
    // The boxes have to stay.
    void Build(std::span<const Box> boxes) {
        boxes_ = boxes;
        leaves_ = std::bit_ceil((boxes.size() + kLeaf - 1) / kLeaf);
        nodes_.assign(2 * leaves_, Box::Empty());
        for (size_t i = 0; i < boxes.size(); ++i) nodes_[leaves_ + i / kLeaf].Add(boxes[i]);
        for (size_t node = leaves_; --node > 0;) {
            nodes_[node] = nodes_[2 * node];
            nodes_[node].Add(nodes_[2 * node + 1]);
        }
    }

    // Whether test(i, j), i < j, holds for all pairs of boxes that meet. It ends with the first for which it does not.
    template <class Test>
    bool AllPairs(Test&& test) const {
        return TestWithin(1, test);
    }

    template <class Visit>
    void ForEachPair(Visit&& visit) const {
        AllPairs([&](uint32_t i, uint32_t j) {
            visit(i, j);
            return true;
        });
    }

    // Calls visit(i) for each box that meets the given one.
    template <class Visit>
    void ForEachNear(const Box& box, Visit&& visit, size_t node = 1) const {
        if (!nodes_[node].Meets(box)) return;
        if (node < leaves_) {
            ForEachNear(box, visit, 2 * node);
            return ForEachNear(box, visit, 2 * node + 1);
        }
        for (uint32_t i = First(node); i < End(node); ++i) {
            if (boxes_[i].Meets(box)) visit(i);
        }
    }

private:
    static constexpr uint32_t kLeaf = 4;  // boxes

    uint32_t First(size_t leaf) const { return static_cast<uint32_t>(leaf - leaves_) * kLeaf; }
    uint32_t End(size_t leaf) const { return std::min(First(leaf) + kLeaf, static_cast<uint32_t>(boxes_.size())); }

    template <class Test>
    bool TestWithin(size_t node, Test&& test) const {
        if (node < leaves_) {
            return TestWithin(2 * node, test) && TestWithin(2 * node + 1, test) &&
                   TestBetween(2 * node, 2 * node + 1, test);
        }
        for (uint32_t i = First(node); i < End(node); ++i) {
            for (uint32_t j = i + 1; j < End(node); ++j) {
                if (boxes_[i].Meets(boxes_[j]) && !test(i, j)) return false;
            }
        }
        return true;
    }

    template <class Test>
    bool TestBetween(size_t node, size_t later, Test&& test) const {
        if (!nodes_[node].Meets(nodes_[later])) return true;
        if (node < leaves_) {
            return TestBetween(2 * node, 2 * later, test) && TestBetween(2 * node, 2 * later + 1, test) &&
                   TestBetween(2 * node + 1, 2 * later, test) && TestBetween(2 * node + 1, 2 * later + 1, test);
        }
        for (uint32_t i = First(node); i < End(node); ++i) {
            if (!boxes_[i].Meets(nodes_[later])) continue;
            for (uint32_t j = First(later); j < End(later); ++j) {
                if (boxes_[i].Meets(boxes_[j]) && !test(i, j)) return false;
            }
        }
        return true;
    }

    std::span<const Box> boxes_;
    size_t leaves_ = 0;       // a power of two
    std::vector<Box> nodes_;  // of node 1, all; those of node n are 2n and 2n + 1, and leaves come last
};

// The same for things that come in any order, such as the sides of many rings.
class ScatteredBoxTree {
public:
    void Build(std::span<const Box> boxes) {
        std::vector<GridPoint> middles;
        middles.reserve(boxes.size());
        for (const Box& box : boxes) middles.push_back({std::midpoint(box.x0, box.x1), std::midpoint(box.y0, box.y1)});
        order_ = ZOrderOf(middles);
        MakeRoom(sorted_, boxes.size());
        for (const uint32_t i : order_) sorted_.push_back(boxes[i]);
        tree_.Build(sorted_);
    }

    // In no order.
    template <class Test>
    bool AllPairs(Test&& test) const {
        return tree_.AllPairs([&](uint32_t i, uint32_t j) { return test(order_[i], order_[j]); });
    }
    template <class Visit>
    void ForEachPair(Visit&& visit) const {
        tree_.ForEachPair([&](uint32_t i, uint32_t j) { visit(order_[i], order_[j]); });
    }
    template <class Visit>
    void ForEachNear(const Box& box, Visit&& visit) const {
        tree_.ForEachNear(box, [&](uint32_t i) { visit(order_[i]); });
    }

private:
    std::vector<uint32_t> order_;
    std::vector<Box> sorted_;
    BoxTree tree_;
};

}  // namespace ZEPH::topology
