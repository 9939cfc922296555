/*
 * Turns labelled faces into rings: neighbours with the same label become one region, and the sides
 * along its rim are followed and cut into rings wherever they return to a node. The constructor of
 * `RingTracer` does all of this, and `TraceRings` passes the outcome on to the builder, region by
 * region with the shell before its holes. Label 0 means that a face is not taken.
 */
#include "platform/topology/RingTracer.h"

#include <algorithm>
#include <numeric>

namespace ZEPH::topology {

namespace {

// Joins neighbouring faces with the same label and traces the rings round them.
class RingTracer {
public:
    struct Ring {
        uint32_t region, label;
        uint32_t first, count;      // in `sides`
        bool hole;
    };

    RingTracer(const FaceGraph& graph, std::span<const uint32_t> labels) : graph_(graph), labels_(labels), regions_(labels.size()) {
        std::iota(regions_.begin(), regions_.end(), 0);
        for (uint32_t side = 0; side < graph.Sides(); side += 2) {
            // Links the roots of both faces. It has to be finished before any ring is added, since
            // `Add` asks for the final region.
            if (LabelOf(side) && LabelOf(side) == LabelOf(side ^ 1)) regions_[Region(graph.FaceOf(side))] = Region(graph.FaceOf(side ^ 1));
        }
        std::vector<bool> done(graph.Sides());
        std::vector<uint32_t> path, placeOf(graph.Points().size(), kNone);      // place of a node in the path
        for (uint32_t start = 0; start < graph.Sides(); ++start) {
            if (done[start] || !IsBorder(start)) continue;
            uint32_t side = start;
            do {
                done[side] = true;
                placeOf[graph.Origin(side)] = static_cast<uint32_t>(path.size());
                path.push_back(side);
                // Where the border comes back to a node, what lies between is a ring of its own.
                const uint32_t node = graph.Target(side);
                // If the path runs through A, B, C, D, E and comes back to C, then C, D, E are a
                // ring and A, B remain. The nodes cut off are forgotten, so the walk may pass them
                // again.
                if (const uint32_t place = placeOf[node]; place != kNone) {
                    Add(std::span(path).subspan(place));
                    for (size_t i = place; i < path.size(); ++i) placeOf[graph.Origin(path[i])] = kNone;
                    path.resize(place);
                }
                // Turns about the node, across edges with the same label on both sides, until the
                // next side of the border.
                side = graph.Next(side);
                while (!IsBorder(side)) side = graph.Next(side ^ 1);
            } while (side != start);
        }
        // Regions as they were found, each with its shell first.
        std::vector<uint32_t> rank(labels.size(), kNone);
        // Numbers the regions by their first ring. The stable sort then keeps holes of one region
        // in the order found.
        uint32_t next = 0;
        for (Ring& ring : rings) {
            if (rank[ring.region] == kNone) rank[ring.region] = next++;
            ring.region = rank[ring.region];
        }
        std::stable_sort(rings.begin(), rings.end(), [](const Ring& a, const Ring& b) { return a.region != b.region ? a.region < b.region : a.hole < b.hole; });
    }

    std::vector<Ring> rings;
    std::vector<uint32_t> sides;

private:
    // The face round everything has no outer ring and is never part of a result.
    uint32_t LabelOf(uint32_t side) const { const uint32_t face = graph_.FaceOf(side); return face ? labels_[face] : 0; }
    bool IsBorder(uint32_t side) const { return LabelOf(side) && LabelOf(side) != LabelOf(side ^ 1); }

    // Finds the root and shortens the way to it for later calls.
    uint32_t Region(uint32_t face) {
        while (regions_[face] != face) face = regions_[face] = regions_[regions_[face]];
        return face;
    }

    // The leftmost corner always bulges outwards, so the turn there gives the direction of the
    // whole ring. A face lies to the right of its sides, so shells turn clockwise and a left turn
    // means a hole: for the shell (0, 0), (0, 1), (1, 1), (1, 0), the turn at (0, 0) gives -1.
    void Add(std::span<const uint32_t> ring) {
        size_t leftmost = 0;
        for (size_t i = 1; i < ring.size(); ++i) {
            if (LeftOf(PointAt(ring[i]), PointAt(ring[leftmost]))) leftmost = i;
        }
        // The opposite side starts where this one ends, so its origin is the next corner.
        const GridPoint before = PointAt(ring[leftmost ? leftmost - 1 : ring.size() - 1]), here = PointAt(ring[leftmost]), after = PointAt(ring[leftmost] ^ 1);
        const bool hole = Cross(here - before, after - here) > 0;
        rings.push_back({Region(graph_.FaceOf(ring[0])), LabelOf(ring[0]), static_cast<uint32_t>(sides.size()), static_cast<uint32_t>(ring.size()), hole});
        sides.insert(sides.end(), ring.begin(), ring.end());
    }
    GridPoint PointAt(uint32_t side) const { return graph_.Points()[graph_.Origin(side)]; }

    const FaceGraph& graph_;
    std::span<const uint32_t> labels_;
    std::vector<uint32_t> regions_;
};

}  // namespace

void TraceRings(const FaceGraph& graph, std::span<const uint32_t> labels, ShapeBuilder& builder) {
    RingTracer tracer(graph, labels);
    for (const RingTracer::Ring& ring : tracer.rings) builder.AddRing(std::span(tracer.sides).subspan(ring.first, ring.count), ring.label, ring.hole);
}

}  // namespace ZEPH::topology
