#include "math/polycurves/ClipLines.h"

#include <algorithm>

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
          inner_(keepsBoundary ? rectangle : Expanded(rectangle, -std::max(tolerances.xy, 0.0))),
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
        if (Contains(inner_, extent)) return Add(segment, core, 0, 1);
        // Between two crossings the middle tells whether the stretch lies inside.
        const BoundaryCrossings crossings = core.CrossBoundary(rectangle_, keepsBoundary_, tolerances_);
        double ratios[BoundaryCrossings::kMost + 2] = {0};
        int count = 1;
        for (int i = 0; i < crossings.count; ++i) ratios[count++] = crossings.ratios[i];
        ratios[count++] = 1;
        std::sort(ratios, ratios + count);
        for (int i = 1; i < count; ++i) {
            if (!(ratios[i] > ratios[i - 1])) continue;
            const WKSPoint middle = core.PointAt(core.ParameterAt((ratios[i - 1] + ratios[i]) / 2));
            if (Contains(inner_, middle)) {
                Add(segment, core, ratios[i - 1], ratios[i]);
            } else {
                isOpen_ = false;
            }
        }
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
    const WKSEnvelope rectangle_, inner_;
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
