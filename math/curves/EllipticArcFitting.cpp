#include "math/curves/EllipticArcFitting.h"

#include <array>

#include "math/curves/CircularArcConstructions.h"
#include "math/curves/CurvePositions.h"
#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;

EllipticArcCore EllipticArcOf(const CircularArcCore& arc) {
    if (arc.IsEmpty()) return {};
    if (arc.form == CircularArcCore::Form::Line) return StraightEllipticArc(arc.from, arc.to, true);
    EllipticArcCore made = ArcOfEllipse({arc.center, arc.radius, 1, 0}, Angle(arc.axis) - arc.sweep / 2, arc.sweep);
    made.PutEnds(arc.from, arc.to);
    return made;
}

// Conics

namespace {

// Where a x^2 + 2 b xy + c y^2 + 2 d x + 2 e y + f is 0.
struct Conic {
    double a, b, c, d, e, f;

    double At(const WKSPoint& p) const { return p.x * (a * p.x + 2 * (b * p.y + d)) + p.y * (c * p.y + 2 * e) + f; }
};

Conic Combined(double s, const Conic& p, double t, const Conic& q) {
    return {s * p.a + t * q.a, s * p.b + t * q.b, s * p.c + t * q.c,
            s * p.d + t * q.d, s * p.e + t * q.e, s * p.f + t * q.f};
}

// A line from p to q and another from r to s.
Conic LinePair(const WKSPoint& p, const WKSPoint& q, const WKSPoint& r, const WKSPoint& s) {
    const WKSPoint m = LeftNormal(Unit(q - p)), n = LeftNormal(Unit(s - r));
    const double u = -Dot(m, p), v = -Dot(n, r);
    return {m.x * n.x, (m.x * n.y + m.y * n.x) / 2, m.y * n.y, (m.x * v + n.x * u) / 2, (m.y * v + n.y * u) / 2, u * v};
}

std::optional<Ellipse> EllipseOf(Conic k) {
    if (k.a + k.c < 0) k = Combined(-1, k, 0, k);
    const double determinant = k.a * k.c - k.b * k.b, mean = (k.a + k.c) / 2, spread = std::hypot((k.a - k.c) / 2, k.b);
    if (!(determinant > 1e-14 * mean * mean)) return std::nullopt;
    const WKSPoint center{(k.b * k.e - k.c * k.d) / determinant, (k.b * k.d - k.a * k.e) / determinant};
    const double depth = -(k.f + k.d * center.x + k.e * center.y), most = mean + spread, least = determinant / most;
    if (!(depth > 0)) return std::nullopt;
    if (spread <= 1e-12 * mean) return Ellipse{center, std::sqrt(depth / mean), 1, 0};
    const double rotation = (std::atan2(k.b, (k.a - k.c) / 2) + pi) / 2;
    return Ellipse{center, std::sqrt(depth / least), std::sqrt(least / most), rotation == pi ? 0 : rotation};
}

// All conics through four points are sums of two that consist of lines.
class ConicsThroughFour {
public:
    ConicsThroughFour(const WKSPoint& p, const WKSPoint& q, const WKSPoint& r, const WKSPoint& s)
        : first_(LinePair(p, q, r, s)), second_(LinePair(q, r, s, p)) {}

