// Where a geometry keeps the tree over its segments for the questions to come.

#pragma once

#include <atomic>
#include <memory>

#include "math/search/SegmentTree.h"

namespace ZEPH {

// Several threads may ask for the tree at once. Reset belongs to changes of the geometry, which nobody may ask
// meanwhile. Copies start without a tree.
class TreeSlot {
public:
    TreeSlot() = default;
    TreeSlot(const TreeSlot&) {}
    TreeSlot& operator=(const TreeSlot&) {
        Reset();
        return *this;
    }
    ~TreeSlot() { Reset(); }

    const SegmentTree& For(const PolycurveView& view, const Tolerances& tolerances) {
        const SegmentTree* tree = tree_.load(std::memory_order_acquire);
        if (tree) return *tree;
        auto made = std::make_unique<const SegmentTree>(view, tolerances);
        return tree_.compare_exchange_strong(tree, made.get(), std::memory_order_acq_rel) ? *made.release() : *tree;
    }

    void Reset() noexcept { delete tree_.exchange(nullptr, std::memory_order_acq_rel); }

    size_t BytesInUse() const {
        const SegmentTree* const tree = tree_.load(std::memory_order_acquire);
        return tree ? sizeof *tree + tree->BytesInUse() : 0;
    }

private:
    std::atomic<const SegmentTree*> tree_ = nullptr;
};

}  // namespace ZEPH
