/*
 * Checks how a grid is fitted to an extent and how coordinates, heights and measures are moved
 * onto it. Each test builds its own grid, sets it through CoverXY, PutXY, Cover or its fields, and
 * then looks at the numbers it holds or at what Snap leaves in the arrays. Refused input must
 * leave grid and arrays as they were. Snapped coordinates are compared exactly, while the end of a
 * domain is allowed the few last places of EXPECT_DOUBLE_EQ.
 */
#include "spatialref/precision/Grid.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "zeph/Errors.h"

namespace ZEPH {

TEST(Grid, CoversExtents) {
    // The scale is the number of steps over the longer side, 9007199254740990 / 1000 in the first
    // row. In the third, 2147483645 / 1e10 would give about 0.21 steps per unit, so the scale is
    // raised to 1. A side of 1e-300 fails because the quotient overflows a double.
    const double high = 9007199254740990, low = 2147483645;
    const struct {
        const char* name;
        bool highPrecision;
        WKSEnvelope extent;
        double scale;
        HRESULT result;
    } cases[] = {
        {"the longer side counts", true, {0, 0, 1000, 500}, high / 1000, S_OK},
        {"low precision", false, {0, 0, 1000, 500}, low / 1000, S_OK},
        {"no step is longer than a unit", false, {0, 0, 1e10, 1}, 1, S_OK},
        {"no extent", true, {5, 5, 5, 5}, 0, E_FAIL},
        {"too small for any scale", true, {0, 0, 1e-300, 0}, 0, E_FAIL},
        {"reversed", true, {1, 0, 0, 1}, 0, E_INVALIDARG},
        {"empty", true, kEmptyEnvelope, 0, E_INVALIDARG},
        {"all of it infinitely far away", true, {0, INFINITY, 5, INFINITY}, 0, E_FAIL},
    };
    for (const auto& c : cases) {
        Grid grid;
        grid.highPrecision = c.highPrecision;
        const Grid before = grid;
        EXPECT_EQ(grid.CoverXY(c.extent), c.result) << c.name;
        if (Failed(c.result)) EXPECT_EQ(grid, before) << c.name;
        else EXPECT_EQ(grid.xyScale, c.scale) << c.name;
    }
}

TEST(Grid, RefusesAScaleWhoseDomainHasNoEnd) {
    Grid grid;
    // Some 9e15 steps divided by 1e-300 exceed the largest double, so the domain would end at
    // infinity.
    EXPECT_EQ(grid.PutXY(0, 0, 1e-300), SPATIALREF_E_WRONG_PARAMETER);
    EXPECT_FALSE(grid.HasXY());
    EXPECT_FALSE((Grid{0, 0, 1e-300, {}, {}}.IsUsable()));  // from a file
}

// Ends that the grid cannot hold were once searched for one double at a time.
TEST(Grid, CoversShortExtentsFarFromZero) {
    // Near 1.7e12 neighbouring doubles lie about 0.00024 apart, so the end is itself rounded and
    // the scale has to fit the rounded difference.
    for (const auto& [min, max] : {ValueRange{1000000, 1000000.7}, ValueRange{1.7e12, 1.7e12 + 0.3}}) {
        ValueGrid grid;
        ASSERT_EQ(grid.Cover(min, max, GridAxis::kHighRange), S_OK);
        EXPECT_LE((max - min) * grid.scale, GridAxis::kHighRange);
        EXPECT_DOUBLE_EQ(grid.Domain(GridAxis::kHighRange).max, max);
    }
}

TEST(Grid, SnapsToTheNearestDoubleOfAGridPoint) {
    const struct {
        const char* name;
        double origin, scale, value, snapped;
    } cases[] = {
        {"half a billion steps off the origin", -400, 1 / 1e-9, 10.12345678949, 10.123456789},
        {"a decimal number stays as it is", -400, 1 / 1e-9, 10.1, 10.1},
        {"the origin is rounded more coarsely than a step", -450359962737.0495, 1e4, 500000.12344, 500000.1234},
        {"an origin between the multiples of a step", -0.25, 1, 3.3, 3.75},
        {"doubles coarser than the steps", 500000, 1e12, 505000.1, 505000.1},
    };
    for (const auto& c : cases) {
        Grid grid;
        ASSERT_EQ(grid.PutXY(c.origin, c.origin, c.scale), S_OK);
        // Nine equal points show whether a result depends on the place in the array.
        std::vector<WKSPoint> points(9, {c.value, c.value});
        EXPECT_EQ(grid.Snap(points), S_OK);
        EXPECT_EQ(points.front(), (WKSPoint{c.snapped, c.snapped})) << c.name;
        EXPECT_EQ(points.back(), points.front()) << c.name;
    }
}

TEST(Grid, SnapsTwiceWithoutAnotherChange) {
    std::mt19937_64 random(1);
    const auto upTo = [&](double limit) { return std::uniform_real_distribution<double>(0, limit)(random); };
    for (int i = 0; i < 2000; ++i) {
        Grid grid;
        grid.highPrecision = i % 2;
        const double x = upTo(2e6) - 1e6, y = -upTo(1e3), size = std::exp(upTo(20));
        ASSERT_EQ(grid.CoverXY({x, y, x + size, y + size}), S_OK);
        const WKSEnvelope domain = grid.XYDomain();
        // The corners of the domain go in as well, so Snap has to accept its very ends.
        std::vector<WKSPoint> points{{domain.xMin, domain.yMin}, {domain.xMax, domain.yMax}, {x + size, y + size}};
        while (points.size() < 20) points.push_back({x + upTo(size), y + upTo(size)});
        ASSERT_EQ(grid.Snap(points), S_OK);
        const std::vector<WKSPoint> once = points;
        ASSERT_EQ(grid.Snap(points), S_OK);
        ASSERT_EQ(points, once);
    }
}

TEST(Grid, SnapsAllOrNothing) {
    Grid grid;
    grid.PutXY(0, 0, 1);
    grid.z = {0, 1};
    std::vector<WKSPoint> points{{0.7, 0.7}, kEmptyPoint, {2.2, 2.2}};
    // The bad height comes last, so anything written before it was found would show in the first
    // elements.
    std::vector<double> zs{1.2, kNoValue, -1}, ms{0.3, 0.3, 0.3};
    const auto before = points;
    EXPECT_EQ(grid.Snap(points, zs, ms), SPATIALREF_E_Z_OUT_OF_BOUNDS);
    EXPECT_EQ(points.front(), before.front());
    EXPECT_EQ(zs.front(), 1.2);

    // Below the origin 0, but nearest to step 0, so it is accepted and becomes 0, where -1 was
    // refused.
    zs.back() = -0.4;
    EXPECT_EQ(grid.Snap(points, zs, ms), S_OK);
    EXPECT_EQ(points.front(), (WKSPoint{1, 1}));
    EXPECT_TRUE(IsEmpty(points[1]));
    EXPECT_EQ(points.back(), (WKSPoint{2, 2}));
    EXPECT_EQ(zs.back(), 0);
    EXPECT_EQ(ms.back(), 0.3);  // no grid for measures
}

}  // namespace ZEPH
