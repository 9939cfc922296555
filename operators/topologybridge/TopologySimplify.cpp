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

static std::optional<PolycurveData> SimplifyOnce(const PolycurveView& shape, ISpatialReference* reference,
                                                 topology::Joining joining) {
    const TopologyOperand operand(shape);
    const TopologyJob job(reference, {&operand, 1}, shape.Attributes());
    std::optional<topology::Shape> simple =
        topology::Simplify(job.Frame(), job.Features()[0], job.Progress(), joining, job.HasCurveBreaks());
    if (!simple) return std::nullopt;
    return job.Take(std::move(*simple), operand.kind);
}

std::optional<PolycurveData> TopologySimplifyShape(const PolycurveView& shape, ISpatialReference* reference,
                                                   topology::Joining joining) {
    std::optional<PolycurveData> simple = SimplifyOnce(shape, reference, joining);
    // Curves that run side by side at a few tolerances get new ends, and with these new neighbours.
    constexpr int kMostRounds = 16;
    for (int round = 1; simple && !simple->curves.empty() && round < kMostRounds; ++round) {
        std::optional<PolycurveData> next = SimplifyOnce(simple->View(), reference, joining);
        if (!next) break;
        simple = std::move(next);
    }
    return simple;
}

}  // namespace ZEPH::operators
