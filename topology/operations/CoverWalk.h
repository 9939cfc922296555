// Visits every face with the set of areas that cover it, each area read by the odd rule for itself.

#pragma once

#include "topology/arrangement/ArrangementState.h"

namespace ZEPH::topology {

// The areas that a walker is in.
class Covering {
public:
    explicit Covering(uint32_t areas) : positionOf_(areas, kNone) {}

    void CrossBoundaryOf(uint32_t area) {
        uint32_t& position = positionOf_[area];
        if (position == kNone) {
            position = static_cast<uint32_t>(areas_.size());
            areas_.push_back(area);
            return;
        }
        areas_[position] = areas_.back();
        positionOf_[areas_.back()] = position;
        areas_.pop_back();
        position = kNone;
    }

    std::span<const uint32_t> Areas() const { return areas_; }

private:
    std::vector<uint32_t> areas_, positionOf_;
};

// Needs Sources::All; the features of the rings are the areas, all below `areas`.
// visit(face, covering areas in no order, sides of the face)
template <class Visit>
void WalkCovers(const Arrangement::State& state, uint32_t areas, const Watch& watch, Visit&& visit) {
    const FaceGraph& graph = state.graph;
    Buckets sidesOf;
    sidesOf.Fill(graph.Faces(), [&](auto put) {
        for (uint32_t side = 0; side < graph.Sides(); ++side) put(graph.FaceOf(side), side);
    });
    Covering covering(areas);
    const auto cross = [&](uint32_t side) {
        state.lists.ForEach(graph.Edges()[side >> 1].source, [&](uint32_t line, bool) {
            watch.Spend(1);
            const Inputs::Entry& entry = state.inputs.EntryOf(line);
            if (entry.kind == PathKind::Ring) covering.CrossBoundaryOf(entry.feature);
        });
    };

    // From the face round everything into its neighbours, and back the same way.
    struct Step {
        uint32_t face, sidesDone, entry;
    };
    std::vector<Step> way;
    std::vector<bool> seen(graph.Faces());
    const auto enter = [&](uint32_t face, uint32_t entry) {
        seen[face] = true;
        watch.Spend(covering.Areas().size());
        visit(face, covering.Areas(), sidesOf[face]);
        way.push_back({face, 0, entry});
    };
    enter(0, kNone);
    while (!way.empty()) {
        Step& step = way.back();
        if (step.sidesDone == sidesOf[step.face].size()) {
            if (step.entry != kNone) cross(step.entry);
            way.pop_back();
        } else if (const uint32_t side = sidesOf[step.face][step.sidesDone++]; !seen[graph.FaceOf(side ^ 1)]) {
            cross(side);
            enter(graph.FaceOf(side ^ 1), side);
        }
    }
}

}  // namespace ZEPH::topology
