/*
 * Measures how points and segments lie to each other in the plane: positions along a line, sides
 * and turns, where two segments meet or come nearest, and their order in a sweep. The functions
 * keep no state between calls. Ratios tie them together: 0 is a segment's start and 1 its end, and
 * several functions replace a ratio near an end by exactly 0 or 1, so that later steps can compare
 * with ==. DistanceLineSegments rests on IntersectLines, which rests on DistancePointToLine;
 * CompareLinesVertically rests on LineYAtX.
 */
#include "operators/LineKernels.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

// Positions

WKSPoint PointAtRatio(const WKSPoint& a, const WKSPoint& b, double ratio, uint32_t extension) {
    // A ratio past an end stops there unless that end is extended: from (0,0) to (10,0), 1.2 gives
    // (10,0), or (12,0) with the extension.
    if (ratio < 0 && !Extension::AtStart(extension)) return a;
    if (ratio > 1 && !Extension::AtEnd(extension)) return b;
    // Returns the end itself and not a sum that rounding may have moved, so that the result equals
    // a or b exactly.
    if (std::abs(ratio) < 1e-10) return a;
    if (std::abs(1 - ratio) < 1e-10) return b;
    return a + ratio * (b - a);
}

WKSPoint PointAtDistance(const WKSPoint& a, const WKSPoint& b, double distance, uint32_t extension) {
    // Settled before the length is measured, so a distance of 0 gives a even where both ends
    // coincide.
    if (distance == 0 || (distance < 0 && !Extension::AtStart(extension))) return a;
    const double length = Distance(a, b);
    return length > 0 ? PointAtRatio(a, b, distance / length, extension) : kEmptyPoint;
}

double RatioOfPointOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                          const Tolerances& tolerances) {
    const WKSPoint along = b - a;
    if (a == b || tolerances.xy >= Length(along)) return 0;
    const double toA = Distance(p, a), toB = Distance(p, b);
    if (tolerances.xy >= std::min(toA, toB)) return toA <= toB ? 0 : 1;
    // Takes p to be on the line and divides by the longer of the two extents, which stays clear of
    // 0. From (0,0) to (10,2), the point (5,1) gives 5 / 10 = 0.5.
    const double ratio = std::abs(along.x) > std::abs(along.y) ? (p.x - a.x) / along.x : (p.y - a.y) / along.y;
    if (ratio < 0 && !Extension::AtStart(extension)) return 0;
    if (ratio > 1 && !Extension::AtEnd(extension)) return 1;
    return ratio;
}

// Sides and turns

DistanceToLine DistancePointToLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                                   const Tolerances& tolerances) {
    const NearestOnLine nearest = ProjectPointOnLine(p, a, b, extension, tolerances);
    const double tolerance = tolerances.XYInForceOr(0);
    const bool onLine = tolerance * tolerance >= nearest.squaredDistance;
    uint32_t location = onLine ? LineLocation::OnLine : 0;
    // A segment no longer than the tolerance gets no side and no position, just PointLike and
    // perhaps OnLine.
    if (tolerance * tolerance >= SquaredDistance(a, b)) {
        location |= LineLocation::PointLike;
    } else {
        if (!onLine) location = nearest.right ? LineLocation::Right : LineLocation::Left;
        // The ends are told by exact equality, before the ratio is asked. AtStart and AtEnd come
        // without Within here, whereas PositionOf sets both.
        location |= nearest.point == a   ? LineLocation::AtStart
                    : nearest.point == b ? LineLocation::AtEnd
                    : nearest.ratio < 0  ? LineLocation::BeforeStart
                    : nearest.ratio <= 1 ? LineLocation::Within
                                         : LineLocation::BeyondEnd;
    }
    return {std::sqrt(nearest.squaredDistance), location, nearest};
}

static uint32_t SideOf(const Projection& foot, const Tolerances& tolerances) {
    if (tolerances.xy * tolerances.xy >= foot.squaredDistance) return LineLocation::OnLine;
    return foot.right ? LineLocation::Right : LineLocation::Left;
}

