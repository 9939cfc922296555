// What circular arcs meet: lines, one another, and rectangles.
//
// Carriers, that is endless lines and whole circles, meet in two points at most. What lies on both curves counts. Ends
// count too when they come within the tolerance of the other curve, even if the carriers pass one another there.

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <span>

#include "math/curves/CircularArcCore.h"
#include "math/curves/CurvePositions.h"
#include "math/curves/CurveRelations.h"

namespace ZEPH {

namespace {

bool IsLine(const CircularArcCore& arc) { return arc.form == CircularArcCore::Form::Line; }
LineCore ChordOf(const CircularArcCore& arc) { return {arc.from, arc.to}; }

// The line through the common points of two carriers. A position on it is a distance from `origin`.
struct CommonLine {
    WKSPoint origin, direction;  // of unit length
    double bend;                 // how far apart carriers come along the line: s * s / (2 * bend) after s
    double touchingDepth = 0;    // carriers that reach no deeper into one another only touch
};

struct CommonPoints {
    int count = 0;
    WKSPoint points[2];
    bool touch = false;
};

// Where the circle of the arc meets the line. When the origin is known to lie on both, rounding cannot move it: without
// that, an arc that runs on along its tangent would seem to cross it a little further.
CommonPoints MeetCircle(const CircularArcCore& arc, const CommonLine& line, bool originIsCommon, double tolerance) {
    const WKSPoint fromCenter = arc.FromCenter(line.origin);
    const double toMiddle =
        -Dot(fromCenter, {Dot(line.direction, LeftNormal(arc.axis)), Dot(line.direction, arc.axis)});
    const double power = originIsCommon ? 0 : arc.PowerOf(line.origin);
    const double squared = toMiddle * toMiddle - power;  // of half the way between both points
    const auto at = [&](double position) { return line.origin + position * line.direction; };
    const double apart = 2 * std::sqrt(std::max(squared, 0.0));
    if (-squared > 2 * tolerance * line.bend) return {};
    const bool onlyTouch = tolerance >= apart || (2 * line.touchingDepth * line.bend >= squared && apart < arc.radius);
    if (onlyTouch) return {1, {originIsCommon ? line.origin : at(toMiddle)}, true};
    // The one that is farther from the origin first, as its sum cannot cancel out.
    const double far = toMiddle + std::copysign(apart / 2, toMiddle), near = power / far;
    return {2, {at(std::min(near, far)), at(std::max(near, far))}, false};
}

// Lines and arcs, seen alike

double DistanceFromCarrier(const LineCore& line, const WKSPoint& p) {
    return std::abs(Cross(Unit(line.to - line.from), p - line.from));
}
double DistanceFromCarrier(const CircularArcCore& arc, const WKSPoint& p) {
    return std::abs(arc.DistanceFromCircle(p));
}

WKSPoint OnCarrier(const auto& curve, const WKSPoint& p) { return curve.Nearest(p, ExtendBothCurves, {}).point; }

// NaN where the curve does not reach.
double ParameterOf(const LineCore& line, const WKSPoint& p, uint32_t extension, double) {
    const double ratio = ProjectOnLine(p, line.from, line.to).ratio;
    return (ratio >= 0 || ExtendsAtStart(extension)) && (ratio <= 1 || ExtendsAtEnd(extension)) ? ratio : kNoValue;
}
double ParameterOf(const CircularArcCore& arc, const WKSPoint& p, uint32_t extension, double tolerance) {
    // Of its circle, an arc is what lies beyond the chord.
    if (extension == ExtendNowhere && Dot(p - arc.from, arc.axis) < -tolerance) return kNoValue;
    return arc.ParameterTowards(p, extension);
}

// Of the two, the one that gives points on the common line most exactly.
const CircularArcCore& MoreCurved(const LineCore&, const CircularArcCore& arc) { return arc; }
const CircularArcCore& MoreCurved(const CircularArcCore& a, const CircularArcCore& b) {
    return a.radius < b.radius ? a : b;
}

double MagnitudeOf(const WKSPoint& p) { return std::abs(p.x) + std::abs(p.y); }

bool IsCommonEnd(const SegmentIntersection& intersection) {
    const auto isEnd = [](double parameter) { return parameter == 0 || parameter == 1; };
    return isEnd(intersection.parameterA) && isEnd(intersection.parameterB);
}

template <class A, class B>
class CircularArcIntersection {
public:
    CircularArcIntersection(const A& a, uint32_t extensionA, const B& b, uint32_t extensionB,
                            const Tolerances& tolerances)
        : a_(a), b_(b), extensionA_(extensionA), extensionB_(extensionB), within_(tolerances) {
        rounding_ = 1e-15 * (MagnitudeOf(a.from) + MagnitudeOf(b.from) + a.Size() + b.Size());
        if (!within_.xyInForce) {
            within_.xy = 1e-10 * (a.Size() + b.Size()) + rounding_;
            within_.xyInForce = true;
        }
    }