    std::optional<Ellipse> Through(const WKSPoint& p) const {
        return EllipseOf(Combined(second_.At(p), first_, -first_.At(p), second_));
    }
    std::optional<Ellipse> AlongAxes() const {
        Conic found = Combined(second_.b, first_, -first_.b, second_);
        found.b = 0;
        return EllipseOf(found);
    }
    std::optional<Ellipse> Roundest() const {
        // How far a conic is from a circle is the length of this vector, over the sum of a and c.
        const WKSPoint v{first_.a - first_.c, 2 * first_.b}, w{second_.a - second_.c, 2 * second_.b};
        const double s = first_.a + first_.c, t = second_.a + second_.c;
        return EllipseOf(Combined(Dot(w, w) * s - Dot(v, w) * t, first_, Dot(v, v) * t - Dot(v, w) * s, second_));
    }

private:
    Conic first_, second_;
};

// Four points leave the choice to a fifth one. The two that are farthest apart form a base; where the others lie on one
// side of it, the higher one is mirrored from end to end of the base. Else the roundest ellipse will do.
std::optional<Ellipse> SlantedThrough(const std::array<WKSPoint, 4>& points) {
    constexpr std::array<size_t, 4> kRoles[] = {{0, 1, 2, 3}, {0, 2, 1, 3}, {0, 3, 1, 2},
                                                {1, 2, 0, 3}, {1, 3, 0, 2}, {2, 3, 0, 1}};
    const auto [start, end, one, other] =
        std::ranges::max(kRoles, {}, [&](const auto& roles) { return Distance(points[roles[0]], points[roles[1]]); });
    const WKSPoint base = points[end] - points[start], middle = Midpoint(points[start], points[end]);
    const auto height = [&](size_t i) { return Cross(base, points[i] - middle); };
    const ConicsThroughFour conics(points[0], points[1], points[2], points[3]);
    if (!(height(one) * height(other) > 0)) return conics.Roundest();

    const WKSPoint& top = points[std::abs(height(one)) >= std::abs(height(other)) ? one : other];
    const WKSPoint fifth = top - (2 * Dot(top - middle, base) / SquaredLength(base)) * base;
    const auto isKnown = [&](const WKSPoint& p) { return 1e-9 * Length(base) >= Distance(p, fifth); };
    std::optional<Ellipse> found;
    if (std::ranges::none_of(points, isKnown)) found = conics.Through(fifth);
    return found ? found : conics.Roundest();
}

// To and fro along a line: from the first point past the third to the second.
EllipticArcCore AlongLine(const WKSPoint& from, const WKSPoint& to, const WKSPoint& third, bool turnsLeft) {
    const bool isFarthest = Distance(from, third) > Distance(from, to) || Distance(to, third) > Distance(from, to);
    if (!isFarthest) return StraightEllipticArc(from, to, turnsLeft);
    const WKSPoint& opposite = Distance(from, third) > Distance(to, third) ? from : to;
    const Ellipse line{Midpoint(opposite, third), Distance(opposite, third) / 2, 0, Angle(opposite - third)};
    // The third point lies at half a turn.
    const double start = std::abs(AngleOfNearest(line, from)), end = std::abs(AngleOfNearest(line, to));
    EllipticArcCore arc = ArcOfEllipse(line, turnsLeft ? start : -start, (turnsLeft ? 1 : -1) * (2 * pi - start - end));
    arc.PutEnds(from, to);
    return arc;
}

EllipticArcCore ThroughThree(const WKSPoint& from, const WKSPoint& to, const WKSPoint& third, bool turnsLeft) {
    const CircularArcCore arc = ArcThrough(from, third, to);
    const double bulge = std::sqrt(ProjectOnLine(third, from, to).squaredDistance);
    const bool isStraight =
        arc.form != CircularArcCore::Form::Arc || bulge <= 1e-14 * (Distance(from, third) + Distance(to, third));
    return isStraight ? AlongLine(from, to, third, turnsLeft) : EllipticArcOf(arc);
}

}  // namespace

EllipticArcFit FitEllipticArc(std::span<const WKSPoint> given, bool isFull, bool turnsLeft) {
    EllipticArcFit fit;
    WKSPoint points[5];
    uint32_t givenAs[5];  // the bits of all given points at the same position
    size_t count = 0;
    for (size_t i = 0; i < std::min<size_t>(given.size(), 5); ++i) {
        if (IsEmpty(given[i])) continue;
        const size_t known = std::find(points, points + count, given[i]) - points;
        if (known == count) {
            points[count] = given[i];
            givenAs[count++] = 1u << i;
        } else {
            givenAs[known] |= 1u << i;
            fit.points |= givenAs[known] << 5;
        }
    }
    for (size_t i = 0; i < std::min<size_t>(count, 3); ++i) fit.points |= givenAs[i];

    // Seen from one of the points, to keep the digits of coordinates in the millions.
    const auto seen = [&](size_t i) { return points[i] - points[0]; };
    const auto take = [&](std::optional<Ellipse> ellipse, std::initializer_list<size_t> further, uint32_t note) {
        if (!ellipse) return false;
        ellipse->center = ellipse->center + points[0];
        for (size_t i = 0; i < count; ++i) {
            const bool isMeant = i < 3 || std::ranges::find(further, i) != further.end();
            if (isMeant && !(1e-7 * ellipse->semiMajor >= DistanceFromEllipse(*ellipse, points[i]))) return false;
        }
        fit.arc = ArcOfEllipse(*ellipse, points[0], points[1],
                               OrientationOf(Orientation(points[0], points[2], points[1]) > 0));
        for (const size_t i : further) fit.points |= givenAs[i];
        fit.points |= note;
        return true;
    };
    const auto through = [&](size_t i) { return ConicsThroughFour(seen(0), seen(1), seen(2), seen(i)); };
    const auto slanted = [&](size_t i) { return SlantedThrough({seen(0), seen(1), seen(2), seen(i)}); };
    const bool isEllipse = (count == 5 && take(through(3).Through(seen(4)), {3, 4}, 0)) ||
                           (count > 3 && take(through(3).AlongAxes(), {3}, EllipticArcFit::kAlongAxes)) ||
                           (count > 4 && take(through(4).AlongAxes(), {4}, EllipticArcFit::kAlongAxes)) ||
                           (count > 3 && take(slanted(3), {3}, 0)) || (count > 4 && take(slanted(4), {4}, 0));
    if (!isEllipse && count > 2) fit.arc = ThroughThree(points[0], points[1], points[2], turnsLeft);
    if (count == 2) fit.arc = StraightEllipticArc(points[0], points[1], turnsLeft);
    if (count == 1) fit.arc = ArcOfEllipse({points[0], 0, 1, 0}, 0, 2 * pi);
    if (isFull && count > 1) fit.arc = fit.arc.Whole();
    return fit;
}

