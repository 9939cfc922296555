/*
 * Outlines traced from raw curves are held against areas that can be worked out by hand. One test
 * draws discs with a pen and also expects no outline where circles touch, coincide or meet in one
 * point. The other writes two rings straight into the curves, with a corner too near to a line.
 */
#include "topology/buffer/OutlineWalk.h"

#include <gtest/gtest.h>

#include "math/base/Rings.h"

namespace ZEPH::topology {
namespace {

using std::numbers::pi;

// Discs of radius 5, whose circles cross in whole numbers.
TEST(OutlineWalk, RoundDiscs) {
    constexpr double kRadius = 5, kTolerance = 1e-3;
    const double disc = 25 * pi;
    // Two circles of radius r at distance d share 2r² acos(d / 2r) - (d / 2) √(4r² - d²). For d =
    // 6 the last term is 3 * 8, for d = 8 it is 4 * 6, so both are 24.
    const double lens6 = 50 * std::acos(0.6) - 24, lens8 = 50 * std::acos(0.8) - 24;  // by the distance of the centres
    // The centres are the corners of a square of 64. Its four quarter discs make up one disc, and
    // half of each of the four lenses lies inside, where it would count twice.
    const double hole = 64 - (disc - 2 * lens8);
    const struct {
        const char* name;
        std::vector<WKSPoint> centres;
        std::vector<double> areas;  // of the rings, counterclockwise ones below zero; none takes an arrangement
    } cases[] = {
        {"two apart", {{0, 0}, {11, 0}}, {disc, disc}},
        {"two that overlap", {{0, 0}, {6, 0}}, {2 * disc - lens6}},
        {"four round a hole", {{0, 0}, {8, 0}, {8, 8}, {0, 8}}, {4 * (disc - lens8) + hole, -hole}},
        {"four that meet in a point", {{0, 0}, {6, 0}, {6, 8}, {0, 8}}, {}},
        {"two that touch", {{0, 0}, {10, 0}}, {}},
        {"the same twice", {{0, 0}, {0, 0}}, {}},
    };
    const BufferStyle style{.arcs = true};
    const ArcSteps steps(kRadius, 1e-6);
    OutlineWalk walk;
    for (const auto& [name, centres, areas] : cases) {
        RawCurves curves;
        BufferPen pen(style, kRadius, steps, OnPlane{kRadius}, curves);
        for (const WKSPoint& centre : centres) pen.Disc(centre);
        const std::optional<Shape> outline = walk.Trace(curves, steps, kTolerance, false, {});
        // With centres 6 by 8 apart, all four circles pass through (3, 4), as half the diagonal is
        // 5.
        ASSERT_EQ(outline.has_value(), !areas.empty()) << name;
        if (!outline) continue;
        ASSERT_EQ(outline->parts.size(), areas.size()) << name;
        for (size_t i = 0; i < areas.size(); ++i) {
            const Part& part = outline->parts[i];
            EXPECT_NEAR(RingArea(std::span(outline->points).subspan(part.first, part.count)), areas[i], 1e-4) << name;
        }
    }
}

// Behind a sharp corner at (0, 0), the end of a short side lies within the tolerance of the line below it.
TEST(OutlineWalk, MovesACornerAwayFromALineBesideIt) {
    constexpr double kTolerance = 1e-3;
    RawCurves curves;
    const std::vector<WKSPoint> rings[] = {{{-10, -10}, {-10, 0}, {10, 0}, {10, -10}},
                                           {{-5, -1}, {-5, 5}, {5, 5}, {0.004, 0.0009}, {-4, -0.9}}};
    for (const std::vector<WKSPoint>& ring : rings) {
        curves.BeginGroup();
        curves.points.insert(curves.points.end(), ring.begin(), ring.end());
        curves.CloseRing();
    }
    OutlineWalk walk;
    const std::optional<Shape> outline = walk.Trace(curves, ArcSteps(1, kTolerance), kTolerance, false, {});
    ASSERT_TRUE(outline);
    EXPECT_TRUE(walk.IsClear());
    // 200 for the rectangle, and 37.5 for what the other ring has above y = 0: a trapezium 5 high,
    // with sides of 5 and 10.
    EXPECT_NEAR(RingArea(outline->points), 237.5, 0.01);
}

}  // namespace
}  // namespace ZEPH::topology
