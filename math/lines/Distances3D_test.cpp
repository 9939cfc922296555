/*
 * Checks the distances and intersections of segments, rays, triangles and boxes in space against
 * results worked out by hand. Most tests share one fine tolerance, a unit cube and a flat
 * triangle; the longer ones walk a table of named cases and trace the name, so that a failure
 * tells which row broke. Coordinates are mostly chosen so that results can be compared exactly,
 * which also pins down which of several equally near points is returned. Empty points and missing
 * values in a table stand for "no result".
 */
#include "math/lines/Distances3D.h"

#include <gtest/gtest.h>

#include <random>

#include "math/lines/Intersections3D.h"

namespace ZEPH {

static Tolerances Set(double xy, double z) {
    Tolerances tolerances;
    tolerances.xy = xy;
    tolerances.z = z;
    return tolerances;
}
static const Tolerances kFine = Set(1e-9, 1e-9);
static const WKSEnvelopeZ kCube{0, 0, 0, 1, 1, 1};
// A right triangle at height 0 whose slanted side is x + y = 4: (1, 1) lies over its inside, (3,
// 3) beside it.
static const Triangle3D kFloor{{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}};

TEST(Distances3D, Positions) {
    const WKSPointZ a{0, 0, 0}, b{0, 0, 10};
    EXPECT_TRUE(IsEmpty(PointAtDistance(a, a, 1, ExtendNowhere, kFine)));
    EXPECT_EQ(PointAtDistance(a, b, 12, ExtendNowhere, kFine), b);
    EXPECT_EQ(PointAtDistance(a, b, 9.5, ExtendNowhere, Set(1e-9, 1)), b);  // the tolerance of heights holds
    // The segment is vertical, so the wide tolerance of the plane has no say and the point stays
    // half a unit short of b.
    EXPECT_EQ(PointAtDistance(a, b, 9.5, ExtendNowhere, Set(1, 1e-9)), (WKSPointZ{0, 0, 9.5}));
    // The foot runs on past b to (0, 0, 12), which leaves 9 + 16 = 25. Held back at b it would be
    // 4 more.
    EXPECT_EQ(ProjectPointOnLine({3, 4, 12}, a, b, ExtendCurveAtEnd, kFine).squaredDistance, 25);
    // The middle of the cube is equally near to all six faces; the tie goes to the bottom.
    EXPECT_EQ(NearestPointOnBox({0.5, 0.5, 0.5}, kCube), (WKSPointZ{0.5, 0.5, 0}));
    EXPECT_EQ(NearestPointOnBox({0.5, 0.5, 2}, kCube), (WKSPointZ{0.5, 0.5, 1}));
    EXPECT_TRUE(IsEmpty(NearestOf({}, a)));
}

TEST(Distances3D, Segments) {
    // Parallel segments have many nearest pairs, so these rows fix the choice: the one next to q0.
    // In "overlapping" both share x from 1 to 2, and 1 is returned although q runs from 0.
    const struct {
        const char* name;
        WKSPointZ p0, p1, q0, q1;
        double distance;
        WKSPointZ onP, onQ;
    } cases[] = {
        {"crossing above", {-1, 0, 3}, {1, 0, 3}, {0, -1, 0}, {0, 1, 0}, 3, {0, 0, 3}, {0, 0, 0}},
        {"side by side", {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, 1, {0, 0, 0}, {0, 1, 0}},
        {"overlapping", {1, 0, 0}, {3, 0, 0}, {0, 0, 0}, {2, 0, 0}, 0, {1, 0, 0}, {1, 0, 0}},
        {"in a row", {5, 0, 0}, {3, 0, 0}, {0, 0, 0}, {2, 0, 0}, 1, {3, 0, 0}, {2, 0, 0}},
        {"a point and a segment", {1, 2, 0}, {1, 2, 0}, {0, 0, 0}, {2, 0, 0}, 2, {1, 2, 0}, {1, 0, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Distance3D found = DistanceSegments(c.p0, c.p1, c.q0, c.q1, kFine);
        EXPECT_EQ(found.distance, c.distance);
        EXPECT_EQ(found.onFirst, c.onP);
        EXPECT_EQ(found.onSecond, c.onQ);
    }
    // As a plain segment the second would end at 1, at distance 4. As a ray it covers the whole
    // first segment, and of that the point nearest to the ray's start counts, here the first
    // segment's end.
    const Distance3D ray = DistanceSegments({9, 0, 0}, {5, 0, 0}, {0, 0, 0}, {1, 0, 0}, kFine, true);
    EXPECT_EQ(ray.distance, 0);
    EXPECT_EQ(ray.onFirst, (WKSPointZ{5, 0, 0}));
}

TEST(Distances3D, TrianglesAndBoxes) {
    const Triangle3D above{{{1, 1, 5}, {1, 1, 2}, {9, 9, 9}}};
    // The corner (1, 1, 2) is straight above the inside of the floor, so the nearest point there
    // is no corner and on no side.
    const Distance3D apart = DistanceTriangles(above, kFloor, kFine);
    EXPECT_EQ(apart.distance, 2);
    EXPECT_EQ(apart.onFirst, (WKSPointZ{1, 1, 2}));
    EXPECT_EQ(apart.onSecond, (WKSPointZ{1, 1, 0}));
    // The nearest point is (0, 2, 0) on a side: 3 across and 4 up give 5.
    EXPECT_EQ(DistancePointTriangle({-3, 2, 4}, kFloor).distance, 5);

    EXPECT_EQ(DistanceSegmentBox({-1, 0.5, 0.5}, {2, 0.5, 0.5}, kCube, kFine).distance, 0);
    // Inside the box the whole segment is at distance 0, and its start is the point reported.
    EXPECT_EQ(DistanceSegmentBox({0.2, 0.5, 0.5}, {0.4, 0.5, 0.5}, kCube, kFine).onFirst, (WKSPointZ{0.2, 0.5, 0.5}));
    // The segment lies on x + y = 2 and is nearest to the upright edge at (0.5, 0.5), from its
    // middle (1, 1). The root is not exact, hence the looser comparison.
    EXPECT_DOUBLE_EQ(DistanceSegmentBox({2, 0, 0.5}, {0, 2, 0.5}, {0, 0, 0, 0.5, 0.5, 1}, kFine).distance,
                     std::sqrt(0.5));
    // A large triangle that cuts the cube with all its own corners and sides far away.
    const Triangle3D cut{{{-9, -9, 0.5}, {20, -9, 0.5}, {-9, 20, 0.5}}};
    EXPECT_EQ(DistanceTriangleBox(cut, kCube, kFine).distance, 0);
    EXPECT_EQ(DistanceTriangleBox({{{3, 0, 0}, {4, 0, 0}, {3, 1, 0}}}, kCube, kFine).distance, 2);
}

TEST(Intersections3D, Rays) {
    // The ray runs from the origin through (2, 0, 0). A miss is distance beside the ray over
    // distance along it: (4, 3) gives 3 / 4 = 0.75, whatever the length of the ray's own segment.
    const struct {
        const char* name;
        WKSPointZ p0, p1;
        double miss;
        WKSPointZ onSegment;
    } cases[] = {
        {"through the inside", {5, -1, 0}, {5, 1, 0}, 0, {5, 0, 0}},
        {"past an end", {4, 3, 0}, {4, 9, 0}, 0.75, {4, 3, 0}},
        {"behind", {-5, -1, 0}, {-5, 1, 0}, kNoValue, {}},
        {"straight ahead, in the ray", {5, 0, 0}, {9, 0, 0}, 0, {5, 0, 0}},
        {"beside the ray, in its direction", {0, 3, 0}, {4, 3, 0}, 0.75, {4, 3, 0}},
        {"from the ray's start backwards", {0, 0, 0}, {-4, 0, 0}, kNoValue, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto hit = HitTestSegment(c.p0, c.p1, {0, 0, 0}, {2, 0, 0}, kFine);
        // An assertion that ends the test, as the lines below read the hit and the table has rows
        // without one.
        ASSERT_EQ(hit.has_value(), HasValue(c.miss));
        if (!hit) continue;
        EXPECT_NEAR(hit->miss, c.miss, 1e-4);
        EXPECT_EQ(hit->onSegment, c.onSegment);
    }
}

TEST(Intersections3D, SegmentsAndTriangles) {
    // An empty common point means that nothing is met. In the flat row the start is 2^-30 above
    // the plane, within the tolerance, but far beside the triangle. The height falls by three
    // times that over 384 units, so the plane is crossed after a third: -127 + 128 = 1.
    const struct {
        const char* name;
        WKSPointZ s0, s1;
        bool isRay;
        WKSPointZ common;
    } cases[] = {
        {"through it", {1, 1, 3}, {1, 1, -1}, false, {1, 1, 0}},
        {"ending on it", {1, 1, 3}, {1, 1, 0}, false, {1, 1, 0}},
        {"too short", {1, 1, 3}, {1, 1, 1}, false, kEmptyPointZ},
        {"long enough as a ray", {1, 1, 3}, {1, 1, 1}, true, {1, 1, 0}},
        {"leading away", {1, 1, 3}, {1, 1, 4}, true, kEmptyPointZ},
        {"past it", {3, 3, 3}, {3, 3, -1}, false, kEmptyPointZ},
        {"in its plane", {-3, 1, 0}, {9, 1, 0}, false, {0, 1, 0}},
        {"flat, from near its plane", {-127, 1, 0x1p-30}, {257, 1, -0x1p-29}, false, {1, 1, 0}},
        {"above it", {-3, 1, 1}, {9, 1, 1}, false, kEmptyPointZ},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto common = IntersectSegmentTriangle(c.s0, c.s1, kFloor, c.isRay, kFine);
        ASSERT_EQ(common.has_value(), !IsEmpty(c.common));
        // Without a common point both sides become the same default point, so this compares only
        // points that were found.
        EXPECT_EQ(common.value_or(WKSPointZ{}), common ? c.common : WKSPointZ{});
    }
}

// An operation that knows of no heights sets no tolerance for them, and a computed point is never quite on the plane.
TEST(Intersections3D, RoundingDoesNotOpenSlantedTriangles) {
    std::mt19937 random(1);
    // Two parts of at most 0.4 add up to less than 1, which keeps each point inside the triangle
    // and off its sides.
    std::uniform_real_distribution<double> part(0.1, 0.4);
    // At coordinates of some five million, neighbouring doubles are about 1e-9 apart, so a
    // computed point misses the slanted plane by about that much.
    const WKSPointZ origin{4.5e6, 5.5e6, 100}, side1{7.1, 0.3, 1.9}, side2{0.7, 5.3, 3.1}, up{-0.3, 0.2, 0.9};
    const Triangle3D roof{origin, origin + side1, origin + side2};
    for (const Tolerances& tolerances : {Tolerances{}, Set(0.001, 0)}) {
        for (int i = 0; i < 20; ++i) {
            const WKSPointZ p = origin + part(random) * side1 + part(random) * side2;
            // The segment goes through the roof at its middle, p, so the distance must be exactly
            // 0 and not merely small.
            EXPECT_EQ(DistanceSegmentTriangle(p - up, p + up, roof, tolerances).distance, 0);
        }
    }
}

TEST(Intersections3D, Boxes) {
    // A segment that touches no face still meets the box, but has no points on the surface.
    const BoxHits inside = IntersectSegmentBox({0.2, 0.5, 0.5}, {0.8, 0.5, 0.5}, kCube, false, kFine);
    EXPECT_TRUE(inside.meets);
    EXPECT_EQ(inside.count, 0);
    EXPECT_TRUE(IntersectSegmentBox({0.5, 0.5, 0.5}, {0.5, 0.5, 0.5}, kCube, false, kFine).meets);
    const BoxHits onFace = IntersectSegmentBox({0.5, 0.5, 0.5}, {0.5, 0.5, 1}, kCube, false, kFine);
    EXPECT_EQ(onFace.count, 1);
    EXPECT_EQ(onFace.points[0], (WKSPointZ{0.5, 0.5, 1}));
    EXPECT_FALSE(IntersectSegmentBox({-3, 0.5, 0.5}, {-2, 0.5, 0.5}, kCube, false, kFine).meets);
    // The same segment as before, now running on: it enters at ratio 3, where x is 0, and leaves
    // at ratio 4, where x is 1.
    const BoxHits ray = IntersectSegmentBox({-3, 0.5, 0.5}, {-2, 0.5, 0.5}, kCube, true, kFine);
    EXPECT_EQ(ray.count, 2);
    EXPECT_EQ(ray.points[0], (WKSPointZ{0, 0.5, 0.5}));
    EXPECT_FALSE(IntersectSegmentBox({0, 0, 0}, {1, 1, 1}, kEmptyEnvelopeZ, false, kFine).meets);
}

}  // namespace ZEPH
