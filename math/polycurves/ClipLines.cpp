#include "math/polycurves/ClipLines.h"

#include <algorithm>
#include <cmath>

#include "math/base/Envelopes.h"
#include "math/lines/VertexAttributes.h"

namespace ZEPH {

namespace {

class LineClipper {
public:
    LineClipper(const PolycurveView& view, const WKSEnvelope& rectangle, bool keepsBoundary,
                const Tolerances& tolerances)
        : view_(view),
          rectangle_(rectangle),
          margin_(keepsBoundary ? 0 : std::max(tolerances.xy, 0.0)),
          keepsBoundary_(keepsBoundary),
          tolerances_(tolerances),
          result_{.attributes = view.Attributes()} {}

    PolycurveData Run() {
        for (const PolySegment& segment : Segments(view_)) {
            if (segment.index == 0) isOpen_ = false;
            VisitCore(segment, tolerances_, [&](const auto& core) { Clip(segment, core); });
        }
        return std::move(result_);
    }

private:
    template <class Core>
    void Clip(const PolySegment& segment, const Core& core) {
        const WKSEnvelope extent = core.Envelope();
        if (IsEmpty(extent) || !Intersects(extent, rectangle_)) {
            isOpen_ = false;
            return;
        }
        if (Contains(Expanded(rectangle_, -margin_), extent)) return Add(segment, core, 0, 1);
        const BoundaryCrossings crossings = core.CrossBoundary(rectangle_, keepsBoundary_, tolerances_);
        double ratios[BoundaryCrossings::kMost + 2] = {0};
        int count = 1;
        for (int i = 0; i < crossings.count; ++i) ratios[count++] = crossings.ratios[i];
        ratios[count++] = 1;
        std::sort(ratios, ratios + count);
        for (int i = 1; i < count; ++i) {
            if (!(ratios[i] > ratios[i - 1])) continue;
            if (LiesInside(core, ratios[i - 1], ratios[i])) {
                Add(segment, core, ratios[i - 1], ratios[i]);
            } else {
                isOpen_ = false;
            }
        }
    }

    // Between two crossings, a stretch lies on one side of the boundary, but may touch it: of two points on it, the one that
    // is farther from the boundary tells.
    template <class Core>
    bool LiesInside(const Core& core, double from, double to) const {
        const auto depthAt = [&](double share) {
            const WKSPoint p = core.PointAt(core.ParameterAt(std::lerp(from, to, share)));
            return std::min(
                {p.x - rectangle_.xMin, rectangle_.xMax - p.x, p.y - rectangle_.yMin, rectangle_.yMax - p.y});
        };
        const double middle = depthAt(0.5), quarter = depthAt(0.25);
        return (std::fabs(quarter) > std::fabs(middle) ? quarter : middle) >= margin_;
    }

    template <class Core>
    void Add(const PolySegment& segment, const Core& core, double from, double to) {
        const auto positionAt = [&](double ratio) {
            const double parameter = core.ParameterAt(ratio);
            return SegmentPosition{parameter, core.PointAt(parameter)};
        };
        const SegmentAttributeBlock ends = AttributesOf(view_, segment);
        const auto valuesAt = [&](double ratio) {
            return ratio == 0   ? ends.from
                   : ratio == 1 ? ends.to
                                : Interpolate(ends, ratio, view_.Attributes(), tolerances_);
        };
        if (!isOpen_) {
            result_.StartPart();
            result_.Add(positionAt(from).point, valuesAt(from));
        }
        result_.AddCurve(from == 0 && to == 1 ? core : core.Stretch(positionAt(from), positionAt(to)), valuesAt(to));
        isOpen_ = to == 1;
    }

    const PolycurveView& view_;
    const WKSEnvelope rectangle_;
    const double margin_;
    const bool keepsBoundary_;
    const Tolerances& tolerances_;
    PolycurveData result_;
    bool isOpen_ = false;  // the last part goes on
};

}  // namespace

PolycurveData ClipLines(const PolycurveView& paths, const WKSEnvelope& rectangle, bool keepsBoundary,
                        const Tolerances& tolerances) {
    return LineClipper(paths, rectangle, keepsBoundary, tolerances).Run();
}

}  // namespace ZEPH
