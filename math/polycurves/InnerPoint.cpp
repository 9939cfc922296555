#include "math/polycurves/InnerPoint.h"

#include <cmath>
#include <vector>

#include "math/base/Rings.h"

namespace ZEPH {

// Between the two neighbouring heights of vertices that are nearest to the middle: no vertex lies on it.
static double HeightWithoutVertex(const PolycurveView& view, double middle) {
    double below = -std::numeric_limits<double>::infinity(), above = -below;
    for (const WKSPoint& p : view.points) {
        if (p.y <= middle) below = std::max(below, p.y);
        else above = std::min(above, p.y);
    }
    return 0.5 * (below + above);
}

static std::span<const WKSPoint> LargestRing(const PolycurveView& view) {
    std::span<const WKSPoint> largest;
    double area = -1;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const double own = std::abs(RingArea(view.Part(part)));
        if (own <= area) continue;
        area = own;
        largest = view.Part(part);
    }
    return largest;
}

// The middle of the whole extent may lie between islands.
WKSPoint InnerPoint(const PolycurveView& view) {
    const WKSEnvelope extent = EnvelopeOf(LargestRing(view));
    if (!(Height(extent) > 0)) return kEmptyPoint;
    const double y = HeightWithoutVertex(view, 0.5 * (extent.yMin + extent.yMax));
    std::vector<double> crossings;
    for (const PolySegment& segment : Segments(view)) {
        const auto& [a, b] = std::tie(segment.from, segment.to);
        if ((a.y > y) != (b.y > y)) crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
    }
    std::ranges::sort(crossings);
    WKSPoint widest = kEmptyPoint;
    double width = 0;
    for (size_t i = 1; i < crossings.size(); i += 2) {
        if (!(crossings[i] - crossings[i - 1] > width)) continue;
        width = crossings[i] - crossings[i - 1];
        widest = {0.5 * (crossings[i - 1] + crossings[i]), y};
    }
    return widest;
}

}  // namespace ZEPH