    const Tolerances& Within() const { return within_; }

    SegmentIntersections Find() {
        if (AreApart(a_, b_)) return {};
        for (const double endA : {0.0, 1.0}) {
            for (const double endB : {0.0, 1.0}) MeetEnds(endA, endB);
        }
        for (const double end : {0.0, 1.0}) {
            const auto onB = PositionOf(a_, end, b_, extensionB_), onA = PositionOf(b_, end, a_, extensionA_);
            if (onB) AddContact({onB->point, end, onB->parameter, false}, onB->distance);
            if (onA) AddContact({onA->point, onA->parameter, end, false}, onA->distance);
        }
        found_.sameCarrier = LieOnOneCircle(a_, b_);
        found_.overlap = found_.Count() > 0 && RunTogether();
        if (found_.overlap) {
            for (SegmentIntersection& intersection : found_.Found()) intersection.touches = true;
        }
        if (!found_.sameCarrier && commonContacts_ < 2) AddCrossings();
        found_.sameCarrier |= found_.overlap;
        if (found_.Count() == 2 && !found_.sameCarrier) {
            const auto both = found_.Found();
            if (ComesBefore(both[1], both[0], a_, b_)) std::swap(both[0], both[1]);
        }
        return found_;
    }

private:
    static const WKSPoint& EndOf(const auto& curve, double end) { return end == 0 ? curve.from : curve.to; }

    void MeetEnds(double endA, double endB) {
        const WKSPoint &p = EndOf(a_, endA), &q = EndOf(b_, endB);
        const double distance = Distance(p, q);
        if (within_.xy >= distance) AddContact({p == q ? p : Midpoint(p, q), endA, endB, false}, distance);
    }

    // Where the end of a curve lies on the other curve.
    template <class Other>
    std::optional<NearestPosition> PositionOf(const auto& curve, double end, const Other& other,
                                              uint32_t extension) const {
        const WKSPoint& p = EndOf(curve, end);
        if (!(within_.xy >= DistanceFromCarrier(other, p))) return std::nullopt;
        const NearestPosition nearest = other.Nearest(p, extension, within_);
        return within_.xy >= nearest.distance ? std::optional(nearest) : std::nullopt;
    }

    void AddContact(const SegmentIntersection& contact, double distance) {
        for (const SegmentIntersection& known : found_.Found()) {
            if (within_.xy >= Distance(known.point, contact.point)) return;
        }
        found_.Add(contact);
        if (rounding_ >= distance && commonContacts_++ == 0) common_ = contact.point;
    }

    // Whether they stay within the tolerance of one another from one contact to the next.
    bool RunTogether() const {
        double positions[SegmentIntersections::kMost + 1];
        int count = 0;
        for (const SegmentIntersection& contact : found_.Found()) {
            positions[count++] = contact.parameterA;
            if (contact.parameterA == 0 && a_.IsClosed(within_)) positions[count++] = 1;
        }
        std::sort(positions, positions + count);
        for (int i = 1; i < count; ++i) {
            const double start = positions[i - 1], length = positions[i] - start;
            const auto isNear = [&](double part) {
                const WKSPoint p = a_.PointAt(start + part * length);
                return within_.xy >= DistanceFromCarrier(b_, p) &&
                       within_.xy >= b_.Nearest(p, ExtendNowhere, within_).distance;
            };
            if (length * a_.Length() > within_.xy && isNear(0.5) && isNear(0.25) && isNear(0.75)) return true;
        }
        return false;
    }

    // Of carriers that pass one another, no ends can meet either.
    bool AreApart(const LineCore& line, const CircularArcCore& arc) const {
        const double slack = 2 * within_.xy + 1e-14 * (arc.radius + MagnitudeOf(arc.center - line.from));
        return line.from != line.to && DistanceFromCarrier(line, arc.center) > arc.radius + slack;
    }
    bool AreApart(const CircularArcCore& a, const CircularArcCore& b) const {
        const double between = Distance(a.center, b.center), slack = 2 * within_.xy + 1e-14 * (a.radius + b.radius);
        return between > a.radius + b.radius + slack || between < std::abs(a.radius - b.radius) - slack;
    }

    bool LieOnOneCircle(const LineCore&, const CircularArcCore&) const { return false; }
    bool LieOnOneCircle(const CircularArcCore& a, const CircularArcCore& b) const {
        return within_.xy >= Distance(a.center, b.center) && within_.xy >= std::abs(a.radius - b.radius);
    }

