#include "math/polycurves/Longitudes.h"

#include <cmath>

namespace ZEPH {

bool RaiseLongitudes(PolycurveData& data, double cut, double halfCircle, const Tolerances& tolerances) {
    const double turn = 2 * halfCircle;
    for (const PolySegment& segment : Segments(data.View())) {
        if ((segment.from.x < cut) == (segment.to.x < cut)) continue;
        if (!segment.IsLine() || std::abs(segment.to.x - segment.from.x) < halfCircle) return false;
    }
    for (CurveRecord& curve : data.curves) {
        const auto start = static_cast<size_t>(curve.start);
        if (!(data.points[start].x < cut)) continue;
        const PolySegment segment{.from = data.points[start], .to = data.points[start + 1], .curve = &curve};
        curve = VisitCore(segment, tolerances, [=](auto core) {
            core.Move(turn, 0);
            return RecordOf(core, start);
        });
    }
    for (WKSPoint& p : data.points) p.x += p.x < cut ? turn : 0;
    return true;
}

}  // namespace ZEPH