static uint32_t PositionOf(const Projection& foot, const WKSPoint& a, const WKSPoint& b, const Tolerances& tolerances) {
    double ratio = foot.ratio;
    const double toA = SquaredDistance(foot.point, a), toB = SquaredDistance(foot.point, b);
    // A foot within the tolerance of an end counts as that end. With a at (0,0), b at (10,0) and a
    // tolerance of 0.01, a foot at (-0.005,0) is AtStart and not BeforeStart.
    if (tolerances.xy * tolerances.xy >= std::min(toA, toB)) ratio = toA <= toB ? 0 : 1;
    if (ratio < 0) return LineLocation::BeforeStart;
    if (ratio > 1) return LineLocation::BeyondEnd;
    return LineLocation::Within | (ratio == 0 ? LineLocation::AtStart : ratio == 1 ? LineLocation::AtEnd : 0u);
}

// A line whose ends are equal has no direction, hence no side. The tolerance plays no part: p must
// equal the point exactly.
static uint32_t LocateAtPoint(const WKSPoint& p, const WKSPoint& point) {
    return LineLocation::PointLike | (p == point ? LineLocation::OnLine | LineLocation::Within : 0u);
}

uint32_t LocatePointOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, const Tolerances& tolerances) {
    if (a == b) return LocateAtPoint(p, a);
    const Projection foot = ProjectOnLine(p, a, b);
    return SideOf(foot, tolerances) | PositionOf(foot, a, b, tolerances);
}

uint32_t SideOfLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, const Tolerances& tolerances) {
    return a == b ? LocateAtPoint(p, a) : SideOf(ProjectOnLine(p, a, b), tolerances);
}

uint32_t PositionOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, const Tolerances& tolerances) {
    return a == b ? LocateAtPoint(p, a) : PositionOf(ProjectOnLine(p, a, b), a, b, tolerances);
}

Turn ClassifyTurn(const WKSPoint& from, const WKSPoint& vertex, const WKSPoint& to, const Tolerances& tolerances) {
    const double arms = Distance(to, vertex) + Distance(from, vertex);
    const double tolerance = tolerances.xyInForce ? tolerances.xy * arms : arms * arms * 1e-10;
    // Twice the area of the triangle, negative for a left turn. From (0,0) by (10,0) to (10,10) it
    // is 10 * 0 - 10 * 10 = -100, so Left.
    const double cross = Cross(to - from, vertex - from);
    if (cross != 0 && !(tolerance >= std::abs(cross))) return cross < 0 ? Turn::Left : Turn::Right;
    // The three points are in line here. Arms that point opposite ways go straight on; an arm of
    // no length gives 0 and so counts as Back.
    return Dot(to - vertex, from - vertex) < 0 ? Turn::Straight : Turn::Back;
}

// Two segments

namespace {

bool IsEnd(double ratio) { return ratio == 0 || ratio == 1; }

bool Reaches(double ratio, uint32_t extension) {
    return (ratio >= 0 || Extension::AtStart(extension)) && (ratio <= 1 || Extension::AtEnd(extension));
}

}  // namespace

