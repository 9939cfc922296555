// A polycurve and a line in one planar graph, with the way that each of their parts takes through it.

#pragma once

#include "math/polycurves/PolycurveSplits.h"
#include "operators/topologybridge/TopologyJob.h"
#include "topology/arrangement/PathWalks.h"

namespace ZEPH::operators {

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
    PolycurveView views_[2];
    TopologyJob job_;
    topology::Arrangement graph_;
    topology::PathWalks walks_;
};

}  // namespace ZEPH::operators
