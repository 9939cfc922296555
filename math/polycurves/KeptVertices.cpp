#include "math/polycurves/KeptVertices.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <utility>

#include "math/base/ConvexHull.h"
#include "math/base/Envelopes.h"
#include "math/base/Points.h"

namespace ZEPH {

namespace {

struct Farthest {
    uint32_t vertex = 0;  // 0: none has an offset
    double squaredOffset = 0;
};

// Looks for the vertex that is farthest from a segment. All offsets are compared times the length of the segment, so
// that the loop does not divide.
class Search {
public:
    Search(std::span<const WKSPoint> chain, uint32_t first, uint32_t last)
        : chain_(chain),
          a_(chain[first]),
          along_(chain[last] - a_),
          squaredLength_(SquaredLength(along_)),
          scale_(squaredLength_ > 0 ? squaredLength_ : 1) {
    }  // without a length there is only the distance from the point

    void Look(uint32_t vertex) { LookFrom(vertex, vertex + size_t{1}); }

    // At a whole stretch. What the loop finds stays in registers, which nearly halves its time.
    void LookFrom(size_t from, size_t to) {
        double greatest = greatest_;
        size_t farthest = farthest_;
        for (size_t i = from; i < to; ++i) {
            const double scaled = ScaledOffset(chain_[i]);
            if (scaled > greatest) {
                greatest = scaled;
                farthest = i;
            }
        }
        greatest_ = greatest;
        farthest_ = static_cast<uint32_t>(farthest);
    }

    bool CanBeIn(const WKSEnvelope& box) const {
        return std::max({ScaledOffset({box.xMin, box.yMin}), ScaledOffset({box.xMin, box.yMax}),
                         ScaledOffset({box.xMax, box.yMin}), ScaledOffset({box.xMax, box.yMax})}) > greatest_;
    }

    Farthest Result() const { return {farthest_, greatest_ / scale_}; }

private:
    double ScaledOffset(const WKSPoint& p) const {
        const WKSPoint to = p - a_;
        const double advance = Dot(to, along_);
        if (advance <= 0) return SquaredLength(to) * scale_;
        if (advance >= squaredLength_) return SquaredLength(to - along_) * scale_;
        const double side = Cross(along_, to);
        return side * side;
    }

    const std::span<const WKSPoint> chain_;
    const WKSPoint a_, along_;
    const double squaredLength_, scale_;
    double greatest_ = 0;
    uint32_t farthest_ = 0;
};

// A binary tree over the chain. The distance from a segment is a convex function: the farthest vertex of a node is a
// corner of its convex hull, and none is farther than the farthest corner of its box. Nodes keep hulls of a few corners,
// which combs have; where hulls have many, the boxes rule out most nodes.
class Tree {
public:
    explicit Tree(std::span<const WKSPoint> chain) : chain_(chain) {
        std::vector<Node> nodes;
        for (size_t first = 0; first < chain.size(); first += kLeaf) {
            Corners vertices(std::min(kLeaf, chain.size() - first));
            std::iota(vertices.begin(), vertices.end(), static_cast<uint32_t>(first));
            nodes.push_back({EnvelopeOf(chain.subspan(first, vertices.size())), HullOf(vertices)});
        }
        for (size_t size = kLeaf; !nodes.empty(); size *= 2) {
            std::vector<Node> above = nodes.size() > 1 ? NodesAbove(nodes) : std::vector<Node>();
            for (Node& node : nodes) {
                if (node.corners.size() > std::max<size_t>(size / 16, 12)) node.corners = {};
            }
            levels_.push_back(std::exchange(nodes, std::move(above)));
        }
    }

    void LookBetween(uint32_t first, uint32_t last, Search& search) const {
        Look(levels_.size() - 1, 0, first + 1, last, search);
    }

private:
    static constexpr size_t kLeaf = 16;
    using Corners = std::vector<uint32_t>;
    struct Node {
        WKSEnvelope box;
        Corners corners;  // none when there are more than it keeps
    };

    Corners HullOf(const Corners& candidates) const {
        std::vector<WKSPoint> points;
        for (const uint32_t i : candidates) points.push_back(chain_[i]);
        std::vector<int32_t> order(points.size());
        Corners corners(ConvexHull(points, order, 0));
        for (size_t i = 0; i < corners.size(); ++i) corners[i] = candidates[static_cast<size_t>(order[i])];
        return corners;
    }