// Looks for ends that meet the other segment first, and computes a crossing only where those
// contacts don't settle the answer. Each contact overwrites both ratios, so they describe the last
// one found.
LineIntersection IntersectLines(const WKSPoint& a0, const WKSPoint& a1, uint32_t extensionA,
                                const WKSPoint& b0, const WKSPoint& b1, uint32_t extensionB,
                                const Tolerances& tolerances) {
    const WKSPoint alongA = a1 - a0, alongB = b1 - b0;
    const double lengthA = Length(alongA), lengthB = Length(alongB), meanLength = (lengthA + lengthB) / 2;
    Tolerances within = tolerances;
    if (!within.xyInForce) {
        within.xy = 1e-10 * meanLength;
        within.xyInForce = true;
    }
    const double areaTolerance = within.xy * meanLength;
    const double crossB0 = Cross(alongA, b0 - a0), crossB1 = Cross(alongA, b1 - a0);
    const double crossA0 = Cross(alongB, a0 - b0), crossA1 = Cross(alongB, a1 - b0);

    LineIntersection result{0, kEmptyPoint, kNoValue, kNoValue};
    int contacts = 0;

    // An end that meets the other segment. Most ends lie well beside the other's line, which their cross product
    // tells; only the rest are measured.
    const auto touch = [&](const WKSPoint& end, double ratioOfEnd, double cross, const WKSPoint& s0, const WKSPoint& s1,
                           double length, uint32_t extension, double& endRatio, double& otherRatio) {
        const double rounding = 1e-15 * (std::abs(end.x - s0.x) + std::abs(end.y - s0.y));
        // The cross product divided by the length is the distance to the endless line, which is
        // never more than that to the segment. The margins keep rounding from rejecting an end
        // that the exact test below would accept.
        if (std::abs(cross) > (1.000001 * within.xy + rounding) * length) return uint32_t{0};
        const DistanceToLine found = DistancePointToLine(end, s0, s1, extension, within);
        if (!(found.distance < within.xy)) return uint32_t{0};
        ++contacts;
        endRatio = ratioOfEnd;
        const uint32_t takenEnd = found.location & (LineLocation::AtStart | LineLocation::AtEnd);
        otherRatio = takenEnd == LineLocation::AtStart ? 0
                     : takenEnd == LineLocation::AtEnd ? 1
                                                       : RatioOfPointOnLine(end, s0, s1, Extension::BothCurves, within);
        return takenEnd;
    };
    uint32_t taken = touch(b0, 0, crossB0, a0, a1, lengthA, extensionA, result.ratioB, result.ratioA);
    taken |= touch(b1, 1, crossB1, a0, a1, lengthA, extensionA, result.ratioB, result.ratioA);
    // If an end of b already lies on a0, testing a0 again would count one shared corner as two
    // contacts and could pass for an overlap.
    if (!(taken & LineLocation::AtStart)) {
        touch(a0, 0, crossA0, b0, b1, lengthB, extensionB, result.ratioA, result.ratioB);
    }
    if (!(taken & LineLocation::AtEnd)) {
        touch(a1, 1, crossA1, b0, b1, lengthB, extensionB, result.ratioA, result.ratioB);
    }

    const bool sameLine = areaTolerance >= std::abs(crossB0) && areaTolerance >= std::abs(crossB1);
    // The point stays empty for an overlap. With a from (0,0) to (10,0) and b from (4,0) to
    // (15,0), b0 touches first and a1 last, which leaves ratioA at 1 and ratioB at 6 / 11.
    if (sameLine && contacts >= 2) {
        result.word = IntersectionWord::SameLine | IntersectionWord::Overlap;
        return result;
    }
    if (contacts > 0) {
        const WKSPoint &endA = result.ratioA == 0 ? a0 : a1, &endB = result.ratioB == 0 ? b0 : b1;
        result.point = !IsEnd(result.ratioB)   ? ProjectPointOnLine(endA, b0, b1, extensionB, within).point
                       : !IsEnd(result.ratioA) ? ProjectPointOnLine(endB, a0, a1, extensionA, within).point
                                               : Midpoint(endA, endB);
        result.word = 1;
    }
    if (sameLine) {
        result.word = IntersectionWord::SameLine | (contacts > 0 ? 1 | IntersectionWord::Touch(0) : 0u);
        return result;
    }
    // Nearly parallel lines stop here, before the division by what is in effect this cross
    // product. Two contacts off a common line go on to the crossing, with the last contact as the
    // fallback.
    if (contacts == 1 || areaTolerance >= std::abs(Cross(alongA, alongB))) return result;

    // The cross products change evenly along a segment and are 0 at the crossing. For a from (0,0)
    // to (10,0) and b from (5,-5) to (5,15), ratioB is -50 / -200 = 0.25 and ratioA is 100 / 200 =
    // 0.5, which meet at (5,0).
    const double ratioB = crossB0 / (crossB0 - crossB1), ratioA = crossA0 / (crossB1 - crossB0);
    if (!Reaches(ratioA, extensionA) || !Reaches(ratioB, extensionB)) return result;
    return {1, Midpoint(a0 + ratioA * alongA, b0 + ratioB * alongB), ratioA, ratioB};
}

