#include "operators/segmentgraph/CutterWays.h"

#include "math/base/Points.h"
#include "topology/arrangement/PathWalks.h"

namespace ZEPH::operators {

CutterWays::CutterWays(const topology::Arrangement& graph, std::span<const uint8_t> isInside,
                       std::span<const size_t> paths, size_t firstWalk)
    : graph_(graph), isOnBorder_(graph.NodeCount()) {
    const auto runsThrough = [&](uint32_t side) {
        return isInside[graph.FaceOf(side)] && isInside[graph.FaceOf(side ^ 1)];
    };
    for (uint32_t side = 0; side < 2 * graph.EdgeCount(); ++side) {
        if (!runsThrough(side)) isOnBorder_[graph.Origin(side)] = true;
    }
    const topology::PathWalks walks(graph);
    for (size_t i = 0; i < paths.size(); ++i) {
        if (i == 0 || paths[i] != paths[i - 1]) paths_.emplace_back();
        Ways& ways = paths_.back();
        bool goesOn = false;
        for (const topology::PathWalks::Step& step : walks[firstWalk + i]) {
            const bool isWithin = runsThrough(step.side);
            if (isWithin && !goesOn) ways.emplace_back();
            if (isWithin) ways.back().push_back(step.side);
            goesOn = isWithin && !isOnBorder_[EndOf(step.side)];
        }
    }
}

static void Append(const std::vector<Sides>& ways, Sides& all) {
    for (const Sides& way : ways) all.insert(all.end(), way.begin(), way.end());
}

Sides CutterWays::All() const {
    Sides all;
    for (const Ways& ways : paths_) Append(ways, all);
    return all;
}

// The same path in the other direction.
static std::vector<Sides> Turned(std::vector<Sides> ways) {
    std::ranges::reverse(ways);
    for (Sides& way : ways) {
        std::ranges::reverse(way);
        for (uint32_t& side : way) side ^= 1;
    }
    return ways;
}

Sides CutterWays::WithoutLoops() const {
    Sides all;
    std::vector<Visit> visits(graph_.NodeCount());
    for (const Ways& given : paths_) {
        if (given.empty()) continue;
        // What is a loop in a scribble hangs on where it begins, but the cut should not hang on how the line was drawn.
        const WKSPoint from = graph_.NodePoint(graph_.Origin(given.front().front())),
                       to = graph_.NodePoint(EndOf(given.back().back()));
        const bool isBackwards = LexicographicLess(to, from);
        const Ways ways = isBackwards ? Turned(given) : given;
        // A turning circle may reach beyond the border. A street that comes back elsewhere is another way through.
        Rest rest = WithoutLoops(ways, true, visits);
        if (rest.widestGap > LengthOf(rest.ways) / 2) rest = WithoutLoops(ways, false, visits);
        Append(isBackwards ? Turned(std::move(rest.ways)) : rest.ways, all);
    }
    return all;
}

double CutterWays::LengthOf(const Ways& ways) const {
    double length = 0;
    for (const Sides& way : ways) {
        for (const uint32_t side : way) {
            length += Distance(graph_.NodePoint(graph_.Origin(side)), graph_.NodePoint(EndOf(side)));
        }
    }
    return length;
}

// `visits` has the last one to each node, or an outdated one. Ways from border to border between both halves of a loop stay.
CutterWays::Rest CutterWays::WithoutLoops(const Ways& ways, bool mayLeave, std::vector<Visit>& visits) const {
    Rest rest;
    for (const Sides& whole : ways) {
        size_t current = rest.ways.size();
        rest.ways.emplace_back();
        for (const uint32_t side : whole) {
            Sides& way = rest.ways[current];
            visits[graph_.Origin(side)] = {current, way.size()};
            way.push_back(side);

            const uint32_t knot = EndOf(side);
            const auto [number, step] = visits[knot];
            if (number >= rest.ways.size()) continue;
            Sides& before = rest.ways[number];
            if (step >= before.size() || graph_.Origin(before[step]) != knot) continue;
            if (number != current) {
                if (!mayLeave || isOnBorder_[knot]) continue;
                const WKSPoint exit = graph_.NodePoint(EndOf(before.back())),
                               entry = graph_.NodePoint(graph_.Origin(way.front()));
                rest.widestGap = std::max(rest.widestGap, Distance(exit, entry));
                way.clear();
                current = number;
            }
            before.resize(step);
        }
    }
    return rest;
}

}  // namespace ZEPH::operators
