/*
 * Settles what happens where a polycurve ends or where two segments meet: which segment stands for
 * an end, where a position at an end belongs, and on which side of the way a point lies. The side
 * is found in stages. IsRightOf looks up the segments that arrive at and leave a vertex,
 * IsRightOfCorner compares their tangents, and TurnAtCusp decides where the way doubles back. A
 * negative cross product of a direction with the offset to the point means right. Nothing is kept
 * between calls.
 */
#include "math/polycurves/PolycurveEnds.h"

#include <cmath>
#include <optional>

namespace ZEPH {

// Walks inward from the chosen end, across parts if need be, and stops at the first segment that
// is long enough. fmax turns a negative or NaN tolerance into 0. The last fallback dereferences
// the first segment of the view, also for atEnd, so a view without segments must not get here.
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
        // The comparisons are negated so that a position beyond the end counts as well as one on
        // it, and so does a NaN distance. Only the very first or very last segment of the view
        // qualifies.
        const bool isThere =
            atEnd ? position.segment.vertex + 1 == end && !(position.distance < position.length - rounding)
                  : position.segment.vertex == end && !(position.distance > rounding);
        if (!isThere) continue;
        PolySegment outer = OuterSegment(view, atEnd, measure, tolerances);
        // The position already lies on the segment that leads to the end, so distance, length and
        // values stay as they came.
        if (outer.vertex == position.segment.vertex) continue;
        led.values = AttributesOf(view, outer);
        // Only a line of the same part can be stretched over the tiny segments behind it. A curve
        // keeps its own end, and a line of another part must not be drawn across the gap.
        if (outer.part == position.segment.part && outer.IsLine()) {
            (atEnd ? outer.to : outer.from) = view.points[end];
            (atEnd ? led.values.to : led.values.from) = view.AttributesAt(end);
        }
        const double length = LengthOf(view, outer, measure, tolerances);
        // The overshoot is kept, not the distance: 5.2 on a last segment of length 5 becomes 3.2
        // on an outer segment of length 3. At the start the distance already counts from 0 and
        // needs no shift.
        led.position = {outer, atEnd ? length + (position.distance - position.length) : position.distance, length};
    }
    return led;
}

static PointAndDirection PositionOn(const PolySegment& segment, double ratio, const Tolerances& tolerances) {
    return VisitCore(segment, tolerances,
                     [&](const auto& core) { return PositionAtRatio(core, ratio, ExtendNowhere); });
}

// Of the chord between an end of a segment and the point at that distance from it.
static WKSPoint DirectionNearEnd(const PolySegment& segment, bool atEnd, double distance,
                                 const Tolerances& tolerances) {
    return VisitCore(segment, tolerances, [&](const auto& core) {
        if constexpr (std::is_same_v<std::decay_t<decltype(core)>, LineCore>) return core.DirectionAt(0);
        // Capped at 1, so that a distance longer than the curve gives its whole chord.
        const double ratio = std::min(distance / core.Length(), 1.0);
        return atEnd ? Unit(core.to - PointAtRatio(core, 1 - ratio)) : Unit(PointAtRatio(core, ratio) - core.from);
    });
}

// Starts close to the cusp and doubles the distance until the two directions have parted by more
// than the width, or half of the shorter segment is reached. Both directions point along the way,
// so a cross product above 0 is a left turn.
double TurnAtCusp(const PolySegment& arriving, const PolySegment& leaving, double width, double tolerance,
                  const Tolerances& tolerances) {
    const auto lengthOf = [&](const PolySegment& segment) {
        return VisitCore(segment, tolerances, [](const auto& core) { return core.Length(); });
    };
    const double shorter = std::min(lengthOf(arriving), lengthOf(leaving)), farthest = shorter / 2;
    constexpr double kRounding = 1e-9;
    double turn = 0;
    // The start is above 0 even for a width of 0, or doubling would never move on. With width
    // 0.004, two lines of length 1 and a turn of 0.01, the distances run 0.004, 0.008 and so on to
    // 0.256, then 0.5, where 0.01 * 0.5 = 0.005 exceeds the width.
    for (double distance = std::max(width, kRounding * shorter);; distance *= 2) {
        distance = std::min(distance, farthest);
        turn = Cross(DirectionNearEnd(arriving, true, distance, tolerances),
                     DirectionNearEnd(leaving, false, distance, tolerances));
        if (std::abs(turn) * distance > width || !(distance < farthest)) break;
    }
    // The sine times the shorter length is about how far apart the ways are at its far end: 0.0001
    // over a length of 10 gives 0.001, which a tolerance of 0.002 turns into 0.
    return std::abs(turn) * shorter > tolerance ? turn : 0;
}

