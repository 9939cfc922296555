// Nearest and farthest points.

#include "math/curves/CurvePositions.h"
#include "math/curves/EllipticArcCore.h"
#include "math/base/Numbers.h"

namespace ZEPH {

using std::numbers::pi;

namespace {

// The distance from (x, y) rises and falls with
//
//     product * sin t * cos t + sine * sin t + cosine * cos t
//
// Finds where that passes through 0 within a quarter, by Newton's steps, and by halving where these lead nowhere.
double SolveFoot(double product, double sine, double cosine, double low, double high, double start, bool rises) {
    double angle = start;
    for (int i = 0; i < 100; ++i) {
        const double s = std::sin(angle), c = std::cos(angle), value = product * s * c + sine * s + cosine * c;
        const double terms = std::abs(product) * s * c + std::abs(sine) * s + std::abs(cosine) * c;
        if (std::abs(value) <= 2e-16 * terms) break;
        ((value > 0) == rises ? high : low) = angle;
        double next = angle - value / (product * (c - s) * (c + s) + sine * c - cosine * s);
        if (!(next > low && next < high)) next = (low + high) / 2;
        const double step = std::abs(next - angle);
        angle = next;
        if (step <= 2e-16 * angle) break;
    }
    return angle;
}

// Feet are the points of an ellipse with the half axes 1 and `ratio` where the distance from a given point has a minimum
// or a maximum. They are found for |x| and |y|, and turned back from there.
double Turned(double angle, const WKSPoint& v, bool isAcrossMajorAxis) {
    if (v.x < 0) angle = pi - angle;
    return (v.y < 0) == isAcrossMajorAxis ? angle : -angle;
}

double NearestFoot(double ratio, const WKSPoint& v) {
    const double x = std::abs(v.x), y = std::abs(v.y), flattening = (1 - ratio) * (1 + ratio);
    if (ratio == 0 || y == 0) return Turned(x < flattening ? std::acos(x / flattening) : 0, v, false);
    if (x == 0) return Turned(pi / 2, v, false);
    // Between the angle of the normal in that direction and the one of the ellipse through the point.
    const double cosine = ratio * y, through = std::atan2(y, ratio * x);
    const bool isInside = x * x + (y / ratio) * (y / ratio) < 1;
    const double low = isInside ? through : std::atan2(cosine, x), high = isInside ? pi / 2 : through;
    return Turned(SolveFoot(flattening, -x, cosine, low, high, through, false), v, false);
}

double FarthestFoot(double ratio, const WKSPoint& v) {
    const double x = std::abs(v.x), cosine = ratio * std::abs(v.y), flattening = (1 - ratio) * (1 + ratio);
    const double angle = cosine == 0 ? 0 : SolveFoot(flattening, x, -cosine, 0, pi / 2, pi / 4, true);
    return Turned(angle, {-v.x, -v.y}, false);
}

// From a point deep within the ellipse, the distance has a second minimum and maximum. Both lie on the other side of
// the major axis. NaN when there are none.
double SecondFoot(double ratio, const WKSPoint& v, bool isMinimum) {
    const double x = std::abs(v.x), cosine = ratio * std::abs(v.y), flattening = (1 - ratio) * (1 + ratio);
    const double rootX = std::cbrt(x), rootY = std::cbrt(cosine), root = std::cbrt(flattening);
    if (!(rootX * rootX + rootY * rootY < root * root)) return kNoValue;
    const double between = std::atan2(rootY, rootX);
    if (!isMinimum) return Turned(cosine == 0 ? 0 : SolveFoot(-flattening, x, cosine, 0, between, 0, false), v, true);
    if (cosine == 0) return Turned(std::acos(x / flattening), v, true);
    return Turned(x == 0 ? pi / 2 : SolveFoot(-flattening, x, cosine, between, pi / 2, pi / 2, true), v, true);
}
double SecondNearestFoot(double ratio, const WKSPoint& v) { return SecondFoot(ratio, v, true); }
double SecondFarthestFoot(double ratio, const WKSPoint& v) { return SecondFoot(ratio, v, false); }

// In units of the major axis, and along it.
WKSPoint FromCenter(const EllipticArcCore& arc, const WKSPoint& p) {
    const WKSPoint v = p - Midpoint(arc.from, arc.to) + (1 - arc.height) * arc.outwards;
    return {Dot(arc.axis, v) / arc.ellipse.semiMajor, Cross(arc.axis, v) / arc.ellipse.semiMajor};
}

}  // namespace

double AngleOfNearest(const Ellipse& ellipse, const WKSPoint& p) {
    if (ellipse.semiMajor == 0) return 0;
    const WKSPoint v = Rotate(p - ellipse.center, -ellipse.rotation);
    return NearestFoot(ellipse.ratio, {v.x / ellipse.semiMajor, v.y / ellipse.semiMajor});
}

double DistanceFromEllipse(const Ellipse& ellipse, const WKSPoint& p) {
    return Distance(p, PointOnEllipse(ellipse, AngleOfNearest(ellipse, p)));
}

double EllipticArcCore::ParameterTowards(const WKSPoint& p, uint32_t extension) const {
    if (IsPoint()) return 0;
    if (!IsLine()) {
        const WKSPoint v = OnCircle(p);
        return Reach(std::atan2(v.y, v.x), extension);
    }
    // Passed twice: the arc itself comes first.
    const double angle = std::acos(Clamp(FromCenter(*this, p).x, -1, 1));
    const double there = Reach(OnWay(angle), extension), back = Reach(OnWay(-angle), extension);
    const bool isWithin = back >= 0 && back <= 1;
    return !HasValue(there) || (isWithin && !(there >= 0 && there <= 1)) ? back : there;
}

NearestPosition EllipticArcCore::Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const {
    if (IsEmpty()) return {};
    NearestPosition nearest{from, 0, Distance(p, from), false};
    const auto consider = [&](double parameter, const WKSPoint& position) {
        const double distance = Distance(p, position);
        if (distance < nearest.distance) nearest = {position, parameter, distance, false};
    };
    consider(1, to);
    const double tolerance = tolerances.XYInForceOr(Size() * 1e-15);
    const bool isAtCenter =
        IsCircular(tolerances) && tolerance >= ellipse.semiMajor * ZEPH::Length(FromCenter(*this, p));
    if (!IsPoint() && sweep != 0 && !isAtCenter) {  // every point is as near to the centre of a circle
        for (const auto foot : {NearestFoot, SecondNearestFoot}) {
            double parameter = Reach(OnWay(foot(ellipse.ratio, FromCenter(*this, p))), CurvesAlone(extension));
            if (!HasValue(parameter)) continue;
            // Computed from a centre far away, the point is inexact. One more step, computed from the arc, mends that.
            const WKSPoint position = PointAt(parameter), velocity = VelocityAt(parameter);
            const WKSPoint fromCenter = position - Midpoint(from, to) + (1 - height) * outwards;
            const double step =
                Dot(p - position, velocity) / (SquaredLength(velocity) + sweep * sweep * Dot(p - position, fromCenter));
            if (std::abs(step) < 1e-6) parameter += step;
            consider(parameter, PointAt(parameter));
            break;
        }
    }
    for (const double end : {0.0, 1.0}) {
        const WKSPoint& endPoint = end == 0 ? from : to;
        if (std::abs(nearest.parameter - end) < 0.5 && tolerance >= Distance(nearest.point, endPoint)) {
            // The arc itself can be nearer than its end.
            nearest = {endPoint, end, std::min(nearest.distance, Distance(p, endPoint)), false};
        }
    }
    nearest.right = Cross(DirectionAt(nearest.parameter), p - nearest.point) < 0;
    NearestPosition found = OrOnTangents(nearest, *this, p, extension);
    // Elsewhere beyond the ends, the parameter counts the angle.
    if (found.distance < nearest.distance) found.parameter = ParameterAt(found.parameter);
    return found;
}

FarthestPoint EllipticArcCore::FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double start, double end) const {
    FarthestPoint farthest;
    if (IsEmpty()) return farthest;
    const double first = Clamp(start, 0, 1), last = Clamp(end, 0, 1);
    farthest.position = {first, PointAt(first)};
    const auto consider = [&](double parameter) {
        const SegmentPosition position{parameter, PointAt(parameter)};
        const double distance = std::sqrt(ProjectOnLine(position.point, a, b).squaredDistance);
        if (distance > farthest.distance) farthest = {distance, position};
    };
    consider(first);
    consider(last);
    if (sweep == 0) return farthest;
    const auto considerAngle = [&](double angle) {  // from the middle of the arc
        const double parameter = 0.5 + WrapAngle(angle) / std::abs(sweep);
        if (parameter > first && parameter < last) consider(parameter);
    };
    if (a == b) {
        for (const auto foot : {FarthestFoot, SecondFarthestFoot}) {
            considerAngle(OnWay(foot(ellipse.ratio, FromCenter(*this, a))));
        }
        return farthest;
    }
    // Where the ellipse runs along the line.
    const WKSPoint across = LeftNormal(b - a);
    const double angle = std::atan2(Dot(across, onwards), Dot(across, outwards));
    considerAngle(angle);
    considerAngle(angle + pi);
    return farthest;
}

}  // namespace ZEPH
