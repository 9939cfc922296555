// Overlays of polygons whose circular arcs stay whole.

#pragma once

#include <optional>

#include "operators/topologybridge/TopologyOperand.h"
#include "topology/curves/CurveGraph.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

// For one overlay after another: it keeps its memory in between.
class ArcOverlays {
public:
    explicit ArcOverlays(const topology::Frame& frame);

    // Each list counts as its union. The result has no attributes, and its rings are in no order; see InRingOrder. Nothing
    // where lines have to take the place of arcs: for polygons that are not known to be simple, for those with other curves,
    // and in doubt.
    std::optional<PolycurveData> Make(topology::Operation operation, std::span<const TopologyOperand> first,
                                      std::span<const TopologyOperand> second);

private:
    std::optional<PolycurveData> Outline(topology::Operation operation);

    double tolerance_;
    topology::Progress progress_;
    topology::CurveGraph graph_;
};

// Each exterior ring before its holes.
PolycurveData InRingOrder(PolycurveData&& areas);

}  // namespace ZEPH::operators