SegmentDistance DistanceLineSegments(const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1,
                                     const Tolerances& tolerances) {
    const LineIntersection common = IntersectLines(a0, a1, Extension::None, b0, b1, Extension::None, tolerances);
    if (common.word & IntersectionWord::CountMask) return {0, common.point, common.point};
    if (common.word & IntersectionWord::Overlap) {
        const WKSPoint shared = PointAtRatio(a0, a1, common.ratioA);
        return {0, shared, shared};
    }
    const auto nearestOn = [&](const WKSPoint& p, const WKSPoint& s0, const WKSPoint& s1) {
        return ProjectPointOnLine(p, s0, s1, Extension::None, tolerances);
    };
    // Segments that don't meet are nearest at an end of one of them, so four projections suffice.
    // best.distance holds a square until the root at the end, and on a tie the earlier pair stays.
    NearestOnLine nearest = nearestOn(b0, a0, a1);
    SegmentDistance best{nearest.squaredDistance, nearest.point, b0};
    nearest = nearestOn(b1, a0, a1);
    if (nearest.squaredDistance < best.distance) best = {nearest.squaredDistance, nearest.point, b1};
    nearest = nearestOn(a0, b0, b1);
    if (nearest.squaredDistance < best.distance) best = {nearest.squaredDistance, a0, nearest.point};
    nearest = nearestOn(a1, b0, b1);
    if (nearest.squaredDistance < best.distance) best = {nearest.squaredDistance, a1, nearest.point};
    best.distance = std::sqrt(best.distance);
    return best;
}

// Order in a sweep

double LineYAtX(const WKSPoint& a, const WKSPoint& b, const WKSPoint& p, const Tolerances& tolerances) {
    const WKSPoint along = b - a, to = p - a;
    // An upright line has no single y; callers must expect infinity.
    if (along.x == 0 || tolerances.xy >= std::abs(along.x)) return std::numeric_limits<double>::infinity();
    if (tolerances.xy >= std::abs(to.x)) return a.y;
    if (tolerances.xy >= std::abs(p.x - b.x)) return b.y;
    const double y = a.y + to.x / along.x * along.y;
    // From (0,0) to (1,100) with a tolerance of 0.01, p at (0.5,50.5) is 0.5 above the line but
    // only 0.005 beside it, so its own y is returned.
    if (std::abs(along.y) >= 2 * std::abs(along.x) && Dot(to, along) >= 0) {
        // A small step aside makes a large one upwards here: what lies on the line answers for itself.
        const double x = a.x + to.y / along.y * along.x;
        if (tolerances.xy >= std::abs(y - p.y) || tolerances.xy >= std::abs(x - p.x)) return p.y;
    }
    return y;
}

// Gives -1 where a is below b, 1 where it is above, 0 where they run together and -2 where a
// begins at b's end. Upright segments are handled first, so that yOfB is not asked about an
// upright b. The tests count on segments that run from left to right, and upright ones from the
// bottom up.
int CompareLinesVertically(const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1,
                           const Tolerances& tolerances) {
    const double tolerance = tolerances.xy;
    const auto near = [&](const WKSPoint& p, const WKSPoint& s0, const WKSPoint& s1) {
        return tolerance * tolerance >= ProjectPointOnLine(p, s0, s1, Extension::None, tolerances).squaredDistance;
    };
    const auto yOfB = [&](const WKSPoint& p) { return LineYAtX(b0, b1, p, tolerances); };
    const bool uprightA = tolerance >= std::abs(a1.x - a0.x), uprightB = tolerance >= std::abs(b1.x - b0.x);
    const bool follows = tolerance >= Distance(a0, b1);

    if (uprightA && uprightB) {
        if (b0.y >= a1.y) return -1;
        if (a0.y < b1.y - tolerance) return 0;
        return follows ? -2 : 1;
    }
    if (uprightB) {
        if (!near(a0, b0, b1)) return -1;
        if (near(a1, b0, b1)) return 0;
        return follows ? -2 : -1;
    }
    if (uprightA) {
        if (!near(a0, b0, b1)) return a0.y >= yOfB(a0) ? 1 : -1;
        const bool endsOnB = near(a1, b0, b1), meetsEndOfB = near(b1, a0, a1);
        if (meetsEndOfB && !endsOnB && follows) return -2;
        if (endsOnB || meetsEndOfB) return 0;
        return a1.y > yOfB(a0) ? 1 : -1;
    }
    if (follows) return -2;
    if (!near(a0, b0, b1) && !near(b0, a0, a1)) return a0.y > yOfB(a0) ? 1 : -1;
    if (near(a1, b0, b1) || near(b1, a0, a1)) return 0;
    // The starts touch but the ends part, so the order is read at a's end, where b's line is
    // prolonged if b is shorter.
    const double y = yOfB(a1);
    return (a1.y > y) - (a1.y < y);
}

}  // namespace ZEPH
