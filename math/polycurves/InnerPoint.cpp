#include "math/polycurves/InnerPoint.h"

#include <cmath>
#include <vector>

#include "math/base/Rings.h"
#include "math/lines/LineKernels.h"

namespace ZEPH {

// Empty where the line meets no inside.
static WKSPoint MiddleOfWidestStretch(const PolycurveView& view, double y, std::vector<double>& crossings) {
    constexpr double kClearlyWider = 1.001;  // of two arms of one width, rounding must not choose
    crossings.clear();
    for (const PolySegment& segment : Segments(view)) {
        const auto& [a, b] = std::tie(segment.from, segment.to);
        if ((a.y > y) != (b.y > y)) crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
    }
    std::ranges::sort(crossings);
    WKSPoint middle = kEmptyPoint;
    double width = 0;
    for (size_t i = 1; i < crossings.size(); i += 2) {
        if (!(crossings[i] - crossings[i - 1] > kClearlyWider * width)) continue;
        width = crossings[i] - crossings[i - 1];
        middle = {0.5 * (crossings[i - 1] + crossings[i]), y};
    }
    return middle;
}

static double DistanceToBoundary(const PolycurveView& view, const WKSPoint& p) {
    double squared = std::numeric_limits<double>::infinity();
    for (const PolySegment& segment : Segments(view)) {
        const auto [foot, ratio] =
            NearestFoot(p, segment.from, segment.to, ExtendNowhere, [](const WKSPoint&) { return 0.0; });
        squared = std::min(squared, SquaredDistance(p, foot));
    }
    return std::sqrt(squared);
}

// In the middle of the widest band without a vertex: a line there runs along no side.
static double HeightBetweenVertices(const PolycurveView& view, const WKSEnvelope& extent) {
    std::vector<double> heights{extent.yMin, extent.yMax};
    for (const WKSPoint& p : view.points) {
        if (p.y > extent.yMin && p.y < extent.yMax) heights.push_back(p.y);
    }
    std::ranges::sort(heights);
    size_t widest = 1;
    for (size_t i = 2; i < heights.size(); ++i) {
        if (heights[i] - heights[i - 1] > heights[widest] - heights[widest - 1]) widest = i;
    }
    return 0.5 * (heights[widest - 1] + heights[widest]);
}

// The line halfway up may run along a side, and then its middle lies on the boundary: the next lines help. No vertex
// decides where the lines are, so that further ones on the sides move nothing.
WKSPoint InnerPoint(const PolycurveView& view) {
    WKSEnvelope extent = kEmptyEnvelope;  // of the largest ring: the middle of all may lie between islands
    double largest = -1, area = 0, length = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<const WKSPoint> ring = view.Part(part);
        const double own = RingArea(ring);
        area += own;
        length += PathLength(ring);
        if (std::abs(own) <= largest) continue;
        largest = std::abs(own);
        extent = EnvelopeOf(ring);
    }
    if (!(Height(extent) > 0)) return kEmptyPoint;
    // The area over the length of the boundary is half the mean width of a long area, and half the radius of a disc.
    const double wellInside = 0.5 * std::abs(area) / length;
    std::vector<double> crossings;
    WKSPoint innermost = kEmptyPoint;
    double depth = -1;
    const auto tryAt = [&](double y) {
        const WKSPoint middle = MiddleOfWidestStretch(view, y, crossings);
        const double distance = ZEPH::IsEmpty(middle) ? -1 : DistanceToBoundary(view, middle);
        if (!(distance > depth)) return;
        innermost = middle;
        depth = distance;
    };
    for (const double share : {0.5, 0.25, 0.75, 0.375, 0.625, 0.125, 0.875}) {
        tryAt(extent.yMin + share * Height(extent));
        if (depth >= wellInside) return innermost;
    }
    constexpr double kNextToNothing = 1e-3;
    if (!(depth > kNextToNothing * wellInside)) tryAt(HeightBetweenVertices(view, extent));
    return innermost;
}

}  // namespace ZEPH
