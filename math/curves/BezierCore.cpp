// Measures, points and changes. Lengths stand in BezierLength.cpp, what it meets in BezierIntersections.cpp.

#include "math/curves/BezierCore.h"

#include <limits>

#include "math/curves/BernsteinPolynomial.h"
#include "math/curves/BezierBends.h"
#include "math/curves/CurvePositions.h"
#include "math/base/Numbers.h"

namespace ZEPH {

namespace {

// A third of the velocity has the steps of the control polygon as its Bernstein coefficients.
struct Steps {
    WKSPoint first, second, third;

    explicit Steps(const BezierCore& curve)
        : first(curve.fromControl - curve.from),
          second(curve.toControl - curve.fromControl),
          third(curve.to - curve.toControl) {}

    WKSPoint At(double t) const {
        const double s = 1 - t;
        return s * s * first + 2 * s * t * second + t * t * third;
    }
    WKSPoint HalfSlopeAt(double t) const { return (1 - t) * (second - first) + t * (third - second); }
    WKSPoint HalfBend() const { return third - 2 * second + first; }
};

}  // namespace

// Measures

ChordMoments BezierCore::Moments() const {
    const WKSPoint a = fromControl - from, b = toControl - from, c = to - from;
    const double ab = Cross(a, b), ac = Cross(a, c), bc = Cross(b, c);
    const double area = -3 * (ab + ac + 2 * bc) / 20;
    const WKSPoint moments =
        area * from - (ab * 9 / 280) * (a + b) - (ac / 280) * (6 * a + 15 * b + 10 * c) - (bc / 56) * (3 * b + 7 * c);
    return {area, moments.x, moments.y};
}

bool BezierCore::Equals(const BezierCore& other, const Tolerances& tolerances) const {
    const auto near = [&](const WKSPoint& a, const WKSPoint& b) { return tolerances.xy >= Distance(a, b); };
    return near(from, other.from) && near(fromControl, other.fromControl) && near(toControl, other.toControl) &&
           near(to, other.to);
}

// Points

WKSPoint BezierCore::PointAt(double t) const {
    if (t == 0) return from;
    if (t == 1) return to;
    // From the nearer end, so that the curve runs into both without a step.
    const double s = 1 - t;
    const WKSPoint& near = t <= 0.5 ? from : to;
    return near + s * s * s * (from - near) + 3 * s * s * t * (fromControl - near) +
           3 * s * t * t * (toControl - near) + t * t * t * (to - near);
}

WKSPoint BezierCore::VelocityAt(double t) const { return 3 * Steps(*this).At(t); }

WKSPoint BezierCore::DirectionAt(double t) const {
    const Steps steps(*this);
    // Where it stands still, the next derivative leads on; it arrives at its end against it.
    const double negligible = 1e-12 * Size();
    const WKSPoint velocity = steps.At(t);
    if (ZEPH::Length(velocity) > negligible) return Unit(velocity);
    const WKSPoint slope = t == 1 ? -1 * steps.HalfSlopeAt(t) : steps.HalfSlopeAt(t);
    return Unit(ZEPH::Length(slope) > negligible ? slope : steps.HalfBend());
}

double BezierCore::CurvatureAt(double t) const {
    const Steps steps(*this);
    const WKSPoint velocity = steps.At(t), slope = steps.HalfSlopeAt(t);
    const double left = velocity.x * slope.y, right = velocity.y * slope.x, speed = ZEPH::Length(velocity);
    if (speed == 0) {
        const double bend = Cross(slope, steps.HalfBend());
        return bend == 0 ? 0 : std::copysign(std::numeric_limits<double>::infinity(), bend);
    }
    // What is left of two products that cancel out is rounding.
    if (std::abs(left - right) <= 1e-14 * (std::abs(left) + std::abs(right))) return 0;
    return 2 * (left - right) / (3 * speed * speed * speed);
}

// The sign changes within (0, 1) of a quadratic polynomial, by its Bernstein coefficients.
static SegmentTurns SignChanges(const BezierCore& curve, double c0, double c1, double c2) {
    const double product = c0 * c2, discriminant = std::fma(c1, c1, -product) + std::fma(-c0, c2, product);
    SegmentTurns turns;
    if (!(discriminant > 0)) return turns;
    // With u = t / (1 - t), its roots are those of c2 u^2 + 2 c1 u + c0, and t lies within when u is positive.
    const double sum = -(c1 + std::copysign(std::sqrt(discriminant), c1));
    double positions[] = {sum / (sum + c2), c0 / (c0 + sum)};
    if (positions[1] < positions[0]) std::swap(positions[0], positions[1]);
    for (const double t : positions) {
        if (t > 0 && t < 1) turns.positions[turns.count++] = {t, curve.PointAt(t)};
    }
    return turns;
}

SegmentTurns BezierCore::TurnsAcross(const WKSPoint& direction) const {
    const Steps steps(*this);
    return SignChanges(*this, Dot(steps.first, direction), Dot(steps.second, direction), Dot(steps.third, direction));
}

SegmentTurns BezierCore::Inflections() const {
    const Steps steps(*this);
    return SignChanges(*this, Cross(steps.first, steps.second), Cross(steps.first, steps.third) / 2,
                       Cross(steps.second, steps.third));
}

// A third of the dot or cross product of the way from p to the curve with the velocity there.
template <double (*product)(const WKSPoint&, const WKSPoint&)>
static BernsteinPolynomial<5> ProductFrom(const WKSPoint& p, const BezierCore& curve) {
    const auto [first, second, third] = Steps(curve);
    const WKSPoint p0 = curve.from - p, p1 = curve.fromControl - p, p2 = curve.toControl - p, p3 = curve.to - p;
    return {{product(p0, first), (2 * product(p0, second) + 3 * product(p1, first)) / 5,
             (product(p0, third) + 6 * product(p1, second) + 3 * product(p2, first)) / 10,
             (3 * product(p1, third) + 6 * product(p2, second) + product(p3, first)) / 10,
             (3 * product(p2, third) + 2 * product(p3, second)) / 5, product(p3, third)}};
}

// The parameters where the curve comes nearest to p (visit(t, true)), or starts to come back to it.
template <class Visit>
static void ForEachExtremeDistance(const BezierCore& curve, const WKSPoint& p, Visit&& visit) {
    ProductFrom<Dot>(p, curve).ForEachSignChange(visit);
}

NearestPosition BezierCore::Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const {
    double squared = SquaredDistance(p, from), parameter = 0;
    WKSPoint position = from;
    const auto consider = [&](double t, const WKSPoint& candidate) {
        const double distance = SquaredDistance(p, candidate);
        if (!(distance < squared)) return;
        squared = distance;
        parameter = t;
        position = candidate;
    };
    consider(1, to);
    ForEachExtremeDistance(*this, p, [&](double t, bool rises) {
        if (rises) consider(t, PointAt(t));
    });
    if (parameter > 0 && parameter < 1) {
        const double tolerance = tolerances.XYInForceOr(Size() * 1e-15);
        for (const double end : {0.0, 1.0}) {
            const WKSPoint& endPoint = end == 0 ? from : to;
            // A loop may come by the end without ending there.
            if (!(tolerance >= Distance(position, endPoint) && tolerance >= std::abs(Length(end, parameter)))) continue;
            parameter = end;
            position = endPoint;
            squared = std::min(squared, SquaredDistance(p, position));  // the curve itself can be nearer
        }
    }
    const bool right = Cross(DirectionAt(parameter), p - position) < 0;
    return OrOnTangents({position, parameter, std::sqrt(squared), right}, *this, p, extension);
}

TangentPoints BezierCore::TangentsFrom(const WKSPoint& p, const Tolerances& tolerances) const {
    TangentPoints tangents;
    const double tolerance = tolerances.XYInForceOr(Size() * 1e-12);
    const auto add = [&](double t, const WKSPoint& position) {
        const int last = tangents.count - 1;
        if (last == 3 || (last >= 0 && tolerance >= Distance(tangents.positions[last].point, position))) return;
        tangents.positions[tangents.count++] = {t, position};
    };
    const auto isOnTangent = [&](double end, const WKSPoint& position) {
        return tolerance >= std::abs(Cross(DirectionAt(end), p - position));
    };
    const NearestPosition nearest = Nearest(p, ExtendNowhere, tolerances);
    const bool isOnCurve = tolerance >= nearest.distance;

    if (!isOnCurve && isOnTangent(0, from)) add(0, from);
    double last = 0;
    const auto addOnCurve = [&](double next) {
        if (isOnCurve && nearest.parameter >= last && nearest.parameter < next) add(nearest.parameter, nearest.point);
        last = next;
    };
    ProductFrom<Cross>(p, *this).ForEachSignChange([&](double t, bool) {
        const WKSPoint position = PointAt(t);
        // Seen from a point beside the curve, it turns away on both sides close by.
        if (isOnCurve && tolerance >= Nearest(Midpoint(p, position), ExtendNowhere, tolerances).distance) return;
        addOnCurve(t);
        add(t, position);
    });
    addOnCurve(2);
    if (!isOnCurve && isOnTangent(1, to)) add(1, to);
    return tangents;
}

// Where the stretch, which only rises or only falls, is level with p.
bool BezierCore::PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const {
    const auto [left, right] = std::minmax({from.x, fromControl.x, toControl.x, to.x});
    if (p.x < left || p.x >= right) return p.x < left;
    const BernsteinPolynomial<3> height{{from.y - p.y, fromControl.y - p.y, toControl.y - p.y, to.y - p.y}};
    const double t = SolveBracketed(start.parameter, end.parameter, end.point.y > start.point.y,
                                    [&](double parameter) { return height.At(parameter); });
    return PointAt(t).x > p.x;
}

double BezierCore::YAtX(const WKSPoint& p, const Tolerances& tolerances) const {
    const double tolerance = tolerances.XYInForceOr(0);
    if (tolerance >= std::abs(p.x - from.x)) return from.y;
    if (tolerance >= std::abs(p.x - to.x)) return to.y;
    double y = std::numeric_limits<double>::infinity();
    ForEachPositionAt(*this, Axis::X, p.x, tolerance, [&](const SegmentPosition& position) {
        if (std::isinf(y)) y = position.point.y;
    });
    return y;
}

FarthestPoint BezierCore::FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double start, double end) const {
    FarthestPoint farthest;
    if (IsEmpty()) return farthest;
    start = Clamp(start, 0, 1);
    end = Clamp(end, start, 1);
    const BezierCore part = Stretch({start, PointAt(start)}, {end, PointAt(end)});
    const auto consider = [&](double t, const WKSPoint& position) {
        const double distance = std::sqrt(ProjectPointOnLine(position, a, b, ExtendNowhere, {}).squaredDistance);
        if (distance > farthest.distance) farthest = {distance, {start + t * (end - start), position}};
    };
    consider(0, part.from);
    consider(1, part.to);
    // Between its ends, it turns back to the line, or to an end of that when it comes by there.
    const WKSPoint along = b - a;
    const SegmentTurns turns = part.TurnsAcross(RightNormal(along));
    for (int i = 0; i < turns.count; ++i) consider(turns.positions[i].parameter, turns.positions[i].point);
    for (const auto& [tip, inwards] : {std::pair{a, along}, {b, -1 * along}}) {
        const auto isBeside = [&](const WKSPoint& p) { return Dot(p - tip, inwards) >= 0; };
        const WKSPoint hull[] = {part.from, part.fromControl, part.toControl, part.to};
        if (a != b && std::ranges::all_of(hull, isBeside)) continue;
        ForEachExtremeDistance(part, tip, [&](double t, bool rises) {
            if (!rises) consider(t, part.PointAt(t));
        });
    }
    return farthest;
}

