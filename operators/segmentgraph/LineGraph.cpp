#include "operators/segmentgraph/LineGraph.h"

#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/IndexedShape.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "topology/arrangement/ArrangementState.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

WaysNear::WaysNear(const PolycurveView& polycurve, const PolycurveView& line, double margin) : whole_(polycurve) {
    constexpr size_t kWorthASearch = 100;  // vertices
    if (polycurve.points.size() < kWorthASearch || polycurve.HasCurves() || line.IsEmpty()) return;
    const SegmentTree tree(line, {});
    const IndexedShape shape(line, tree, IndexedShape::Kind::Curves);
    shortened_.areas = polycurve.areas;
    for (size_t part = 0; part < polycurve.PartCount(); ++part) {
        shortened_.StartPart();
        const auto keep = [&](size_t vertex) {
            shortened_.Add(polycurve.points[vertex]);
            kept_.push_back(static_cast<uint32_t>(vertex));
        };
        const size_t end = polycurve.PartEnd(part);
        for (size_t first = polycurve.PartStart(part), last; first < end; first = last + 1) {
            const WKSPoint& center = polycurve.points[first];
            const double room = FindNearest(shape, center, kNoLimit, {}).distance - margin;
            last = first;
            while (last + 1 < end && room > Distance(center, polycurve.points[last + 1])) ++last;
            keep(first);
            if (last > first) keep(last);
        }
    }
}

static double MarginFor(const PolycurveView& subject, const PolycurveView& line, ISpatialReference* reference) {
    const WKSEnvelope extent = Union(EnvelopeOf(subject), EnvelopeOf(line));
    return 2 * topology::kFarthestMove * TopologyFrame(PrecisionOf(reference), extent).tolerance;
}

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
    : near_(subject, line, MarginFor(subject, line, reference)),
      views_{near_.View(), line},
      job_(JobOf(views_[Subject], line, reference)),
      graph_(Built(job_)),
      walks_(graph_) {}

std::span<const uint32_t> LineGraph::Star(uint32_t node) const { return graph_.Inner().graph.Star(node); }

SplitRequest LineGraph::PositionOf(Operand operand, size_t part, const Step& step, uint32_t node) const {
    const PolycurveView& whole = operand == Subject ? near_.Whole() : views_[Line];
    size_t vertex = job_.Shape(operand).SegmentOf(views_[operand], part, step.line);
    if (operand == Subject) vertex = near_.VertexInWhole(vertex);
    const size_t index = vertex - whole.PartStart(part);
    return VisitCore(SegmentAt(whole, part, index), CurrentTolerances(), [&](const auto& core) -> SplitRequest {
        const double length = core.Length();
        const WKSPoint p = graph_.NodePoint(node);
        if (p == core.from) return {part, index, 0, length};
        if (p == core.to) return {part, index, length, length};
        const NearestPosition nearest = core.Nearest(p, ExtendNowhere, CurrentTolerances());
        return {part, index, core.RatioAt(nearest.parameter) * length, length};
    });
}

}  // namespace ZEPH::operators
