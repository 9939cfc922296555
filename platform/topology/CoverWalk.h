// Visits every face with the set of areas that cover it, each area read by the odd rule for itself.

#pragma once

#include "platform/topology/ArrangementState.h"

namespace ZEPH::topology {

// Needs Sources::All. `areaOf` gives each input line's area, below `areas`, or kNone for what is none.
// visit(face, covering areas in no order, sides of the face)
template <class Visit>
void WalkCovers(const FaceGraph& graph, const SourceLists& lists, std::span<const uint32_t> areaOf, uint32_t areas, Visit&& visit) {
    // Sides by face.
    std::vector<uint32_t> starts(graph.Faces() + 2, 0), sides(graph.Sides());
    for (uint32_t side = 0; side < sides.size(); ++side) ++starts[graph.FaceOf(side) + 2];
    for (size_t i = 2; i < starts.size(); ++i) starts[i] += starts[i - 1];
    for (uint32_t side = 0; side < sides.size(); ++side) sides[starts[graph.FaceOf(side) + 1]++] = side;

    std::vector<uint32_t> covering, placeOf(areas, kNone);
    auto cross = [&](uint32_t side) {
        lists.ForEach(graph.Edges()[side >> 1].source, [&](uint32_t line, bool) {
            const uint32_t area = areaOf[line];
            if (area == kNone) return;
            uint32_t& place = placeOf[area];
            if (place == kNone) {
                place = static_cast<uint32_t>(covering.size());
                covering.push_back(area);
            } else {
                placeOf[covering[place] = covering.back()] = place;
                covering.pop_back();
                place = kNone;
            }
        });
    };

    // From the face round everything into its neighbours, and back the same way.
    struct Step { uint32_t face, next, entry; };
    std::vector<bool> seen(graph.Faces());
    std::vector<Step> way{{0, starts[0], kNone}};
    seen[0] = true;
    auto sidesOf = [&](uint32_t face) { return std::span<const uint32_t>(sides.data() + starts[face], sides.data() + starts[face + 1]); };
    visit(0, std::span<const uint32_t>(covering), sidesOf(0));
    while (!way.empty()) {
        Step& step = way.back();
        if (step.next == starts[step.face + 1]) {
            if (step.entry != kNone) cross(step.entry);
            way.pop_back();
            continue;
        }
        const uint32_t side = sides[step.next++], face = graph.FaceOf(side ^ 1);
        if (seen[face]) continue;
        seen[face] = true;
        cross(side);
        visit(face, std::span<const uint32_t>(covering), sidesOf(face));
        way.push_back({face, starts[face], side});
    }
}

}  // namespace ZEPH::topology
