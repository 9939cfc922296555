#include "operators/segmentgraph/LineGraph.h"

#include "math/polycurves/PolycurveMeasures.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "topology/arrangement/ArrangementState.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

static TopologyJob JobOf(const PolycurveView& subject, const PolycurveView& line, ISpatialReference* reference) {
    topology::Operand operands[] = {topology::Operand(subject, topology::Kind::Lines),
                                    topology::Operand(line, topology::Kind::Lines)};
    operands[0].window = EnvelopeOf(line);
    operands[1].window = EnvelopeOf(subject);
    return TopologyJob(reference, operands, 0);
}

static topology::Arrangement Built(const TopologyJob& job) {
    topology::Arrangement graph(job.Frame(), topology::Sources::All, job.Progress());
    graph.Add(0, job.Features()[0]);
    graph.Add(1, job.Features()[1]);
    topology::Narrow(graph, job.Frame(), topology::Operation::Intersection, job.Feature(0), job.Feature(1));
    graph.Build();
    return graph;
}

LineGraph::LineGraph(const PolycurveView& subject, const PolycurveView& line, ISpatialReference* reference)
    : views_{subject, line}, job_(JobOf(subject, line, reference)), graph_(Built(job_)), walks_(graph_) {}

std::span<const uint32_t> LineGraph::Star(uint32_t node) const { return graph_.Inner().graph.Star(node); }

SplitRequest LineGraph::PositionOf(Operand operand, size_t part, const Step& step, uint32_t node) const {
    const PolycurveView& view = views_[operand];
    const size_t vertex = job_.Shape(operand).SegmentOf(view, part, step.line);
    const size_t index = vertex - view.PartStart(part);
    return VisitCore(SegmentAt(view, part, index), CurrentTolerances(), [&](const auto& core) -> SplitRequest {
        const double length = core.Length();
        const WKSPoint p = graph_.NodePoint(node);
        if (p == core.from) return {part, index, 0, length};
        if (p == core.to) return {part, index, length, length};
        const NearestPosition nearest = core.Nearest(p, ExtendNowhere, CurrentTolerances());
        return {part, index, core.RatioAt(nearest.parameter) * length, length};
    });
}

}  // namespace ZEPH::operators
