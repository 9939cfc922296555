/*
 * Builds a binary tree over boxes by halving the pieces at the median of their centres, then works
 * out the boxes of the nodes in a second pass. The centres are reordered in place, so that a node
 * owns one unbroken run of them. Their final order, reduced to piece numbers, is what the leaves
 * point into.
 */
#include "math/search/BoxTreeZ.h"

namespace ZEPH {

namespace {

struct PieceCenter {
    std::array<double, 3> at;
    uint32_t piece;
};

}  // namespace

// A box without heights stands at 0, so that every comparison has an answer.
static PieceCenter CenterOf(const WKSEnvelopeZ& box, uint32_t piece) {
    const auto orZero = [](double value) { return HasValue(value) ? value : 0; };
    // The sums are twice the centre, which changes no comparison.
    return {{orZero(box.xMin + box.xMax), orZero(box.yMin + box.yMax), orZero(box.zMin + box.zMax)}, piece};
}

// Needs at least one centre. Between equal sides, x goes before y and y before z.
static size_t LongestSide(std::span<const PieceCenter> centers) {
    std::array<double, 3> low = centers[0].at, high = low;
    for (const PieceCenter& center : centers) {
        for (size_t side = 0; side < 3; ++side) {
            low[side] = std::min(low[side], center.at[side]);
            high[side] = std::max(high[side], center.at[side]);
        }
    }
    const double width = high[0] - low[0], depth = high[1] - low[1], height = high[2] - low[2];
    return width >= depth && width >= height ? 0 : depth >= height ? 1 : 2;
}

// Nodes are made from the root down, and get their boxes from the leaves up.
BoxTreeZ::BoxTreeZ(std::vector<WKSEnvelopeZ> boxes) : boxes_(std::move(boxes)) {
    if (boxes_.empty()) return;
    std::vector<PieceCenter> centers;
    centers.reserve(boxes_.size());
    for (const WKSEnvelopeZ& box : boxes_) centers.push_back(CenterOf(box, static_cast<uint32_t>(centers.size())));

    const auto build = [&](const auto& self, uint32_t node, uint32_t first, uint32_t end) -> void {
        // Five pieces become leaves of two and three. As nothing below five is halved, no leaf is
        // empty, and a count of 0 is free to mark a node with children.
        if (end - first <= kLeafSize) {
            nodes_[node] = {kEmptyEnvelopeZ, first, end - first};
            return;
        }
        const std::span own = std::span(centers).subspan(first, end - first);
        const auto middle = static_cast<uint32_t>(own.size() / 2);
        // Halving needs no full sorting, just the smaller centres before the middle one. The side
        // is chosen once, before the centres move.
        std::ranges::nth_element(own, own.begin() + middle, {},
                                 [side = LongestSide(own)](const PieceCenter& center) { return center.at[side]; });
        const auto children = static_cast<uint32_t>(nodes_.size());
        nodes_[node] = {kEmptyEnvelopeZ, children, 0};
        // Growing may move the nodes, so they are passed on by index and not by reference.
        nodes_.resize(children + 2);
        self(self, children, first, first + middle);
        self(self, children + 1, first + middle, end);
    };
    nodes_.reserve(boxes_.size());
    nodes_.emplace_back();
    build(build, 0, 0, static_cast<uint32_t>(boxes_.size()));

    order_.reserve(centers.size());
    for (const PieceCenter& center : centers) order_.push_back(center.piece);
    for (size_t i = nodes_.size(); i-- > 0;) {  // children stand behind their parents
        Node& node = nodes_[i];
        if (node.IsLeaf()) {
            for (const uint32_t piece : Pieces(node)) node.box = Union(node.box, boxes_[piece]);
        } else {
            node.box = Union(Children(node)[0].box, Children(node)[1].box);
        }
    }
}

}  // namespace ZEPH