// Whether the tangent turns by no more than the angle along each of so many equal steps.
static bool TurnsSlowly(const BezierCore& curve, double angle, int steps) {
    WKSPoint last = curve.DirectionAt(0);
    for (int i = 1; i <= steps; ++i) {
        const WKSPoint next = curve.DirectionAt(static_cast<double>(i) / steps);
        if (std::abs(std::atan2(Cross(last, next), Dot(last, next))) > angle) return false;
        last = next;
    }
    return true;
}

int BezierCore::LineCount(const Fineness& fineness) const {
    const Steps steps(*this);
    const auto largest = [](const auto&... v) { return std::sqrt(std::max({SquaredLength(v)...})); };
    // Between the steps of both halves.
    const double fastest =
        3 * largest(steps.first, Midpoint(steps.first, steps.second), Midpoint(steps.second, steps.third), steps.third);
    const double strongest = 6 * largest(steps.second - steps.first, steps.third - steps.second);
    double lines = 1;
    const auto need = [&](double count) {
        if (count > lines) lines = count;
    };  // not for NaN
    need(fastest / fineness.maxLength);
    need(std::sqrt(strongest / 8 / fineness.maxDeviation));
    if (fineness.maxTurn > 0) {
        // The ends of a step may point the same way although it turns between them, as those of an S do.
        need(std::ceil(BendsOf(*this).TotalTurn() / fineness.maxTurn));
        constexpr double kMost = 4096;  // at a cusp, no step is short enough
        while (lines < std::min<double>(fineness.mostLines, kMost) &&
               !TurnsSlowly(*this, fineness.maxTurn, static_cast<int>(lines))) {
            lines = std::ceil(1.25 * lines);
        }
    }
    return lines < fineness.mostLines ? static_cast<int>(std::ceil(lines)) : std::max(1, fineness.mostLines);
}

