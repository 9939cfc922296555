/*
 * Constructs points and segments in the plane from given segments, and cuts segments at envelopes.
 * Positions along a segment are ratios, 0 at its start and 1 at its end, and may lie beyond these
 * where an extension allows it. TangentAtRatio carries the tangent at a distance and the point at
 * an angle; RelateLineEnvelope builds on ClipLineToEnvelope and then decides which cuts count as
 * crossings. Nothing is kept between calls, and input without a direction is answered with empty
 * points or handled as a single point.
 */
#include "math/lines/LineConstructions.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace ZEPH {

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Points and segments

LineSegment TangentAtRatio(const WKSPoint& a, const WKSPoint& b, double ratio, double length, uint32_t extension) {
    const WKSPoint along = b - a;
    const double lineLength = Length(along);
    if (lineLength == 0) return {kEmptyPoint, kEmptyPoint};
    if (ratio < 0 && !ExtendsAtStart(extension)) ratio = 0;
    if (ratio > 1 && !ExtendsAtEnd(extension)) ratio = 1;
    // Only the start of the tangent is held back, not its far end: on a segment from 0 to 10,
    // ratio 1.5 without extension and length 5 give the tangent from 10 to 15.
    return {a + ratio * along, a + (ratio + length / lineLength) * along};
}

LineSegment TangentAtDistance(const WKSPoint& a, const WKSPoint& b, double distance, double length,
                              uint32_t extension) {
    // For equal points the quotient is infinite or NaN, but TangentAtRatio returns empty points
    // before it looks at the ratio.
    return TangentAtRatio(a, b, distance / Distance(a, b), length, extension);
}

WKSPoint PointOnBisector(const WKSPoint& p1, const WKSPoint& vertex, const WKSPoint& p2, double distance,
                         BisectorSide side, const Tolerances& tolerances) {
    const WKSPoint arm1 = p1 - vertex, arm2 = p2 - vertex;
    const double length1 = Length(arm1), length2 = Length(arm2);
    const double tolerance = tolerances.XYInForceOr((length1 + length2) * 1e-15);
    // An arm this short has no reliable direction, and so there is no bisector.
    if (std::min(length1, length2) == 0 || tolerance >= std::min(length1, length2)) return kEmptyPoint;

    const WKSPoint u = Unit(arm1), w = Unit(arm2);
    const bool clockwise = Cross(u, w) < 0;
    // The sum of the arms vanishes as they open to a straight line, their difference as they close.
    if (Dot(u, w) >= 0) {
        // The sum of the arms points into the angle. That is the right side when the arms turn
        // counterclockwise, so only Right needs the sign turned for clockwise ones.
        return vertex + Scale(u + w, side == BisectorSide::Right && clockwise ? -distance : distance);
    }
    // The normal of the line from arm to arm lies on the right whatever the turn, so here it is
    // Inside that needs the sign turned.
    return vertex + RightNormal(Scale(w - u, side == BisectorSide::Inside && clockwise ? -distance : distance));
}

WKSPoint Reflect(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b) {
    // From p to its foot and as far again: across the x axis, (3, 4) has the foot (3, 0) and
    // becomes (3, -4).
    const WKSPoint foot = ProjectOnLine(p, a, b).point;
    return foot + (foot - p);
}

WKSPoint PointAtAngle(const WKSPoint& a, const WKSPoint& b, double distance, double radians) {
    // The tangent is laid backwards, so that its right normal points to the left of the segment:
    // positive angles turn counterclockwise. Both extensions are needed because the cosine may
    // lead to before a or past b.
    const LineSegment along =
        TangentAtDistance(a, b, distance * std::cos(radians), -(distance * std::sin(radians)), ExtendBothCurves);
    return IsEmpty(along.to) ? kEmptyPoint : along.from + RightNormal(along.to - along.from);
}

// Lines and rectangles

