/*
 * Builds circular arcs from what is known of them, and rebuilds them when a radius or an end
 * changes. Two measures become a radius, an angle and a chord, by a formula or by bisection where
 * none exists. Most arcs given by their ends are reduced to the signed distance of the centre from
 * the chord, negative for more than half a circle. An edit of one end first tries to keep the
 * circle where its chord says little, and otherwise keeps the tangent at the fixed end.
 */
#include "math/curves/CircularArcConstructions.h"

#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;
using Form = CircularArcCore::Form;

// Measures

// sin x - x cos x
static double OverCosine(double x) {
    // With x cos x = x - 2x sin²(x/2), the difference of two nearly equal numbers is avoided: for
    // small x this is x³/2 - x³/6 = x³/3.
    const double s = std::sin(x / 2);
    return 2 * x * s * s - OverSine(x);
}

// Where a function that is negative at first turns positive, to the last digit.
template <class Function>
static double TurningPoint(double low, double high, Function&& function) {
    // Ends when no number is left between the two. Close to zero numbers get ever finer, so the
    // count bounds the search there.
    for (int i = 0; i < 200; ++i) {
        const double middle = low + (high - low) / 2;
        if (middle == low || middle == high) break;
        (function(middle) < 0 ? low : high) = middle;
    }
    return low;
}

// Two lengths, the first of them the shorter way, tell half the angle by their ratio: sin x / x of chord and arc,
// x / tan x of arc and tangents, cos x of chord and tangents.
static double AngleOfLengths(CurveMeasure first, CurveMeasure second, double inner, double outer) {
    // By how much the longer way exceeds the shorter, as a share of it. The searches below compare
    // it with differences that stay exact for flat arcs, where the plain ratio would be lost in
    // rounding near 1.
    const double excess = (outer - inner) / inner;
    if (first == CurveMeasure::Chord) return 2 * std::atan2(std::sqrt((outer - inner) * (outer + inner)), inner);
    if (second == CurveMeasure::TangentLength) {
        return 2 * TurningPoint(0, pi / 2, [&](double x) { return OverCosine(x) - excess * x * std::cos(x); });
    }
    return 2 * TurningPoint(0, pi, [&](double x) { return OverSine(x) - excess * std::sin(x); });
}

// The measure on a circle of radius 1. As lengths grow with the radius, a given length divided by
// this is the radius: length 3 at angle 1.5 gives 2.
static double OfRadiusOne(CurveMeasure measure, double angle) {
    switch (measure) {
        case CurveMeasure::Length: return angle;
        case CurveMeasure::Chord: return 2 * std::sin(angle / 2);
        case CurveMeasure::TangentLength: return std::tan(angle / 2);
        default: return 1;
    }
}

// Expects the measures in order: a radius or an angle before the lengths, Length before Chord, and
// TangentLength last. Signs are dropped, so the direction of the arc is up to the caller.
CurveShape ShapeOf(const Measured& first, const Measured& second, double tolerance) {
    using enum CurveMeasure;
    using enum CurveShape::Outcome;
    const double a = std::abs(first.value), b = std::abs(second.value);
    // The angle may exceed a full turn, as a long length on a small radius does; the chord is then
    // that of a full circle.
    const auto arc = [](double radius, double angle) {
        return CurveShape{Arc, radius, angle, 2 * radius * std::sin(std::min(angle, 2 * pi) / 2)};
    };
    const auto straight = [](double chord) { return CurveShape{Straight, 0, 0, chord}; };
    const bool hasAngle = first.measure == Angle || second.measure == Angle;
    if (!std::isfinite(a) || !std::isfinite(b)) return {hasAngle ? NoSuchAngle : Impossible};

    // A full turn has no chord to tell its radius, and at half a circle the two tangents are
    // parallel and never meet.
    if (first.measure == Angle && second.measure == Chord && a >= 2 * pi - 1e-9) return {NoSuchAngle};
    if (first.measure == Angle && second.measure == TangentLength && a >= pi - 1e-9) return {NoSuchAngle};
    if ((b == 0 && first.measure <= Angle) || (a == 0 && first.measure == Radius)) return {Impossible};

    if (first.measure == Radius) {
        if (second.measure == Angle) return arc(a, b);
        if (second.measure == Length) return arc(a, b / a);
        if (second.measure == TangentLength) return arc(a, 2 * std::atan2(b, a));
        if (b > 2 * a + tolerance) return {NoSuchChord};
        // Within the tolerance of the diameter, it is half a circle: with radius 5 and tolerance
        // 0.01, a chord of 10.005 still passes. Shorter chords give the smaller of the two
        // possible arcs.
        return arc(a, b > 2 * a - tolerance ? pi : 2 * std::asin(std::min(b / (2 * a), 1.0)));
    }
    if (first.measure == Angle) {
        // No angle means no finite radius. Each tangent then covers half the chord.
        if (a <= 1e-9) return straight(second.measure == TangentLength ? 2 * b : b);
        return arc(b / OfRadiusOne(second.measure, a), a);
    }
    // Two ways between the same ends, the shorter one inside. The tangent length counts twice,
    // once from each end.
    const double inner = second.measure == Chord ? b : a, outer = second.measure == Chord ? a : 2 * b;
    if (tolerance >= std::abs(outer - inner)) return straight(a);
    if (inner == 0 || !(outer > inner)) return {Impossible};
    const double angle = AngleOfLengths(first.measure, second.measure, inner, outer);
    return arc(a / OfRadiusOne(first.measure, angle), angle);
}

