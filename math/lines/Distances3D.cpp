/*
 * Measures distances in space between points, segments, rays, triangles and boxes, and tells the
 * nearest point on each. Larger shapes are broken down into corners, sides and edges, which end up
 * in DistancePointTriangle, NearestPointOnBox and DistanceSegments. Each candidate passes through
 * Improve, so among equal distances the order of the calls decides which pair is returned. Shapes
 * that cut through each other are found by separate intersection tests, since their corners and
 * edges may all be apart. The pair keeps the order of the arguments, which is why some results are
 * swapped.
 */
#include "math/lines/Distances3D.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "math/lines/Intersections3D.h"

namespace ZEPH {

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Positions

WKSPointZ PointAtRatio(const WKSPointZ& a, const WKSPointZ& b, double ratio, uint32_t extension,
                       const Tolerances& tolerances) {
    if (ratio < 0 && !ExtendsAtStart(extension)) return a;
    if (ratio > 1 && !ExtendsAtEnd(extension)) return b;
    const WKSPointZ along = b - a;
    const double length = Length(along), tolerance = DirectionalTolerance(along, tolerances.xy, tolerances.z);
    // Near an end, the end itself is returned: with a tolerance of 0.01 along a length of 10, a
    // ratio of 0.0005 is only 0.005 away and gives a. The exact tests for 0 and 1 keep the ends
    // free of rounding even without a tolerance.
    if (ratio == 0 || tolerance > std::abs(ratio) * length) return a;
    if (ratio == 1 || tolerance > std::abs(1 - ratio) * length) return b;
    return a + ratio * along;
}

WKSPointZ PointAtDistance(const WKSPointZ& a, const WKSPointZ& b, double distance, uint32_t extension,
                          const Tolerances& tolerances) {
    if (distance == 0 || (distance < 0 && !ExtendsAtStart(extension))) return a;
    const double length = Distance(a, b);
    // A distance of 5 along a length of 20 becomes the ratio 0.25. Without length there is no
    // direction to go in, so only the cases above give a point.
    return length > 0 ? PointAtRatio(a, b, distance / length, extension, tolerances) : kEmptyPointZ;
}

NearestOnLineZ ProjectPointOnLine(const WKSPointZ& p, const WKSPointZ& a, const WKSPointZ& b, uint32_t extension,
                                  const Tolerances& tolerances) {
    // The tolerance depends on the direction of the line, because xy and z have their own, so it
    // is worked out from the vector that NearestFoot passes in.
    const auto [nearest, ratio] = NearestFoot(p, a, b, extension, [&](const WKSPointZ& along) {
        const double tolerance = DirectionalTolerance(along, tolerances.xy, tolerances.z);
        return tolerance * tolerance;
    });
    return {nearest, SquaredDistance(p, nearest), ratio};
}

WKSPointZ NearestPointOnBox(const WKSPointZ& p, const WKSEnvelopeZ& box) {
    const WKSPointZ clamped{Clamp(p.x, box.xMin, box.xMax), Clamp(p.y, box.yMin, box.yMax),
                            Clamp(p.z, box.zMin, box.zMax)};
    // A point outside is done here. One on a face equals its clamped self and goes on, but comes
    // back unchanged, as that face is at distance 0.
    if (clamped != p) return clamped;
    // Inside: to the nearest face, of equals the first in this order.
    const struct {
        double WKSPointZ::*axis;
        double face;
    } faces[] = {
        {&WKSPointZ::z, box.zMin}, {&WKSPointZ::z, box.zMax}, {&WKSPointZ::y, box.yMin},
        {&WKSPointZ::y, box.yMax}, {&WKSPointZ::x, box.xMin}, {&WKSPointZ::x, box.xMax},
    };
    const auto nearest = std::min_element(std::begin(faces), std::end(faces), [&](const auto& a, const auto& b) {
        return std::abs(p.*a.axis - a.face) < std::abs(p.*b.axis - b.face);
    });
    WKSPointZ onFace = p;
    // Only one coordinate moves: in a box from 0 to 10 on each axis, (5, 5, 2) goes to (5, 5, 0).
    onFace.*nearest->axis = nearest->face;
    return onFace;
}

WKSPointZ NearestOf(std::span<const WKSPointZ> points, const WKSPointZ& p) {
    WKSPointZ nearest = kEmptyPointZ;
    double least = kInfinity;
    for (const WKSPointZ& candidate : points) {
        const double distance = SquaredDistance(candidate, p);
        // Of equally near points the first wins. A candidate with NaN is never less, so without a
        // usable one the result stays empty.
        if (distance < least) {
            least = distance;
            nearest = candidate;
        }
    }
    return nearest;
}

// Segments and triangles

namespace {

Distance3D Between(const WKSPointZ& first, const WKSPointZ& second) { return {Distance(first, second), first, second}; }

Distance3D Swapped(const Distance3D& d) { return {d.distance, d.onSecond, d.onFirst}; }

// Of equals the earlier one stays.
void Improve(Distance3D& best, const Distance3D& candidate) {
    // A candidate whose distance is NaN fails the comparison and cannot displace a real one.
    if (candidate.distance < best.distance) best = candidate;
}

// numerator / denominator within 0 .. limit; 0 along something without length.
double Ratio(double numerator, double denominator, double limit = 1) {
    return denominator > 0 ? std::clamp(numerator / denominator, 0.0, limit) : 0;
}

}  // namespace

// Points are written as p0 + s * alongP and q0 + t * alongQ, with s from 0 to 1 and t from 0 to 1,
// or without upper limit for a ray. Segments on one line are settled first; the others compare the
// borders of that range with its inside.
Distance3D DistanceSegments(const WKSPointZ& p0, const WKSPointZ& p1, const WKSPointZ& q0, const WKSPointZ& q1,
                            const Tolerances& tolerances, bool secondIsRay) {
    const WKSPointZ alongP = p1 - p0, alongQ = q1 - q0, offset = p0 - q0;
    const double a = SquaredLength(alongP), b = Dot(alongP, alongQ), c = SquaredLength(alongQ);
    const double d = Dot(offset, alongP), e = Dot(offset, alongQ);
    const double end = secondIsRay ? kInfinity : 1;
    const auto at = [&](double s, double t) {
        // At a ratio of exactly 1 the given end is used, as adding the difference back may round.
        return Between(s == 1 ? p1 : p0 + s * alongP, t == 1 ? q1 : q0 + t * alongQ);
    };

    const auto isOnLineOfQ = [&](const WKSPointZ& fromQ0, double advance) {
        return IsWithin(fromQ0 - advance / c * alongQ, tolerances);
    };
    // On the line of q, p0 lies at t = e / c and p1 at (e + b) / c. A second segment without
    // length has c = 0 and is left to the general part, where Ratio copes with it.
    if (c > 0 && isOnLineOfQ(offset, e) && isOnLineOfQ(p1 - q0, e + b)) {
        if (e >= 0 && (b > 0 || !secondIsRay)) {
            // p0 lies ahead of q0, and is the nearest to it unless p runs the other way.
            return e <= c || secondIsRay ? at(0, e / c) : at(b > 0 ? 0 : Ratio(b - d, a), 1);
        }
        // Reached by a ray that p runs against without passing its start: for a ray from 0 through
        // 4 and p from 6 to 2, p1 lies on it at t = 0.5.
        if (e + b >= 0 && b <= 0) return at(1, (e + b) / c);
        // What is left has q0 as the nearest point of the second. The clamp picks an end of p when
        // p does not reach q0.
        return at(Ratio(-d, a), 0);
    }

    // The squared distance has its minimum inside the range of both ratios, or on the boundary of that range.
    Distance3D best = at(0, Ratio(e, c, end));
    Improve(best, at(1, Ratio(e + b, c, end)));
    Improve(best, at(Ratio(-d, a), 0));
    // A ray has no far end, so this border does not exist for it.
    if (!secondIsRay) Improve(best, at(Ratio(b - d, a), 1));
    const WKSPointZ across = AccurateCross(alongP, alongQ);
    const double s = Dot(AccurateCross(alongQ, offset), across) / SquaredLength(across);  // NaN for parallel ones
    const double t = (e + s * b) / c;
    // For parallel segments s is NaN, the test fails and the best of the borders stands. A segment
    // from (0, -1, 1) to (0, 1, 1) above one from (-1, 0, 0) to (1, 0, 0) gets s = t = 0.5 and
    // distance 1, where the borders give only the root of 2.
    if (0 < s && s < 1 && 0 < t && t < end) Improve(best, at(s, t));
    return best;
}

Distance3D DistancePointTriangle(const WKSPointZ& p, const Triangle3D& triangle) {
    const WKSPointZ side1 = triangle[1] - triangle[0], side2 = triangle[2] - triangle[0], offset = p - triangle[0];
    const WKSPointZ normal = AccurateCross(side1, side2);
    const double squaredNormal = SquaredLength(normal);
    // The numbers s and t are the shares of side1 and side2 at the foot of p in the plane. For
    // corners (0, 0, 0), (4, 0, 0), (0, 4, 0) and p = (1, 1, 5) both are 0.25, so the foot (1, 1,
    // 0) is inside, at distance 5. NaN fails the test below and leaves the answer to the sides.
    const double s = Dot(AccurateCross(offset, side2), normal) / squaredNormal;  // NaN in a triangle without area
    const double t = Dot(AccurateCross(side1, offset), normal) / squaredNormal;
    if (s >= 0 && t >= 0 && s + t <= 1) return Between(p, triangle[0] + s * side1 + t * side2);

    Distance3D best{kInfinity, p, kEmptyPointZ};
    for (int i = 0; i < 3; ++i) {
        const WKSPointZ &from = triangle[i], side = triangle[(i + 1) % 3] - from;
        const double ratio = Ratio(Dot(p - from, side), SquaredLength(side));
        // At the far end the corner itself is taken, so that it comes back without rounding.
        Improve(best, Between(p, ratio == 1 ? triangle[(i + 1) % 3] : from + ratio * side));
    }
    return best;
}

// Covers a segment that meets the triangle or is nearest to one of its sides. An end that hovers
// over the face is not seen here, so callers must measure the ends with DistancePointTriangle.
static Distance3D SegmentToSides(const WKSPointZ& s0, const WKSPointZ& s1, const Triangle3D& triangle,
                                 const Tolerances& tolerances) {
    if (const auto common = IntersectSegmentTriangle(s0, s1, triangle, false, tolerances)) return {0, *common, *common};
    Distance3D best = DistanceSegments(s0, s1, triangle[0], triangle[1], tolerances);
    Improve(best, DistanceSegments(s0, s1, triangle[1], triangle[2], tolerances));
    Improve(best, DistanceSegments(s0, s1, triangle[2], triangle[0], tolerances));
    return best;
}

Distance3D DistanceSegmentTriangle(const WKSPointZ& s0, const WKSPointZ& s1, const Triangle3D& triangle,
                                   const Tolerances& tolerances) {
    Distance3D best = DistancePointTriangle(s0, triangle);
    Improve(best, DistancePointTriangle(s1, triangle));
    Improve(best, SegmentToSides(s0, s1, triangle, tolerances));
    return best;
}

Distance3D DistanceTriangles(const Triangle3D& first, const Triangle3D& second, const Tolerances& tolerances) {
    Distance3D best{kInfinity, kEmptyPointZ, kEmptyPointZ};
    for (const WKSPointZ& vertex : first) Improve(best, DistancePointTriangle(vertex, second));
    // The vertex belongs to the second triangle but comes back as the first point, hence the swap.
    for (const WKSPointZ& vertex : second) Improve(best, Swapped(DistancePointTriangle(vertex, first)));
    // SegmentToSides tests the sides of the first triangle against the second and pairs them with
    // all its sides. The sides of the second need only the test for piercing the first. A distance
    // of 0 cannot be improved, so the loop stops there.
    for (int i = 0; i < 3 && best.distance > 0; ++i) {
        const auto common = IntersectSegmentTriangle(second[i], second[(i + 1) % 3], first, false, tolerances);
        if (common) return {0, *common, *common};
        Improve(best, SegmentToSides(first[i], first[(i + 1) % 3], second, tolerances));
    }
    return best;
}

// Boxes

// The corners that each edge of a box joins.
static constexpr int kBoxEdges[12][2] = {
    {0, 1}, {2, 1}, {3, 2}, {0, 3}, {3, 7}, {6, 7}, {2, 6}, {4, 7}, {5, 4}, {6, 5}, {1, 5}, {0, 4},
};

Distance3D DistanceSegmentBox(const WKSPointZ& s0, const WKSPointZ& s1, const WKSEnvelopeZ& box,
                              const Tolerances& tolerances) {
    // An empty box also gives distance 0; the empty points tell this from a real contact.
    if (IsEmpty(box)) return {0, kEmptyPointZ, kEmptyPointZ};
    const BoxHits hits = IntersectSegmentBox(s0, s1, box, false, tolerances);
    if (hits.meets) {
        // A segment may meet the box without any hit point, as when it lies wholly inside; then s0
        // serves as the common point.
        const WKSPointZ common = hits.count > 0 ? hits.points[0] : s0;
        return {0, common, common};
    }
    // The segment is outside from here on. Clamping its ends covers the faces, and the edges cover
    // a nearest point between its ends.
    Distance3D best = Between(s0, NearestPointOnBox(s0, box));
    Improve(best, Between(s1, NearestPointOnBox(s1, box)));
    for (const auto& [from, to] : kBoxEdges) {
        Improve(best, DistanceSegments(s0, s1, Corner(box, from), Corner(box, to), tolerances));
    }
    return best;
}

Distance3D DistanceTriangleBox(const Triangle3D& triangle, const WKSEnvelopeZ& box, const Tolerances& tolerances) {
    if (IsEmpty(box)) return {0, kEmptyPointZ, kEmptyPointZ};
    // A triangle may cut the box without a side or a corner of either near the other.
    for (const auto& [from, to] : kBoxEdges) {
        const auto common = IntersectSegmentTriangle(Corner(box, from), Corner(box, to), triangle, false, tolerances);
        if (common) return {0, *common, *common};
    }
    Distance3D best{kInfinity, kEmptyPointZ, kEmptyPointZ};
    for (int i = 0; i < 8; ++i) Improve(best, Swapped(DistancePointTriangle(Corner(box, i), triangle)));
    for (int i = 0; i < 3; ++i) {
        // The sides also find a triangle wholly inside the box, which no box edge cuts: they meet
        // the box and give 0.
        Improve(best, DistanceSegmentBox(triangle[i], triangle[(i + 1) % 3], box, tolerances));
    }
    return best;
}

}  // namespace ZEPH
