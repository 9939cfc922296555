// Results by rule: lines along edges, and points.

#include <algorithm>
#include <numeric>

#include "topology/arrangement/ArrangementState.h"

namespace ZEPH::topology {

namespace {

// A kept edge, turned the way of its input line.
struct Step {
    // The field order is the sort order: by input line, then by position on it, then by side, so
    // that equal positions still sort the same way each time.
    uint32_t line;
    double position;  // on that line
    uint32_t side;

    auto operator<=>(const Step&) const = default;
};

// Follows input lines for as long as their edges are in the result.
void JoinAlongSources(const Arrangement::State& state, std::span<const uint32_t> labels, ShapeBuilder& builder) {
    const FaceGraph& graph = state.graph;
    const Inputs& inputs = state.inputs;
    std::vector<Step> steps;
    for (uint32_t e = 0; e < labels.size(); ++e) {
        if (!labels[e]) continue;
        graph.Work().Spend(1);
        const ShapeBuilder::Stretch source = builder.SourceOf(2 * e);
        // Sides 2e and 2e + 1 are the two directions of edge e. For e = 3, a source that runs
        // along side 6 keeps 6, and a reversed one gives 7.
        const uint32_t side = 2 * e + source.reversed;
        steps.push_back({source.line, builder.PositionOn(inputs.EndsOf(source.line), graph.Origin(side)), side});
    }
    // The loop over paths relies on this order, as it takes each path's steps as one unbroken run.
    SortWatched(steps, graph.Work());

    // Two sides belong to one line only if they meet at a node, carry the same label and the
    // builder finds that they share values.
    const auto breaksOff = [&](uint32_t side, uint32_t next) {
        return graph.Target(side) != graph.Origin(next) || labels[side >> 1] != labels[next >> 1] ||
               !builder.ShareValues(side, next);
    };
    std::vector<uint32_t> sides;  // of one path
    for (auto step = steps.begin(); step != steps.end();) {
        const Inputs::Entry& path = inputs.EntryOf(step->line);
        for (sides.clear(); step != steps.end() && step->line < path.End(); ++step) sides.push_back(step->side);
        // A closed path that is kept on both sides of its start goes on there.
        const bool isClosed = path.kind != PathKind::Line || inputs.EndsAtStart(path);
        if (isClosed && !breaksOff(sides.back(), sides[0])) {
            // Goes back from the end to the side where the last run begins, and makes that the
            // first. With six sides and a single break between 1 and 2, lastStart stops at 2 and
            // the order becomes 2 3 4 5 0 1. An unbroken ring gets to 0 and stays as it is.
            size_t lastStart = sides.size() - 1;
            while (lastStart > 0 && !breaksOff(sides[lastStart - 1], sides[lastStart])) --lastStart;
            std::rotate(sides.begin(), sides.begin() + lastStart, sides.end());
        }
        for (size_t first = 0, end = 1; end <= sides.size(); ++end) {
            if (end < sides.size() && !breaksOff(sides[end - 1], sides[end])) continue;
            builder.AddLine(std::span(sides).subspan(first, end - first), labels[sides[first] >> 1]);
            first = end;
        }
    }
}

// Follows edges from one intersection of lines to the next.
void CutAtNodes(const FaceGraph& graph, std::span<const uint32_t> labels, ShapeBuilder& builder) {
    std::vector<bool> done(labels.size());
    std::vector<uint32_t> sides;
    auto onwards = [&](uint32_t side) {  // kNone where the line ends
        const std::span<const uint32_t> star = graph.Star(graph.Target(side));
        // With one edge the line has a loose end here, with three or more it meets others.
        if (star.size() != 2) return kNone;
        const uint32_t next = star[0] == (side ^ 1) ? star[1] : star[0];
        return labels[next >> 1] == labels[side >> 1] && builder.ShareValues(side, next) ? next : kNone;
    };
    auto take = [&](uint32_t start) {
        sides.clear();
        // On a closed line nothing else ends the walk: it stops on coming back to the first edge,
        // which is done by then.
        for (uint32_t side = start; side != kNone && !done[side >> 1]; side = onwards(side)) {
            done[side >> 1] = true;
            sides.push_back(side);
        }
        builder.AddLine(sides, labels[start >> 1]);
    };
    for (uint32_t e = 0; e < labels.size(); ++e) {
        if (!labels[e] || done[e]) continue;
        // Back to where the line begins, then along it.
        uint32_t start = 2 * e + builder.SourceOf(2 * e).reversed;
        // Walks against the line, so each side found is turned round to become the new start. A
        // ring of edges 0, 1, 2 entered at 0 goes back over 2 and 1, stops before 0, and is then
        // taken as 1, 2, 0.
        for (uint32_t back = onwards(start ^ 1); back != kNone && back >> 1 != e; back = onwards(back)) {
            start = back ^ 1;
        }
        take(start);
    }
}

}  // namespace

Shape Arrangement::TakeFaces(std::span<const uint32_t> labels) const {
    ShapeBuilder builder(state_->inputs, state_->net, state_->graph, state_->lists);
    state_->tracer.Trace(state_->graph, labels, builder);
    return builder.Take();
}

Shape Arrangement::TakeEdges(std::span<const uint32_t> labels, Joining joining) const {
    ShapeBuilder builder(state_->inputs, state_->net, state_->graph, state_->lists);
    if (joining == Joining::AlongSources) {
        JoinAlongSources(*state_, labels, builder);
    } else {
        CutAtNodes(state_->graph, labels, builder);
    }
    return builder.Take();
}

Shape Arrangement::TakeNodes(std::span<const uint32_t> labels) const {
    ShapeBuilder builder(state_->inputs, state_->net, state_->graph, state_->lists);
    std::vector<uint32_t> nodes(labels.size());
    std::iota(nodes.begin(), nodes.end(), 0);
    std::erase_if(nodes, [&](uint32_t node) { return !labels[node]; });
    // Brings equal labels together and leaves their nodes in ascending order. Labels 2 0 1 2 leave
    // nodes 0 2 3, sorted to 2 0 3: first node 2 with label 1, then 0 and 3 with label 2.
    std::stable_sort(nodes.begin(), nodes.end(), [&](uint32_t a, uint32_t b) { return labels[a] < labels[b]; });
    for (size_t i = 0; i < nodes.size();) {
        size_t end = i;
        while (end < nodes.size() && labels[nodes[end]] == labels[nodes[i]]) ++end;
        builder.AddPoints(std::span(nodes).subspan(i, end - i), labels[nodes[i]]);
        i = end;
    }
    return builder.Take();
}

}  // namespace ZEPH::topology
