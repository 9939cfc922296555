/*
 * Checks the segment kernels row by row against small cases with exact answers, mostly on
 * horizontal lines or 3-4-5 triangles where doubles introduce no error. Expected locations and
 * intersection words are written as numbers, so a change to the bit values in the header breaks
 * these tables. Cases with a tolerance set it in force, and those with {} take the fallback of the
 * function under test. Later rows cover what the formulas cannot divide: segments without length,
 * parallels and empty points.
 */
#include "math/lines/LineKernels.h"

#include <gtest/gtest.h>

namespace ZEPH {

// Sets the flag along with the value, because ProjectPointOnLine obeys the flag while LineYAtX and
// RatioOfPointOnLine read xy alone.
static Tolerances XY(double tolerance) {
    Tolerances tolerances;
    tolerances.xy = tolerance;
    tolerances.xyInForce = true;
    return tolerances;
}

TEST(LineKernels, NearestPoint) {
    const WKSPoint a{0, 0}, b{10, 0};
    const struct {
        WKSPoint p;
        uint32_t extension;
        double tolerance;
        WKSPoint nearest;
        double ratio;
    } cases[] = {
        {{4, 3}, ExtendNowhere, kNoValue, {4, 0}, 0.4},
        {{12, 3}, ExtendNowhere, kNoValue, b, 1},
        {{12, 3}, ExtendTangentAtEnd, kNoValue, {12, 0}, 1.2},
        {{10.5, 3}, ExtendCurveAtEnd, 1, b, 1},  // an end within the tolerance is meant
        {{-5, 3}, ExtendTangentAtEnd, kNoValue, a, 0},
        {{-5, 3}, ExtendCurveAtStart, kNoValue, {-5, 0}, -0.5},
    };
    for (const auto& c : cases) {
        // A row without a tolerance takes the default object, not a NaN that is in force.
        const NearestOnLine found =
            ProjectPointOnLine(c.p, a, b, c.extension, HasValue(c.tolerance) ? XY(c.tolerance) : Tolerances{});
        EXPECT_EQ(found.point, c.nearest);
        EXPECT_EQ(found.ratio, c.ratio);
        // The rows lie above a line that runs to the right, hence on its left.
        EXPECT_FALSE(found.right);
    }
    // Without a length the foot is a itself, and 3 * 3 + 4 * 4 is 25. Extending such a segment
    // changes nothing, as it has no direction.
    EXPECT_EQ(ProjectPointOnLine({3, 4}, a, a, ExtendBothCurves, {}).squaredDistance, 25);
}

TEST(LineKernels, PointAlong) {
    const WKSPoint a{0, 0}, b{3, 4};
    // The segment is 5 long, so 2.5 is ratio 0.5, and 10 is ratio 2 when the end lets it run on.
    EXPECT_EQ(PointAtDistance(a, b, 2.5), (WKSPoint{1.5, 2}));
    EXPECT_EQ(PointAtDistance(a, b, 10), b);
    EXPECT_EQ(PointAtDistance(a, b, 10, ExtendCurveAtEnd), (WKSPoint{6, 8}));
    // An extension at the end does not help a negative distance, which stays at the start.
    EXPECT_EQ(PointAtDistance(a, b, -5, ExtendTangentAtEnd), a);
    EXPECT_TRUE(IsEmpty(PointAtDistance(a, a, 1)));
    EXPECT_EQ(PointAtDistance(a, a, 0), a);
    // This ratio is 1e-11 short of 1, inside the 1e-10 that snaps to the end.
    EXPECT_EQ(PointAtRatio(a, b, 0.99999999999), b);
}

TEST(LineKernels, Locations) {
    const WKSPoint a{0, 0}, b{10, 0};
    const struct {
        WKSPoint p;
        // Written as side plus position. (12, 0) is on the endless line but 2 away from the
        // segment, so it is Left (2) and AtEnd (32), whereas (10.05, 0) is within 0.1 of the end
        // and becomes OnLine (1) and AtEnd.
        uint32_t location;
    } cases[] = {{{5, 2}, 2 + 8},   {{5, -2}, 4 + 8},   {{5, 0.05}, 1 + 8},  {{0, 3}, 2 + 16},
                 {{12, 0}, 2 + 32}, {{-1, -1}, 4 + 16}, {{10.05, 0}, 1 + 32}};
    for (const auto& c : cases) {
        EXPECT_EQ(DistancePointToLine(c.p, a, b, ExtendNowhere, XY(0.1)).location, c.location) << c.p.x;
    }
    // OnLine (1) and PointLike (256), without an end, although the point equals both.
    EXPECT_EQ(DistancePointToLine(a, a, a, ExtendNowhere, {}).location, 257u);
}

TEST(LineKernels, Turns) {
    EXPECT_EQ(ClassifyTurn({0, 0}, {1, 0}, {1, 1}, {}), TurnLeft);
    EXPECT_EQ(ClassifyTurn({0, 0}, {1, 0}, {1, -1}, {}), TurnRight);
    EXPECT_EQ(ClassifyTurn({0, 0}, {1, 0}, {2, 0}, {}), TurnStraight);
    EXPECT_EQ(ClassifyTurn({0, 0}, {1, 0}, {0, 0}, {}), TurnBack);
    // The arms add up to about 2.005, which allows an area of 0.4, and the cross product is 0.1 in
    // size. The next line has the same bend with a NaN tolerance, which excuses nothing.
    EXPECT_EQ(ClassifyTurn({0, 0}, {1, 0}, {2, 0.1}, XY(0.2)), TurnStraight);
    EXPECT_EQ(ClassifyTurn({0, 0}, {1, 0}, {2, 0.1}, XY(kNoValue)), TurnLeft);
}

TEST(LineKernels, Intersections) {
    const WKSPoint none = kEmptyPoint;
    const struct {
        const char* name;
        WKSPoint a0, a1, b0, b1;
        // 0x8000000 is SameLine and 0x4000000 Overlap, together 0xC000000. 0x8000021 is SameLine
        // with a count of 1 and the first touch bit, 0x20.
        uint32_t word;
        WKSPoint point;
        // For an overlap these belong to the last contact found: in the second row a1 lies halfway
        // along b, hence 1 and 0.5.
        double ratioA, ratioB;
    } cases[] = {
        {"a crossing", {0, 0}, {2, 0}, {1, -1}, {1, 1}, 1, {1, 0}, 0.5, 0.5},
        {"an overlap", {0, 0}, {2, 0}, {1, 0}, {3, 0}, 0xC000000, none, 1, 0.5},
        {"end to end in a row", {0, 0}, {1, 0}, {1, 0}, {2, 0}, 0x8000021, {1, 0}, 1, 0},
        {"end to end at an angle", {0, 0}, {1, 0}, {2, 5}, {1, 0}, 1, {1, 0}, 1, 1},
        {"apart in a row", {0, 0}, {1, 0}, {2, 0}, {3, 0}, 0x8000000, none, kNoValue, kNoValue},
        {"side by side", {0, 0}, {1, 0}, {0, 1}, {1, 1}, 0, none, kNoValue, kNoValue},
        {"an end on the inside", {0, 0}, {4, 0}, {1, 0}, {1, 2}, 1, {1, 0}, 0.25, 0},
        {"an end just beside the inside", {0, 0}, {4, 0}, {1, 0.0005}, {1, 2}, 1, {1, 0}, 0.25, 0},
        {"the same line", {0, 0}, {4, 0}, {4, 0}, {0, 0}, 0xC000000, none, 0, 1},
        {"beyond an end", {0, 0}, {4, 0}, {5, 1}, {5, 2}, 0, none, kNoValue, kNoValue},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const LineIntersection found = IntersectLines(c.a0, c.a1, 0, c.b0, c.b1, 0, XY(0.001));
        EXPECT_EQ(found.word, c.word);
        // Empty points are asked for by IsEmpty, as comparing them with == is not relied on.
        EXPECT_TRUE(found.point == c.point || (IsEmpty(found.point) && IsEmpty(c.point)));
        EXPECT_EQ(HasValue(found.ratioA), HasValue(c.ratioA));
        if (HasValue(c.ratioA)) {
            EXPECT_EQ(found.ratioA, c.ratioA);
            EXPECT_EQ(found.ratioB, c.ratioB);
        }
    }
    const LineIntersection beyond =
        IntersectLines({0, 0}, {4, 0}, ExtendCurveAtEnd, {5, 1}, {5, 2}, ExtendTangentAtStart, {});
    EXPECT_EQ(beyond.point, (WKSPoint{5, 0}));
    EXPECT_EQ(beyond.ratioB, -1);

    // Without any length there is no tolerance either.
    EXPECT_EQ(IntersectLines({1, 2}, {1, 2}, 0, {1, 2}, {1, 2}, 0, {}).word, 0xC000000u);
    constexpr uint32_t kEndless = ExtendBothCurves;
    // The empty end leaves no finite ratio. Endless extensions would let it through, so this rests
    // on the check for finite values.
    EXPECT_EQ(IntersectLines({0, 0}, kEmptyPoint, kEndless, {1, 1}, {2, 3}, kEndless, {}).word, 0u);
}

// The third row spans 3 across and 4 up, giving 5. The last two rows swap the segments, so that
// onA and onB have to swap as well. The overlap answers (2, 0), taken from its ratio on the first
// segment.
TEST(LineKernels, DistanceOfSegments) {
    // clang-format off
    const struct { WKSPoint a0, a1, b0, b1; double distance; WKSPoint onA, onB; } cases[] = {
        {{0, 0}, {2, 0}, {1, -1}, {1, 1}, 0, {1, 0}, {1, 0}},
        {{0, 0}, {2, 0}, {1, 0}, {3, 0}, 0, {2, 0}, {2, 0}},
        {{0, 0}, {2, 0}, {5, 4}, {9, 9}, 5, {2, 0}, {5, 4}},
        {{0, 0}, {2, 0}, {1, 3}, {1, 9}, 3, {1, 0}, {1, 3}},
        {{1, 3}, {1, 9}, {0, 0}, {2, 0}, 3, {1, 3}, {1, 0}},
    };
    // clang-format on
    for (const auto& c : cases) {
        const SegmentDistance found = DistanceLineSegments(c.a0, c.a1, c.b0, c.b1, {});
        EXPECT_EQ(found.distance, c.distance);
        EXPECT_EQ(found.onA, c.onA);
        EXPECT_EQ(found.onB, c.onB);
    }
    // A long line that ends just before a very short one.
    const WKSPoint far{332289.130854992, 5042520.772573340}, end{342999.999986880, 5033000.000011662};
    const SegmentDistance apart =
        DistanceLineSegments(far, end, {343000, 5033000}, {342999.999984306, 5033000.000007865}, XY(0));
    // Coordinates near five million are about 1e-9 apart, so the margin leaves room for rounding
    // but not for an answer of 0.
    EXPECT_NEAR(apart.distance, 4.5e-6, 1e-7);
}

TEST(LineKernels, OrderInASweep) {
    const Tolerances t = XY(0.001);
    EXPECT_EQ(LineYAtX({0, 0}, {0, 5}, {0, 3}, t), INFINITY);
    // The slope is gentle, so the height of p, 9, plays no part: halfway along x the line stands
    // at 1.
    EXPECT_EQ(LineYAtX({0, 0}, {4, 2}, {2, 9}, t), 1);
    EXPECT_EQ(LineYAtX({0, 0}, {1, 1000}, {0.5005, 500}, t), 500);  // on the line, although 0.5 below it

    const struct {
        const char* name;
        WKSPoint a0, a1, b0, b1;
        // Rows where both start together are told apart by their far ends, and rows that end
        // together by their starts. Following gives -2 also between uprights, where b ends at the
        // height at which a begins.
        int order;
    } cases[] = {
        {"above", {0, 2}, {4, 2}, {0, 0}, {4, 1}, 1},
        {"below", {1, 0}, {2, 0}, {0, 1}, {4, 1}, -1},
        {"it follows", {4, 1}, {6, 3}, {0, 0}, {4, 1}, -2},
        {"from a common start, above", {0, 0}, {4, 4}, {0, 0}, {4, 1}, 1},
        {"they end together", {0, 0}, {4, 4}, {0, 2}, {4, 4}, -1},
        {"upright above", {2, 5}, {2, 8}, {0, 0}, {4, 1}, 1},
        {"upright from the line up", {2, 0}, {2, 8}, {0, 0}, {4, 0}, 1},
        {"both upright, below", {2, 0}, {2, 1}, {2, 3}, {2, 4}, -1},
        {"both upright, following", {2, 3}, {2, 5}, {2, 1}, {2, 3}, -2},
        {"level against upright", {2, 2}, {5, 2}, {2, 0}, {2, 4}, -1},
    };
    for (const auto& c : cases) EXPECT_EQ(CompareLinesVertically(c.a0, c.a1, c.b0, c.b1, t), c.order) << c.name;
}

}  // namespace ZEPH
