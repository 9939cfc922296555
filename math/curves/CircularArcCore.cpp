// Measures and points. The ways to an arc stand in CircularArcShapes.cpp, what it meets in CircularArcIntersections.cpp.

#include "math/curves/CircularArcCore.h"

#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;

// Angles that differ by less are one.
static constexpr double kAngleRounding = 1e-12;
static constexpr double kRatioRounding = 1e-14;

// The centre of such an arc is so far away that points computed from it would be inexact.
static bool IsFlat(const CircularArcCore& arc) { return !(arc.height > 0.001 * arc.radius); }

bool CircularArcCore::IsFullCircle() const { return form == Form::Arc && std::abs(sweep) > 2 * pi - kAngleRounding; }

double CircularArcCore::FromAngle() const {
    return WrapAngle(form == Form::Point ? Angle(axis) - sweep / 2 : Angle(from - center));
}
double CircularArcCore::ToAngle() const { return WrapAngle(FromAngle() + sweep); }

// Measures

double OverSine(double x) {
    if (x > 1) return x - std::sin(x);
    double term = x * x * x / 6, sum = 0;
    for (int n = 4; n < 24; n += 2) {
        sum += term;
        term *= -x * x / (n * (n + 1));
    }
    return sum;
}
double MomentFactor(double h) {
    if (h > 0.5) return 0.75 * std::sin(h) + std::sin(3 * h) / 12 - h * std::cos(h);
    // In powers of h, those below the fifth cancel out.
    double power = h * h * h * h * h / 120, powerOfThree = 243, sum = 0;
    for (int n = 5; n < 27; n += 2) {
        sum += power * (0.75 + powerOfThree / 12 - n);
        power *= -h * h / ((n + 1) * (n + 2));
        powerOfThree *= 9;
    }
    return sum;
}

