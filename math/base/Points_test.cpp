/*
 * Checks number conversion, exact orientation, hulls, densifying, tolerances and ring measures
 * against values small enough to work out by hand. The hull and ring tests walk a table of cases
 * and pass each one to the functions under test. Doubles are mostly compared for exact equality,
 * so a new case needs inputs whose results come out without rounding. Where a result may be an
 * empty point, IsEmpty decides, not == alone.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "math/base/ConvexHull.h"
#include "math/base/Numbers.h"
#include "math/base/Points.h"
#include "math/base/Rings.h"

namespace ZEPH {

TEST(Numbers, StayInRange) {
    EXPECT_EQ(ToInt32(-2147483648.9), INT32_MIN);
    EXPECT_EQ(ToInt32(2147483647.9), INT32_MAX);
    // One past the largest int32_t: what does not fit gives INT32_MIN, the same as NaN, while
    // 2147483647.9 above still fits once its fraction is dropped.
    EXPECT_EQ(ToInt32(2147483648.0), INT32_MIN);
    EXPECT_EQ(ToInt32(kNoValue), INT32_MIN);
    // The range is open at -pi and closed at pi, so half a turn has one value only.
    EXPECT_EQ(WrapAngle(-std::numbers::pi), std::numbers::pi);
    EXPECT_EQ(WrapAngle(540, 360), 180);
    EXPECT_EQ(WrapAngle(1e300), std::remainder(1e300, 2 * std::numbers::pi));
    EXPECT_FALSE(HasValue(WrapAngle(INFINITY)));
}

// Three points in a row, one of them moved by the smallest step there is: the plain formula gives 0 or the wrong side.
TEST(Orientation, IsExact) {
    const WKSPoint a{0.5, 0.5}, b{12, 12}, c{24, 24};
    EXPECT_EQ(Orientation(a, b, c), 0);
    EXPECT_EQ(Orientation(a, b, {24, std::nextafter(24, 25)}), 1);
    EXPECT_EQ(Orientation({0.5, std::nextafter(0.5, 1)}, b, c), 1);
    EXPECT_EQ(Orientation({std::nextafter(0.5, 1), 0.5}, b, c), -1);
    // An empty point also gives 0, so 0 alone does not prove that three points lie on one line.
    EXPECT_EQ(Orientation(a, b, kEmptyPoint), 0);
}

TEST(ConvexHull, Cases) {
    const struct {
        const char* name;
        std::vector<WKSPoint> points;
        double tolerance;
        // Clockwise from the smallest point by x, then y: the first case starts at index 2, which
        // is (0, 0), and goes up to (0, 4).
        std::vector<int32_t> vertices;  // as indexes into the points
    } cases[] = {
        {"clockwise, without points on its edges", {{2, 1}, {4, 0}, {0, 0}, {2, 0}, {4, 4}, {0, 4}}, 0.1, {2, 5, 4, 1}},
        {"empty points take no part", {kEmptyPoint, {0, 0}, {1, 2}, {2, 0}}, 0.1, {1, 2, 3}},
        {"a thin hull is the line between its ends", {{5, 0.1}, {10, 10}, {0, 0}, {5, 5.2}, {5, 4.9}}, 5, {2, 1}},
        {"points in a row, without a tolerance", {{1, 1}, {3, 3}, {2, 2}}, kNoValue, {0, 1}},
        {"all within the tolerance", {{1, 1}, {1.1, 1}, {1, 1.1}}, 0.2, {0}},
        {"one point many times", {{1, 1}, {1, 1}, {1, 1}}, 0, {0}},
        {"nothing", {kEmptyPoint}, 0, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // ConvexHull reorders the points it is given, so it gets a copy and the case keeps the
        // order that the indexes refer to.
        std::vector<WKSPoint> points = c.points;
        std::vector<int32_t> order(points.size());
        const size_t count = ConvexHull(points, order, c.tolerance);
        EXPECT_EQ(std::vector(order.begin(), order.begin() + static_cast<ptrdiff_t>(count)), c.vertices);
        std::vector<bool> seen(points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            seen[order[i]] = true;
            EXPECT_TRUE(points[i] == c.points[order[i]] || IsEmpty(points[i]));
        }
        // There are as many entries as points, so if no index is missing, none occurs twice
        // either.
        EXPECT_EQ(std::count(seen.begin(), seen.end(), false), 0);
    }
}

TEST(Densify, CutsIntoEqualPieces) {
    // 12 / 5 = 2.4 rounds up to 3 pieces, each 4 long.
    EXPECT_EQ(Densify({0, 0}, {12, 0}, 5), (std::vector<WKSPoint>{{0, 0}, {4, 0}, {8, 0}, {12, 0}}));
}

TEST(DirectionalTolerance, IsAnEllipsoid) {
    EXPECT_EQ(DirectionalTolerance({3, 4, 0}, 0.1, 7), 0.1);
    EXPECT_EQ(DirectionalTolerance({0, 0, -2}, 0.1, 7), 7);
    EXPECT_EQ(DirectionalTolerance({0, 0, -2}, 0.1, kNoValue), 0);
    // Without height the ellipsoid is a flat disc, and any direction that leaves its plane has
    // radius 0.
    EXPECT_EQ(DirectionalTolerance({1, 0, 1}, 0.1, kNoValue), 0);
    EXPECT_DOUBLE_EQ(DirectionalTolerance({1, 0, 1}, 3, 4), std::sqrt(2 / (1 / 9.0 + 1 / 16.0)));
}

// Goes up before it goes right, hence clockwise with a positive area, and repeats its first
// vertex.
static std::vector<WKSPoint> Square(double x, double y, double side) {
    return {{x, y}, {x, y + side}, {x + side, y + side}, {x + side, y}, {x, y}};
}

TEST(Rings, AreaAndCentroid) {
    const struct {
        const char* name;
        std::vector<WKSPoint> ring;
        double area;
        WKSPoint centroid;
    } cases[] = {
        {"clockwise is positive", Square(0, 0, 1), 1, {0.5, 0.5}},
        {"without the closing vertex", {{0, 0}, {3, 0}, {0, 3}}, -4.5, {1, 1}},
        {"a figure of eight cancels out", {{0, 0}, {1, 1}, {1, 0}, {0, 1}, {0, 0}}, 0, kEmptyPoint},
        {"a millimetre square far from the origin",
         Square(4.5e6, 5.5e6, 0x1p-10),
         0x1p-20,
         {4.5e6 + 0x1p-11, 5.5e6 + 0x1p-11}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(RingArea(c.ring), c.area);
        const WKSPoint centroid = RingCentroid(c.ring);
        EXPECT_TRUE(centroid == c.centroid || (IsEmpty(centroid) && IsEmpty(c.centroid)));
    }
}

// Many points are level with a corner, where a crossing could count twice. For (1, 3), corners at
// height 3 do not count as above, so only the side from (2, 5) to (4, 3) is crossed to the right:
// once, so inside.
TEST(LocateInRing, Cases) {
    // A house whose right wall stands at x = 4, with a spike down to the height of its door.
    const std::vector<WKSPoint> house{{0, 0}, {0, 3}, {2, 5}, {4, 3}, {4, 0}, {3, 0}, {2, 1}, {1, 0}, {0, 0}};
    // clang-format off
    const struct { WKSPoint point; RingSide side; } cases[] = {
        {{1, 3}, RingSide::Inside},   {{-1, 3}, RingSide::Outside},  {{1, 5}, RingSide::Outside},
        {{-1, 0}, RingSide::Outside}, {{2, 0}, RingSide::Outside},   {{0.5, 0}, RingSide::Boundary},
        {{0, 0}, RingSide::Boundary},   {{2, 5}, RingSide::Boundary},    {{1, 4}, RingSide::Boundary},
        {{1, 1}, RingSide::Inside},   {{4, 1}, RingSide::Boundary},    {kEmptyPoint, RingSide::Outside},
    };
    // clang-format on
    for (const auto& c : cases) EXPECT_EQ(LocateInRing(c.point, house), c.side) << c.point.x << ", " << c.point.y;
}

}  // namespace ZEPH
