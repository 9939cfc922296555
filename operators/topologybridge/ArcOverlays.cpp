#include "operators/topologybridge/ArcOverlays.h"

#include <algorithm>

#include "math/polycurves/RingGroups.h"
#include "operators/topologybridge/TopologyJob.h"
#include "topology/curves/CurveGraph.h"

namespace ZEPH::operators {

using topology::Cover;
using topology::Operation;

std::optional<PolycurveData> OverlayWithArcs(const topology::Frame& frame, Operation operation,
                                             std::span<const TopologyOperand> first,
                                             std::span<const TopologyOperand> second) {
    const topology::Progress progress = TopologyProgress();
    topology::CurveGraph graph(frame, topology::Watch(progress));
    for (const int operand : {0, 1}) {
        for (const TopologyOperand& area : operand ? second : first) {
            if (!area.isSimple || !graph.Add(area.view, operand)) return std::nullopt;
        }
    }
    if (!graph.Build()) return std::nullopt;
    switch (operation) {
        case Operation::Union: return graph.Outline([](const Cover& cover) { return cover[0] > 0 || cover[1] > 0; });
        case Operation::Intersection:
            return graph.Outline([](const Cover& cover) { return cover[0] > 0 && cover[1] > 0; });
        case Operation::Difference:
            return graph.Outline([](const Cover& cover) { return cover[0] > 0 && cover[1] == 0; });
        case Operation::SymmetricDifference:
            return graph.Outline([](const Cover& cover) { return (cover[0] > 0) != (cover[1] > 0); });
    }
    return std::nullopt;
}

PolycurveData InRingOrder(PolycurveData&& areas) {
    const RingGroups groups = GroupRings(areas.View(), {});
    if (groups.AreGrouped()) return std::move(areas);
    PolycurveData sorted{.attributes = areas.attributes, .areas = true};
    for (uint32_t ring : groups.Order()) sorted.AppendParts(areas.View(), ring, ring + 1);
    return sorted;
}

}  // namespace ZEPH::operators
