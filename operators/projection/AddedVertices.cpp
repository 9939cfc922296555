#include "operators/projection/AddedVertices.h"

#include <algorithm>
#include <cmath>

#include "math/base/Envelopes.h"
#include "platform/com/Boundary.h"
#include "runtime/ErrorReporter.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

void RefuseFarOut() {
    constexpr Failure kTooFarOut = InvalidArgument(kOutOfBounds.text);
    throw FailedCall{PostOperatorError(IGeometry::Id, kTooFarOut)};
}

void DivideLines(PolycurveData& data, const VerticesOfLine& verticesOf) {
    const PolycurveView view = data.View();
    PolycurveData result{.attributes = data.attributes, .areas = data.areas};
    size_t done = 0, part = 0;  // of the data, what has gone into the result
    const auto copyUpTo = [&](size_t end) {
        for (; part < view.PartCount() && view.PartStart(part) < end; ++part) {
            result.partStarts.push_back(static_cast<int32_t>(result.points.size() + view.PartStart(part) - done));
        }
        const auto copy = [&](const auto& from, auto& to) {
            if (!from.empty()) to.insert(to.end(), from.begin() + done, from.begin() + end);
        };
        copy(data.points, result.points);
        copy(data.zs, result.zs);
        copy(data.ms, result.ms);
        copy(data.ids, result.ids);
        done = end;
    };
    std::vector<GeodeticVertex> vertices;
    for (const PolySegment& segment : Segments(view)) {
        vertices.clear();
        verticesOf(segment.from, segment.to, vertices);
        if (vertices.empty()) continue;
        copyUpTo(segment.vertex + 1);
        const auto& [from, to] = AttributesOf(view, segment);
        for (const auto& [point, ratio] : vertices) {
            VertexAttributeRecord values = from;
            values.z += ratio * (to.z - from.z);
            values.m += ratio * (to.m - from.m);
            values.id = 0;
            result.Add(point, values);
        }
    }
    if (done == 0) return;
    copyUpTo(view.points.size());
    data = std::move(result);
}

// `ratiosOf` appends where a line between two points gets new vertices, in their order.
static void DivideAt(PolycurveData& data,
                     const std::function<void(const WKSPoint&, const WKSPoint&, std::vector<double>&)>& ratiosOf) {
    std::vector<double> ratios;
    DivideLines(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<GeodeticVertex>& vertices) {
        ratios.clear();
        ratiosOf(from, to, ratios);
        for (const double ratio : ratios) vertices.push_back({from + ratio * (to - from), ratio});
    });
}

void Divide(PolycurveData& data, const std::function<int(const WKSPoint&, const WKSPoint&)>& pieces) {
    size_t added = 0;
    for (const PolySegment& s : Segments(data.View())) {
        added += static_cast<size_t>(pieces(s.from, s.to)) - 1;
        if (added > kMostVertices) RefuseFarOut();
    }
    if (added == 0) return;
    DivideAt(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<double>& ratios) {
        const int count = pieces(from, to);
        for (int i = 1; i < count; ++i) ratios.push_back(static_cast<double>(i) / count);
    });
}

void DivideAtPlace(PolycurveData& data, const WKSPoint& place, double reach) {
    if (!Contains(Expanded(EnvelopeOf(data.points), reach), place)) return;
    // The same both ways, as neighbours go on sharing the line.
    const std::function<double(const WKSPoint&, const WKSPoint&)> ratioAt = [&](const WKSPoint& from,
                                                                                const WKSPoint& to) -> double {
        if (std::pair(to.x, to.y) < std::pair(from.x, from.y)) {
            const double back = ratioAt(to, from);
            return back > 0 ? 1 - back : 0;
        }
        const WKSPoint way = to - from;
        const double ratio = Dot(place - from, way) / SquaredLength(way);
        const bool passes = ratio > 0 && ratio < 1 && Distance(place, from + ratio * way) <= reach &&
                            Distance(place, from) > reach && Distance(place, to) > reach;
        return passes ? ratio : 0;
    };
    const auto passes = [&](const PolySegment& s) { return ratioAt(s.from, s.to) > 0; };
    if (std::ranges::none_of(Segments(data.View()), passes)) return;
    DivideAt(data, [&](const WKSPoint& from, const WKSPoint& to, std::vector<double>& ratios) {
        if (const double ratio = ratioAt(from, to); ratio > 0) ratios.push_back(ratio);
    });
}

void MatchSidesOfSeam(PolycurveData& polygon, double seam, double turn, double tolerance) {
    const auto isOnSeam = [&](const WKSPoint& p) { return std::abs(std::remainder(p.x - seam, turn)) <= tolerance; };
    std::vector<double> latitudes;
    for (const WKSPoint& p : polygon.points) {
        if (isOnSeam(p)) latitudes.push_back(p.y);
    }
    std::ranges::sort(latitudes);
    const auto isSame = [&](double a, double b) { return b - a <= tolerance; };
    latitudes.erase(std::unique(latitudes.begin(), latitudes.end(), isSame), latitudes.end());
    if (latitudes.size() <= 2) return;
    DivideAt(polygon, [&](const WKSPoint& from, const WKSPoint& to, std::vector<double>& ratios) {
        if (!isOnSeam(from) || !isOnSeam(to) || std::abs(to.x - from.x) > tolerance) return;
        const auto [low, high] = std::minmax(from.y, to.y);
        const auto first = std::ranges::upper_bound(latitudes, low + tolerance);
        const auto last = std::ranges::lower_bound(latitudes, high - tolerance);
        for (auto y = first; y < last; ++y) ratios.push_back((*y - from.y) / (to.y - from.y));
        if (to.y < from.y) std::ranges::reverse(ratios);
    });
}

bool ReachesSides(const WKSEnvelope& extent, const WKSEnvelope& window, double tolerance) {
    return extent.xMin <= window.xMin + tolerance || extent.xMax >= window.xMax - tolerance ||
           extent.yMin <= window.yMin + tolerance || extent.yMax >= window.yMax - tolerance;
}

bool FollowsSide(const WKSPoint& a, const WKSPoint& b, const WKSEnvelope& window, double tolerance) {
    const auto lieOn = [&](double at, double WKSPoint::*axis) {
        return std::abs(a.*axis - at) <= tolerance && std::abs(b.*axis - at) <= tolerance;
    };
    return lieOn(window.xMin, &WKSPoint::x) || lieOn(window.xMax, &WKSPoint::x) || lieOn(window.yMin, &WKSPoint::y) ||
           lieOn(window.yMax, &WKSPoint::y);
}

void DensifyAlongSides(PolycurveData& data, const WKSEnvelope& extent, const WKSEnvelope& window, double tolerance,
                       double step) {
    if (!ReachesSides(extent, window, tolerance)) return;
    const auto pieces = [&](const WKSPoint& a, const WKSPoint& b) {
        const double length = std::max(std::abs(b.x - a.x), std::abs(b.y - a.y));
        const bool isDivided = length > step && FollowsSide(a, b, window, tolerance);
        return isDivided ? static_cast<int>(std::ceil(length / step - 1e-9)) : 1;
    };
    Divide(data, pieces);
}

void DensifyWideLines(PolycurveData& data, const WKSEnvelope& extent, double widest, double step) {
    if (!(Width(extent) > widest)) return;
    Divide(data, [&](const WKSPoint& a, const WKSPoint& b) {
        const double width = std::abs(b.x - a.x);
        return width > widest ? static_cast<int>(std::ceil(width / step - 1e-9)) : 1;
    });
}

}  // namespace ZEPH::operators
