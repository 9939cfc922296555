// Positions, nearest points and distances of segments, triangles and boxes in space.
//
// Tolerances are those that are set, in force or not; the tolerance of a direction lies between those of the plane and
// of heights. Heights in another unit, or exaggerated ones, are scaled by the caller: points with ScaledZ, tolerances
// with WithScaledZ, and the heights of the nearest points back again.

#pragma once

#include <array>
#include <span>

#include "math/lines/LineKernels.h"
#include "math/base/Envelopes.h"
#include "math/base/Numbers.h"

namespace ZEPH {

using Triangle3D = std::array<WKSPointZ, 3>;

constexpr WKSPointZ ScaledZ(const WKSPointZ& p, double factor) { return {p.x, p.y, p.z * factor}; }

// The cross product to the last digit, also of vectors that point almost the same way.
inline WKSPointZ AccurateCross(const WKSPointZ& a, const WKSPointZ& b) {
    return {DifferenceOfProducts(a.y, b.z, a.z, b.y), DifferenceOfProducts(a.z, b.x, a.x, b.z),
            DifferenceOfProducts(a.x, b.y, a.y, b.x)};
}

// Whether the vector is so short that both its ends count as one point.
inline bool IsWithin(const WKSPointZ& v, const Tolerances& tolerances) {
    return DirectionalTolerance(v, tolerances.xy, tolerances.z) >= Length(v);
}

// The point at a ratio or a distance, held back at an end where the segment does not run on. Empty for a distance
// along a segment without length.
WKSPointZ PointAtRatio(const WKSPointZ& a, const WKSPointZ& b, double ratio, uint32_t extension,
                       const Tolerances& tolerances);
WKSPointZ PointAtDistance(const WKSPointZ& a, const WKSPointZ& b, double distance, uint32_t extension,
                          const Tolerances& tolerances);

struct NearestOnLineZ {
    WKSPointZ point;
    double squaredDistance;
    double ratio;
};
NearestOnLineZ ProjectPointOnLine(const WKSPointZ& p, const WKSPointZ& a, const WKSPointZ& b, uint32_t extension,
                                  const Tolerances& tolerances);

// The nearest point of the box's surface, also for a point inside.
WKSPointZ NearestPointOnBox(const WKSPointZ& p, const WKSEnvelopeZ& box);

// The nearest of the points, the first of equals; empty without any.
WKSPointZ NearestOf(std::span<const WKSPointZ> points, const WKSPointZ& p);

struct Distance3D {
    double distance;
    WKSPointZ onFirst, onSecond;
};

Distance3D DistancePointTriangle(const WKSPointZ& p, const Triangle3D& triangle);

// `secondIsRay`: the second segment runs on past its end. Of segments in one line, the pair next to its start counts.
Distance3D DistanceSegments(const WKSPointZ& p0, const WKSPointZ& p1, const WKSPointZ& q0, const WKSPointZ& q1,
                            const Tolerances& tolerances, bool secondIsRay = false);

Distance3D DistanceSegmentTriangle(const WKSPointZ& s0, const WKSPointZ& s1, const Triangle3D& triangle,
                                   const Tolerances& tolerances);
Distance3D DistanceTriangles(const Triangle3D& first, const Triangle3D& second, const Tolerances& tolerances);

// 0 for what reaches into the box. An empty box is at distance 0, with empty nearest points.
Distance3D DistanceSegmentBox(const WKSPointZ& s0, const WKSPointZ& s1, const WKSEnvelopeZ& box,
                              const Tolerances& tolerances);
Distance3D DistanceTriangleBox(const Triangle3D& triangle, const WKSEnvelopeZ& box, const Tolerances& tolerances);

}  // namespace ZEPH