    // Callers choose among two points by their order: common ends, then along the line; of two circles, that to the
    // left of the way from centre to centre.
    static bool ComesBefore(const SegmentIntersection& p, const SegmentIntersection& q, const LineCore&,
                            const CircularArcCore&) {
        return IsCommonEnd(p) != IsCommonEnd(q) ? IsCommonEnd(p) : p.parameterA < q.parameterA;
    }
    static bool ComesBefore(const SegmentIntersection& p, const SegmentIntersection& q, const CircularArcCore& a,
                            const CircularArcCore& b) {
        return Cross(b.center - a.center, p.point - q.point) > 0;
    }

    // Whether the carriers stay within the tolerance of one another from one of their common points to another.
    bool AreOnePoint(const WKSPoint& p, const WKSPoint& q) const {
        const WKSPoint between = OnCarrier(a_, Midpoint(p, q));
        return Distance(p, q) < MoreCurved(a_, b_).radius && within_.xy >= DistanceFromCarrier(b_, between);
    }

    void AddCrossings() {
        const std::optional<CommonLine> line = LineInCommon(a_, b_);
        if (!line) return;
        CommonPoints common = MeetCircle(MoreCurved(a_, b_), *line, commonContacts_ > 0, within_.xy);
        // Carriers that pass one another without touching have the point between them in common.
        if (common.touch) common.points[0] = Midpoint(OnCarrier(a_, common.points[0]), OnCarrier(b_, common.points[0]));
        const std::span<const WKSPoint> points(common.points, common.count);
        const std::span<SegmentIntersection> contacts = found_.Found();
        const auto isAt = [&](const SegmentIntersection& contact, const WKSPoint& p) {
            return 2 * within_.xy >= Distance(contact.point, p);
        };
        for (const WKSPoint& p : points) {
            auto known = std::ranges::find_if(contacts, [&](const auto& contact) { return isAt(contact, p); });
            if (known != contacts.end()) {
                known->touches |= common.touch;
                continue;
            }
            // Circles that run together for a while may cross on the far side.
            const auto isTogether = [&](const auto& contact) { return AreOnePoint(contact.point, p); };
            if (found_.overlap && (common.touch || std::ranges::any_of(contacts, isTogether))) continue;
            const SegmentIntersection crossing{p, ParameterOf(a_, p, extensionA_, within_.xy),
                                               ParameterOf(b_, p, extensionB_, within_.xy), common.touch};
            if (!HasValue(crossing.parameterA) || !HasValue(crossing.parameterB)) continue;
            // At a shallow angle, an end is within the tolerance well beyond the crossing. That is no second
            // intersection.
            known = std::ranges::find_if(contacts, [&](const auto& contact) {
                return !isAt(contact, points.front()) && !isAt(contact, points.back()) && AreOnePoint(contact.point, p);
            });
            if (known == contacts.end()) found_.Add(crossing);
            else if (IsCommonEnd(*known)) known->touches |= common.touch;
            else *known = crossing;
        }
    }

    // The line itself, seen from its point that is nearest to the arc.
    std::optional<CommonLine> LineInCommon(const LineCore& line, const CircularArcCore& arc) {
        if (line.from == line.to) return std::nullopt;
        const WKSPoint near = ProjectOnLine(Midpoint(arc.from, arc.to), line.from, line.to).point;
        return CommonLine{commonContacts_ > 0 ? common_ : near, Unit(line.to - line.from), arc.radius, rounding_};
    }

    // Through the points of equal power over both circles.
    std::optional<CommonLine> LineInCommon(const CircularArcCore& a, const CircularArcCore& b) {
        const WKSPoint between = Midpoint(b.from, b.to) - Midpoint(a.from, a.to) + (a.radius - a.height) * a.axis -
                                 (b.radius - b.height) * b.axis;
        const double distance = Length(between);
        if (within_.xy >= distance) return std::nullopt;
        const WKSPoint along{between.x / distance, between.y / distance};
        const WKSPoint& near = MoreCurved(a, b).from;
        const double step = (b.PowerOf(near) - a.PowerOf(near)) / (2 * distance);
        return CommonLine{commonContacts_ > 0 ? common_ : near + step * along, LeftNormal(along),
                          a.radius / distance * b.radius, within_.xy};
    }

    const A& a_;
    const B& b_;
    uint32_t extensionA_, extensionB_;
    Tolerances within_;
    double rounding_;  // of coordinates: what is nearer is one point

    SegmentIntersections found_;
    int commonContacts_ = 0;  // that lie on both but for rounding
    WKSPoint common_{};       // the first of them
};

}  // namespace

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const CircularArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    if (a.IsEmpty() || b.IsEmpty()) return {};
    if (IsLine(b)) return Intersect(a, extensionA, ChordOf(b), extensionB, tolerances);
    CircularArcIntersection intersection(a, extensionA, b, CurvesAlone(extensionB), tolerances);
    SegmentIntersections found = intersection.Find();
    AddOnTangents(found, b, extensionB, a, extensionA, true, intersection.Within());
    return found;
}

SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const CircularArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances) {
    if (a.IsEmpty() || b.IsEmpty()) return {};
    if (IsLine(a)) return Intersect(ChordOf(a), extensionA, b, extensionB, tolerances);
    if (IsLine(b)) return Intersect(ChordOf(b), extensionB, a, extensionA, tolerances).Exchanged();
    CircularArcIntersection intersection(a, CurvesAlone(extensionA), b, CurvesAlone(extensionB), tolerances);
    SegmentIntersections found = intersection.Find();
    AddOnTangents(found, a, extensionA, b, extensionB, false, intersection.Within());
    AddOnTangents(found, b, extensionB, a, CurvesAlone(extensionA), true, intersection.Within());
    return found;
}

// Distances

// Nearest points lie at an end of one of them, or in line with the centre of an arc.
static SegmentDistance DistanceOf(const auto& a, const auto& b, std::initializer_list<WKSPoint> waysFromCenterOfB,
                                  const SegmentIntersections& common, const Tolerances& tolerances) {
    if (common.Count() > 0) return {0, common.Found()[0].point, common.Found()[0].point};
    SegmentDistance best{std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint};
    const auto tryOnB = [&](const WKSPoint& p) {
        const NearestPosition onA = a.Nearest(p, ExtendNowhere, tolerances);
        if (onA.distance < best.distance) best = {onA.distance, onA.point, p};
    };
    tryOnB(b.from);
    tryOnB(b.to);
    for (const WKSPoint& p : {a.from, a.to}) {
        const NearestPosition onB = b.Nearest(p, ExtendNowhere, tolerances);
        if (onB.distance < best.distance) best = {onB.distance, p, onB.point};
    }
    for (const WKSPoint& way : waysFromCenterOfB) {
        const double parameter = b.ParameterFacing(way);
        if (parameter > 0 && parameter < 1) tryOnB(b.PointAt(parameter));
    }
    return best;
}

SegmentDistance DistanceBetween(const LineCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    if (IsLine(b)) return DistanceLineSegments(a.from, a.to, b.from, b.to, tolerances);
    const WKSPoint across = LeftNormal(a.to - a.from);
    return DistanceOf(a, b, {across, -1 * across}, Intersect(a, ExtendNowhere, b, ExtendNowhere, tolerances),
                      tolerances);
}

SegmentDistance DistanceBetween(const CircularArcCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    if (IsLine(a)) return DistanceBetween(ChordOf(a), b, tolerances);
    if (IsLine(b)) {
        const SegmentDistance found = DistanceBetween(ChordOf(b), a, tolerances);
        return {found.distance, found.onB, found.onA};
    }
    const WKSPoint between = a.center - b.center;
    return DistanceOf(a, b, {between, -1 * between}, Intersect(a, ExtendNowhere, b, ExtendNowhere, tolerances),
                      tolerances);
}

// Order

int OrderFromCommonStart(const LineCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}
int OrderFromCommonStart(const CircularArcCore& a, const CircularArcCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}

// Rectangles

static LineCore SideOf(const WKSEnvelope& rectangle, int side) {
    return {Corner(rectangle, side), Corner(rectangle, (side + 1) % 4)};
}

SegmentDistance DistanceBetween(const WKSEnvelope& a, const CircularArcCore& b, const Tolerances& tolerances) {
    for (const WKSPoint& end : {b.from, b.to}) {
        if (Contains(a, end)) return {0, end, end};
    }
    SegmentDistance best{std::numeric_limits<double>::infinity(), kEmptyPoint, kEmptyPoint};
    for (int side = 0; side < 4 && best.distance > 0; ++side) {
        const SegmentDistance found = DistanceBetween(SideOf(a, side), b, tolerances);
        if (found.distance < best.distance) best = found;
    }
    return best;
}

bool Disjoint(const WKSEnvelope& a, const CircularArcCore& b, const Tolerances& tolerances) {
    if (Disjoint(a, b.Envelope())) return true;
    if (Contains(a, b.from) || Contains(a, b.to)) return false;
    for (int side = 0; side < 4; ++side) {
        const SegmentIntersections found = Intersect(SideOf(a, side), ExtendNowhere, b, ExtendNowhere, tolerances);
        if (found.Count() > 0 || found.overlap) return false;
    }
    return true;
}

BoundaryCrossings CircularArcCore::CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                                 const Tolerances& tolerances) const {
    if (IsLine(*this)) return ChordOf(*this).CrossBoundary(rectangle, keepsBoundary, tolerances);
    return CrossBoundaryOf(*this, rectangle, keepsBoundary, CrossingOrder::RoundTheBoundary, tolerances);
}

}  // namespace ZEPH