ClippedLine ClipLineToEnvelope(const WKSPoint& p0, const WKSPoint& p1, uint32_t extension,
                               const WKSEnvelope& envelope) {
    const WKSPoint along = p1 - p0;
    if (along == WKSPoint{0, 0}) return {Contains(envelope, p0), p0, p1, 0, 0};
    const double start = ExtendsAtStart(extension) ? -kInfinity : 0;
    const double end = ExtendsAtEnd(extension) ? kInfinity : 1;
    double from = start, to = end;
    const struct {
        double speed, gap;
    } edges[] = {
        {along.x, envelope.xMin - p0.x},
        {-along.x, p0.x - envelope.xMax},
        {along.y, envelope.yMin - p0.y},
        {-along.y, p0.y - envelope.yMax},
    };
    // Each edge has the speed at which the line moves inwards across it and the gap by which p0
    // lies outside. Inward edges raise the entry, outward ones lower the exit. From (-5, 2) to
    // (15, 2) with x from 0 to 10, the left edge gives 5 / 20 = 0.25 and the right -15 / -20 =
    // 0.75.
    for (const auto& [speed, gap] : edges) {
        if (speed > 0) {
            from = std::max(from, gap / speed);
        } else if (speed < 0) {
            to = std::min(to, gap / speed);
        } else if (!(gap <= 0)) {
            // The line runs parallel to this edge and outside it. The negated comparison also
            // rejects a gap that is NaN.
            return {false, p0, p1, kNoValue, kNoValue};
        }
    }
    if (from > to || IsEmpty(envelope) || IsEmpty(along)) return {false, p0, p1, kNoValue, kNoValue};
    // An end that is not cut is returned with its own coordinates, free of rounding.
    return {true, from > start ? ProjectToBoundary(envelope, p0 + from * along) : p0,
            to < end ? ProjectToBoundary(envelope, p0 + to * along) : p1, from, to};
}

EnvelopeCrossings RelateLineEnvelope(const WKSPoint& p0, const WKSPoint& p1, const WKSEnvelope& envelope,
                                     bool keepsBoundary, const Tolerances& tolerances) {
    EnvelopeCrossings result;
    const double tolerance = HasValue(tolerances.xy) ? tolerances.xy : 0;
    // The envelope shrunk by the tolerance decides which ends are inside, so an end close to the
    // boundary does not count as inside. The cuts are still made at the full envelope.
    const WKSEnvelope box = EnvelopeOf(p0, p1), inner = Expanded(envelope, -tolerance);
    result.sidesExceeded = SidesExceeded(box, keepsBoundary ? envelope : inner);
    if (!keepsBoundary && Disjoint(box, inner)) return result;
    const bool inside0 = Contains(inner, p0), inside1 = Contains(inner, p1);
    if (inside0 && inside1) return result;
    const ClippedLine clipped = ClipLineToEnvelope(p0, p1, ExtendNowhere, envelope);
    if (!clipped.meets) return result;

    if (inside0 || inside1) {
        result.count = 1;
        // With the start inside, the crossing is where the segment leaves, otherwise where it
        // enters. If the other end stops just short of the boundary, that end itself is the
        // crossing, at ratio 1 or 0.
        result.ratios[0] = inside0 ? clipped.ratioTo : clipped.ratioFrom;
        result.boundaryDistances[0] = BoundaryDistance(envelope, inside0 ? clipped.to : clipped.from);
        return result;
    }
    // Both ends are outside: the segment crosses, grazes a corner, or runs along a side.
    const auto sidesAt = [&](const WKSPoint& p) {
        // One bit for each side, two at a corner. The upper corners have 3 and 6 and share bit 2,
        // so a piece between them runs along the top.
        return (p.x == envelope.xMin ? 1 : 0) | (p.y == envelope.yMax ? 2 : 0) | (p.x == envelope.xMax ? 4 : 0) |
               (p.y == envelope.yMin ? 8 : 0);
    };
    const bool onOneSide = (sidesAt(clipped.from) & sidesAt(clipped.to)) != 0;
    const bool isShort = tolerance >= Distance(clipped.from, clipped.to);
    const std::array<WKSPoint, 4> corners = Corners(envelope);
    const bool atCorner = std::any_of(corners.begin(), corners.end(), [&](const WKSPoint& corner) {
        return tolerance >= Distance(clipped.from, corner);
    });
    // In an envelope without width or height, opposite sides coincide and every piece would seem
    // to lie on one side, so only the corners are asked.
    if (MinDimension(envelope) == 0) {
        if (atCorner) return result;
    } else if (isShort ? atCorner || onOneSide : onOneSide && !keepsBoundary) {
        // A short piece is a mere touch at a corner or on one side. A longer one along a side is
        // dropped only when the boundary is not kept.
        return result;
    }
    result.count = 2;
    result.ratios[0] = clipped.ratioFrom;
    result.ratios[1] = clipped.ratioTo;
    result.boundaryDistances[0] = BoundaryDistance(envelope, clipped.from);
    result.boundaryDistances[1] = BoundaryDistance(envelope, clipped.to);
    return result;
}

// Sets of points

}  // namespace ZEPH
