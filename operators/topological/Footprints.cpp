#include "geometry/multipatch/Footprint.h"

#include "operators/topologybridge/TopologyJob.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "topology/operations/Overlay.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

PolycurveData UnionOf(std::span<const PolycurveData> areas, ISpatialReference* reference) {
    return InTopology<ITopologicalOperator>([&] {
        std::vector<TopologyOperand> operands;
        for (const PolycurveData& area : areas) operands.emplace_back(area.View());
        const TopologyJob job(reference, operands, 0);
        return job.Take(topology::Unite(job.Frame(), job.Features(), job.Progress()), topology::Kind::Area);
    });
}

}  // namespace ZEPH::operators
