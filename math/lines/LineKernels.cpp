/*
 * Answers where points and segments lie relative to straight segments, by projections and cross
 * products held against a tolerance. Point queries rest on a projection that snaps to an end
 * within the tolerance. An intersection first gathers ends that lie on the other segment and
 * computes a crossing where these do not settle it; the distance of two segments builds on that.
 * Some functions read the tolerance when it is in force, others read xy directly, so a caller sets
 * both to have one tolerance throughout.
 */
#include "math/lines/LineKernels.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

// Positions

WKSPoint PointAtRatio(const WKSPoint& a, const WKSPoint& b, double ratio, uint32_t extension) {
    if (ratio < 0 && !ExtendsAtStart(extension)) return a;
    if (ratio > 1 && !ExtendsAtEnd(extension)) return b;
    // Close to an end the end itself is the answer, since a + 1 * (b - a) need not round to b.
    if (std::abs(ratio) < 1e-10) return a;
    if (std::abs(1 - ratio) < 1e-10) return b;
    return a + ratio * (b - a);
}

// Distance 0 needs no direction and gives a even on a segment without length, where a positive one
// gives the empty point. On a length of 5, distance 10 becomes ratio 2, which PointAtRatio holds
// back to b unless the line runs on.
WKSPoint PointAtDistance(const WKSPoint& a, const WKSPoint& b, double distance, uint32_t extension) {
    if (distance == 0 || (distance < 0 && !ExtendsAtStart(extension))) return a;
    const double length = Distance(a, b);
    return length > 0 ? PointAtRatio(a, b, distance / length, extension) : kEmptyPoint;
}

double RatioOfPointOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                          const Tolerances& tolerances) {
    const WKSPoint along = b - a;
    // Equality has its own test because comparing with a NaN tolerance is false, and the division
    // below would then be by zero.
    if (a == b || tolerances.xy >= Length(along)) return 0;
    const double toA = Distance(p, a), toB = Distance(p, b);
    if (tolerances.xy >= std::min(toA, toB)) return toA <= toB ? 0 : 1;
    // Dividing by the longer component loses least to rounding: (3, 1.5) between (0, 0) and (4, 2)
    // gives 3 / 4.
    const double ratio = std::abs(along.x) > std::abs(along.y) ? (p.x - a.x) / along.x : (p.y - a.y) / along.y;
    if (ratio < 0 && !ExtendsAtStart(extension)) return 0;
    if (ratio > 1 && !ExtendsAtEnd(extension)) return 1;
    return ratio;
}

// Sides and turns

DistanceToLine DistancePointToLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                                   const Tolerances& tolerances) {
    const NearestOnLine nearest = ProjectPointOnLine(p, a, b, extension, tolerances);
    const double tolerance = tolerances.XYInForceOr(0);
    const bool onLine = tolerance * tolerance >= nearest.squaredDistance;
    uint32_t location = onLine ? LineLocation::OnLine : 0;
    // Without a length there is no side or end to name, so PointLike joins OnLine or stands alone.
    if (tolerance * tolerance >= SquaredDistance(a, b)) {
        location |= LineLocation::PointLike;
    } else {
        // A point straight ahead of an end has a cross product of 0 and counts as Left.
        if (!onLine) location = nearest.right ? LineLocation::Right : LineLocation::Left;
        // Testing with == works because the projection hands back the end itself when it snaps to
        // it.
        location |= nearest.point == a   ? LineLocation::AtStart
                    : nearest.point == b ? LineLocation::AtEnd
                    : nearest.ratio < 0  ? LineLocation::BeforeStart
                    : nearest.ratio <= 1 ? LineLocation::Within
                                         : LineLocation::BeyondEnd;
    }
    return {std::sqrt(nearest.squaredDistance), location, nearest};
}

SegmentTurn ClassifyTurn(const WKSPoint& from, const WKSPoint& vertex, const WKSPoint& to,
                         const Tolerances& tolerances) {
    const double arms = Distance(to, vertex) + Distance(from, vertex);
    // Multiplied by the arms to become an area, like the cross product it is held against.
    const double tolerance = tolerances.xyInForce ? tolerances.xy * arms : arms * arms * 1e-10;
    const double cross = Cross(to - from, vertex - from);
    // Written as a negation so that with a NaN tolerance a cross product other than 0 is still a
    // turn.
    if (cross != 0 && !(tolerance >= std::abs(cross))) return cross < 0 ? TurnLeft : TurnRight;
    // Seen from the vertex, the arms point apart when the path goes straight on. An arm without
    // length gives 0 and with it TurnBack.
    return Dot(to - vertex, from - vertex) < 0 ? TurnStraight : TurnBack;
}

// Two segments

namespace {

bool IsEnd(double ratio) { return ratio == 0 || ratio == 1; }

// One of two segments that are intersected.
struct Operand {
    WKSPoint from, to;
    uint32_t extension;
    // Derived from the members above it, so the order of declaration matters.
    WKSPoint along = to - from;
    double length = Length(along);

