/*
 * Checks the rectangle functions, mostly with tables of cases around one box and with results
 * compared exactly. The boundary cases go from a point to a distance and back again, so that the
 * functions have to agree with each other and not just with the table. Empty points, inverted
 * boxes and missing heights have cases of their own.
 */
#include "math/base/Envelopes.h"

#include <gtest/gtest.h>

#include "zeph/Operators.h"

namespace ZEPH {

// Width and height differ, so a mix-up of the two changes the distances along the boundary. A full
// turn is 60.
static const WKSEnvelope kBox{0, 0, 10, 20};

TEST(Envelopes, ExtentOfPoints) {
    using Points = std::vector<WKSPoint>;
    EXPECT_EQ(EnvelopeOf(Points{{3, 4}, {1, 9}, {2, -5}}), (WKSEnvelope{1, -5, 3, 9}));
    // The 9 belongs to a point without x and must not raise yMax, as it would if each axis were
    // taken by itself.
    EXPECT_EQ(EnvelopeOf(Points{{3, 4}, {kNoValue, 9}, {2, kNoValue}, {2, 5}}), (WKSEnvelope{2, 4, 3, 5}));
    EXPECT_TRUE(IsEmpty(EnvelopeOf(Points{})));
    // Three points go both ways through the function: a pair and one left over.
    EXPECT_TRUE(IsEmpty(EnvelopeOf(Points{kEmptyPoint, kEmptyPoint, kEmptyPoint})));
    EXPECT_EQ(Union(kEmptyEnvelope, kBox), kBox);
}

TEST(Envelopes, Relations) {
    const struct {
        const char* name;
        WKSEnvelope other;
        bool isApart, touches, overlaps;
        uint32_t sidesExceeded;  // by the other
    } cases[] = {
        {"inside", {1, 1, 2, 2}, false, false, false, 0},
        {"around", {-1, -1, 12, 22}, false, false, false, 15},
        {"equal", kBox, false, false, false, 0},
        {"across the left side", {-1, 1, 2, 2}, false, false, true, 1},
        {"a common side", {10, 0, 12, 20}, false, true, false, 4},
        {"a common corner", {10, 20, 12, 22}, false, true, false, 6},
        {"a line within", {5, 1, 5, 9}, false, false, false, 0},
        {"a line on the side", {0, 1, 0, 9}, false, true, false, 0},
        {"apart", {11, 0, 12, 20}, true, false, false, 4},
        {"shrunk below nothing", Expanded({4, 4, 6, 6}, -1.5), true, false, false, 0},
        {"empty", kEmptyEnvelope, true, false, false, 15},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(Touches(kBox, c.other), c.touches);
        EXPECT_EQ(Overlaps(kBox, c.other), c.overlaps);
        // Here the other is the box and kBox the window, the reverse of the calls above.
        EXPECT_EQ(SidesExceeded(c.other, kBox), c.sidesExceeded);
        // Shrinking by 1.5 turns 4..6 into 5.5..4.5. Such a box exceeds no side by its numbers,
        // yet it has nothing in common with kBox.
        EXPECT_EQ(IsEmpty(Intersection(kBox, c.other)), c.isApart);
    }
}

TEST(Envelopes, BoundaryRunsClockwiseFromTheLowerLeft) {
    // clang-format off
    const struct { WKSPoint point, onBoundary; double distance; int side; } cases[] = {
        {{0, 0}, {0, 0}, 0, 0},       {{-3, 5}, {0, 5}, 5, 0},    {{0, 20}, {0, 20}, 20, 1},
        {{4, 18}, {4, 20}, 24, 1},    {{10, 20}, {10, 20}, 30, 2}, {{9, 5}, {10, 5}, 45, 2},
        {{10, 0}, {10, 0}, 50, 3},    {{4, 1}, {4, 0}, 56, 3},    {{12, 25}, {10, 20}, 30, 2},
    };
    // clang-format on
    for (const auto& c : cases) {
        EXPECT_EQ(ProjectToBoundary(kBox, c.point), c.onBoundary);
        EXPECT_EQ(BoundaryDistance(kBox, c.point), c.distance);
        // Starts from the distance alone, so both directions must put the start of each side at
        // the same place.
        const BoundaryPoint there = BoundaryPointAt(kBox, c.distance);
        EXPECT_EQ(there.point, c.onBoundary);
        EXPECT_EQ(there.side, c.side);
    }
    EXPECT_EQ(BoundaryPointAt(kBox, 60).point, (WKSPoint{0, 0}));
    // -4 + 60 = 56, which is 6 along the bottom side, counted from x = 10.
    EXPECT_EQ(BoundaryPointAt(kBox, -4).point, (WKSPoint{4, 0}));
    const std::vector<WKSPoint> densified{{0, 0}, {0, 10}, {0, 20}, {10, 20}, {10, 10}, {10, 0}, {0, 0}};
    EXPECT_EQ(Densify(kBox, 1, 2), densified);
}

TEST(Envelopes, HitTest) {
    // Every finite distance is less, so the radius rules out no candidate.
    const double any = std::numeric_limits<double>::infinity();
    // clang-format off
    const struct { uint32_t parts; WKSPoint p, hit; int index; } cases[] = {
        {HitBoundary, {5, 1}, {5, 0}, 0},                {HitBoundary, {-3, 5}, {0, 5}, 1},
        {HitBoundary, {5, 30}, {5, 20}, 2},              {HitBoundary | HitVertex, {11, 5}, {10, 5}, 3},
        {HitVertex, {9, 19}, {10, 20}, 2},               {HitVertex, {5, 10}, {0, 0}, 0},
        {HitMidpoint | HitVertex, {5, 19}, {5, 20}, 2},  {HitCentroid, {0, 0}, {5, 10}, 0},
    };
    // clang-format on
    for (const auto& c : cases) {
        const auto hit = HitTest(kBox, c.p, any, c.parts);
        ASSERT_TRUE(hit);
        EXPECT_EQ(hit->point, c.hit);
        // (5, 10) is equally far from all four corners, where the first one, 0, is expected.
        EXPECT_EQ(hit->index, c.index);
        EXPECT_FALSE(HitTest(kBox, c.p, Distance(c.p, c.hit), c.parts));  // the radius itself is too far
    }
    // The distance to an empty point is NaN, which is not less than even an infinite radius.
    EXPECT_FALSE(HitTest(kBox, kEmptyPoint, any, HitBoundary));
}

TEST(Envelopes, Distance) {
    // 3 beyond the right side and 4 above the top.
    EXPECT_EQ(Distance(kBox, WKSPoint{13, 24}), 5);
    EXPECT_EQ(Distance(kBox, WKSPoint{3, 4}), 0);
    EXPECT_FALSE(HasValue(Distance(kBox, kEmptyPoint)));
    // The gaps are 2 in x, 0 in y and 3 in z.
    EXPECT_EQ(Distance(WithHeights(kBox, 0, 1), {12, 0, 4, 13, 1, 5}), std::sqrt(13));
}

TEST(Envelopes, CombineUnitesWhatWastesLeast) {
    const std::vector<WKSEnvelope> apart{{0, 0, 1, 1}, {1, 0, 2, 1}, {9, 0, 10, 1}};
    std::vector<WKSEnvelope> envelopes = apart;
    Combine(envelopes, 10, 0, 3);  // the first two waste nothing
    // Three are allowed, so it is not the count that unites the pair but its waste of 0, which is
    // within 0 * 10. The next waste would be 7, so two stay.
    EXPECT_EQ(envelopes, (std::vector<WKSEnvelope>{{0, 0, 2, 1}, {9, 0, 10, 1}}));
    // Now the count forces the union in spite of that waste.
    Combine(envelopes, 10, 0, 1);
    EXPECT_EQ(envelopes, (std::vector<WKSEnvelope>{{0, 0, 10, 1}}));
}

TEST(Envelopes, MissingHeightsDoNotMakeABoxEmpty) {
    const WKSEnvelopeZ flat = WithHeights(kBox, kNoValue, kNoValue);
    // The known heights 1 and 2 replace the missing ones.
    EXPECT_EQ(Union(flat, {0, 0, 1, 30, 30, 2}), (WKSEnvelopeZ{0, 0, 1, 30, 30, 2}));
    EXPECT_TRUE(IsEmpty(Intersection({0, 0, 0, 1, 1, 1}, {0, 0, 2, 1, 1, 3})));
    // 6 is 4 + 2: corner 2 of the plane, the upper right, at zMax.
    EXPECT_EQ(Corner(WKSEnvelopeZ{0, 0, 0, 1, 2, 3}, 6), (WKSPointZ{1, 2, 3}));
}

}  // namespace ZEPH
