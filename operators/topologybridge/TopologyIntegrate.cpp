#include "operators/topologybridge/TopologyIntegrate.h"

#include <algorithm>

#include "math/base/Envelopes.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

// The same with a vertex at each break.
static PolycurveData Broken(const PolycurveView& view, std::span<const CurveVertex> breaks) {
    PolycurveData result{.attributes = view.Attributes(), .areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        result.StartPart();
        if (view.PartStart(part) == view.PartEnd(part)) continue;
        result.Add(view.points[view.PartStart(part)], view.AttributesAt(view.PartStart(part)));
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            const SegmentAttributeBlock ends = AttributesOf(view, segment);
            VisitCore(segment, Tolerances{}, [&](const auto& whole) {
                SegmentPosition start{0, whole.from};
                for (; !breaks.empty() && breaks[0].segment == segment.vertex; breaks = breaks.subspan(1)) {
                    const SegmentPosition end{breaks[0].parameter, breaks[0].point};
                    VertexAttributeRecord values = ends.from;
                    values.z += end.parameter * (ends.to.z - values.z);
                    values.m += end.parameter * (ends.to.m - values.m);
                    values.id = 0;
                    result.AddCurve(whole.Stretch(start, end), values);
                    start = end;
                }
                result.AddCurve(start.parameter == 0 ? whole : whole.Stretch(start, {1, whole.to}), ends.to);
            });
        }
    }
    return result;
}

std::vector<IntegratedOperand> TopologyIntegrate(std::span<const TopologyOperand> operands,
                                                 ISpatialReference* reference) {
    uint32_t attributes = 0;
    std::vector<PolycurveView> views;
    for (const TopologyOperand& operand : operands) {
        views.push_back(operand.view);
        attributes |= operand.view.Attributes();
    }
    CurveVertices breaks(operands.size());
    if (std::ranges::any_of(views, &PolycurveView::HasCurves)) {
        breaks = FindCurveBreaks(operands, TopologyJob(reference, operands, 0).Frame().tolerance);
    }
    std::vector<IntegratedOperand> changed;
    std::vector<size_t> changedAs(operands.size(), SIZE_MAX);
    for (size_t i = 0; i < operands.size(); ++i) {
        if (breaks[i].empty()) continue;
        changedAs[i] = changed.size();
        changed.push_back({i, Broken(views[i], breaks[i])});
    }
    std::vector<TopologyOperand> broken(operands.begin(), operands.end());
    for (const IntegratedOperand& one : changed) broken[one.operand].view = one.data.View();

    const TopologyJob job(reference, broken, attributes);
    for (topology::ChangedFeature& feature : topology::Integrate(job.Frame(), job.Features(), job.Progress())) {
        PolycurveData data =
            job.Take(std::move(feature.shape), broken[feature.feature].kind, views[feature.feature].Attributes());
        if (const size_t known = changedAs[feature.feature]; known < changed.size())
            changed[known].data = std::move(data);
        else changed.push_back({feature.feature, std::move(data)});
    }
    return changed;
}

}  // namespace ZEPH::operators