    // The distance of a point from the line times the length, positive on the left.
    double Offset(const WKSPoint& p) const { return Cross(along, p - from); }
    // Meant for 0 and 1: a ratio in between gives `to`, which PointOfContact binds but does not
    // use.
    const WKSPoint& End(double ratio) const { return ratio == 0 ? from : to; }
    // NaN passes on a line that runs on both ways, so ratios are checked for being finite first.
    bool Reaches(double ratio) const {
        return (ratio >= 0 || ExtendsAtStart(extension)) && (ratio <= 1 || ExtendsAtEnd(extension));
    }
    WKSPoint Nearest(const WKSPoint& p, const Tolerances& within) const {
        return ProjectPointOnLine(p, from, to, extension, within).point;
    }

    // Most points lie well beside the line, which costs no root and no division to tell.
    bool MayTouch(const WKSPoint& p, const Tolerances& within) const {
        // The slack lets borderline points through to the full measurement, which decides; a point
        // turned away here would be a lost contact.
        const double rounding = 1e-15 * (std::abs(p.x - from.x) + std::abs(p.y - from.y));
        return (1.000001 * within.xy + rounding) * length >= std::abs(Offset(p));
    }
};

// The ends of two segments that lie on the other one. The ratios are those of the last.
struct EndContacts {
    int count = 0;
    double ratioA = kNoValue, ratioB = kNoValue;
};

EndContacts FindEndContacts(const Operand& a, const Operand& b, const Tolerances& within) {
    EndContacts contacts;
    // Answers the end of the other segment that this one sits on, if any.
    const auto measure = [&](const Operand& own, double end, const Operand& other) -> uint32_t {
        const WKSPoint& p = own.End(end);
        const DistanceToLine found = DistancePointToLine(p, other.from, other.to, other.extension, within);
        // With a tolerance of 0, a distance of exactly 0 still counts.
        if (!(found.distance < within.xy || found.distance == 0)) return 0;
        const uint32_t sharedEnd = found.location & (LineLocation::AtStart | LineLocation::AtEnd);
        // A shared end yields exactly 0 or 1, which IsEnd relies on.
        const double onOther = sharedEnd ? sharedEnd == LineLocation::AtEnd
                                         : RatioOfPointOnLine(p, other.from, other.to, ExtendBothCurves, within);
        ++contacts.count;
        // The address tells which operand was passed, so `own` has to stay a reference.
        contacts.ratioA = &own == &a ? end : onOther;
        contacts.ratioB = &own == &a ? onOther : end;
        return sharedEnd;
    };
    uint32_t counted = 0;  // ends of a
    if (a.MayTouch(b.from, within)) counted |= measure(b, 0, a);
    if (a.MayTouch(b.to, within)) counted |= measure(b, 1, a);
    // An end of a that b's ends already met is skipped. Two segments end to end would otherwise
    // have two contacts and, on a common line, pass for an overlap.
    if (!(counted & LineLocation::AtStart) && b.MayTouch(a.from, within)) measure(a, 0, b);
    if (!(counted & LineLocation::AtEnd) && b.MayTouch(a.to, within)) measure(a, 1, b);
    return contacts;
}

// An end inside the other segment is moved onto that one; two ends meet halfway. At least one
// ratio is an end, since contacts are found from ends.
WKSPoint PointOfContact(const EndContacts& contacts, const Operand& a, const Operand& b, const Tolerances& within) {
    const WKSPoint &endA = a.End(contacts.ratioA), &endB = b.End(contacts.ratioB);
    if (!IsEnd(contacts.ratioB)) return b.Nearest(endA, within);
    if (!IsEnd(contacts.ratioA)) return a.Nearest(endB, within);
    return Midpoint(endA, endB);
}

}  // namespace

