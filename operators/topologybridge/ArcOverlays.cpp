#include "operators/topologybridge/ArcOverlays.h"

#include "math/polycurves/RingGroups.h"
#include "operators/topologybridge/CurveContacts.h"
#include "operators/topologybridge/TopologyJob.h"

namespace ZEPH::operators {

using topology::Cover;
using topology::Operation;

ArcOverlays::ArcOverlays(const topology::Frame& frame)
    : tolerance_(ToleranceOf(frame)), progress_(TopologyProgress()), graph_(frame, topology::Watch(progress_)) {}

std::optional<PolycurveData> ArcOverlays::Outline(Operation operation) {
    switch (operation) {
        case Operation::Union: return graph_.Outline([](const Cover& cover) { return cover[0] > 0 || cover[1] > 0; });
        case Operation::Intersection:
            return graph_.Outline([](const Cover& cover) { return cover[0] > 0 && cover[1] > 0; });
        case Operation::Difference:
            return graph_.Outline([](const Cover& cover) { return cover[0] > 0 && cover[1] == 0; });
        case Operation::SymmetricDifference:
            return graph_.Outline([](const Cover& cover) { return (cover[0] > 0) != (cover[1] > 0); });
    }
    return std::nullopt;
}

std::optional<PolycurveData> ArcOverlays::Make(Operation operation, std::span<const TopologyOperand> first,
                                               std::span<const TopologyOperand> second) {
    graph_.Clear();
    for (const int operand : {0, 1}) {
        for (const TopologyOperand& area : operand ? second : first) {
            if (!area.isSimple || !graph_.Add(area.view, operand)) return std::nullopt;
        }
    }
    if (!graph_.Build()) return std::nullopt;
    std::optional<PolycurveData> areas = Outline(operation);
    if (areas && !graph_.DoBoundariesMeet() && HasCurveContact(areas->View(), tolerance_)) return std::nullopt;
    return areas;
}

PolycurveData InRingOrder(PolycurveData&& areas) {
    const RingGroups groups = GroupRings(areas.View(), {});
    if (groups.AreGrouped()) return std::move(areas);
    PolycurveData sorted{.attributes = areas.attributes, .areas = true};
    for (uint32_t ring : groups.Order()) sorted.AppendParts(areas.View(), ring, ring + 1);
    return sorted;
}

}  // namespace ZEPH::operators