// `away` leads from the corner to the point.
static bool IsRightOfCorner(const PolySegment& arriving, const PolySegment& leaving, const WKSPoint& away,
                            const Tolerances& tolerances) {
    const WKSPoint there = PositionOn(arriving, 1, tolerances).direction;
    const WKSPoint back = PositionOn(leaving, 0, tolerances).direction;
    const bool comesBack = Dot(there, back) < 0, isRight = Cross(there, away) < 0;
    // What lies beyond a cusp lies on both tangents, and their rounding must not decide.
    const bool isBeyondCusp = comesBack && Dot(there, away) > 0 && Dot(back, away) < 0;
    // Where both tangents put the point on the same side there is nothing to settle.
    if (!isBeyondCusp && isRight == (Cross(back, away) < 0)) return isRight;
    // The tangents disagree at a turn of no more than a right angle. A left turn has its outside
    // on the right, and a cross product of 0 counts as right too.
    if (!comesBack) return Cross(there, back) >= 0;
    // The width grows with the distance of the point: 2 away with a tolerance of 0.0001 gives
    // max(0.0004, 0.002) = 0.002. The tolerance of 0 passed on lets the slightest turn decide.
    const double width = std::fmax(4 * tolerances.XYInForceOr(0), 0.001 * Length(away));
    return TurnAtCusp(arriving, leaving, width, 0, tolerances) >= 0;
}

bool IsRightOf(const PolycurveView& view, const PolySegment& segment, const NearestPosition& nearest, const WKSPoint& p,
               const Tolerances& tolerances) {
    // Rounding may leave a vertex nearly twice. What does not lead away from there tells nothing.
    const double tolerance = std::fmax(tolerances.XYInForceOr(0), 0);
    const auto leadsAway = [&](const PolySegment& way) {
        // The ends alone do not suffice: a curve that returns to its start has both ends near the
        // point and still leads away, which its length shows.
        return std::max(Distance(way.from, nearest.point), Distance(way.to, nearest.point)) > tolerance ||
               LengthOf(view, way, Measure::Plane, tolerances) > tolerance;
    };
    if (nearest.parameter != 0 && nearest.parameter != 1 && leadsAway(segment)) return nearest.right;
    const size_t part = segment.part, count = view.SegmentCountOfPart(part);
    // Position 1 on a segment is the vertex after it. Any other value that gets here starts the
    // search at the vertex before it.
    const size_t vertex = segment.index + (nearest.parameter == 1);
    const WKSPoint &start = view.Part(part).front(), &end = view.Part(part).back();
    const bool isClosed = start == end || tolerances.XYInForceOr(0) >= Distance(start, end);
    // On the way to the vertex or on from there, the next segment that leads away.
    const auto neighbor = [&](bool goesOn) -> std::optional<PolySegment> {
        // An open part stops at its ends; a closed one may be searched once around.
        const size_t reach = isClosed ? count : goesOn ? count - vertex : vertex;
        for (size_t steps = 0; steps < reach; ++steps) {
            // Adding count before the modulo keeps the unsigned index from running below 0. In a
            // ring of 4 segments, vertex 0 is reached from segment 3, and vertex 4 goes on with
            // segment 0.
            const size_t index = (goesOn ? vertex + steps : vertex + count - 1 - steps) % count;
            const PolySegment next = SegmentAt(view, part, index);
            if (leadsAway(next)) return next;
        }
        return std::nullopt;
    };
    const auto arriving = neighbor(false), leaving = neighbor(true);
    const WKSPoint away = p - nearest.point;
    if (arriving && leaving) return IsRightOfCorner(*arriving, *leaving, away, tolerances);
    const auto isRightOf = [&](const PolySegment& way, double end) {
        return Cross(PositionOn(way, end, tolerances).direction, away) < 0;
    };
    // At the end of an open part the tangent there, drawn on as a line, decides. Without a segment
    // that leads away the answer is false.
    return arriving ? isRightOf(*arriving, 1) : leaving && isRightOf(*leaving, 0);
}

}  // namespace ZEPH
