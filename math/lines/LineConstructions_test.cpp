/*
 * Checks points built from a line, and the ways a segment meets a rectangle, against coordinates
 * worked out by hand. Points on a bisector or at an angle are compared with a small margin, the
 * other results exactly. The rectangle table runs twice per row, with the boundary outside and
 * then inside, so a row holds both counts.
 */
#include "math/lines/LineConstructions.h"

#include <gtest/gtest.h>

#include <numbers>

namespace ZEPH {

// Fills in the distance alone and leaves xyInForce as constructed.
static Tolerances Set(double xy) {
    Tolerances tolerances;
    tolerances.xy = xy;
    return tolerances;
}

// The margin is a few rounding steps at this size: doubles near 3 lie about 4.4e-16 apart.
static void ExpectNear(const WKSPoint& found, const WKSPoint& expected) {
    EXPECT_NEAR(found.x, expected.x, 1e-15);
    EXPECT_NEAR(found.y, expected.y, 1e-15);
}

TEST(LineConstructions, Points) {
    // Distance 12 is past the end of a line of length 10 that does not run on, so the tangent
    // starts at (10, 0) and its 5 units lead to (15, 0).
    const LineSegment tangent = TangentAtDistance({0, 0}, {10, 0}, 12, 5, ExtendNowhere);
    EXPECT_EQ(tangent.from, (WKSPoint{10, 0}));
    EXPECT_EQ(tangent.to, (WKSPoint{15, 0}));
    EXPECT_TRUE(IsEmpty(TangentAtRatio({1, 1}, {1, 1}, 0, 5, ExtendNowhere).from));

    // Both coordinates of a unit step at 45 degrees. Right depends on the order of the arms,
    // Inside does not: swapping them turns (h, h) into (-h, -h) for Right.
    const double h = std::numbers::sqrt2 / 2;
    // clang-format off
    const struct { WKSPoint p1, p2; BisectorSide side; WKSPoint point; } bisectors[] = {
        {{1, 0}, {0, 1}, BisectorSide::Inside, {h, h}},  {{0, 1}, {1, 0}, BisectorSide::Inside, {h, h}},
        {{1, 0}, {0, 1}, BisectorSide::Right, {h, h}},   {{0, 1}, {1, 0}, BisectorSide::Right, {-h, -h}},
        {{-1, 0}, {1, 0}, BisectorSide::Right, {0, -1}}, {{1, 0}, {-1, 0}, BisectorSide::Right, {0, 1}},
    };
    // clang-format on
    for (const auto& c : bisectors) ExpectNear(PointOnBisector(c.p1, {0, 0}, c.p2, 1, c.side, {}), c.point);
    // The wide angle takes another formula, which has to agree.
    const WKSPoint wide = {-h, h}, steep = {std::cos(3 * std::numbers::pi / 8), std::sin(3 * std::numbers::pi / 8)};
    // Arms at 0 and 135 degrees are halved at 67.5, which is 3/8 of pi.
    ExpectNear(PointOnBisector({1, 0}, {0, 0}, wide, 1, BisectorSide::Inside, {}), steep);
    ExpectNear(PointOnBisector(wide, {0, 0}, {1, 0}, 1, BisectorSide::Inside, {}), steep);
    ExpectNear(PointOnBisector(wide, {0, 0}, {1, 0}, 1, BisectorSide::Right, {}), -1 * steep);
    EXPECT_TRUE(IsEmpty(PointOnBisector({0, 0}, {0, 0}, {1, 0}, 1, BisectorSide::Inside, {})));

    EXPECT_EQ(Reflect({0, 1}, {0, 0}, {1, 0}), (WKSPoint{0, -1}));
    // With a and b in one place, twice (1, 1) less (0, 1) gives (2, 1).
    EXPECT_EQ(Reflect({0, 1}, {1, 1}, {1, 1}), (WKSPoint{2, 1}));
    ExpectNear(PointAtAngle({1, 1}, {3, 1}, 2, std::numbers::pi / 2), {1, 3});
}

TEST(LineConstructions, Clipping) {
    const WKSEnvelope square{0, 0, 1, 1};
    // Of its length of 3, the line enters after 1 and leaves after 2, hence the thirds.
    const ClippedLine across = ClipLineToEnvelope({-1, 0.5}, {2, 0.5}, ExtendNowhere, square);
    EXPECT_TRUE(across.meets);
    EXPECT_EQ(across.from, (WKSPoint{0, 0.5}));
    EXPECT_EQ(across.to, (WKSPoint{1, 0.5}));
    EXPECT_EQ(across.ratioFrom, 1 / 3.0);
    EXPECT_EQ(across.ratioTo, 2 / 3.0);
    EXPECT_FALSE(ClipLineToEnvelope({-1, 1.5}, {2, 1.5}, ExtendNowhere, square).meets);
    EXPECT_FALSE(ClipLineToEnvelope({-3, 0.5}, {-2, 0.5}, ExtendNowhere, square).meets);
    // The segment stops 2 short of the square; running on past its end it leaves at x = 1.
    EXPECT_EQ(ClipLineToEnvelope({-3, 0.5}, {-2, 0.5}, ExtendCurveAtEnd, square).to, (WKSPoint{1, 0.5}));
    EXPECT_FALSE(ClipLineToEnvelope({-1, 0.5}, {2, 0.5}, ExtendNowhere, kEmptyEnvelope).meets);
}

TEST(LineConstructions, CrossingARectangle) {
    const WKSEnvelope box{0, 0, 10, 10};
    const struct {
        const char* name;
        WKSPoint from, to;
        // These differ for the segment along a side, whose stretch from y = 0 to 10 is inside when
        // the boundary belongs to it.
        int count, countWithBoundary;
        double ratio, boundaryDistance;  // of the first crossing
        uint32_t sidesExceeded;
    } cases[] = {
        {"within", {1, 1}, {9, 9}, 0, 0, 0, 0, 0},
        {"into it", {-5, 5}, {5, 5}, 1, 1, 0.5, 5, 1},
        {"out of it", {5, 5}, {5, 15}, 1, 1, 0.5, 15, 2},
        {"through it", {-10, 5}, {30, 5}, 2, 2, 0.25, 5, 5},
        {"beside it", {12, 5}, {20, 5}, 0, 0, 0, 0, 4},
        {"past a corner, with boxes that meet", {-3, 8}, {5, 16}, 0, 0, 0, 0, 3},
        {"grazing a corner, off by rounding", {9.7, 10.3}, {10.6, 9.4}, 0, 0, 0, 0, 6},
        {"along a side", {0, -5}, {0, 15}, 0, 2, 0.25, 0, 11},
        {"from boundary to boundary", {0, 5}, {10, 5}, 2, 2, 0, 5, 5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const EnvelopeCrossings plain = RelateLineEnvelope(c.from, c.to, box, false, Set(0.001));
        const EnvelopeCrossings withBoundary = RelateLineEnvelope(c.from, c.to, box, true, Set(0.001));
        EXPECT_EQ(plain.count, c.count);
        EXPECT_EQ(withBoundary.count, c.countWithBoundary);
        EXPECT_EQ(plain.sidesExceeded, c.sidesExceeded);
        // Without a crossing the ratio stays kNoValue, not the 0 that fills the row.
        if (c.countWithBoundary == 0) continue;
        EXPECT_EQ(withBoundary.ratios[0], c.ratio);
        EXPECT_EQ(withBoundary.boundaryDistances[0], c.boundaryDistance);
    }
    EXPECT_EQ(RelateLineEnvelope({0, -5}, {0, 15}, box, false, {}).count, 0);  // without a tolerance as well
}

}  // namespace ZEPH