// Ends and radii

std::optional<CircularArcCore> ArcOfRadius(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                                           double radius, bool isMinor, double tolerance) {
    const double half = Distance(from, to) / 2;
    if (half == 0 && radius == 0) return PointArc(from, 0, isCounterClockwise ? 2 * pi : -2 * pi);
    // Different ends need a circle at least as wide as their chord, and equal ends do not tell
    // where its centre lies.
    if (half == 0 || !(2 * half <= 2 * radius + tolerance)) return std::nullopt;
    // Close to half a circle, the root would make much of the rounding of the chord.
    if (2 * half >= 1.9999999999 * radius) return ArcOfDepth(from, to, 0, isCounterClockwise);
    // From the centre to the chord: radius 5 and chord 6 give the root of 2 * 8, which is 4. The
    // negative depth puts the centre on the other side, for the longer way round.
    const double depth = std::sqrt((radius - half) * (radius + half));
    CircularArcCore arc = ArcOfDepth(from, to, isMinor ? depth : -depth, isCounterClockwise);
    // Puts back the radius asked for, in place of one derived from the rounded depth.
    if (arc.form == Form::Arc) arc.radius = radius;
    return arc;
}

CircularArcCore ArcOfHeight(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise, double height) {
    const double half = Distance(from, to) / 2;
    // Follows from half² + depth² = (depth + height)². Half a chord of 4 and height 2 give depth
    // 3, hence radius 5; height 8 gives -3, the larger arc of the same circle.
    return ArcOfDepth(from, to, (half - height) * (half + height) / (2 * height), isCounterClockwise);
}

CircularArcCore ArcFromStart(const WKSPoint& from, const WKSPoint& direction, double radius, double sweep) {
    // The direction has to be of length 1, as the radius scales it. A positive sweep turns left,
    // so the centre is on the left.
    const WKSPoint center = from + radius * (sweep > 0 ? LeftNormal(direction) : RightNormal(direction));
    if (std::abs(sweep) > 2 * pi - 1e-9) return FullCircle(center, from, sweep > 0);
    // The chord leaves at half the sweep from the tangent: from (0, 0) along x, radius 1 and a
    // quarter turn lead to (1, 1).
    const WKSPoint to = from + 2 * radius * std::sin(std::abs(sweep) / 2) * Rotate(direction, sweep / 2);
    // A short chord says little about a long way round, a far centre little about a short way.
    return std::abs(sweep) > pi ? ArcAbout(center, from, to, sweep > 0, false) : ArcOverChord(from, to, sweep);
}

CircularArcCore WithRadius(const CircularArcCore& arc, double radius) {
    // A point has no size to scale from, and radius 0 would leave none; the angles carry the shape
    // instead.
    if (arc.form == Form::Point || radius == 0) return ArcOfAngles(arc.center, radius, arc.FromAngle(), arc.sweep);
    const double scale = radius / arc.radius;
    CircularArcCore changed = arc;
    for (WKSPoint* p : {&changed.from, &changed.to, &changed.interior}) *p = arc.center + scale * (*p - arc.center);
    changed.radius = radius;
    changed.height *= scale;
    return changed;
}

// The chord of such an arc is too short to lead the circle: a step of the grid would change its size, or swing it round.
static bool NearlyCloses(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& to) {
    const double most = arc.radius / 4;
    return arc.form == Form::Arc && !arc.IsMinor() && from != to && arc.from != arc.to && Distance(from, to) < most &&
           Distance(arc.from, arc.to) < most && Distance(from, arc.from) < most;
}