WKSEnvelope CircularArcCore::Envelope() const {
    if (IsEmpty()) return kEmptyEnvelope;
    WKSEnvelope extent = EnvelopeOf(from, to);
    if (form != Form::Arc) return extent;
    for (const WKSPoint& direction : {WKSPoint{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
        if (Faces(direction)) extent = Union(extent, PointFacing(direction));
    }
    return extent;
}

ChordMoments CircularArcCore::Moments() const {
    if (form != Form::Arc) return {};
    const double half = std::abs(sweep) / 2, side = IsCounterClockwise() ? -1 : 1;
    // From the right, as the powers of a large radius may be too large alone.
    const double area = side * radius * (radius / 2 * OverSine(2 * half));
    const double moment = side * radius * (radius * (radius * MomentFactor(half)));
    const WKSPoint moments = area * Midpoint(from, to) + moment * axis;
    return {area, moments.x, moments.y};
}

bool CircularArcCore::IsClosed(const Tolerances& tolerances) const {
    return form == Form::Arc && tolerances.xy >= Distance(from, to) && std::abs(sweep) > 2 * pi - 1e-9;
}

bool CircularArcCore::IsNoLongerThan(double tolerance) const {
    return form == Form::Point || tolerance >= (IsMinor() ? Distance(from, to) : Length());
}

bool CircularArcCore::Equals(const CircularArcCore& other, const Tolerances& tolerances) const {
    const auto near = [&](const WKSPoint& a, const WKSPoint& b) { return tolerances.xy >= Distance(a, b); };
    if (form != other.form || !near(from, other.from)) return false;
    if (form == Form::Point) {
        return std::abs(WrapAngle(FromAngle() - other.FromAngle())) <= 1e-9 && std::abs(sweep - other.sweep) <= 1e-9;
    }
    if (!near(to, other.to)) return false;
    if (form == Form::Line) return true;
    // The centre of a flat arc moves far when its middle hardly does. Between the same ends, only no way at all and a full
    // circle remain to be told apart.
    const bool isSameCircle = near(center, other.center) || near(PointAt(0.5), other.PointAt(0.5));
    return IsCounterClockwise() == other.IsCounterClockwise() && isSameCircle && std::abs(sweep - other.sweep) < pi;
}

// Points

WKSPoint CircularArcCore::PointAt(double parameter) const {
    // So that pieces join, although the lengths that led to their ends were summed up.
    if (std::abs(parameter) < kRatioRounding) return from;
    if (std::abs(parameter - 1) < kRatioRounding) return to;
    if (form == Form::Line) return PointAtRatio(from, to, parameter, ExtendBothCurves);
    const double halfAngle = (parameter - 0.5) * sweep / 2, s = std::sin(halfAngle), c = std::cos(halfAngle);
    return Midpoint(from, to) + 2 * radius * s * c * LeftNormal(axis) + (height - 2 * radius * s * s) * axis;
}

WKSPoint CircularArcCore::DirectionAt(double parameter) const {
    if (form == Form::Line) return Unit(to - from);
    return Rotate(IsCounterClockwise() ? LeftNormal(axis) : RightNormal(axis), (parameter - 0.5) * sweep);
}

WKSPoint CircularArcCore::FromCenter(const WKSPoint& p) const {
    const WKSPoint fromChord = p - Midpoint(from, to);
    return {Dot(fromChord, LeftNormal(axis)), Dot(fromChord, axis) + (radius - height)};
}

// The squares themselves may be far too large to subtract.
double CircularArcCore::PowerOf(const WKSPoint& p) const {
    const WKSPoint fromChord = p - Midpoint(from, to);
    return SquaredLength(fromChord) - SquaredDistance(from, to) / 4 + 2 * (radius - height) * Dot(fromChord, axis);
}

double CircularArcCore::DistanceFromCircle(const WKSPoint& p) const {
    return radius == 0 ? Distance(p, from) : PowerOf(p) / (ZEPH::Length(FromCenter(p)) + radius);
}

bool CircularArcCore::Faces(const WKSPoint& direction) const {
    if (!IsFlat(*this)) return radius * Dot(axis, direction) > radius - height;
    const double across = 2 * radius * Cross(axis, direction);
    return Dot(axis, direction) > 0 && across * across < SquaredDistance(from, to);
}

double CircularArcCore::ParameterFacing(const WKSPoint& direction) const {
    return 0.5 + std::atan2(Cross(axis, direction), Dot(axis, direction)) / sweep;
}

WKSPoint CircularArcCore::PointFacing(const WKSPoint& direction) const {
    return IsFlat(*this) ? PointAt(ParameterFacing(direction)) : center + radius * direction;
}

double CircularArcCore::ParameterTowards(const WKSPoint& p, uint32_t extension) const {
    if (sweep == 0) return 0;
    const WKSPoint v = FromCenter(p);
    const double parameter = 0.5 + std::atan2(v.x, v.y) / sweep, turn = 2 * pi / std::abs(sweep);
    const bool mayLead = extension & ExtendCurveAtStart, mayFollow = extension & ExtendCurveAtEnd;
    if (parameter < 0 && !mayLead) return mayFollow ? parameter + turn : kNoValue;
    if (parameter > 1 && !mayFollow) return mayLead ? parameter - turn : kNoValue;
    return parameter;
}

NearestPosition CircularArcCore::Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const {
    if (form == Form::Line) return LineCore{from, to}.Nearest(p, extension, tolerances);
    // Where both may run on from an end, the tangent does.
    const bool leads = extension & ExtendTangentAtStart, follows = extension & ExtendTangentAtEnd;
    if (leads) extension &= ~ExtendCurveAtStart;
    if (follows) extension &= ~ExtendCurveAtEnd;

    NearestPosition nearest = NearestOnCircle(p, extension, tolerances.XYInForceOr(Size() * 1e-15));
    const auto tryTangent = [&](const WKSPoint& end, const WKSPoint& outwards, double endParameter, double sign) {
        const double along = Dot(p - end, outwards);
        const WKSPoint position = end + along * outwards;
        if (!(along > 0) || !(Distance(p, position) < nearest.distance)) return;
        nearest = {position, endParameter + sign * along / Length(), Distance(p, position),
                   sign * Cross(outwards, p - end) < 0};
    };
    if (leads) tryTangent(from, -1 * DirectionAt(0), 0, -1);
    if (follows) tryTangent(to, DirectionAt(1), 1, 1);
    return nearest;
}

NearestPosition CircularArcCore::NearestOnCircle(const WKSPoint& p, uint32_t extension, double tolerance) const {
    // The outside of a left turn lies to the right. At an end, it begins at the tangent.
    const auto atEnd = [&](double end) {
        const WKSPoint &position = end == 0 ? from : to, way = p - position;
        const double outwards = radius == 0 ? Cross(way, DirectionAt(end)) : Dot(way, position - center);
        return NearestPosition{position, end, ZEPH::Length(way),
                               outwards != 0 && (outwards > 0) == (radius == 0 || IsCounterClockwise())};
    };
    if (sweep == 0 || radius == 0) return atEnd(0);
    const WKSPoint fromCenter = FromCenter(p);
    const double toCenter = ZEPH::Length(fromCenter);
    if (tolerance >= toCenter) return {from, 0, radius, !IsCounterClockwise()};  // every point is equally near
    const double parameter = ParameterTowards(p, extension);
    if (!HasValue(parameter)) return atEnd(fromCenter.x * sweep < 0 ? 0 : 1);

    const double distance = PowerOf(p) / (toCenter + radius), back = distance / toCenter;
    const WKSPoint position = p - back * (fromCenter.x * LeftNormal(axis) + fromCenter.y * axis);
    NearestPosition nearest{position, parameter, std::abs(distance),
                            distance != 0 && (distance > 0) == IsCounterClockwise()};
    const double end = parameter < 0.5 || from == to ? 0 : 1;
    const WKSPoint& endPoint = end == 0 ? from : to;
    // An end within the tolerance can lie farther from p than the tolerance, though the arc does not.
    if (tolerance * tolerance >= SquaredDistance(position, endPoint)) {
        nearest.point = endPoint;
        nearest.parameter = end;
        nearest.distance = std::min(nearest.distance, Distance(p, endPoint));
    }
    return nearest;
}

double CircularArcCore::YAtX(const WKSPoint& p, const Tolerances& tolerances) const {
    if (form == Form::Line) return LineYAtX(from, to, p, tolerances);
    if (tolerances.xy >= std::abs(p.x - from.x)) return from.y;
    if (tolerances.xy >= std::abs(p.x - to.x)) return to.y;
    const NearestPosition nearest = Nearest(p, ExtendNowhere, tolerances);
    if (tolerances.xy >= nearest.distance) return nearest.point.y;
    // From the middle of the arc along its half of the circle, upper or lower.
    const WKSPoint middle = PointAt(0.5);
    const double aside = p.x - middle.x, rise = radius * axis.y;  // over the centre
    const double gain = std::max(-aside * (2 * radius * axis.x + aside), -rise * rise);
    const double sum = rise + std::copysign(std::sqrt(rise * rise + gain), rise);
    return sum == 0 ? middle.y : middle.y + gain / sum;
}

SegmentTurns CircularArcCore::Turns(Axis along) const {
    SegmentTurns turns;
    if (form != Form::Arc) return turns;
    for (const double side : {-1.0, 1.0}) {
        const WKSPoint direction = along == Axis::X ? WKSPoint{side, 0} : WKSPoint{0, side};
        if (!Faces(direction)) continue;
        const double parameter = ParameterFacing(direction);
        const bool isWithin = parameter > kAngleRounding && parameter < 1 - kAngleRounding;
        if (isWithin) turns.positions[turns.count++] = {parameter, PointFacing(direction)};
    }
    auto& [first, second] = turns.positions;
    if (turns.count == 2 && second.parameter < first.parameter) std::swap(first, second);
    return turns;
}

TangentPoints CircularArcCore::TangentsFrom(const WKSPoint& p, const Tolerances& tolerances) const {
    TangentPoints tangents;
    const double distance = DistanceFromCircle(p);
    const bool isOnCircle = tolerances.XYInForceOr(0) >= std::abs(distance);
    if (form != Form::Arc || (distance < 0 && !isOnCircle)) return tangents;
    const WKSPoint toCenter = -1 * FromCenter(p);
    const double power = isOnCircle ? 0 : PowerOf(p), squared = SquaredLength(toCenter);
    const WKSPoint along = (power / squared) * toCenter,
                   across = (radius * std::sqrt(power) / squared) * RightNormal(toCenter);
    for (const WKSPoint& step : {along - across, along + across}) {  // the right one first; this frame is mirrored
        const WKSPoint position = p + step.x * LeftNormal(axis) + step.y * axis;
        const double parameter = ParameterTowards(position), slack = kAngleRounding / std::abs(sweep);
        const bool isOnArc = parameter >= -slack && parameter <= 1 + slack;
        if (isOnArc) tangents.positions[tangents.count++] = {Clamp(parameter, 0, 1), position};
    }
    return tangents;
}

// The stretch bulges to one side of its own chord. A point on the other side is told by the chord, so that neighbours
// agree at their common end; one within the bulge by the circle.
bool CircularArcCore::PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const {
    const int side = Orientation(start.point, end.point, p);
    const bool rises = start.point.y < end.point.y;
    if (form == Form::Line) return rises ? side > 0 : side < 0;
    const bool isInside = DistanceFromCircle(p) < 0;
    const bool isLeftOfArc = IsCounterClockwise() ? side >= 0 || isInside : side > 0 && !isInside;
    return isLeftOfArc == rises;
}

FarthestPoint CircularArcCore::FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double start, double end) const {
    FarthestPoint farthest;
    const auto consider = [&](double parameter) {
        const SegmentPosition position{parameter, PointAt(parameter)};
        const double distance = std::sqrt(ProjectPointOnLine(position.point, a, b, ExtendNowhere, {}).squaredDistance);
        if (distance > farthest.distance) farthest = {distance, position};
    };
    if (IsEmpty()) return farthest;
    if (form != Form::Arc || sweep == 0) {
        if (form == Form::Line) consider(0);
        return farthest;
    }
    // The way from the farthest point to the line passes the centre, and ends square on the line or at one of its ends.
    for (const WKSPoint& outwards : {LeftNormal(b - a), RightNormal(b - a), center - a, center - b}) {
        const double parameter = ParameterFacing(outwards);
        if (parameter > start && parameter < end - 1e-9) consider(parameter);
    }
    consider(std::max(start, 0.0));
    return farthest;
}

int CircularArcCore::LineCount(const Fineness& fineness) const {
    if (form != Form::Arc) return form == Form::Line ? LineCore{from, to}.LineCount(fineness) : 1;
    // What is not asked for is NaN, and passed over.
    double lines = IsFullCircle() ? 3 : 1;
    lines = std::fmax(lines, std::ceil(Length() / fineness.maxLength));
    lines = std::fmax(lines, std::ceil(std::abs(sweep) / fineness.maxTurn));
    const double step = 4 * std::asin(std::sqrt(fineness.maxDeviation / (2 * radius)));
    lines = std::fmax(lines, std::ceil(std::abs(sweep) / step));
    return lines < fineness.mostLines ? static_cast<int>(lines) : std::max(fineness.mostLines, 1);
}

}  // namespace ZEPH
