#include "geometry/polycurves/PolycurveTopology.h"

#include "math/polycurves/PolycurveMeasures.h"
#include "operators/enginebridge/EngineBuffers.h"
#include "operators/enginebridge/EngineClip.h"
#include "operators/enginebridge/EngineCut.h"
#include "operators/enginebridge/EngineSimplify.h"
#include "operators/enginebridge/EngineStatus.h"

namespace ZEPH::operators {

NonSimpleReason FindNonSimpleReason(const PolycurveView& view, ISpatialReference* reference) {
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.SegmentCountOfPart(part) == 0) return NonSimpleReason::EmptyPart;
    }
    if (view.areas && !AllPartsClosed(view)) return NonSimpleReason::OpenRing;
    return InEngine<ITopologicalOperator>([&] { return EngineValidateShape(view, reference); });
}

std::optional<PolycurveData> SimpleFormOf(const PolycurveView& view, ISpatialReference* reference) {
    return InEngine<ITopologicalOperator>([&] { return EngineSimplifyShape(view, reference); });
}

PolycurveData BufferOf(const PolycurveView& view, double distance, ISpatialReference* reference) {
    const EngineOperand operand(view, true);
    return InEngine<ITopologicalOperator>([&] {
        return EngineBuffer({&operand, 1}, {&distance, 1}, reference, {.arcs = true});
    });
}

PolycurveData ClippedArea(const PolycurveView& polygon, const WKSEnvelope& rectangle, double maxSegmentLength,
                          ISpatialReference* reference) {
    return InEngine<ITopologicalOperator>(
        [&] { return EngineClipArea(polygon, rectangle, maxSegmentLength, reference); });
}

std::vector<PolycurveData> PiecesOf(const PolycurveView& polygon, const PolycurveView& cutter,
                                    ISpatialReference* reference) {
    std::vector<PolycurveData> pieces = InEngine<ITopologicalOperator>([&] {
        return EngineCutPolygonWithLines(EngineOperand(polygon), EngineOperand(cutter), reference,
                                         polygon.Attributes());
    });
    std::ranges::stable_sort(pieces, {}, [](const PolycurveData& piece) { return Area(piece.View()); });
    return pieces;
}

}  // namespace ZEPH::operators