CircularArcCore WithEnds(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& to, double tolerance) {
    if (arc.from == from && arc.to == to) return arc;
    if (arc.IsEmpty() || arc.form == Form::Line) return StraightArc(from, to);
    if (NearlyCloses(arc, from, to)) {
        // The centre moves along with the middle of the ends, so the circle follows a shift
        // without being resized by its tiny chord.
        const WKSPoint center = arc.center + Midpoint(from, to) - Midpoint(arc.from, arc.to);
        const bool hardlyMoves = tolerance >= std::max(Distance(arc.from, from), Distance(arc.to, to));
        if (hardlyMoves) return ArcKeepingCenter(center, from, to, arc.IsCounterClockwise(), false, kNoLimit);
        // A chord that turns round takes the circle with it, unless it is so short that it tells nothing.
        const double leastChord = std::max(tolerance, 1e-5 * arc.radius);
        const bool isTelling = std::min(Distance(from, to), Distance(arc.from, arc.to)) > leastChord;
        // A telling chord that turned round falls through to the scaling below, which swings the
        // circle with it.
        if (!isTelling || Dot(to - from, arc.to - arc.from) > 0)
            return ArcAbout(center, from, to, arc.IsCounterClockwise(), false);
    }
    if (from != to && arc.from != arc.to) {
        const double scale = Distance(from, to) / Distance(arc.from, arc.to);
        // Radius less height is the signed depth. Scaled with the chord, it keeps the sweep.
        CircularArcCore changed = ArcOfDepth(from, to, scale * (arc.radius - arc.height), arc.IsCounterClockwise());
        if (HasValue(arc.interior.x)) changed.interior = changed.PointAt(arc.ParameterTowards(arc.interior));
        return changed;
    }
    if (from != to) {
        const WKSPoint middle = Midpoint(from, to);
        // The old ends coincide and give no chord to scale. The nearest point to the old centre
        // that is equally far from both new ends becomes the centre.
        const WKSPoint center = ProjectOnLine(arc.center, middle, middle + LeftNormal(to - from)).point;
        return ArcAbout(center, from, to, arc.IsCounterClockwise(), arc.IsMinor());
    }
    if (arc.from == arc.to) {
        CircularArcCore moved = arc;
        moved.Move(from.x - arc.from.x, from.y - arc.from.y);
        // Set outright, as adding the difference may miss the point by a rounding.
        moved.from = moved.to = from;
        return moved;
    }
    // When the ends of an open arc meet, the shorter way shrinks to a point, while the longer one
    // closes to a circle on the side where the arc bulged.
    if (arc.IsMinor()) return PointArc(from, 0, std::copysign(0, arc.sweep));
    return FullCircle(from + Scale(arc.PointAt(0.5) - from, arc.radius), from, arc.IsCounterClockwise());
}

CircularArcCore WithEndAt(const CircularArcCore& arc, const WKSPoint& p, bool movesFrom, double tolerance) {
    const WKSPoint &fixed = movesFrom ? arc.to : arc.from, &moving = movesFrom ? arc.from : arc.to;
    if (moving == p) return arc;
    const auto between = [&](auto&& make) { return movesFrom ? make(p, fixed) : make(fixed, p); };
    const bool closes = tolerance >= Distance(p, fixed);
    if (arc.IsFullCircle()) {
        if (closes) return WithEnds(arc, p, p);
        const double reach = Distance(p, arc.center);
        // The fixed end is one radius from the centre and p is the reach away, so their chord is
        // at most the sum of both. Radius 10 and reach 14 give 12, enough for any chord up to 24.
        const double radius = arc.radius > reach ? arc.radius : (arc.radius + reach) / 2;
        CircularArcCore opened = between([&](const WKSPoint& from, const WKSPoint& to) {
            return ArcOfRadius(from, to, arc.IsCounterClockwise(), radius, false, tolerance)
                .value_or(StraightArc(from, to));
        });
        opened.InheritInterior(arc);
        return opened;
    }
    if (arc.form == Form::Line && tolerance * tolerance >= ProjectOnLine(p, arc.from, arc.to).squaredDistance) {
        return between(StraightArc);
    }
    if (closes) return arc.form == Form::Arc ? FullCircle(arc.center, fixed, arc.IsCounterClockwise()) : arc;
    const auto slid = [&](const WKSPoint& from, const WKSPoint& to) {
        return ArcKeepingCenter(arc.center, from, to, arc.IsCounterClockwise(), false, kNoLimit);
    };
    const auto nearlyCloses = [&](const WKSPoint& from, const WKSPoint& to) { return NearlyCloses(arc, from, to); };
    // Also without a tolerance: the tangent would lead the circle away from a point that is hardly beside it.
    const double beside = std::max(tolerance, 1e-5 * arc.radius);
    if (beside >= std::abs(arc.DistanceFromCircle(p)) && between(nearlyCloses)) return between(slid);
    // Keeps the tangent at the end that stays. When the start moves, the arc is built backwards
    // from its end and then reversed.
    const WKSPoint leaving = movesFrom ? -1 * arc.DirectionAt(1) : arc.DirectionAt(0);
    CircularArcCore changed = ArcLeavingAlong(leaving, fixed, p, tolerance);
    if (movesFrom) changed.Reverse();
    changed.InheritInterior(arc);
    return changed;
}

}  // namespace ZEPH
