#include "math/search/InnerSides.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ZEPH {

namespace {

// Where a side leads away from the point, and how far.
struct Ray {
    double angle, slack;  // rays within the slack lie on each other
    WKSPoint end;
    bool isCurve;
};

std::vector<Ray> RaysFrom(const WKSPoint& p, const IndexedShape& areas, std::span<const uint32_t> elements,
                          const Tolerances& tolerances) {
    constexpr double kMostSlack = 0.05, kRounding = 1e-9;
    const double reach = tolerances.XYInForceOr(0);
    std::vector<Ray> rays;
    rays.reserve(2 * elements.size());
    for (const uint32_t element : elements) {
        const PolySegment side = areas.Element(element);
        VisitCore(side, tolerances, [&](const auto& core) {
            const NearestPosition nearest = core.Nearest(p, ExtendNowhere, tolerances);
            if (!(nearest.distance <= reach)) return;
            const WKSPoint onwards = core.DirectionAt(std::clamp(nearest.parameter, 0.0, 1.0));
            for (const auto& [end, direction] : {std::pair(core.from, -1 * onwards), std::pair(core.to, onwards)}) {
                const double way = Distance(p, end);
                if (!(way > reach)) continue;
                const double slack = std::min(2 * reach / way + kRounding, kMostSlack);
                rays.push_back({Angle(direction), slack, end, !side.IsLine()});
            }
        });
    }
    std::ranges::sort(rays, {}, &Ray::angle);
    return rays;
}

// Whether there is one side, or two that meet at an ordinary corner. That is nearly always so.
bool IsPlainEdge(const IndexedShape& areas, std::span<const uint32_t> elements) {
    if (elements.empty() || elements.size() > 2) return false;
    const PolySegment before = areas.Element(elements.front()), after = areas.Element(elements.back());
    if (elements.size() == 1) return before.from != before.to || !before.IsLine();
    if (before.to != after.from || !before.IsLine() || !after.IsLine()) return false;
    const WKSPoint back = before.from - before.to, onwards = after.to - after.from;
    const double across = Cross(back, onwards);
    return Dot(back, onwards) < 0 || 100 * across * across > SquaredLength(back) * SquaredLength(onwards);
}

}  // namespace

bool IsOnInnerSide(const IndexedShape& areas, const WKSPoint& p, const Tolerances& tolerances) {
    const double reach = tolerances.XYInForceOr(0);
    const std::vector<uint32_t> elements = ElementsNear(areas, Expanded({p.x, p.y, p.x, p.y}, reach));
    if (IsPlainEdge(areas, elements)) return false;
    const std::vector<Ray> rays = RaysFrom(p, areas, elements, tolerances);
    const size_t count = rays.size();
    if (count % 2 != 0) return false;

    // Inside and outside change places at each ray, and so not where an even number of them lie on each other.
    constexpr double kRound = 2 * std::numbers::pi;
    const auto before = [&](size_t i) -> const Ray& { return rays[(i + count - 1) % count]; };
    const auto gapBefore = [&](size_t i) { return rays[i].angle - before(i).angle + (i == 0 ? kRound : 0); };
    const auto isApart = [&](size_t i) {
        const Ray &one = rays[i], &other = before(i);
        if (gapBefore(i) > std::max(one.slack, other.slack)) return true;
        // Curves that leave in the same direction part later on, unless they are the same.
        return (one.isCurve || other.isCurve) && !(Distance(one.end, other.end) <= reach);
    };
    size_t start = 0;
    while (start < count && !isApart(start)) ++start;
    double widest = 0, between = 0;  // the direction in the middle of the widest gap
    for (size_t k = 0; k < count; ++k) {
        const size_t i = (start + k) % count;
        if (isApart(i) && k % 2 != 0) return false;
        if (gapBefore(i) <= widest) continue;
        widest = gapBefore(i);
        between = rays[i].angle - widest / 2;
    }
    const WKSPoint beside = p + 4 * reach * WKSPoint{std::cos(between), std::sin(between)};
    return Locate(areas, beside, {}) == Location::Interior;
}

}  // namespace ZEPH