LineIntersection IntersectLines(const WKSPoint& a0, const WKSPoint& a1, uint32_t extensionA, const WKSPoint& b0,
                                const WKSPoint& b1, uint32_t extensionB, const Tolerances& tolerances) {
    using namespace IntersectionWord;
    const Operand a{a0, a1, extensionA}, b{b0, b1, extensionB};
    const double meanLength = (a.length + b.length) / 2;
    // Without a tolerance in force 1e-10 of the mean length serves, which is 0 for two points.
    const Tolerances within{.xy = tolerances.XYInForceOr(1e-10 * meanLength), .xyInForce = true};
    const double areaTolerance = within.xy * meanLength;
    const double offsetB0 = a.Offset(b0), offsetB1 = a.Offset(b1);
    const bool sameLine = areaTolerance >= std::abs(offsetB0) && areaTolerance >= std::abs(offsetB1);

    const EndContacts contacts = FindEndContacts(a, b, within);
    LineIntersection result{sameLine ? SameLine : 0, kEmptyPoint, contacts.ratioA, contacts.ratioB};
    // Two contacts on a common line span a stretch without a single point, so the ratios are those
    // of the contact found last.
    if (sameLine && contacts.count >= 2) {
        result.word |= Overlap;
    } else if (contacts.count > 0) {
        result.word |= sameLine ? 1 | Touch(0) : 1;
        result.point = PointOfContact(contacts, a, b, within);
    }
    // A lone end contact is final, and near parallels have no dependable crossing. Several
    // contacts at an angle go on to the crossing and keep the last contact as fallback.
    if (sameLine || contacts.count == 1 || areaTolerance >= std::abs(Cross(a.along, b.along))) return result;

    // Each from its own ends: where one line is far longer, only their sides of the other one are certain.
    const double offsetA0 = b.Offset(a0), offsetA1 = b.Offset(a1);
    // The offsets of both ends divide the segment: 2 on one side and -2 on the other give 2 / 4 =
    // 0.5.
    const double ratioA = offsetA0 / (offsetA0 - offsetA1), ratioB = offsetB0 / (offsetB0 - offsetB1);
    if (!std::isfinite(ratioA) || !std::isfinite(ratioB) || !a.Reaches(ratioA) || !b.Reaches(ratioB)) return result;
    return {1, Midpoint(a0 + ratioA * a.along, b0 + ratioB * b.along), ratioA, ratioB};
}

// Segments that do not meet are closest at an end of one of them, so four projections suffice.
// Until the root at the bottom, best.distance holds a square; on a tie the first pair stays.
SegmentDistance DistanceLineSegments(const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1,
                                     const Tolerances& tolerances) {
    const LineIntersection common = IntersectLines(a0, a1, ExtendNowhere, b0, b1, ExtendNowhere, tolerances);
    if (common.word & IntersectionWord::CountMask) return {0, common.point, common.point};
    if (common.word & IntersectionWord::Overlap) {
        const WKSPoint shared = PointAtRatio(a0, a1, common.ratioA);
        return {0, shared, shared};
    }
    const auto nearestOn = [&](const WKSPoint& p, const WKSPoint& s0, const WKSPoint& s1) {
        return ProjectPointOnLine(p, s0, s1, ExtendNowhere, tolerances);
    };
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
    if (along.x == 0 || tolerances.xy >= std::abs(along.x)) return std::numeric_limits<double>::infinity();
    if (tolerances.xy >= std::abs(to.x)) return a.y;
    if (tolerances.xy >= std::abs(p.x - b.x)) return b.y;
    const double y = a.y + to.x / along.x * along.y;
    if (std::abs(along.y) >= 2 * std::abs(along.x) && Dot(to, along) >= 0) {
        // A small step aside makes a large one upwards here: what lies on the line answers for itself.
        const double x = a.x + to.y / along.y * along.x;
        // From (0, 0) to (1, 1000), the point (0.5005, 500) is 0.5 too low but just 0.0005 aside,
        // so a tolerance of 0.001 answers 500.
        if (tolerances.xy >= std::abs(y - p.y) || tolerances.xy >= std::abs(x - p.x)) return p.y;
    }
    return y;
}

// Uprights have no single height at an x and are sorted out first. Segments are taken to start at
// their left end, uprights at their lower one.
int CompareLinesVertically(const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1,
                           const Tolerances& tolerances) {
    const double tolerance = tolerances.xy;
    const auto near = [&](const WKSPoint& p, const WKSPoint& s0, const WKSPoint& s1) {
        return tolerance * tolerance >= ProjectPointOnLine(p, s0, s1, ExtendNowhere, tolerances).squaredDistance;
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
        // Against an upright b, an a that starts off it, or starts on it and leaves without
        // following it, counts as below.
        if (!near(a0, b0, b1)) return -1;
        if (near(a1, b0, b1)) return 0;
        return follows ? -2 : -1;
    }
    if (uprightA) {
        if (!near(a0, b0, b1)) return a0.y >= yOfB(a0) ? 1 : -1;
        const bool endsOnB = near(a1, b0, b1), meetsEndOfB = near(b1, a0, a1);
        if (meetsEndOfB && !endsOnB && follows) return -2;
        if (endsOnB || meetsEndOfB) return 0;
        // It starts on b and leaves it, so its upper end tells the side.
        return a1.y > yOfB(a0) ? 1 : -1;
    }
    // This comes before the nearness tests, which would take the shared point for a touch.
    if (follows) return -2;
    // With neither start on the other segment, the heights at a0.x decide, even if the two end
    // together later.
    if (!near(a0, b0, b1) && !near(b0, a0, a1)) return a0.y > yOfB(a0) ? 1 : -1;
    if (near(a1, b0, b1) || near(b1, a0, a1)) return 0;
    // One starts on the other and they part, so a1 decides: its height 4 over b's 1 puts (0,
    // 0)-(4, 4) above (0, 0)-(4, 1).
    const double y = yOfB(a1);
    return (a1.y > y) - (a1.y < y);
}

}  // namespace ZEPH