// Ellipses along the axes

EllipticArcCore QuarterEllipse(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise, double tolerance) {
    const WKSPoint way = to - from;
    const double width = std::abs(way.x), height = std::abs(way.y);
    if (std::min(width, height) > tolerance) {
        const WKSPoint center =
            isCounterClockwise == (way.x * way.y >= 0) ? WKSPoint{from.x, to.y} : WKSPoint{to.x, from.y};
        const Ellipse ellipse{center, std::max(width, height), std::min(width, height) / std::max(width, height),
                              height > width ? pi / 2 : 0};
        return ArcOfEllipse(ellipse, from, to, OrientationOf(isCounterClockwise));
    }
    EllipticArcCore arc =
        ArcOfEllipse({to, Length(way), 0, Angle(from - to)}, 0, isCounterClockwise ? pi / 2 : -pi / 2);
    arc.PutEnds(from, to);
    return arc;
}

// `radii` lie along the rotation and across it; either may be the major axis.
static Ellipse EllipseOfRadii(const WKSPoint& center, const WKSPoint& radii, double rotation) {
    if (radii.y > radii.x) return {center, radii.y, radii.x / radii.y, rotation + pi / 2};
    return {center, radii.x, radii.x > 0 ? radii.y / radii.x : 1, rotation};
}

// The whole ellipse, scaled about its centre until it passes the point.
static EllipticArcCore ScaledAround(Ellipse ellipse, const WKSPoint& p, bool isCounterClockwise) {
    const WKSPoint v = Rotate(p - ellipse.center, -ellipse.rotation);
    ellipse.semiMajor = std::hypot(v.x, v.y / ellipse.ratio);
    return ArcOfEllipse(ellipse, p, p, OrientationOf(isCounterClockwise));
}

// As seen where the ellipse is the circle with radius 1 about (0, 0).
static WKSPoint OnUnitCircle(const Ellipse& ellipse, const WKSPoint& p) {
    const WKSPoint v = Rotate(p - ellipse.center, -ellipse.rotation);
    return {v.x / ellipse.semiMajor, v.y / ellipse.SemiMinor()};
}

// Of an ellipse without a minor axis: stretched along its line, until its nearest points have come to lie at the ends.
static std::optional<Ellipse> LineStretchedThrough(const Ellipse& line, const WKSPoint& from, const WKSPoint& to,
                                                   double tolerance) {
    const WKSPoint p = Rotate(from - line.center, -line.rotation), q = Rotate(to - line.center, -line.rotation);
    const double nearP = Clamp(p.x, -line.semiMajor, line.semiMajor),
                 nearQ = Clamp(q.x, -line.semiMajor, line.semiMajor);
    const double scale = std::abs((p.x - q.x) / (nearP - nearQ));
    if (!(tolerance >= std::abs(p.y) && tolerance >= std::abs(q.y) && std::isfinite(scale))) return std::nullopt;
    const double shift = (p.x + q.x - scale * (nearP + nearQ)) / 2;
    return Ellipse{line.center + Rotate({shift, 0}, line.rotation), scale * line.semiMajor, 0, line.rotation};
}

