#include "geometry/multipatch/Footprint.h"

#include "operators/enginebridge/EngineJob.h"
#include "operators/enginebridge/EngineStatus.h"
#include "platform/topology/operations/Overlay.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

PolycurveData UnionOf(std::span<const PolycurveData> areas, ISpatialReference* reference) {
    return InEngine<ITopologicalOperator>([&] {
        std::vector<EngineOperand> operands;
        for (const PolycurveData& area : areas) operands.emplace_back(area.View());
        const EngineJob job(reference, operands, 0);
        return job.Take(topology::Unite(job.Frame(), job.Features(), job.Progress()), topology::Kind::Area);
    });
}

}  // namespace ZEPH::operators
