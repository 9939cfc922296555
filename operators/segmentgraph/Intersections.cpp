// Where a path meets a polycurve.

#include <algorithm>

#include "geometry/polycurves/editing/PolycurveEditing.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "operators/segmentgraph/LineGraph.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

namespace {

// Calls visit(part, step, node) for each node on the way of the operand's parts, in order.
template <class Visit>
void ForEachNode(const LineGraph& graph, LineGraph::Operand operand, size_t parts, Visit&& visit) {
    for (size_t part = 0; part < parts; ++part) {
        const auto walk = graph.WalkOf(operand, part);
        for (const LineGraph::Step& step : walk) visit(part, step, graph.StartOf(step.side));
        if (!walk.empty()) visit(part, walk.back(), graph.EndOf(walk.back().side));
    }
}

}  // namespace

std::vector<PathIntersection> IntersectionsAlong(const PolycurveView& path, const PolycurveView& polycurve,
                                                 ISpatialReference* reference) {
    return InTopology<ITopologicalOperator>([&] {
        const LineGraph graph(polycurve, path, reference);
        std::vector<bool> isOnPath(graph.Graph().NodeCount());
        ForEachNode(graph, LineGraph::Line, path.PartCount(),
                    [&](size_t, const LineGraph::Step&, uint32_t node) { isOnPath[node] = true; });
        struct Passing {
            uint32_t node, part;
            LineGraph::Step step;
        };
        std::vector<Passing> passings;  // of the polycurve, by node
        ForEachNode(graph, LineGraph::Subject, polycurve.PartCount(),
                    [&](size_t part, const LineGraph::Step& step, uint32_t node) {
                        if (isOnPath[node]) passings.push_back({node, static_cast<uint32_t>(part), step});
                    });
        std::ranges::stable_sort(passings, {}, &Passing::node);
        std::vector<PathIntersection> intersections;
        const auto isAside = [&](const LineGraph::Step& step) {
            return !graph.Graph().ViewEdge(step.side >> 1).line[0];
        };
        for (size_t part = 0; part < path.PartCount(); ++part) {
            const auto walk = graph.WalkOf(LineGraph::Line, part);
            for (size_t i = 0; !walk.empty() && i <= walk.size(); ++i) {
                const bool isEnd = i == walk.size();
                const LineGraph::Step& step = walk[isEnd ? i - 1 : i];
                const uint32_t node = isEnd ? graph.EndOf(step.side) : graph.StartOf(step.side);
                for (const Passing& passing : std::ranges::equal_range(passings, node, {}, &Passing::node)) {
                    intersections.push_back(
                        {.onPath = graph.PositionOf(LineGraph::Line, part, step, node),
                         .onPolycurve = graph.PositionOf(LineGraph::Subject, passing.part, passing.step, node),
                         .arrives = i > 0 && isAside(walk[i - 1]),
                         .leaves = !isEnd && isAside(step)});
                }
            }
        }
        return intersections;
    });
}

}  // namespace ZEPH::operators
