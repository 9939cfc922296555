// Results by rule: lines along edges, and points.

#include <algorithm>
#include <numeric>

#include "platform/topology/ArrangementState.h"

namespace ZEPH::topology {

namespace {

// Follows input lines for as long as their edges are in the result.
void JoinAlongSources(const FaceGraph& graph, const Inputs& inputs, std::span<const uint32_t> labels, ShapeBuilder& builder) {
    struct Item {
        uint32_t line;
        double place;
        uint32_t side;
    };
    std::vector<Item> items;
    for (uint32_t e = 0; e < labels.size(); ++e) {
        if (!labels[e]) continue;
        const ShapeBuilder::Stretch source = builder.SourceOf(2 * e);
        const uint32_t side = 2 * e + source.reversed;
        items.push_back({source.line, builder.PlaceOn(inputs.EndsOf(source.line), graph.Origin(side)), side});
    }
    std::sort(items.begin(), items.end(), [](const Item& a, const Item& b) { return a.line != b.line ? a.line < b.line : a.place != b.place ? a.place < b.place : a.side < b.side; });

    std::vector<uint32_t> sides;
    for (size_t i = 0; i < items.size();) {
        // One path at a time: a closed one that is kept on both sides of its start goes on there.
        const Inputs::Entry& entry = inputs.EntryOf(items[i].line);
        sides.clear();
        std::vector<size_t> starts;
        for (; i < items.size() && items[i].line < entry.End(); ++i) {
            const uint32_t side = items[i].side;
            if (sides.empty() || graph.Target(sides.back()) != graph.Origin(side) || labels[sides.back() >> 1] != labels[side >> 1]) starts.push_back(sides.size());
            sides.push_back(side);
        }
        size_t last = starts.size();
        const bool closed = entry.kind != PathKind::Line || inputs.VertexOf(entry.first) == inputs.VertexOf(entry.Last());
        if (closed && starts.size() > 1 && graph.Target(sides.back()) == graph.Origin(sides[0]) && labels[sides.back() >> 1] == labels[sides[0] >> 1]) {
            const size_t moved = starts.back();
            std::rotate(sides.begin(), sides.begin() + moved, sides.end());
            for (size_t k = 1; k < starts.size(); ++k) starts[k] += sides.size() - moved;
            --last;
        }
        for (size_t k = 0; k < last; ++k) {
            const size_t end = k + 1 < last ? starts[k + 1] : sides.size();
            builder.AddLine(std::span(sides).subspan(starts[k], end - starts[k]), labels[sides[starts[k]] >> 1]);
        }
    }
}

// Follows edges from one meeting of lines to the next.
void CutAtNodes(const FaceGraph& graph, std::span<const uint32_t> labels, ShapeBuilder& builder) {
    std::vector<bool> done(labels.size());
    std::vector<uint32_t> sides;
    auto onwards = [&](uint32_t side) {     // kNone where the line ends
        const std::span<const uint32_t> star = graph.Star(graph.Target(side));
        if (star.size() != 2) return kNone;
        const uint32_t next = star[0] == (side ^ 1) ? star[1] : star[0];
        return labels[next >> 1] == labels[side >> 1] ? next : kNone;
    };
    auto take = [&](uint32_t start) {
        sides.clear();
        for (uint32_t side = start; side != kNone && !done[side >> 1]; side = onwards(side)) {
            done[side >> 1] = true;
            sides.push_back(side);
        }
        builder.AddLine(sides, labels[start >> 1]);
    };
    for (uint32_t e = 0; e < labels.size(); ++e) {
        if (!labels[e]) continue;
        // Back to where the line begins, then along it.
        uint32_t start = 2 * e + builder.SourceOf(2 * e).reversed;
        if (done[e]) continue;
        for (uint32_t back = onwards(start ^ 1); back != kNone && back >> 1 != e; back = onwards(back)) start = back ^ 1;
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
        JoinAlongSources(state_->graph, state_->inputs, labels, builder);
    } else {
        CutAtNodes(state_->graph, labels, builder);
    }
    return builder.Take();
}

Shape Arrangement::TakeNodes(std::span<const uint32_t> labels) const {
    ShapeBuilder builder(state_->inputs, state_->net, state_->graph, state_->lists);
    std::vector<uint32_t> nodes(labels.size()), part;
    std::iota(nodes.begin(), nodes.end(), 0);
    std::erase_if(nodes, [&](uint32_t node) { return !labels[node]; });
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
