#include "operators/topologybridge/TopologySimplify.h"

#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

NonSimpleReason TopologyValidateShape(const PolycurveView& shape, ISpatialReference* reference) {
    const TopologyOperand operand(shape);
    const TopologyJob job(reference, {&operand, 1}, 0);
    if (job.HasCurveBreaks()) return NonSimpleReason::Crossing;
    switch (topology::Validate(job.Frame(), job.Features()[0], job.Progress())) {
        case topology::Validity::Simple: return NonSimpleReason::None;
        case topology::Validity::TooShort: return NonSimpleReason::NoLength;
        case topology::Validity::NotSimple: return NonSimpleReason::Crossing;
    }
    return NonSimpleReason::Crossing;
}

std::optional<PolycurveData> TopologySimplifyShape(const PolycurveView& shape, ISpatialReference* reference,
                                                   topology::Joining joining) {
    const TopologyOperand operand(shape);
    const TopologyJob job(reference, {&operand, 1}, shape.Attributes());
    std::optional<topology::Shape> simple =
        topology::Simplify(job.Frame(), job.Features()[0], job.Progress(), joining, job.HasCurveBreaks());
    if (!simple) return std::nullopt;
    return job.Take(std::move(*simple), operand.kind);
}

}  // namespace ZEPH::operators
