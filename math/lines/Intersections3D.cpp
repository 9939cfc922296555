#include "math/lines/Intersections3D.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

namespace ZEPH {

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

static double ToleranceAlong(const WKSPointZ& v, const Tolerances& tolerances) {
    return DirectionalTolerance(v, tolerances.xy, tolerances.z);
}

static double NotNaN(double tolerance) { return HasValue(tolerance) ? tolerance : 0; }

// A point computed to lie on a slanted line or plane misses it by the last digits of its coordinates.
static Tolerances AllowingForRounding(Tolerances tolerances, std::initializer_list<WKSPointZ> points) {
    double size = 0;
    for (const WKSPointZ& p : points) size = std::max({size, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
    const double rounding = 16 * std::numeric_limits<double>::epsilon() * size;
    tolerances.xy = std::max(rounding, NotNaN(tolerances.xy));
    tolerances.z = std::max(rounding, NotNaN(tolerances.z));
    return tolerances;
}

namespace {

// Heights above it are measured in lengths of its normal. A triangle without area has none, and all heights are 0.
struct Plane {
    WKSPointZ origin, normal;
    double tolerance;  // of heights

    Plane(const Triangle3D& triangle, const Tolerances& tolerances)
        : origin(triangle[0]),
          normal(AccurateCross(triangle[1] - origin, triangle[2] - origin)),
          tolerance(ToleranceAlong(normal, tolerances) * Length(normal)) {}

    double Height(const WKSPointZ& p) const { return Dot(normal, p - origin); }
};

}  // namespace

// Rays and segments

std::optional<RayHit> HitTestSegment(const WKSPointZ& p0, const WKSPointZ& p1, const WKSPointZ& q0, const WKSPointZ& q1,
                                     const Tolerances& tolerances) {
    const WKSPointZ u = p1 - p0, v = q1 - q0, w = p0 - q0;
    const double a = Dot(u, u), b = Dot(u, v), c = Dot(v, v), d = Dot(w, u), e = Dot(w, v), f = Dot(w, w);
    const double tolerance = std::max(NotNaN(tolerances.xy), NotNaN(tolerances.z));
    const auto hitAt = [&](const WKSPointZ& onSegment) {
        const double t = Dot(onSegment - q0, v) / c;
        const WKSPointZ onRay = q0 + t * v;
        return RayHit{Distance(onSegment, onRay) / (t * std::sqrt(c)), onSegment, onRay};
    };

    // From the ray's start, the angle to the points of a segment has one minimum, unless the start lies on the
    // segment's own line.
    const double determinant = d * b - e * a;
    const bool hasMinimum =
        std::abs(determinant) >= std::max(tolerance * tolerance, 1e-14 * (std::abs(c * a) + 1 + b * b));
    if (hasMinimum) {
        const double s = (e * d - f * b) / determinant, t = (d * d - f * a) / determinant;
        if (0 <= s && s <= 1 && t > 0) return hitAt(p0 + s * u);
    }
    // Otherwise an end. One at the ray's start has no direction.
    std::optional<RayHit> best;
    for (const WKSPointZ& end : {p0, p1}) {
        const WKSPointZ sight = end - q0;
        if (!(Dot(sight, v) > 0) || (!hasMinimum && tolerance * tolerance >= SquaredLength(sight))) continue;
        const RayHit hit = hitAt(end);
        // Of equals the end counts; of a segment that lies in the ray, the start.
        if (!best || hit.miss < best->miss || (hasMinimum && hit.miss == best->miss)) best = hit;
    }
    return best;
}

// Halfway between the nearest points of two things, when these count as one.
static std::optional<WKSPointZ> CommonPoint(const Distance3D& pair, const Tolerances& tolerances) {
    if (!IsWithin(pair.onFirst - pair.onSecond, tolerances)) return std::nullopt;
    return Midpoint(pair.onFirst, pair.onSecond);
}

// Where a segment that runs in the plane of the triangle first meets one of its sides.
static std::optional<WKSPointZ> FirstPointOnSides(const WKSPointZ& s0, const WKSPointZ& s1, const Triangle3D& triangle,
                                                  bool isRay, const Tolerances& tolerances) {
    std::optional<WKSPointZ> first;
    for (int i = 0; i < 3; ++i) {
        const Distance3D pair = DistanceSegments(triangle[i], triangle[(i + 1) % 3], s0, s1, tolerances, isRay);
        const auto common = CommonPoint(pair, tolerances);
        if (common && (!first || SquaredDistance(*common, s0) < SquaredDistance(*first, s0))) first = common;
    }
    return first;
}

std::optional<WKSPointZ> IntersectSegmentTriangle(const WKSPointZ& s0, const WKSPointZ& s1, const Triangle3D& triangle,
                                                  bool isRay, const Tolerances& given) {
    const Tolerances tolerances = AllowingForRounding(given, {s0, s1, triangle[0], triangle[1], triangle[2]});
    const auto touch = [&](const WKSPointZ& p) { return CommonPoint(DistancePointTriangle(p, triangle), tolerances); };
    const Plane plane(triangle, tolerances);
    const WKSPointZ along = s1 - s0;
    const double height = plane.Height(s0), rise = Dot(plane.normal, along);
    const bool startsInPlane = plane.tolerance >= std::abs(height), isParallel = plane.tolerance >= std::abs(rise);
    if (startsInPlane) {
        if (const auto common = touch(s0)) return isParallel ? s0 : *common;
    }
    if (isParallel && startsInPlane) return FirstPointOnSides(s0, s1, triangle, isRay, tolerances);

    // A start that is near the plane but beside the triangle says nothing of where a flat segment goes through.
    const double t = -height / rise, length = Length(along), tolerance = ToleranceAlong(along, tolerances);
    if (!std::isfinite(t) || -length * t > tolerance) return std::nullopt;
    if (!isRay && length * (t - 1) > tolerance) {
        return plane.tolerance >= std::abs(plane.Height(s1)) ? touch(s1) : std::nullopt;
    }
    if (tolerance >= length * t) return touch(s0);
    return touch(!isRay && tolerance >= length * (1 - t) ? s1 : s0 + t * along);
}

// Boxes

BoxHits IntersectSegmentBox(const WKSPointZ& s0, const WKSPointZ& s1, const WKSEnvelopeZ& box, bool isRay,
                            const Tolerances& given) {
    const Tolerances tolerances = AllowingForRounding(given, {s0, s1});
    const WKSPointZ along = s1 - s0;
    const double length = Length(along), tolerance = ToleranceAlong(along, tolerances);
    const double end = isRay ? kInfinity : 1;
    const struct {
        double start, step, min, max, tolerance;
    } axes[] = {
        {s0.x, along.x, box.xMin, box.xMax, tolerances.xy},
        {s0.y, along.y, box.yMin, box.yMax, tolerances.xy},
        {s0.z, along.z, box.zMin, box.zMax, tolerances.z},
    };
    double entry = -kInfinity, exit = kInfinity;
    for (const auto& axis : axes) {
        if (axis.tolerance >= std::abs(axis.step)) {
            const double position = axis.start + axis.step;
            if (!(axis.min - axis.tolerance <= position && position <= axis.max + axis.tolerance)) return {};
            continue;
        }
        const double toMin = (axis.min - axis.start) / axis.step, toMax = (axis.max - axis.start) / axis.step;
        if (!HasValue(toMin) || !HasValue(toMax)) return {};
        entry = std::max(entry, std::min(toMin, toMax));
        exit = std::min(exit, std::max(toMin, toMax));
    }
    if (entry == -kInfinity) return {true};  // a point, already found to be inside
    if (!((entry - exit) * length <= tolerance && -exit * length <= tolerance && (entry - end) * length <= tolerance)) {
        return {};
    }
    BoxHits hits{true};
    if (-entry * length <= tolerance) hits.points[hits.count++] = s0 + entry * along;
    if ((exit - end) * length <= tolerance) hits.points[hits.count++] = s0 + exit * along;
    return hits;
}

}  // namespace ZEPH