// An ellipse like the given one that passes both points: stretched along its axes where the points tell by how much, else
// moved, and larger only where they are too far apart for it. None where the given one is a line that leads to neither.
static std::optional<Ellipse> FittedThrough(const Ellipse& ellipse, const WKSPoint& from, const WKSPoint& to,
                                            double tolerance) {
    tolerance = std::fmax(tolerance, 1e-14 * (Length(ellipse.center) + ellipse.semiMajor));
    const auto passes = [&](const Ellipse& e) {
        return tolerance >= DistanceFromEllipse(e, from) && tolerance >= DistanceFromEllipse(e, to);
    };
    if (passes(ellipse)) return ellipse;
    if (!(ellipse.SemiMinor() > tolerance)) return LineStretchedThrough(ellipse, from, to, tolerance);

    const WKSPoint p = OnUnitCircle(ellipse, from), q = OnUnitCircle(ellipse, to);
    // Points on one level, or on opposite sides, say little about one of the axes: a touch would stretch it without end.
    const WKSPoint squareP{p.x * p.x, p.y * p.y}, squareQ{q.x * q.x, q.y * q.y};
    const double spread = Cross(squareP, squareQ);
    const WKSPoint radii{std::sqrt(spread / (squareQ.y - squareP.y)), std::sqrt(spread / (squareP.x - squareQ.x))};
    if (std::abs(spread) > 0.1 && std::min(radii.x, radii.y) > 0.499 && std::max(radii.x, radii.y) < 2.001) {
        const WKSPoint stretched{radii.x * ellipse.semiMajor, radii.y * ellipse.SemiMinor()};
        return EllipseOfRadii(ellipse.center, stretched, ellipse.rotation);
    }
    const double half = Distance(p, q) / 2, depth = half < 1 ? std::sqrt((1 - half) * (1 + half)) : 0;
    const WKSPoint middle = Midpoint(p, q), across = LeftNormal(Unit(q - p));
    const WKSPoint shift = middle + std::copysign(depth, -Dot(middle, across)) * across;
    Ellipse moved = ellipse;
    moved.center =
        ellipse.center + Rotate({shift.x * ellipse.semiMajor, shift.y * ellipse.SemiMinor()}, ellipse.rotation);
    moved.semiMajor *= std::max(half, 1.0);
    return moved;
}

static EllipticArcCore ArcOrLine(const std::optional<Ellipse>& ellipse, const WKSPoint& from, const WKSPoint& to,
                                 bool isCounterClockwise) {
    return ellipse ? ArcOfEllipse(*ellipse, from, to, OrientationOf(isCounterClockwise))
                   : StraightEllipticArc(from, to, isCounterClockwise);
}

static EllipticArcCore WholeWithin(const WKSEnvelope& rectangle, const WKSPoint& p, bool isCounterClockwise,
                                   double tolerance) {
    const double width = Width(rectangle), height = Height(rectangle), longer = std::max(width, height);
    if (tolerance >= longer) return ArcOfEllipse({p, 0, 1, 0}, p, p, OrientationOf(isCounterClockwise));
    if (tolerance >= std::min(width, height)) {
        const WKSPoint tip = std::ranges::max(Corners(rectangle), {}, [&](const auto& c) { return Distance(c, p); });
        return StraightEllipticArc(p, tip, isCounterClockwise).Whole();
    }
    return ScaledAround({Center(rectangle), longer / 2, std::min(width, height) / longer, width > height ? 0 : pi / 2},
                        p, isCounterClockwise);
}

EllipticArcCore EllipticArcWithin(const WKSEnvelope& rectangle, const WKSPoint& from, const WKSPoint& to,
                                  ArcOrientation orientation, double tolerance) {
    if (IsEmpty(rectangle)) return {};
    const bool isCounterClockwise = orientation == ArcOrientation::CounterClockwise;
    if (from == to) return WholeWithin(rectangle, from, isCounterClockwise, tolerance);
    const Ellipse inscribed = EllipseOfRadii(Center(rectangle), {Width(rectangle) / 2, Height(rectangle) / 2}, 0);
    const auto ellipse = FittedThrough(inscribed, from, to, tolerance);
    return ellipse ? ArcOfEllipse(*ellipse, from, to, orientation) : StraightEllipticArc(from, to, isCounterClockwise);
}

// Moved ends

