#include "math/polycurves/PolycurveDensify.h"

#include "math/lines/VertexAttributes.h"

namespace ZEPH {

PolycurveData WithoutCurves(const PolycurveView& view, const Fineness& fineness, const Tolerances& tolerances) {
    const uint32_t attributes = view.Attributes();
    PolycurveData dense{.attributes = attributes, .areas = view.areas};
    dense.points.reserve(view.points.size());
    for (size_t part = 0; part < view.PartCount(); ++part) {
        dense.StartPart();
        if (view.PartEnd(part) == view.PartStart(part)) continue;
        dense.Add(view.points[view.PartStart(part)], view.AttributesAt(view.PartStart(part)));
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            VisitCore(segment, tolerances, [&](const auto& core) {
                const int lines = core.LineCount(fineness);
                const SegmentAttributeBlock values = attributes ? AttributesOf(view, segment) : SegmentAttributeBlock();
                for (int i = 1; i < lines; ++i) {
                    const double parameter = static_cast<double>(i) / lines;
                    const WKSPoint point = core.PointAt(parameter);
                    if (!attributes) dense.points.push_back(point);
                    else dense.Add(point, Interpolate(values, core.RatioAt(parameter), attributes, tolerances));
                }
                dense.Add(segment.to, values.to);
            });
        }
    }
    return dense;
}

}  // namespace ZEPH
