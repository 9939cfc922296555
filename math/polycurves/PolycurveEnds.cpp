#include "math/polycurves/PolycurveEnds.h"

#include <cmath>
#include <optional>

namespace ZEPH {

PolySegment OuterSegment(const PolycurveView& view, bool atEnd, Measure measure, const Tolerances& tolerances) {
    std::optional<PolySegment> shortOne;
    for (size_t i = 0; i < view.PartCount(); ++i) {
        const size_t part = atEnd ? view.PartCount() - 1 - i : i, count = view.SegmentCountOfPart(part);
        for (size_t k = 0; k < count; ++k) {
            const PolySegment segment = SegmentAt(view, part, atEnd ? count - 1 - k : k);
            const double length = LengthOf(view, segment, measure, tolerances);
            if (length > std::fmax(tolerances.xy, 0)) return segment;
            if (length > 0 && !shortOne) shortOne = segment;
        }
    }
    return shortOne ? *shortOne : *Segments(view).begin();
}

PositionAtEnd LedToEnd(const PolycurveView& view, const PositionOnSegment& position, Measure measure,
                       const Tolerances& tolerances) {
    PositionAtEnd led{position, AttributesOf(view, position.segment)};
    const double rounding = std::fmax(tolerances.xy, 0) / 1000;  // of lengths along the way
    for (const bool atEnd : {false, true}) {
        const size_t end = atEnd ? view.points.size() - 1 : 0;
        const bool isThere =
            atEnd ? position.segment.vertex + 1 == end && !(position.distance < position.length - rounding)
                  : position.segment.vertex == end && !(position.distance > rounding);
        if (!isThere) continue;
        PolySegment outer = OuterSegment(view, atEnd, measure, tolerances);
        if (outer.vertex == position.segment.vertex) continue;
        led.values = AttributesOf(view, outer);
        if (outer.part == position.segment.part && outer.IsLine()) {
            (atEnd ? outer.to : outer.from) = view.points[end];
            (atEnd ? led.values.to : led.values.from) = view.AttributesAt(end);
        }
        const double length = LengthOf(view, outer, measure, tolerances);
        led.position = {outer, atEnd ? length + (position.distance - position.length) : position.distance, length};
    }
    return led;
}

static PointAndDirection PositionOn(const PolySegment& segment, double ratio, const Tolerances& tolerances) {
    return VisitCore(segment, tolerances,
                     [&](const auto& core) { return PositionAtRatio(core, ratio, ExtendNowhere); });
}

static bool TurnsLeft(const PolySegment& arriving, const PolySegment& leaving, const Tolerances& tolerances) {
    const auto there = PositionOn(arriving, 1, tolerances), back = PositionOn(leaving, 0, tolerances);
    const double turn = Cross(there.direction, back.direction);
    const auto lengthOf = [&](const PolySegment& segment) {
        return VisitCore(segment, tolerances, [](const auto& core) { return core.Length(); });
    };
    // At a cusp the way turns straight back, and that is rounding. There its two branches tell, a little farther on.
    const double length = lengthOf(arriving), nextLength = lengthOf(leaving), reach = std::min(length, nextLength) / 2;
    constexpr double kRounding = 1e-9;
    const bool isCusp = Dot(there.direction, back.direction) < 0 &&
                        std::abs(turn) * reach <= tolerances.XYInForceOr(0) + kRounding * reach;
    if (!isCusp) return turn >= 0;
    const WKSPoint before = PositionOn(arriving, 1 - reach / length, tolerances).point;
    const WKSPoint after = PositionOn(leaving, reach / nextLength, tolerances).point;
    return Cross(after - back.point, before - there.point) >= 0;
}

bool IsRightOf(const PolycurveView& view, const PolySegment& segment, const NearestPosition& nearest, const WKSPoint& p,
               const Tolerances& tolerances) {
    // Rounding may leave a vertex nearly twice. What does not lead away from there tells nothing.
    const double tolerance = std::fmax(tolerances.XYInForceOr(0), 0);
    const auto leadsAway = [&](const PolySegment& way) {
        return std::max(Distance(way.from, nearest.point), Distance(way.to, nearest.point)) > tolerance ||
               LengthOf(view, way, Measure::Plane, tolerances) > tolerance;
    };
    if (nearest.parameter != 0 && nearest.parameter != 1 && leadsAway(segment)) return nearest.right;
    const size_t part = segment.part, count = view.SegmentCountOfPart(part);
    const size_t vertex = segment.index + (nearest.parameter == 1);
    const WKSPoint &start = view.Part(part).front(), &end = view.Part(part).back();
    const bool isClosed = start == end || tolerances.XYInForceOr(0) >= Distance(start, end);
    // On the way to the vertex or on from there, the next segment that leads away.
    const auto neighbor = [&](bool goesOn) -> std::optional<PolySegment> {
        const size_t reach = isClosed ? count : goesOn ? count - vertex : vertex;
        for (size_t steps = 0; steps < reach; ++steps) {
            const size_t index = (goesOn ? vertex + steps : vertex + count - 1 - steps) % count;
            const PolySegment next = SegmentAt(view, part, index);
            if (leadsAway(next)) return next;
        }
        return std::nullopt;
    };
    const auto arriving = neighbor(false), leaving = neighbor(true);
    const auto isRightOf = [&](const PolySegment& way, double end) {
        return Cross(PositionOn(way, end, tolerances).direction, p - nearest.point) < 0;
    };
    if (!arriving || !leaving) return arriving ? isRightOf(*arriving, 1) : leaving && isRightOf(*leaving, 0);
    const bool isRight = isRightOf(*arriving, 1);
    return isRight == isRightOf(*leaving, 0) ? isRight : TurnsLeft(*arriving, *leaving, tolerances);
}

}  // namespace ZEPH
