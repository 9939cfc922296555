/*
 * Checks the measures against shapes whose results can be worked out by hand: a rectangle with a
 * hole, half a disc, a wall seen from above and a bent line. Expected values are exact where the
 * arithmetic allows it.
 */
#include "math/polycurves/PolycurveMeasures.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Clockwise goes up the left side first. The first corner is added again at the end to close the
// ring.
static void AddRectangle(PolycurveData& data, const WKSPoint& lower, const WKSPoint& upper, bool clockwise) {
    data.StartPart();
    const WKSPoint left{lower.x, upper.y}, right{upper.x, lower.y};
    for (const WKSPoint& p : {lower, clockwise ? left : right, upper, clockwise ? right : left, lower}) data.Add(p);
}

// 4 by 2 less 2 by 2 leaves 4, and the outlines add up to 12 + 8 = 20. Products of three
// coordinates this large reach about 1e20, beyond what a double holds exactly, so the exact
// centroid needs the shift to a near origin.
TEST(PolycurveMeasures, HolesTakeAwayFromAreaAndPullTheCentroid) {
    PolycurveData data{.areas = true};
    AddRectangle(data, {4.5e6, 5.5e6}, {4.5e6 + 4, 5.5e6 + 2}, true);
    AddRectangle(data, {4.5e6 + 2, 5.5e6}, {4.5e6 + 4, 5.5e6 + 2}, false);
    const auto [area, centroid] = MeasureArea(data.View());
    EXPECT_EQ(area, 4);
    EXPECT_EQ(centroid, (WKSPoint{4.5e6 + 1, 5.5e6 + 1}));
    EXPECT_EQ(Area(data.View()), 4);
    EXPECT_EQ(AreaOfPart(data.View(), 1), -4);
    EXPECT_EQ(Length(data.View()), 20);
    EXPECT_TRUE(AllPartsClosed(data.View()));
}

TEST(PolycurveMeasures, CurvesCountInFull) {
    // The upper half of a disc about (10, 0), clockwise.
    PolycurveData data{.areas = true};
    data.StartPart();
    data.Add({9, 0});
    data.AddCurve(ArcThrough({9, 0}, {10, 1}, {11, 0}));
    data.ClosePart();
    const double pi = std::numbers::pi;
    const auto [area, centroid] = MeasureArea(data.View());
    EXPECT_NEAR(area, pi / 2, 1e-15);
    EXPECT_NEAR(centroid.x, 10, 1e-14);
    EXPECT_NEAR(centroid.y, 4 / (3 * pi), 1e-15);
    EXPECT_NEAR(Area(data.View()), pi / 2, 1e-15);
    // The arc gives pi and the closing diameter 2. The chords alone enclose nothing, so the whole
    // area comes from the curve.
    EXPECT_NEAR(Length(data.View()), pi + 2, 1e-15);
    EXPECT_EQ(EnvelopeOf(data.View()), (WKSEnvelope{9, 0, 11, 1}));
}

TEST(PolycurveMeasures, CentroidOfAWallLiesInItsMiddle) {
    // Seen from above: two triangles, which nearly cancel out.
    PolycurveData data{.areas = true};
    data.StartPart();
    for (const WKSPoint& p : {WKSPoint{0, 0}, {0, 0.002}, {10, 0}, {10, 0.001999}, {0, 0}}) data.Add(p);
    const auto [area, centroid] = MeasureArea(data.View());
    EXPECT_NEAR(area, 5e-6, 1e-12);
    // Area moments alone would put x near -6660, far outside the wall, so this value comes from
    // the centroid of the lines.
    EXPECT_NEAR(centroid.x, 5, 1e-3);
    EXPECT_NEAR(centroid.y, 0.001, 1e-6);
}

TEST(PolycurveMeasures, LinesWeighByTheirLength) {
    PolycurveData data;
    data.StartPart();
    for (const WKSPoint& p : {WKSPoint{0, 0}, {4, 0}, {4, 4}}) data.Add(p);
    // Both lines have length 4, with middles (2, 0) and (4, 2): (8 + 16) / 8 = 3 and (0 + 8) / 8 =
    // 1.
    EXPECT_EQ(CentroidOfLines(data.View()), (WKSPoint{3, 1}));
    EXPECT_FALSE(AllPartsClosed(data.View()));
}

}  // namespace ZEPH
