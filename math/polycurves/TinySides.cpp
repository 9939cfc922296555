#include "math/polycurves/TinySides.h"

namespace ZEPH {

// How far a segment has left its tangent at one end, to that side, when it has gone this way from there.
static double RiseOf(const PolySegment& segment, int end, double way, const WKSPoint& aside,
                     const Tolerances& tolerances) {
    return VisitCore(segment, tolerances, [&](const auto& core) {
        const double ratio = std::min(way / core.Length(), 1.0);
        return Dot(aside, core.PointAt(end ? 1 - ratio : ratio) - (end ? core.to : core.from));
    });
}

// At a side between two that go on from each other, the parallel of one runs on beside the other as far as the mitre reaches.
// Where it comes to lie outside of that one's parallel by more than the side is long, the offset is better without the side.
static bool Misleads(const PolySegment& before, const PolySegment& side, const PolySegment& after, double distance,
                     const Tolerances& tolerances) {
    constexpr double kFarLonger = 10, kSlightTurn = 0.1, kTurnsBack = -0.3;
    const double length = Distance(side.from, side.to);
    const auto directionOf = [&](const PolySegment& segment, int end) {
        return VisitCore(segment, tolerances, [&](const auto& core) {
            return core.Length() > kFarLonger * length ? core.DirectionAt(end) : kEmptyPoint;
        });
    };
    const WKSPoint arriving = directionOf(before, 1), leaving = directionOf(after, 0);
    if (!(Dot(arriving, leaving) > 0 && std::abs(Cross(arriving, leaving)) < kSlightTurn)) return false;
    const WKSPoint along = Unit(side.to - side.from), aside = std::copysign(1, distance) * RightNormal(arriving);
    const double cosine = Dot(arriving, along), sine = Dot(aside, along);
    if (cosine < kTurnsBack) return true;  // the mitre reaches out by several times the distance
    const double mitre = std::abs(distance * sine) / (1 + cosine);
    const double rise = RiseOf(after, 0, mitre, aside, tolerances) - RiseOf(before, 1, mitre, aside, tolerances);
    return length < (sine > 0 ? rise : -rise);
}

std::optional<PolycurveData> WithoutTinySides(const PolycurveView& view, double distance,
                                              const Tolerances& tolerances) {
    constexpr double kTiny = 0.05;  // of the distance
    std::optional<PolycurveData> result;
    if (!view.HasCurves()) return result;
    for (const PolySegment& side : Segments(view)) {
        const double length = Distance(side.from, side.to);
        if (!side.IsLine() || !(length > 0 && length <= kTiny * std::abs(distance))) continue;
        const size_t first = view.PartStart(side.part), last = view.PartEnd(side.part) - 1;
        const bool isClosed = view.points[first] == view.points[last];
        if (!isClosed && (side.index == 0 || side.isLast)) continue;
        const PolySegment before = SegmentFrom(view, side.index == 0 ? last - 1 : side.vertex - 1),
                          after = SegmentFrom(view, side.isLast ? first : side.vertex + 1);
        if ((before.IsLine() && after.IsLine()) || !Misleads(before, side, after, distance, tolerances)) continue;
        if (!result) result = CopyOf(view);
        const size_t moved = before.IsLine() ? side.vertex : side.vertex + 1;
        result->points[moved] = before.IsLine() ? side.to : side.from;
        if (isClosed && (moved == first || moved == last)) {
            result->points[first] = result->points[last] = result->points[moved];
        }
    }
    return result;
}

}  // namespace ZEPH
