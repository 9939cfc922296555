// Where lines cross and one of them has vertices about a tolerance apart, the other one is drawn to two of these or three.
// Then both run together for a tolerance or two, which means no more than that they cross.

#pragma once

#include <algorithm>
#include <cmath>

#include "math/search/UnionFind.h"
#include "topology/arrangement/ArrangementState.h"

namespace ZEPH::topology {

inline constexpr double kMostOfPoint = 4;  // tolerances

// What the lines of both operands have in common over a few tolerances counts as one point, if at least one of them goes on
// at both ends. Where both end, they overlap. Linear, and nearly free where there is nothing of the kind.
class CommonPoints {
public:
    explicit CommonPoints(const Arrangement::State& state) {
        const double most = kMostOfPoint * Grid(state.frame).Tolerance();
        const FaceGraph& graph = state.graph;
        const std::span<const Edge> edges = graph.Edges();
        const auto lengthOf = [&](const Edge& edge) {
            return std::sqrt(SquaredDistance(graph.Points()[edge.from], graph.Points()[edge.to]));
        };
        if (std::ranges::none_of(edges, [&](const Edge& e) { return IsCommon(e) && lengthOf(e) <= most; })) return;
        struct Run {
            double length = 0;
            int ways = 0;  // on which one of the operands goes on from here
        };
        std::vector<Run> runs(graph.Points().size());
        nodes_.Reset(runs.size());
        for (const Edge& edge : edges) {
            if (IsCommon(edge)) nodes_.Join(edge.from, edge.to);
        }
        for (const Edge& edge : edges) {
            if (IsCommon(edge)) {
                runs[nodes_.Of(edge.from)].length += lengthOf(edge);
            } else if (edge.marks & (kLine0 | kLine1)) {
                for (const uint32_t node : {edge.from, edge.to}) ++runs[nodes_.Of(node)].ways;
            }
        }
        isPoint_.resize(runs.size());
        for (uint32_t node = 0; node < runs.size(); ++node) {
            const Run& run = runs[nodes_.Of(node)];
            isPoint_[node] = run.length > 0 && run.length <= most && run.ways >= 3;
        }
    }

    bool Has(uint32_t node) const { return !isPoint_.empty() && isPoint_[node]; }
    bool Has(const Edge& edge) const { return IsCommon(edge) && Has(edge.from); }
    // The node that stands for all of the point.
    uint32_t Of(uint32_t node) { return nodes_.Of(node); }

private:
    static bool IsCommon(const Edge& edge) { return edge.marks & kLine0 && edge.marks & kLine1; }

    UnionFind nodes_;
    std::vector<bool> isPoint_;  // by node; empty where there are none
};

}  // namespace ZEPH::topology
