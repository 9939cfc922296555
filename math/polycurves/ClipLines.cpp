/*
 * Cuts paths at a rectangle and collects the stretches inside as parts of a new polycurve. Run
 * takes the segments in order; Clip splits each one at its crossings with the boundary, DepthOf
 * decides which stretches are inside, and Add appends those. The flag isOpen_ links the steps:
 * while it is set, the next stretch goes on in the last part, otherwise Add starts a new one. The
 * segments must therefore come in path order.
 */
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
          tolerances_(tolerances),
          result_{.attributes = view.Attributes()} {}

    PolycurveData Run() {
        for (const PolySegment& segment : Segments(view_)) {
            if (segment.index == 0) isOpen_ = false;
            VisitCore(segment, tolerances_, [&](const auto& core) { Clip(segment, core); });
        }
        // The result is moved out, so a clipper serves for one run.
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
        // The common case of a segment well inside, which needs no crossings. With a margin, the
        // rectangle is shrunk first, as a segment along the boundary must not pass here.
        if (Contains(Expanded(rectangle_, -margin_), extent)) return Add(segment, core, 0, 1);
        // Seen from above, the segment is a point and only its height or measure changes. An open
        // path keeps it even at the boundary, where the depth test could drop it.
        const bool isUpright = extent.xMin == extent.xMax && extent.yMin == extent.yMax;
        if (isUpright && isOpen_) return Add(segment, core, 0, 1);
        BoundaryCrossings crossings = core.CrossBoundary(rectangle_, true, tolerances_);
        std::sort(crossings.ratios, crossings.ratios + crossings.count);
        // Room for the crossings and for the ends 0 and 1. The first element is the 0.
        double ratios[BoundaryCrossings::kMost + 2] = {0};
        int count = 1;
        for (int i = 0; i < crossings.count; ++i) {
            // Two equal ratios cancel out, since the path stays on its side there: from 0.3, 0.3
            // and 0.7 only 0.7 is left, which gives the stretches 0 to 0.7 and 0.7 to 1.
            const bool onlyTouches = count > 1 && crossings.ratios[i] == ratios[count - 1];
            if (onlyTouches) --count;
            else ratios[count++] = crossings.ratios[i];
        }
        ratios[count++] = 1;
        for (int i = 1; i < count; ++i) {
            // A crossing right at an end of the segment makes an empty stretch, which must not
            // change isOpen_.
            if (!(ratios[i] > ratios[i - 1])) continue;
            const bool isInside = DepthOf(core, ratios[i - 1], ratios[i]) >= margin_;
            if (isInside) Add(segment, core, ratios[i - 1], ratios[i]);
            // Only a stretch that reaches the end of the segment can be continued by the next one.
            isOpen_ = isInside && ratios[i] == 1;
        }
    }

    // Between two crossings, a stretch lies on one side of the boundary. As a whole circle, it can touch each side of the
    // rectangle once: of five points, the one that is farthest from the boundary tells.
    template <class Core>
    double DepthOf(const Core& core, double from, double to) const {
        double depth = 0;
        for (const double share : {0.5, 0.1, 0.3, 0.7, 0.9}) {
            const WKSPoint p = core.PointAt(core.ParameterAt(std::lerp(from, to, share)));
            // Positive inside, negative outside and 0 on the boundary. With a margin of 0, a
            // stretch along the boundary thus counts as inside.
            const double here =
                std::min({p.x - rectangle_.xMin, rectangle_.xMax - p.x, p.y - rectangle_.yMin, rectangle_.yMax - p.y});
            if (std::fabs(here) > std::fabs(depth)) depth = here;
        }
        return depth;
    }

    template <class Core>
    void Add(const PolySegment& segment, const Core& core, double from, double to) {
        const auto positionAt = [&](double ratio) {
            const double parameter = core.ParameterAt(ratio);
            return SegmentPosition{parameter, core.PointAt(parameter)};
        };
        const SegmentAttributeBlock ends = AttributesOf(view_, segment);
        const auto valuesAt = [&](double ratio) {
            // The ends keep their records whole, including IDs; only cuts get interpolated values.
            return ratio == 0 ? ends.from : ratio == 1 ? ends.to : Interpolate(ends, ratio, view_.Attributes());
        };
        if (!isOpen_) {
            result_.StartPart();
            if (from == 0) AddUprightBefore(segment);
            result_.Add(positionAt(from).point, valuesAt(from));
        }
        result_.AddCurve(from == 0 && to == 1 ? core : core.Stretch(positionAt(from), positionAt(to)), valuesAt(to));
        isOpen_ = true;
    }

    // What stands upright at the boundary belongs to the path that goes on from there, as to one that ends there.
    void AddUprightBefore(const PolySegment& segment) {
        // Goes back over vertices at the same place that are joined by lines. If vertices 3, 4 and
        // 5 coincide and the segment starts at 5, then 3 and 4 are added here with their own
        // attributes, and 5 by the caller.
        size_t first = segment.vertex;
        while (first > view_.PartStart(segment.part) && view_.points[first - 1] == segment.from &&
               !view_.CurveAt(first - 1)) {
            --first;
        }
        for (; first < segment.vertex; ++first) result_.Add(segment.from, view_.AttributesAt(first));
    }

    const PolycurveView& view_;
    const WKSEnvelope rectangle_;
    const double margin_;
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
