#include "operators/topologybridge/CoveredDiscs.h"

#include <cmath>
#include <map>

#include "math/base/ConvexHull.h"
#include "math/base/Points.h"

namespace ZEPH::operators {

static std::optional<CircularArcCore> CircleOf(const PolycurveView& area) {
    const bool isOneCurve = area.points.size() == 2 && area.curves.size() == 1;
    if (!isOneCurve || area.curves[0].Kind() != CircularArcCore::kRecordKind) return std::nullopt;
    const auto arc = CircularArcCore::FromRecord(area.points[0], area.points[1], area.curves[0].content.data(), {});
    return arc.IsFullCircle() && arc.radius > 0 ? std::optional(arc) : std::nullopt;
}

// Whether the discs about the corners of a convex hull, clockwise, cover the one about a point of it. They do if the circle through
// the point and any two neighbouring corners is no larger than a disc: of all that lies between these two, and nearer to the point
// than to them, nothing is farther from it than the centre of that circle.
static bool IsCovered(const WKSPoint& center, std::span<const WKSPoint> corners, double radius) {
    WKSPoint a = corners.back() - center;
    for (const WKSPoint& corner : corners) {
        const WKSPoint b = corner - center;
        if (!(Length(a) * Length(b) * Distance(a, b) <= 2 * radius * Cross(b, a))) return false;
        a = b;
    }
    return true;
}

namespace {

struct Crowd {
    std::vector<WKSPoint> centers;
    std::vector<size_t> areas;  // whose centres these are
    double radius = 0;
};

}  // namespace

// By cells half as wide as the radius. The first disc has the middle of one, and so a single crowd is seldom divided.
static std::map<std::pair<double, double>, Crowd> CrowdsOf(std::span<const topology::Operand> areas) {
    std::map<std::pair<double, double>, Crowd> crowds;
    std::optional<CircularArcCore> first;
    for (size_t i = 0; i < areas.size(); ++i) {
        const std::optional<CircularArcCore> circle = CircleOf(areas[i].view);
        if (!circle) continue;
        if (!first) first = circle;
        const WKSPoint& center = circle->center;
        const double radius = first->radius, rounding = 0x1p-48 * (std::fabs(center.x) + std::fabs(center.y) + radius);
        if (std::fabs(circle->radius - radius) > rounding) continue;
        const WKSPoint offset = center - first->center;
        Crowd& crowd = crowds[{std::round(2 * offset.x / radius), std::round(2 * offset.y / radius)}];
        crowd.centers.push_back(center);
        crowd.areas.push_back(i);
        crowd.radius = radius;
    }
    return crowds;
}

std::vector<topology::Operand> WithoutCoveredDiscs(std::span<const topology::Operand> areas) {
    constexpr size_t kFewest = 4;  // the corners of a triangle, and one within
    std::vector<bool> isCovered(areas.size());
    for (auto&& [cell, crowd] : CrowdsOf(areas)) {
        if (crowd.centers.size() < kFewest) continue;
        std::vector<int32_t> order(crowd.centers.size());
        const std::span<const WKSPoint> corners(crowd.centers.data(), ConvexHull(crowd.centers, order, 0));
        for (size_t i = corners.size(); i < order.size(); ++i) {
            const size_t area = crowd.areas[static_cast<size_t>(order[i])];
            isCovered[area] = IsCovered(crowd.centers[i], corners, crowd.radius);
        }
    }
    std::vector<topology::Operand> kept;
    for (size_t i = 0; i < areas.size(); ++i) {
        if (!isCovered[i]) kept.push_back(areas[i]);
    }
    return kept;
}

}  // namespace ZEPH::operators
