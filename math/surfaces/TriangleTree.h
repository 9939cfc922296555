// A tree of boxes over the triangles of a surface: nearest points, rays and other surfaces without looking at every
// triangle. The triangles have to stay where they are.

#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "math/lines/Distances3D.h"
#include "zeph/Shapes.h"

namespace ZEPH {

inline Triangle3D CornersOf(const TriangleZ& t) { return {t.corners[0], t.corners[1], t.corners[2]}; }

class TriangleTree {
public:
    explicit TriangleTree(std::span<const TriangleZ> triangles);

    bool IsEmpty() const { return triangles_.empty(); }
    std::span<const TriangleZ> Triangles() const { return triangles_; }

    struct Nearest {
        size_t triangle;
        Distance3D found;  // `onSecond` lies on the surface
    };
    // Of all triangles the one with the least distance(corners) -> Distance3D. boxDistance(box) never exceeds the
    // distance of anything in the box. What is farther than the limit may be left out.
    template <class BoxDistance, class DistanceTo>
    Nearest FindNearest(BoxDistance&& boxDistance, DistanceTo&& distance,
                        double limit = std::numeric_limits<double>::infinity()) const;

    // Calls visit(index) for each triangle in boxes for which wanted(box) holds.
    template <class Wanted, class Visit>
    void ForEach(Wanted&& wanted, Visit&& visit) const;

private:
    struct Node {
        WKSEnvelopeZ box;
        uint32_t first, count;  // leaves: triangles in order_; others: the first of two neighbouring children, and 0
    };
    static constexpr uint32_t kLeafSize = 4;

    void Build(uint32_t node, uint32_t first, uint32_t end, std::vector<WKSPointZ>& centers);

    std::span<const TriangleZ> triangles_;
    std::vector<uint32_t> order_;
    std::vector<Node> nodes_;
};

// How far apart boxes are at least.
double BoxGap(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b);
WKSEnvelopeZ BoxOf(const TriangleZ& triangle);

// Where a ray first meets the surface. The direction has length 1.
std::optional<WKSPointZ> FirstHit(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                                  const Tolerances& tolerances);
// All places, in the order of the triangles. What two triangles share comes twice.
std::vector<WKSPointZ> AllHits(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                               const Tolerances& tolerances);

// Between two surfaces.
Distance3D DistanceBetween(const TriangleTree& first, const TriangleTree& second, const Tolerances& tolerances);

template <class BoxDistance, class DistanceTo>
TriangleTree::Nearest TriangleTree::FindNearest(BoxDistance&& boxDistance, DistanceTo&& distance, double limit) const {
    Nearest nearest{triangles_.size(), {limit, kEmptyPointZ, kEmptyPointZ}};
    struct Waiting {
        uint32_t node;
        double distance;
    };
    std::vector<Waiting> waiting;
    if (!nodes_.empty()) waiting.push_back({0, boxDistance(nodes_[0].box)});
    while (!waiting.empty()) {
        const Waiting next = waiting.back();
        waiting.pop_back();
        if (next.distance > nearest.found.distance) continue;
        const Node& node = nodes_[next.node];
        if (node.count == 0) {  // the nearer one is looked at first
            Waiting a{node.first, boxDistance(nodes_[node.first].box)};
            Waiting b{node.first + 1, boxDistance(nodes_[node.first + 1].box)};
            if (a.distance < b.distance) std::swap(a, b);
            waiting.insert(waiting.end(), {a, b});
            continue;
        }
        for (uint32_t i = node.first; i < node.first + node.count; ++i) {
            const Distance3D found = distance(CornersOf(triangles_[order_[i]]));
            const bool isFirst = found.distance == nearest.found.distance && order_[i] < nearest.triangle;
            if (found.distance < nearest.found.distance || isFirst) nearest = {order_[i], found};
        }
    }
    return nearest;
}

template <class Wanted, class Visit>
void TriangleTree::ForEach(Wanted&& wanted, Visit&& visit) const {
    std::vector<uint32_t> waiting;
    if (!nodes_.empty()) waiting.push_back(0);
    while (!waiting.empty()) {
        const Node& node = nodes_[waiting.back()];
        waiting.pop_back();
        if (!wanted(node.box)) continue;
        if (node.count == 0) waiting.insert(waiting.end(), {node.first + 1, node.first});
        for (uint32_t i = node.first; i < node.first + node.count; ++i) visit(order_[i]);
    }
}

}  // namespace ZEPH