EllipticArcCore WithEndAt(const EllipticArcCore& arc, const WKSPoint& end, bool movesFrom, double tolerance) {
    const WKSPoint &fixed = movesFrom ? arc.to : arc.from, &moved = movesFrom ? arc.from : arc.to;
    const WKSPoint &from = movesFrom ? end : fixed, &to = movesFrom ? fixed : end;
    if (end == moved) return arc;
    const ArcOrientation orientation = OrientationOf(arc.IsCounterClockwise());
    const Ellipse& ellipse = arc.ellipse;
    if (end == fixed) {
        EllipticArcCore full = arc;
        if (movesFrom) full.Reverse();
        full = full.Whole();
        if (movesFrom) full.Reverse();
        return full;
    }
    if (arc.IsPoint()) return StraightEllipticArc(from, to, arc.IsCounterClockwise());
    const double within = std::fmax(tolerance, RoundingOf(ellipse));
    if (within >= DistanceFromEllipse(ellipse, end)) {
        const EllipticArcCore slid = ArcOfEllipse(ellipse, from, to, orientation);
        // Ends beside each other do not tell whether the arc is a whole turn or nearly nothing.
        const bool jumps = within >= Distance(end, moved) && std::abs(slid.sweep - arc.sweep) > pi;
        if (!jumps) return slid;
        EllipticArcCore kept = arc;
        kept.PutEnds(from, to);
        return kept;
    }

    const WKSPoint p = Rotate(end - ellipse.center, -ellipse.rotation),
                   f = Rotate(fixed - ellipse.center, -ellipse.rotation);
    const auto inPlane = [&](const WKSPoint& v) { return ellipse.center + Rotate(v, ellipse.rotation); };
    if (arc.IsLine()) {
        if (tolerance >= std::abs(p.y)) {
            return ArcOfEllipse({ellipse.center, std::max(std::abs(p.x), std::abs(f.x)), 0, ellipse.rotation}, from, to,
                                orientation);
        }
        // A quarter of an ellipse that leaves the line at its end, or crosses it within.
        const bool isAtTip = tolerance >= ellipse.semiMajor - std::abs(f.x);
        const WKSPoint radii{std::abs(p.x - f.x), std::abs(p.y)};
        if (!(radii.x > tolerance)) return StraightEllipticArc(from, to, arc.IsCounterClockwise());
        const WKSPoint center = isAtTip ? WKSPoint{p.x, f.y} : WKSPoint{f.x, p.y};
        return ArcOfEllipse(EllipseOfRadii(inPlane(center), radii, ellipse.rotation), from, to, orientation);
    }
    // As the circular arc does that the ellipse is an image of: the tangent at the other end stays.
    const CircularArcCore circle = ArcAbout({0, 0}, OnUnitCircle(ellipse, arc.from), OnUnitCircle(ellipse, arc.to),
                                            arc.IsCounterClockwise(), arc.IsMinor());
    EllipticArcCore image =
        EllipticArcOf(WithEndAt(circle, OnUnitCircle(ellipse, end), movesFrom, tolerance / ellipse.semiMajor));
    image.Map(Affine2::Scale(ellipse.semiMajor, ellipse.SemiMinor())
                  .Then(Affine2::Rotate(ellipse.rotation))
                  .Then(Affine2::Move(ellipse.center.x, ellipse.center.y)));
    image.PutEnds(from, to);
    return image;
}

EllipticArcCore WithEnds(const EllipticArcCore& arc, const WKSPoint& from, const WKSPoint& to, double tolerance) {
    if (from == arc.from && to == arc.to) return arc;
    if (arc.IsEmpty() || arc.IsLine() || arc.IsPoint()) return StraightEllipticArc(from, to, arc.IsCounterClockwise());
    EllipticArcCore moved = arc;
    if (arc.from != arc.to && from != to) {
        moved.Map(SimilarityOf({arc.from, arc.to}, {from, to}));
    } else if (arc.IsMinor()) {
        return StraightEllipticArc(from, to, arc.IsCounterClockwise());
    } else if (from == to && arc.IsFull()) {
        moved.Move(from.x - arc.from.x, from.y - arc.from.y);
    } else if (tolerance >= Distance(from, to)) {
        return ScaledAround(arc.ellipse, from, arc.IsCounterClockwise());
    } else {
        return ArcOrLine(FittedThrough(arc.ellipse, from, to, tolerance), from, to, arc.IsCounterClockwise());
    }
    moved.PutEnds(from, to);
    return moved;
}

}  // namespace ZEPH
