/*
 * Checks the fitting by properties of its result, not by stored curves. Lines are written out or
 * sampled from a function, and the curves that come back must be of a plausible number, join end
 * to end, share directions at the joints and stay near the line both ways. Input that gives no
 * curves, and an S at two sizes, are checked apart.
 */
#include "math/curves/BezierFitting.h"

#include <gtest/gtest.h>

#include <numbers>

#include "math/curves/BezierBends.h"

namespace ZEPH {

static Tolerances InForce(double xy) { return {.xy = xy, .xyInForce = true}; }

// Both ends are included, so 12 lines give 13 points, from parameter 0 to exactly 1.
static std::vector<WKSPoint> Along(int lines, WKSPoint (*parameter)(double)) {
    std::vector<WKSPoint> points;
    for (int i = 0; i <= lines; ++i) points.push_back(parameter(1.0 * i / lines));
    return points;
}

static WKSPoint OnCircle(double t) {
    // Maps 1 to angle 0, for the sine of a rounded full turn is not quite zero, and the line
    // counts as closed only when its last point equals its first.
    const double angle = 2 * std::numbers::pi * (t == 1 ? 0 : t);
    return {100 * std::cos(angle), 100 * std::sin(angle)};
}

TEST(BezierFitting, StaysNearTheLine) {
    const struct {
        const char* name;
        std::vector<WKSPoint> line;
        double maxDeviation;
        bool isClosed;
        size_t least, most;
        WKSPoint tip = kEmptyPoint;  // here alone the curves may turn
        // clang-format off
    } cases[] = {
        {"two vertices", {{0, 0}, {9, 3}}, 1, false, 1, 1},
        {"a straight line", Along(100, [](double t) { return WKSPoint{t, 2 * t}; }), 0.1, false, 1, 1},
        {"a circle", Along(1000, OnCircle), 0.1, true, 5, 8},
        {"a wave", Along(500, [](double t) { return WKSPoint{100 * t, 5 * std::sin(20 * t)}; }), 0.05, false, 6, 30},
        {"corners", {{0, 0}, {10, 0}, {10, 10}, {20, 10}, {20, 20}}, 0.5, false, 2, 4},
        {"corners that leave no room", {{0, 0}, {10, 0}, {10, 10}, {20, 10}, {20, 20}}, 0, false, 4, 4},
        {"a short edge among long ones", {{0, 0}, {10, 0}, {10.01, 0.01}, {10, 10}}, 1, false, 1, 3},
        {"there and back", {{0, 0}, {5, 0}, {0, 0}}, 1, false, 2, 2, {5, 0}},
        {"a dead end on the way", {{0, 0}, {100, 10}, {200, 0}, {100, 10}, {0, 100}}, 5, false, 2, 4, {200, 0}},
        {"a hairpin, past whose tip no edge is opposite", {{0, 0}, {50, 3}, {40, 3}, {25, 2}, {0, 1}}, 4, false, 1, 3},
        {"a corner of two vertices close together", {{0, 0}, {10, 0}, {10.4, -0.3}, {20, 20}}, 0.5, false, 3, 3},
        {"a round trip with a dead end", {{0, 0}, {9, 10}, {9, 30}, {9, 10}, {18, 0}, {0, 0}}, 1, true, 2, 5, {9, 30}},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::vector<BezierCore> curves = FitBezierCurves(c.line, c.maxDeviation, c.isClosed, 1000, InForce(1e-6));
        // Stops here on failure: front() and back() below need at least one curve.
        ASSERT_TRUE(curves.size() >= c.least && curves.size() <= c.most) << curves.size();
        EXPECT_TRUE(curves.front().from == c.line.front() && curves.back().to == c.line.back());
        for (size_t i = 1; i < curves.size(); ++i) EXPECT_EQ(curves[i - 1].to, curves[i].from);
        // A deviation of zero leaves the arms no length, so the curves are the edges themselves
        // and meet at corners.
        if (c.maxDeviation > 0) {
            // On a closed line, the first curve also has to continue the last.
            for (size_t i = c.isClosed ? 0 : 1; i < curves.size(); ++i) {
                const BezierCore& before = curves[i == 0 ? curves.size() - 1 : i - 1];
                if (before.to == c.tip) continue;
                EXPECT_LE(Distance(before.DirectionAt(1), curves[i].DirectionAt(0)), 1e-9);
            }
        }
        const auto distance = [](const WKSPoint& p, const auto& segments) {
            double nearest = 1e9;
            for (const auto& segment : segments)
                nearest = std::min(nearest, segment.Nearest(p, ExtendNowhere, {}).distance);
            return nearest;
        };
        std::vector<LineCore> edges;
        for (size_t i = 1; i < c.line.size(); ++i) edges.push_back({c.line[i - 1], c.line[i]});
        // Measured both ways: the vertices alone would not show a curve that swings out between
        // them.
        for (const WKSPoint& vertex : c.line) EXPECT_LE(distance(vertex, curves), c.maxDeviation + 1e-9);
        for (const BezierCore& curve : curves) {
            EXPECT_EQ(SelfCrossingOf(curve).count, 0);
            for (int i = 0; i <= 50; ++i) EXPECT_LE(distance(curve.PointAt(i / 50.0), edges), c.maxDeviation + 1e-9);
        }
    }
    const WKSPoint mere[] = {{0, 0}, {0, 0}};
    EXPECT_TRUE(FitBezierCurves(mere, 1, false, 10, InForce(1e-6)).empty());
    // The wave takes at least 6 curves; with 3 allowed, nothing comes back rather than a part of
    // the way.
    EXPECT_TRUE(FitBezierCurves(cases[3].line, 0.05, false, 3, InForce(1e-6)).empty());
}

// The same S at two sizes: the small one bends with a radius below 1.
TEST(BezierFitting, SharpBendsOfAnSAreCurvesOfTheirOwn) {
    for (const auto& [size, isOne] : {std::pair{100.0, true}, {0.1, false}}) {
        // The bends lie at t = 0.21 and 0.79, where the curvature is 3.46 divided by the size:
        // 0.035 at size 100, but 35 at size 0.1, beyond the limit of 1 for an S. The deviation
        // grows with the size, so it does not tell the two apart.
        std::vector<WKSPoint> line = Along(12, [](double t) { return WKSPoint{t, t * (1 - t) * (1 - 2 * t)}; });
        for (WKSPoint& p : line) p = size * p;
        EXPECT_EQ(FitBezierCurves(line, size / 10, false, 10, InForce(1e-6)).size() == 1, isOne) << size;
    }
}

}  // namespace ZEPH
