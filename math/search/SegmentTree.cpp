/*
 * Builds the packed tree bottom up: leaves over runs of up to eight segments or points, then
 * levels of nodes over up to eight nodes each, until one root stands last. Segments keep their own
 * order, and each part gets a subtree whose root is set aside, so that the part roots can be
 * placed side by side along a Hilbert curve and be joined in turn. Points are first ordered along
 * such a curve, and the leaves then refer to positions in that order.
 */
#include "math/search/SegmentTree.h"

#include <algorithm>
#include <numeric>

namespace ZEPH {

// Where a Hilbert curve over 2^16 by 2^16 cells passes the cell.
static uint32_t HilbertIndex(uint32_t x, uint32_t y) {
    uint32_t index = 0;
    for (uint32_t side = 1u << 15; side > 0; side /= 2) {
        const bool right = x & side, upper = y & side;
        // The curve passes the four quadrants as lower left 0, upper left 1, upper right 2 and
        // lower right 3. Each quadrant passed before this one counts with all its side * side
        // cells.
        index += side * side * ((3 * right) ^ static_cast<uint32_t>(upper));
        // Within the lower quadrants the curve runs turned, so the coordinates are turned to
        // match. The complement flips higher bits too, but those have been read already.
        if (!upper) {
            if (right) {
                x = ~x;
                y = ~y;
            }
            std::swap(x, y);
        }
    }
    return index;
}

// The indexes are the lower half of each key, and the cells the upper one.
template <class CenterOf>
static std::vector<uint64_t> HilbertKeys(size_t count, const WKSEnvelope& extent, CenterOf&& centerOf) {
    // One scale for both axes keeps the cells square. The lower bound avoids a division by zero
    // where all centres coincide, and they then all fall into cell 0.
    const double scale = 65535 / std::max(MaxDimension(extent), 1e-300);
    std::vector<uint64_t> keys(count);
    for (size_t i = 0; i < count; ++i) {
        const WKSPoint center = centerOf(i);
        const auto cell = [&](double value) {
            const double position = scale * value;
            // The comparisons also fail for NaN, which must not reach the cast to an integer.
            return position >= 0 && position <= 65535 ? static_cast<uint32_t>(position) : 0;
        };
        keys[i] = uint64_t{HilbertIndex(cell(center.x - extent.xMin), cell(center.y - extent.yMin))} << 32 | i;
    }
    std::sort(keys.begin(), keys.end());
    return keys;
}
template <class CenterOf>
static std::vector<uint32_t> HilbertOrder(size_t count, const WKSEnvelope& extent, CenterOf&& centerOf) {
    const std::vector<uint64_t> keys = HilbertKeys(count, extent, centerOf);
    // The narrowing to 32 bits drops the cell and leaves the index.
    return {keys.begin(), keys.end()};
}

std::vector<uint32_t> HilbertOrder(std::span<const WKSPoint> points) {
    std::vector<uint64_t> keys = HilbertKeys(points.size(), EnvelopeOf(points), [&](size_t i) { return points[i]; });
    const auto comesFirst = [&](uint64_t a, uint64_t b) {
        const WKSPoint &p = points[static_cast<uint32_t>(a)], &q = points[static_cast<uint32_t>(b)];
        return p == q ? a < b : LexicographicLess(p, q);
    };
    // Keys of one cell stand in the order of their indexes so far. Sorting each such run by
    // coordinates makes the result independent of the order in which the points came, and only
    // equal points still go by index.
    for (size_t first = 0, end; first < keys.size(); first = end) {
        for (end = first + 1; end < keys.size() && keys[end] >> 32 == keys[first] >> 32;) ++end;
        if (end > first + 1) std::sort(keys.begin() + first, keys.begin() + end, comesFirst);
    }
    return {keys.begin(), keys.end()};
}
std::vector<uint32_t> HilbertOrder(std::span<const WKSEnvelope> boxes) {
    WKSEnvelope extent = kEmptyEnvelope;
    for (const WKSEnvelope& box : boxes) extent = Union(extent, box);
    return HilbertOrder(boxes.size(), extent, [&](size_t i) { return Center(boxes[i]); });
}

static void Widen(WKSEnvelope& box, const WKSEnvelope& other) {
    box.xMin = std::min(box.xMin, other.xMin);
    box.yMin = std::min(box.yMin, other.yMin);
    box.xMax = std::max(box.xMax, other.xMax);
    box.yMax = std::max(box.yMax, other.yMax);
}

// The nodes follow one another on one way, or are whole parts.
SegmentTree::Node SegmentTree::Above(uint32_t first, uint32_t count) const {
    // The copy of the first child brings its startY along, so that with the endY of the last child
    // the node spans the whole way.
    Node node = nodes_[first];
    for (uint32_t i = 1; i < count; ++i) Widen(node.box, nodes_[first + i].box);
    node.endY = nodes_[first + count - 1].endY;
    node.first = first;
    node.count = static_cast<uint16_t>(count);
    node.isLeaf = false;
    return node;
}

// Adds levels until a single node stands above all that begin at `levelStart`.
void SegmentTree::Raise(size_t levelStart) {
    while (nodes_.size() - levelStart > 1) {
        // Fixed before the loop, as the new nodes go into the same array. 100 leaves get 13 nodes
        // above them, then 2, then 1; a single leaf is its own root.
        const size_t levelEnd = nodes_.size();
        for (size_t first = levelStart; first < levelEnd; first += kFanOut) {
            const auto count = static_cast<uint32_t>(std::min<size_t>(kFanOut, levelEnd - first));
            nodes_.push_back(Above(static_cast<uint32_t>(first), count));
        }
        levelStart = levelEnd;
    }
}

SegmentTree::SegmentTree(const PolycurveView& view, const Tolerances& tolerances) {
    // The leaves take about an eighth of the points, and all levels together about a seventh.
    nodes_.reserve(view.points.size() / 6 + 4);
    std::vector<Node> parts;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const size_t levelStart = nodes_.size(), end = view.PartEnd(part);
        // A part of n vertices has n - 1 segments, so 20 vertices make leaves of 8, 8 and 3. Parts
        // with fewer than two vertices get none.
        for (size_t first = view.PartStart(part); first + 1 < end; first += kFanOut) {
            const size_t count = std::min<size_t>(kFanOut, end - 1 - first);
            const WKSPoint* const points = &view.points[first];
            WKSEnvelope box{points[0].x, points[0].y, points[0].x, points[0].y};
            // A run of `count` segments has one vertex more, which the next leaf shares.
            for (size_t i = 1; i <= count; ++i) Widen(box, {points[i].x, points[i].y, points[i].x, points[i].y});
            nodes_.push_back(
                {box, points[0].y, points[count].y, static_cast<uint32_t>(first), static_cast<uint16_t>(count), true});
        }
        if (view.HasCurves()) {
            // A curve can bulge out beyond its end points. The leaf has to grow before Raise,
            // which copies the boxes upwards.
            for (const CurveRecord& curve : view.CurvesFrom(view.PartStart(part), end)) {
                const size_t start = view.CurveStart(curve);
                const PolySegment segment{view.points[start], view.points[start + 1], &curve};
                Node& leaf = nodes_[levelStart + (start - view.PartStart(part)) / kFanOut];
                leaf.box =
                    Union(leaf.box, VisitCore(segment, tolerances, [](const auto& core) { return core.Envelope(); }));
            }
        }
        if (nodes_.size() == levelStart) continue;
        Raise(levelStart);
        if (view.PartCount() == 1) return;
        // Children must stand next to each other, so the root of the part leaves the array until
        // all parts are built.
        parts.push_back(nodes_.back());
        nodes_.pop_back();
    }
    if (parts.empty()) return;
    std::vector<WKSEnvelope> boxes(parts.size());
    std::ranges::transform(parts, boxes.begin(), &Node::box);
    const size_t levelStart = nodes_.size();
    for (const uint32_t part : HilbertOrder(boxes)) {
        nodes_.push_back(parts[part]);
        nodes_.back().endY = nodes_.back().startY = 0;  // a ray crosses a whole ring an even number of times
    }
    Raise(levelStart);
}

SegmentTree::SegmentTree(std::span<const WKSPoint> points) {
    if (points.empty()) return;
    const WKSEnvelope extent = EnvelopeOf(points);
    order_ = HilbertOrder(points.size(), extent, [&](size_t i) { return points[i]; });
    // No search can meet a point that is not there.
    std::erase_if(order_, [&](uint32_t i) { return ZEPH::IsEmpty(points[i]); });
    for (size_t first = 0; first < order_.size(); first += kFanOut) {
        const size_t count = std::min<size_t>(kFanOut, order_.size() - first);
        const WKSPoint& start = points[order_[first]];
        WKSEnvelope box{start.x, start.y, start.x, start.y};
        for (size_t i = 1; i < count; ++i) {
            const WKSPoint& p = points[order_[first + i]];
            Widen(box, {p.x, p.y, p.x, p.y});
        }
        nodes_.push_back({box, 0, 0, static_cast<uint32_t>(first), static_cast<uint16_t>(count), true});
    }
    Raise(0);
}

}  // namespace ZEPH
