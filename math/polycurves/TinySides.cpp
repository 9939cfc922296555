#include "math/polycurves/TinySides.h"

#include "math/polycurves/Stretches.h"

namespace ZEPH {

// How far a segment has left its tangent at one end, to that side, when it has gone this way from there.
static double RiseOf(const PolySegment& segment, int end, double way, const WKSPoint& aside,
                     const Tolerances& tolerances) {
    return VisitCore(segment, tolerances, [&](const auto& core) {
        const double ratio = std::min(way / core.Length(), 1.0);
        return Dot(aside, core.PointAt(end ? 1 - ratio : ratio) - (end ? core.to : core.from));
    });
}

namespace {

struct Remedy {
    int keptEnd;     // the one farther out, so that the offset comes no nearer
    bool turnsBack;  // instead of aside
};

}  // namespace

// For a side that would lead the offset astray. Only sides between two that go on from each other do so. One that turns back would
// lead it round the other side. At others, the parallel of one neighbour runs on beside the other as far as the mitre reaches. Where
// it comes to lie outside of that one's parallel by more than the side is long, the offset is better without the side.
static std::optional<Remedy> RemedyFor(const PolySegment& before, const PolySegment& side, const PolySegment& after,
                                       const OffsetStyle& style, const Tolerances& tolerances) {
    constexpr double kFarLonger = 10, kSlightTurn = 0.1, kTurnsBack = -0.3;
    const double length = Distance(side.from, side.to);
    const auto directionOf = [&](const PolySegment& segment, int end) {
        return VisitCore(segment, tolerances, [&](const auto& core) {
            return core.Length() > kFarLonger * length ? core.DirectionAt(end) : kEmptyPoint;
        });
    };
    const WKSPoint arriving = directionOf(before, 1), leaving = directionOf(after, 0);
    if (!(Dot(arriving, leaving) > 0 && std::abs(Cross(arriving, leaving)) < kSlightTurn)) return std::nullopt;
    const WKSPoint along = Unit(side.to - side.from), aside = std::copysign(1, style.distance) * RightNormal(arriving);
    const double cosine = Dot(arriving, along), sine = Dot(aside, along);
    const int outer = sine > 0 ? 1 : 0;
    if (cosine < kTurnsBack) return Remedy{outer, true};
    const bool hasMitres = style.limit > std::abs(style.distance);
    if (!hasMitres || (before.IsLine() && after.IsLine())) return std::nullopt;
    const double mitre = std::abs(style.distance * sine) / (1 + cosine);
    const double rise = RiseOf(after, 0, mitre, aside, tolerances) - RiseOf(before, 1, mitre, aside, tolerances);
    return length < (outer ? rise : -rise) ? std::optional(Remedy{outer, false}) : std::nullopt;
}

std::optional<PolycurveData> WithoutTinySides(const PolycurveView& view, const OffsetStyle& style,
                                              const Tolerances& tolerances) {
    constexpr double kTiny = 0.05;  // of the distance
    std::optional<PolycurveData> result;
    for (const PolySegment& side : Segments(view)) {
        const double length = Distance(side.from, side.to);
        if (!side.IsLine() || !(length > 0 && length <= kTiny * std::abs(style.distance))) continue;
        const size_t first = view.PartStart(side.part), last = view.PartEnd(side.part) - 1;
        const bool isClosed = view.points[first] == view.points[last];
        if (!isClosed && (side.index == 0 || side.isLast)) continue;
        const PolySegment before = SegmentFrom(view, side.index == 0 ? last - 1 : side.vertex - 1),
                          after = SegmentFrom(view, side.isLast ? first : side.vertex + 1);
        const std::optional<Remedy> remedy = RemedyFor(before, side, after, style, tolerances);
        if (!remedy) continue;
        if (!result) result = CopyOf(view);
        const size_t kept = side.vertex + remedy->keptEnd, moved = side.vertex + 1 - remedy->keptEnd;
        // A line keeps its direction, but ends a little earlier, and the side leads gently from there to the other. Square across, it
        // would get loops and mitres.
        const PolySegment& own = remedy->keptEnd ? before : after;
        std::optional<double> ratio;  // of its line, where the vertex comes to lie
        if (remedy->turnsBack && own.IsLine()) {
            constexpr double kGentle = 1.5, kMost = 1.0 / 3;
            const double ownLength = Distance(own.from, own.to);
            const WKSPoint direction = Unit(own.to - own.from), toKept = view.points[kept] - own.from;
            const double aside = std::abs(Cross(direction, toKept));
            const double slant = std::min(kGentle * std::sqrt(aside * std::abs(style.distance)), kMost * ownLength);
            const double way = Dot(direction, toKept) + (remedy->keptEnd ? -slant : slant);
            if (aside > tolerances.XYInForceOr(0)) ratio = way / ownLength;
        }
        const auto move = [&](size_t vertex) {
            if (!ratio) return MoveVertexTo(*result, vertex, view, kept);
            const auto between = [&](const auto& values) {
                return std::lerp(values[own.vertex], values[own.vertex + 1], *ratio);
            };
            result->points[vertex] = own.from + *ratio * (own.to - own.from);
            if (view.Attributes() & kVertexZ) result->zs[vertex] = between(view.zs);
            if (view.Attributes() & kVertexM) result->ms[vertex] = between(view.ms);
        };
        move(moved);
        if (isClosed && moved == first) move(last);
        if (isClosed && moved == last) move(first);
    }
    return result;
}

}  // namespace ZEPH
