/*
 * Merges areas given as plain polycurve data, by wrapping a view of each as a topology operand for
 * the overload that does the union.
 */
#include "geometry/multipatch/Footprint.h"

#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

// The operands refer to the points in `areas`, which must therefore stay unchanged until the union
// is done.
PolycurveData UnionOf(std::span<const PolycurveData> areas, ISpatialReference* reference) {
    return InTopology<ITopologicalOperator>([&] {
        std::vector<topology::Operand> operands;
        for (const PolycurveData& area : areas) operands.emplace_back(area.View());
        return UnionOf(std::span<const topology::Operand>(operands), reference, 0);
    });
}

}  // namespace ZEPH::operators
