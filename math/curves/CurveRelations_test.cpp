/*
 * Checks least distances between curves and the order of curves from a common start, first on
 * tables of hand-worked cases. Each table calls the tested functions while it is built, and a loop
 * then compares results with expectations. Distances are also tried on 300 random pairs, where no
 * answer is known beforehand, so the results are held against sampled points and against repeated
 * searches with a limit.
 */
#include "math/curves/CurveRelations.h"

#include <gtest/gtest.h>

#include <random>

#include "math/curves/BezierCore.h"

namespace ZEPH {

// Symmetric about x = 5, with its top at (5, 3): y there is (0 + 3 * 4 + 3 * 4 + 0) / 8 = 3. The
// expected distances below count from that.
static constexpr BezierCore kBow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};

TEST(CurveRelations, Distances) {
    const struct {
        const char* name;
        SegmentDistance found;
        double distance;
        WKSPoint onA;
    } cases[] = {
        {"a line over the top", DistanceBetween(LineCore{{0, 5}, {10, 5}}, kBow, {}), 2, {5, 5}},
        {"a line through it", DistanceBetween(LineCore{{5, 5}, {5, 0}}, kBow, {}), 0, {5, 3}},
        {"a circle over the top", DistanceBetween(ArcOfAngles({5, 9}, 2, 0, -3), kBow, {}), 4, {5, 7}},
        {"its mirror image", DistanceBetween(BezierCore{{0, 9}, {0, 5}, {10, 5}, {10, 9}}, kBow, {}), 3, {5, 6}},
        {"beside its end", DistanceBetween(BezierCore{{13, 0}, {13, -4}, {20, -4}, {20, 0}}, kBow, {}), 3, {13, 0}},
        {"a straight one that runs unevenly, below a circle",
         DistanceBetween(ArcOfAngles({3, 5}, 2, 0, -3), BezierCore{{0, 0}, {0, 0}, {10, 0}, {10, 0}}, {}),
         3,
         {3, 3}},
        {"a point", DistanceBetween(BezierCore{{5, 4}, {5, 4}, {5, 4}, {5, 4}}, kBow, {}), 1, {5, 4}},
        {"a short one far in the north",
         DistanceBetween(ArcOfAngles({0.3, 0x1p23 + 0.375}, 0.3125, 0, -3),
                         BezierCore{{0, 0x1p23}, {0, 0x1p23}, {0.8, 0x1p23}, {0.8, 0x1p23}}, {}),
         0.0625,
         {0.3, 0x1p23 + 0.0625}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The allowance grows with y: at 2^23 neighbouring doubles lie about 2e-9 apart, and it
        // comes to about 8e-9.
        EXPECT_NEAR(c.found.distance, c.distance, 1e-14 + 1e-15 * c.onA.y);
        // Looser than the distance, which hardly changes when a point slips a little along the
        // curve near the minimum.
        EXPECT_LE(Distance(c.found.onA, c.onA), 1e-6);
    }

    // No sample is nearer, also where both run side by side.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> position(0, 10);
    const auto point = [&] { return WKSPoint{position(random), position(random)}; };
    for (int i = 0; i < 300; ++i) {
        const BezierCore a{point(), point(), point(), point()};
        // Every fifth pair is a curve and its own shifted copy, so that long stretches run side by
        // side.
        BezierCore b = i % 5 == 0 ? a : BezierCore{point(), point(), point(), point()};
        b.Move(position(random), 1);
        const SegmentDistance found = DistanceBetween(a, b, {});
        EXPECT_NEAR(Distance(found.onA, found.onB), found.distance, 1e-14);
        // Curves that meet are left out, as 0 can't be greater than 0.9 * 0.
        if (found.distance > 0) {
            EXPECT_NEAR(DistanceBetween(a, b, {}, found.distance).distance, found.distance, 1e-13);
            // With a limit below the true distance, any answer beyond that limit is allowed, so
            // nothing closer is asked.
            EXPECT_GT(DistanceBetween(a, b, {}, 0.9 * found.distance).distance, 0.9 * found.distance);
        }
        for (int k = 0; k <= 200; ++k) {
            ASSERT_LE(found.distance, b.Nearest(a.PointAt(k / 200.0), ExtendNowhere, {}).distance + 1e-13) << i;
        }
    }
}

TEST(CurveRelations, OrderFromACommonStart) {
    const LineCore level{{0, 0}, {10, 0}}, rising{{0, 0}, {5, 5}};
    const BezierCore s{{0, 0}, {4, 6}, {6, -6}, {10, 0}}, flat{{0, 0}, {1, 0}, {2, 0}, {10, 3}};
    // Dips less than 0.0001 below the level, then crosses it near x = 0.12 and rises. Within a
    // tolerance of 0.001 the dip doesn't count, so the later stretch decides.
    const BezierCore late{{0, 0}, {1, -0.001}, {2, -0.02}, {9, 3}};
    const Tolerances millimetre{.xy = 0.001, .xyInForce = true};
    const struct {
        const char* name;
        int found, expected;
    } cases[] = {
        {"a bow over its chord", OrderFromCommonStart(level, kBow, {}), -1},
        {"a steep line over an S", OrderFromCommonStart(LineCore{{0, 0}, {1, 9}}, s, {}), 1},
        {"an S first rises over the level that it crosses", OrderFromCommonStart(level, s, {}), -1},
        {"both start level", OrderFromCommonStart(level, flat, {}), -1},
        {"two curves", OrderFromCommonStart(s, flat, {}), 1},
        {"the other way round", OrderFromCommonStart(flat, s, {}), -1},
        {"a curve and itself", OrderFromCommonStart(s, s, {}), 0},
        {"a line that starts on the curve", OrderFromCommonStart(LineCore{{5, 3}, {20, 4}}, kBow, {}), 1},
        {"too near until they cross, then apart", OrderFromCommonStart(level, late, millimetre), -1},
        {"a curve and a steeper line", OrderFromCommonStart(rising, flat, {}), 1},
    };
    for (const auto& c : cases) EXPECT_EQ(c.found, c.expected) << c.name;
}

}  // namespace ZEPH