// Changes

BezierCore BezierCore::Stretch(const SegmentPosition& start, const SegmentPosition& end) const {
    const bool keepsFrom = keepsFromTangent && start.parameter == 0, keepsTo = keepsToTangent && end.parameter == 1;
    if (start.parameter == 0 && end.parameter == 1) {
        return {start.point, fromControl, toControl, end.point, keepsFrom, keepsTo};
    }
    // The same backwards: two neighbours must not part where an end has moved.
    if (start.parameter == 1 && end.parameter == 0) return {start.point, toControl, fromControl, end.point};
    // Also where an end has been moved, the inner control points stay, as those of the whole curve do: only the end gives way.
    const Steps steps(*this);
    const double first = Clamp(start.parameter, 0, 1), last = Clamp(end.parameter, 0, 1), extent = last - first;
    return {start.point,
            PointAt(first) + extent * steps.At(first),
            PointAt(last) - extent * steps.At(last),
            end.point,
            keepsFrom,
            keepsTo};
}

void BezierCore::Move(double dx, double dy) {
    for (WKSPoint* p : {&from, &fromControl, &toControl, &to}) *p = *p + WKSPoint{dx, dy};
}

void BezierCore::Map(const Affine2& mapping) {
    for (WKSPoint* p : {&from, &fromControl, &toControl, &to}) *p = mapping.Map(*p);
}