    std::vector<Node> NodesAbove(const std::vector<Node>& below) const {
        std::vector<Node> nodes;
        for (size_t i = 0; i < below.size(); i += 2) {
            Node node = below[i];
            if (i + 1 < below.size()) {
                const Node& second = below[i + 1];
                node.box = Union(node.box, second.box);
                node.corners.insert(node.corners.end(), second.corners.begin(), second.corners.end());
                node.corners = HullOf(node.corners);
            }
            nodes.push_back(std::move(node));
        }
        return nodes;
    }

    void Look(size_t level, size_t index, size_t from, size_t to, Search& search) const {
        const size_t start = index * (kLeaf << level), end = std::min(start + (kLeaf << level), chain_.size());
        if (index >= levels_[level].size() || end <= from || to <= start) return;
        const Node& node = levels_[level][index];
        if (!search.CanBeIn(node.box)) return;
        if (from <= start && end <= to && !node.corners.empty()) {
            for (const uint32_t corner : node.corners) search.Look(corner);
        } else if (level == 0) {
            search.LookFrom(std::max(start, from), std::min(end, to));
        } else {
            Look(level - 1, 2 * index, from, to, search);
            Look(level - 1, 2 * index + 1, from, to, search);
        }
    }

    const std::span<const WKSPoint> chain_;
    std::vector<std::vector<Node>> levels_;  // from the leaves up
};

// Most lines are halved again and again, and a few looks at each vertex do. A comb loses one tooth after the other: then
// the tree pays.
class Chain {
public:
    explicit Chain(std::span<const WKSPoint> vertices) : vertices_(vertices) {}

    // Of the vertices between two, the one farthest from the line that joins these.
    Farthest FarthestBetween(uint32_t first, uint32_t last) {
        constexpr size_t kMostLooks = 64;
        Search search(vertices_, first, last);
        if (!tree_ && (looks_ += last - first) > kMostLooks * vertices_.size()) tree_.emplace(vertices_);
        if (tree_) {
            tree_->LookBetween(first, last, search);
        } else {
            search.LookFrom(first + size_t{1}, last);
        }
        return search.Result();
    }

    // These vertices, in order, and as many between them as it takes.
    std::vector<uint32_t> KeepThrough(std::span<const uint32_t> stops, double maxOffset) {
        const double limit = maxOffset > 0 ? maxOffset * maxOffset : 0;
        std::vector<uint32_t> kept{stops.front()}, ahead(stops.rbegin(), stops.rend() - 1);
        while (!ahead.empty()) {
            const Farthest found = FarthestBetween(kept.back(), ahead.back());
            if (found.squaredOffset > limit) {
                ahead.push_back(found.vertex);
            } else {
                kept.push_back(ahead.back());
                ahead.pop_back();
            }
        }
        return kept;
    }

private:
    std::span<const WKSPoint> vertices_;
    size_t looks_ = 0;
    std::optional<Tree> tree_;
};

// Of vertices equally far off, the first one counts. So the chain is always followed in the same direction.
std::vector<uint32_t> KeptOfOpen(std::span<const WKSPoint> vertices, double maxOffset) {
    const auto last = static_cast<uint32_t>(vertices.size() - 1);
    const std::vector<uint32_t> ends{0, last};
    if (!LexicographicLess(vertices.back(), vertices.front())) return Chain(vertices).KeepThrough(ends, maxOffset);
    const std::vector<WKSPoint> turned(vertices.rbegin(), vertices.rend());
    std::vector<uint32_t> kept = Chain(turned).KeepThrough(ends, maxOffset);
    std::ranges::reverse(kept);
    for (uint32_t& vertex : kept) vertex = last - vertex;
    return kept;
}

}  // namespace

std::vector<uint32_t> KeptVertices(std::span<const WKSPoint> vertices, double maxOffset) {
    if (vertices.size() < 2) return {};
    if (vertices.front() != vertices.back()) return KeptOfOpen(vertices, maxOffset);
    Chain chain(vertices);
    const auto last = static_cast<uint32_t>(vertices.size() - 1);
    const uint32_t opposite = chain.FarthestBetween(0, last).vertex;
    if (opposite == 0) return {};
    auto kept = chain.KeepThrough(std::vector<uint32_t>{0, opposite, last}, maxOffset);
    if (kept.size() > 3) return kept;
    // There and back is no ring. The vertex farthest from that line makes a triangle.
    const Farthest there = chain.FarthestBetween(0, opposite), back = chain.FarthestBetween(opposite, last);
    if (there.squaredOffset > back.squaredOffset) kept.insert(kept.begin() + 1, there.vertex);
    else if (back.squaredOffset > 0) kept.insert(kept.begin() + 2, back.vertex);
    return kept;
}

}  // namespace ZEPH
