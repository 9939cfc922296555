/*
 * Turns a labelling of faces into closed rings and hands them to a ShapeBuilder. FindBoundaries
 * marks the sides where the label changes and joins neighbouring faces of equal label into
 * regions. Follow then walks the marked sides and has Add store a ring whenever the walk meets its
 * own path. The rings are stretches of one shared array of sides, and are put in order of region
 * before they are written.
 */
#include "topology/arrangement/RingTracer.h"

#include "topology/base/Arrays.h"

namespace ZEPH::topology {

void RingTracer::Trace(const FaceGraph& graph, std::span<const uint32_t> labels, ShapeBuilder& builder) {
    graph_ = &graph;
    path_.clear();
    sides_.clear();
    rings_.clear();
    FindBoundaries(labels);
    positionOf_.assign(graph.Points().size(), kNone);
    for (uint32_t side = 0; side < boundaries_.size(); ++side) {
        if (boundaries_[side] == kBoundary) Follow(side);
    }
    for (Ring& ring : rings_) ring.label = labels[graph.FaceOf(sides_[ring.first])];
    if (rings_.size() > 1) SortByRegion();
    // A ring of n sides is written as n + 1 points, its first one being repeated: two rings of 4
    // sides take 10.
    builder.Reserve(sides_.size() + rings_.size(), rings_.size());
    for (const Ring& ring : rings_) {
        builder.AddRing(std::span(sides_).subspan(ring.first, ring.count), ring.label, ring.hole);
    }
}

void RingTracer::FindBoundaries(std::span<const uint32_t> labels) {
    regions_.Reset(graph_->Faces());
    boundaries_.resize(graph_->Sides());
    for (uint32_t side = 0; side < boundaries_.size(); side += 2) {
        graph_->Work().Spend(1);
        // The face round everything has no outer ring and is never part of a result.
        const uint32_t right = graph_->FaceOf(side), left = graph_->FaceOf(side + 1);
        const uint32_t rightLabel = right ? labels[right] : 0, leftLabel = left ? labels[left] : 0;
        // Between labels 5 and 0 only the side of 5 is boundary; between 5 and 7 both are, as each
        // region needs its own ring there.
        boundaries_[side] = rightLabel && rightLabel != leftLabel ? kBoundary : kInside;
        boundaries_[side + 1] = leftLabel && rightLabel != leftLabel ? kBoundary : kInside;
        if (rightLabel && rightLabel == leftLabel) regions_.Join(right, left);
    }
}

void RingTracer::Follow(uint32_t start) {
    uint32_t side = start;
    do {
        boundaries_[side] = kTraced;
        graph_->Work().Spend(1);
        positionOf_[graph_->Origin(side)] = static_cast<uint32_t>(path_.size());
        path_.push_back(side);
        // Where the boundary comes back to a node, what lies between is a ring of its own.
        if (const uint32_t position = positionOf_[graph_->Target(side)]; position != kNone) {
            Add(std::span(path_).subspan(position));
            // If the path runs A-B-C-D-B, B is found at position 1: the last three sides leave as
            // a ring and the first stays. Their nodes are forgotten, or a later visit would cut
            // the path at a stale position.
            for (size_t i = position; i < path_.size(); ++i) positionOf_[graph_->Origin(path_[i])] = kNone;
            path_.resize(position);
        }
        side = graph_->Next(side);
        while (boundaries_[side] == kInside) side = graph_->Next(side ^ 1);
    } while (side != start);
}

void RingTracer::Add(std::span<const uint32_t> ring) {
    size_t leftmost = 0;
    for (size_t i = 1; i < ring.size(); ++i) {
        if (LeftOf(PointAt(ring[i]), PointAt(ring[leftmost]))) leftmost = i;
    }
    const GridPoint before = PointAt(ring[leftmost ? leftmost - 1 : ring.size() - 1]);
    const GridPoint here = PointAt(ring[leftmost]), after = PointAt(ring[leftmost] ^ 1);
    // Faces lie to the right of their sides, so shells run clockwise. Coming from (1, 0) through
    // (0, 0) to (0, 1) gives -1, a shell; a hole turns left at its leftmost point.
    const bool hole = Cross(here - before, after - here) > 0;
    const auto first = static_cast<uint32_t>(sides_.size()), count = static_cast<uint32_t>(ring.size());
    rings_.push_back({regions_.Of(graph_->FaceOf(ring[0])), 0, first, count, hole});
    sides_.insert(sides_.end(), ring.begin(), ring.end());
}

// Regions as they were found, each with its shell first.
void RingTracer::SortByRegion() {
    std::vector<uint32_t> rank(graph_->Faces(), kNone);
    uint32_t next = 0;
    for (Ring& ring : rings_) {
        if (rank[ring.region] == kNone) rank[ring.region] = next++;
        ring.region = rank[ring.region];
    }
    const auto isBefore = [](const Ring& a, const Ring& b) {
        return std::pair(a.region, a.hole) < std::pair(b.region, b.hole);
    };
    SortFew(rings_.begin(), rings_.end(), isBefore);
}

}  // namespace ZEPH::topology
