// A polycurve and a line in one planar graph, with the way that each of their parts takes through it.

#pragma once

#include "math/polycurves/PolycurveSplits.h"
#include "operators/topologybridge/TopologyJob.h"
#include "topology/arrangement/PathWalks.h"

namespace ZEPH::operators {

// A polycurve that is simplified far from a line: a run of vertices that all lie nearer to its first one than the line does becomes
// a single segment. Without that, an arrangement takes the square of the vertices where the polycurve crosses itself all the time.
class WaysNear {
public:
    // The view has to stay.
    WaysNear(const PolycurveView& polycurve, const PolycurveView& line, double margin);

    const PolycurveView& Whole() const { return whole_; }
    PolycurveView View() const { return kept_.empty() ? whole_ : shortened_.View(); }
    size_t VertexInWhole(size_t vertex) const { return kept_.empty() ? vertex : kept_[vertex]; }

private:
    const PolycurveView whole_;
    PolycurveData shortened_;
    std::vector<uint32_t> kept_;  // vertices; none where it is taken whole
};

class LineGraph {
public:
    using Step = topology::PathWalks::Step;
    enum Operand : uint8_t { Subject, Line };

    // Areas count as the lines round them. Both views have to stay.
    LineGraph(const PolycurveView& subject, const PolycurveView& line, ISpatialReference* reference);

    const topology::Arrangement& Graph() const { return graph_; }
    double Tolerance() const { return job_.Frame().tolerance; }

    std::span<const Step> WalkOf(Operand operand, size_t part) const {
        return walks_[operand == Subject ? part : views_[Subject].PartCount() + part];
    }
    // The sides that begin at a node, counterclockwise.
    std::span<const uint32_t> Star(uint32_t node) const;
    uint32_t StartOf(uint32_t side) const { return graph_.Origin(side); }
    uint32_t EndOf(uint32_t side) const { return graph_.Origin(side ^ 1); }

    // The position of a node at either end of a step.
    SplitRequest PositionOf(Operand operand, size_t part, const Step& step, uint32_t node) const;

private:
    const WaysNear near_;
    const PolycurveView views_[2];
    TopologyJob job_;
    topology::Arrangement graph_;
    topology::PathWalks walks_;
};

}  // namespace ZEPH::operators