static bool KeepsToChordLine(const BezierCore& curve, const Tolerances& tolerances) {
    const double tolerance = tolerances.XYInForceOr(0);
    const auto isOnLine = [&](const WKSPoint& p) {
        return tolerance * tolerance >= ProjectOnLine(p, curve.from, curve.to).squaredDistance ||
               Orientation(curve.from, curve.to, p) == 0;
    };
    return isOnLine(curve.fromControl) && isOnLine(curve.toControl) && Distance(curve.from, curve.to) > tolerance;
}

bool BezierCore::IsStraight(const Tolerances& tolerances) const {
    return KeepsToChordLine(*this, tolerances) && TurnsAcross(to - from).count == 0;
}

void BezierCore::Straighten(const Tolerances& tolerances) {
    if (!KeepsToChordLine(*this, tolerances)) return;
    const double first = ProjectOnLine(fromControl, from, to).ratio, second = ProjectOnLine(toControl, from, to).ratio;
    if (!(first >= 0 && first <= second && second <= 1)) *this = Straight(from, to);
}

void BezierCore::Settle(const Tolerances& tolerances) {
    keepsFromTangent = keepsToTangent = false;
    const double tolerance = tolerances.XYInForceOr(0), chord = Distance(from, to);
    if (2 * tolerance >= chord && tolerance >= MaxDimension(Envelope())) {
        *this = AtPoint(Midpoint(from, to));
    } else if (tolerance >= chord) {
        to = from;
        const WKSPoint first = fromControl - from, second = toControl - from;
        const double longer = std::max(ZEPH::Length(first), ZEPH::Length(second));
        if (tolerance * longer >= std::abs(Cross(first, second))) *this = AtPoint(from);
    } else {
        Straighten(tolerances);
    }
}

// Stored records

void BezierCore::WriteRecord(uint8_t* record) const {
    const WKSPoint controls[] = {fromControl, toControl};
    std::memcpy(record, &kRecordKind, sizeof kRecordKind);
    std::memcpy(record + 4, controls, sizeof controls);
}

// The ends stay, however near they are: they are vertices that the curve shares with its neighbours.
BezierCore BezierCore::FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t* record,
                                  const Tolerances& tolerances) {
    WKSPoint controls[2];
    std::memcpy(controls, record + 4, sizeof controls);
    for (const WKSPoint& p : controls) {
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return {};
    }
    BezierCore curve{from, controls[0], controls[1], to};
    curve.Straighten(tolerances);
    return curve;
}

}  // namespace ZEPH
