/*
 * Inverts the edges' source lists: every pair of edge and input line becomes a record, and sorting
 * these by line and position lays each path's steps next to each other in steps_, with starts_
 * marking the bounds.
 */
#include "topology/arrangement/PathWalks.h"

#include <algorithm>

#include "topology/arrangement/ArrangementState.h"

namespace ZEPH::topology {

PathWalks::PathWalks(const Arrangement& arrangement) {
    const Arrangement::State& state = arrangement.Inner();
    const ShapeBuilder builder(state.inputs, state.net, state.graph, state.lists);
    struct Found {
        uint32_t line;    // counted over all paths
        double position;  // of the side's start on it
        uint32_t side;
    };
    std::vector<Found> found;
    found.reserve(arrangement.EdgeCount());
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        state.lists.ForEach(state.graph.Edges()[edge].source, [&](uint32_t line, bool reversed) {
            // Edge 5 gives side 10, or 11 where the line is reversed on it.
            const uint32_t side = 2 * edge + reversed;
            found.push_back({line, builder.PositionOn(state.inputs.EndsOf(line), state.graph.Origin(side)), side});
        });
        state.work.Spend(1);
    }
    std::ranges::sort(found, [](const Found& a, const Found& b) {
        return std::tie(a.line, a.position, a.side) < std::tie(b.line, b.position, b.side);
    });

    // Entries may be stored in another order than they were added, but callers index by number.
    std::vector<const Inputs::Entry*> entries(state.inputs.Entries().size());
    for (const Inputs::Entry& entry : state.inputs.Entries()) entries[entry.number] = &entry;
    steps_.reserve(found.size());
    for (const Inputs::Entry* entry : entries) {
        starts_.push_back(steps_.size());
        auto next = std::ranges::lower_bound(found, entry->first, {}, &Found::line);
        for (; next != found.end() && next->line < entry->End(); ++next) {
            steps_.push_back({next->side, next->line - entry->first});
        }
    }
    // Closes the last path's range; Count() relies on this extra element.
    starts_.push_back(steps_.size());
}

}  // namespace ZEPH::topology
