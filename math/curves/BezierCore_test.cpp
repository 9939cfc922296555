/*
 * Holds the cubic curve to answers worked out by hand where there are such, and to dense samples
 * or a round trip where there are not. A bow and an S serve most tests, and tables of named cases
 * add degenerate curves: cusps, points, controls that coincide. Parameters and ratios of length
 * are different scales, with RatioAt and ParameterAt leading between them. Where a tolerance is in
 * force it is 0.001, and inputs 0.0005 off show its effect.
 */
#include "math/curves/BezierCore.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>
#include <vector>

#include "math/curves/BezierBends.h"
#include "math/curves/CurvePositions.h"

namespace ZEPH {

static Tolerances InForce(double xy) { return {.xy = xy, .xyInForce = true}; }

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Symmetric, and as high as 3/4 of its controls.
static constexpr BezierCore kBow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};
// Symmetric about (5, 0). It sets out and arrives along (4, 6), so its net turn is zero although
// it swings about 101 degrees to the right and back.
static constexpr BezierCore kS{{0, 0}, {4, 6}, {6, -6}, {10, 0}};

// There and back again is x = 12t(1 - t): it gets to 3, not to its controls at 4, so its length is
// 6 though its ends coincide.
TEST(BezierCore, Lengths) {
    const struct {
        const char* name;
        BezierCore curve;
        double length;
    } cases[] = {
        // By integration with forty digits.
        {"a bow", kBow, 12.8792799701180573},
        {"an S", kS, 12.5672803299477549},
        {"a loop", {{0, 0}, {12, 8}, {-2, 8}, {10, 0}}, 16.8579935136593549},
        {"a cusp", {{0, 0}, {10, 10}, {0, 10}, {10, 0}}, 18.2842712474619010},
        {"nearly a cusp", {{0, 0}, {10.001, 10}, {0, 10}, {10, 0}}, 18.2844000378837823},
        {"a line that starts slowly", {{0, 0}, {0, 0}, {3, 4}, {3, 4}}, 5},
        {"there and back again", {{0, 0}, {4, 0}, {4, 0}, {0, 0}}, 6},
        {"a point", {{1, 1}, {1, 1}, {1, 1}, {1, 1}}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The allowance is relative, so the point's length must come out as exactly 0.
        EXPECT_NEAR(c.curve.Length(), c.length, 1e-13 * c.length);
        for (const double ratio : {0.0, 1e-6, 0.3, 0.5, 0.999, 1.0}) {
            const double parameter = c.curve.ParameterAt(ratio);
            // This holds for the point too: even without any length, a ratio must survive the
            // round trip.
            EXPECT_NEAR(c.curve.RatioAt(parameter), ratio, 1e-14);
            EXPECT_NEAR(c.curve.Length(0, parameter) + c.curve.Length(parameter, 1), c.length, 1e-13 * c.length);
        }
    }
}

// Against a fine polygon.
TEST(BezierCore, Measures) {
    for (const BezierCore& curve : {kBow, kS, BezierCore{{3, 1}, {12, 8}, {-2, 8}, {10, 0}}}) {
        ChordMoments sum;
        WKSEnvelope extent = EnvelopeOf(curve.from, curve.to);
        constexpr int kLines = 20000;
        for (int i = 0; i < kLines; ++i) {
            const WKSPoint a = curve.PointAt(1.0 * i / kLines) - curve.from,
                           b = curve.PointAt((i + 1.0) / kLines) - curve.from;
            // Triangles fanned out from the start add up to the area between curve and chord. The
            // minus sign makes it positive where the curve passes over its chord from left to
            // right: the bow has +24.
            const double area = -Cross(a, b) / 2;
            sum.area += area;
            sum.x += area * (curve.from.x + (a.x + b.x) / 3);
            sum.y += area * (curve.from.y + (a.y + b.y) / 3);
            extent = Union(extent, b + curve.from);
        }
        const ChordMoments moments = curve.Moments();
        EXPECT_NEAR(moments.area, sum.area, 1e-6);
        EXPECT_NEAR(moments.x, sum.x, 1e-5);
        EXPECT_NEAR(moments.y, sum.y, 1e-5);
        const WKSEnvelope own = curve.Envelope();
        // Checked both ways, so the envelope must be tight: the bow's top is at 3 while its
        // controls are at 4. The second margin is wider because samples can fall just beside a
        // turn.
        EXPECT_TRUE(Contains(Expanded(own, 1e-12), extent) && Contains(Expanded(extent, 1e-6), own));
    }
}

TEST(BezierCore, RunsOnBeyondItsEnds) {
    const BezierCore cubic{{0, 0}, {1, 0}, {2, 0}, {3, 1}};  // x = 3t, y = t^3
    // Outside 0 to 1 the same polynomial is evaluated, without holding the point back at an end as
    // Nearest does.
    EXPECT_EQ(cubic.PointAt(2), (WKSPoint{6, 8}));
    EXPECT_EQ(cubic.PointAt(-1), (WKSPoint{-3, -1}));
    EXPECT_EQ(cubic.VelocityAt(2), (WKSPoint{3, 12}));
}

// Where the velocity is zero, the direction comes from higher derivatives. At the cusp the curve
// arrives going up, and the direction wanted is that of leaving, down. Right turns have negative
// curvature: at the bow's top the velocity is (15, 0) and the acceleration (0, -24), so -360 /
// 15^3 = -8/75.
TEST(BezierCore, DirectionsWhereItStandsStill) {
    const struct {
        const char* name;
        BezierCore curve;
        double parameter;
        WKSPoint direction;
        double curvature;
    } cases[] = {
        {"at the top", kBow, 0.5, {1, 0}, -8 / 75.0},
        {"a control on the start", {{0, 0}, {0, 0}, {3, 4}, {9, 9}}, 0, {0.6, 0.8}, -kInfinity},
        {"both controls on the start", {{0, 0}, {0, 0}, {0, 0}, {3, 4}}, 0, {0.6, 0.8}, 0},
        {"a control on the end", {{0, 0}, {3, 4}, {9, 4}, {9, 4}}, 1, {1, 0}, -kInfinity},
        {"a cusp", {{0, 0}, {10, 10}, {0, 10}, {10, 0}}, 0.5, {0, -1}, kInfinity},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_LE(Distance(c.curve.DirectionAt(c.parameter), c.direction), 1e-15);
        EXPECT_DOUBLE_EQ(c.curve.CurvatureAt(c.parameter), c.curvature);
    }
}

// Right is meant looking along the curve, so it is the side under the bow. On a tangent the
// parameter grows by distance over length: (11, -3) has its foot 3 past the end, at 1 + 3 / 12.88.
// In the last row the parameter is drawn to the end, but the distance stays that to the curve,
// about 30 * (0.0005 / 12)^2.
TEST(BezierCore, NearestPointPairs) {
    const struct {
        const char* name;
        WKSPoint p;
        uint32_t extension;
        double parameter, distance;
        bool right;
    } cases[] = {
        {"over the top", {5, 5}, ExtendNowhere, 0.5, 2, false},
        {"under it", {5, 1}, ExtendNowhere, 0.5, 2, true},
        {"behind the start", {-1, -1}, ExtendNowhere, 0, std::sqrt(2), false},
        {"back along the tangent", {-1, -1}, ExtendTangentAtStart, -1 / kBow.Length(), 1, false},
        {"on along the tangent", {11, -3}, ExtendBothTangents, 1 + 3 / kBow.Length(), 1, false},
        {"within the tolerance of the end", {10, 0.0005}, ExtendNowhere, 1, 5.20862259926e-8, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const NearestPosition nearest = kBow.Nearest(c.p, c.extension, InForce(0.001));
        EXPECT_NEAR(nearest.parameter, c.parameter, 1e-14);
        EXPECT_NEAR(nearest.distance, c.distance, 1e-14);
        EXPECT_EQ(nearest.right, c.right);
    }

    // Whatever the curve, no sample of it is nearer.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> position(0, 10);
    const auto point = [&] { return WKSPoint{position(random), position(random)}; };
    for (int i = 0; i < 3000; ++i) {
        const BezierCore curve{point(), point(), point(), point()};
        const WKSPoint p = point();
        const NearestPosition nearest = curve.Nearest(p, ExtendNowhere, {});
        EXPECT_NEAR(Distance(p, curve.PointAt(nearest.parameter)), nearest.distance, 1e-14);
        // The seed is fixed, so the index printed on failure leads back to the same curve.
        for (int k = 0; k <= 100; ++k) ASSERT_LE(nearest.distance, Distance(p, curve.PointAt(k / 100.0)) + 1e-14) << i;
        for (int k = 0; k < curve.TangentsFrom(p, {}).count; ++k) {
            const SegmentPosition& tangent = curve.TangentsFrom(p, {}).positions[k];
            // The cross product of unit vectors is the sine of their angle, so the tangent may
            // point either way.
            ASSERT_NEAR(Cross(Unit(tangent.point - p), curve.DirectionAt(tangent.parameter)), 0, 1e-9) << i;
        }
    }
}

// At (5, 3.0005) there are strictly two tangents, touching near 0.4935 and 0.5065. Within the
// tolerance they count as one, at the top.
TEST(BezierCore, TangentsFromAPoint) {
    // The tangent at t = 1/4 runs from (25/16, 9/4) along (15, 8).
    const struct {
        const char* name;
        WKSPoint p;
        std::vector<double> parameters;
    } cases[] = {
        {"over the top", {5, 49 / 12.0}, {0.25, 0.75}},
        {"under it", {5, 1}, {}},
        {"on its top", {5, 3}, {0.5}},
        {"a little beside its top", {5, 3.0005}, {0.5}},
        {"on the tangent at its start", {0, -2}, {0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const TangentPoints tangents = kBow.TangentsFrom(c.p, InForce(0.001));
        ASSERT_EQ(tangents.count, static_cast<int>(c.parameters.size()));
        for (int i = 0; i < tangents.count; ++i) EXPECT_NEAR(tangents.positions[i].parameter, c.parameters[i], 1e-14);
    }
}

TEST(BezierCore, HeightsAtAnX) {
    // Here x = 12t(1 - t) goes out to 3 and back, so 2.25 is met at t = 1/4 and 3/4, and the first
    // gives y = 30/16 - 20/64 = 1.5625.
    const BezierCore hook{{0, 0}, {4, 0}, {4, 10}, {0, 10}};
    // clang-format off
    const struct { const char* name; BezierCore curve; double x, tolerance, y; } cases[] = {
        {"between the ends", kBow, 5, 0.001, 3},
        {"at an end, without a tolerance", kS, 10, kNoValue, 0},
        {"beside it", kBow, 11, 0.001, kInfinity},
        {"the first of two", hook, 2.25, 0.001, 1.5625},
        {"where it only touches", hook, 3.0005, 0.001, 5},
    };
    // clang-format on
    for (const auto& c : cases) {
        const Tolerances tolerances = HasValue(c.tolerance) ? InForce(c.tolerance) : Tolerances{};
        EXPECT_DOUBLE_EQ(c.curve.YAtX({c.x, 0}, tolerances), c.y) << c.name;
    }
}

TEST(BezierCore, PiecesJoin) {
    for (const BezierCore& curve : {kBow, kS}) {
        const SegmentPosition first{0.3, curve.PointAt(0.3)}, second{0.8, curve.PointAt(0.8)};
        const BezierCore piece = curve.Stretch(first, second), back = curve.Stretch(second, first);
        // Ends are compared exactly, because a piece takes them from the positions and does not
        // compute them again.
        EXPECT_TRUE(piece.from == first.point && piece.to == second.point && back.from == second.point);
        for (const double t : {0.1, 0.5, 0.9}) {
            EXPECT_LE(Distance(piece.PointAt(t), curve.PointAt(0.3 + 0.5 * t)), 1e-14);
            EXPECT_LE(Distance(back.PointAt(t), curve.PointAt(0.8 - 0.5 * t)), 1e-14);
        }
        EXPECT_EQ(curve.Stretch({0, curve.from}, {1, curve.to}), curve);
        // Neighbours have their border in opposite directions, also where its end has moved.
        const WKSPoint moved = curve.to + WKSPoint{0.1, 0.2};
        // Both directions must bend alike towards the moved end, or neighbours would no longer
        // share one border.
        const BezierCore there = curve.Stretch({0, curve.from}, {1, moved}),
                         andBack = curve.Stretch({1, moved}, {0, curve.from});
        EXPECT_LE(Distance(there.PointAt(0.3), andBack.PointAt(0.7)), 1e-14);
    }
}

TEST(BezierCore, Settles) {
    const BezierCore chord = BezierCore::Straight({0, 0}, {10, 0}), loop{{0, 0}, {5, 0}, {0, 5}, {0, 0}};
    // No value in changed means that the curve stays as it is. The curve smaller than the
    // tolerance has ends 1.13e-3 apart, but extends only 8e-4 along each axis, and becomes the
    // middle of its ends. The one that nearly closes moves its end onto its start and keeps its
    // controls.
    const struct {
        const char* name;
        BezierCore curve;
        std::optional<BezierCore> changed;
    } cases[] = {
        {"a bow", kBow, {}},
        {"controls in order along the chord", {{0, 0}, {1, 0}, {8, 0}, {10, 0}}, {}},
        {"out of order", {{0, 0}, {8, 0}, {1, 0}, {10, 0}}, chord},
        {"beyond the end", {{0, 0}, {5, 0}, {11, 0}, {10, 0}}, chord},
        {"out of order, but aside", {{0, 0}, {8, 0.01}, {1, 0}, {10, 0}}, {}},
        {"smaller than the tolerance", {{0, 0}, {0, 8e-4}, {8e-4, 0}, {8e-4, 8e-4}}, BezierCore::AtPoint({4e-4, 4e-4})},
        {"out and back along a line", {{0, 0}, {5, 0}, {3, 0}, {0, 0}}, BezierCore::AtPoint({0, 0})},
        {"a closed loop", loop, {}},
        {"one that nearly closes", {{0, 0}, {5, 0}, {0, 5}, {0, 0.0005}}, loop},
    };
    for (const auto& c : cases) {
        BezierCore settled = c.curve;
        settled.Settle(InForce(0.001));
        // Equality takes in the tangent notes as well as the points.
        EXPECT_EQ(settled, c.changed.value_or(c.curve)) << c.name;
    }
}

// Lines take equal steps of the parameter, not of length. The bow is fastest at its top, 15 per
// unit, so a maxLength of 1 takes about 15 lines, although 13 could cover its 12.88. No count
// meets a deviation of 0, so there mostLines decides.
TEST(BezierCore, FollowedByLines) {
    const struct {
        Fineness fineness;
        int least, most;
    } cases[] = {
        {{.maxDeviation = 0.01}, 10, 40},
        {{.maxLength = 1}, 14, 25},
        {{.maxTurn = 0.1}, 30, 80},
        {{}, 1, 1},
        {{.maxDeviation = 1e-12, .mostLines = 100}, 100, 100},
        {{.maxDeviation = 0, .mostLines = 100}, 100, 100},
    };
    for (const auto& c : cases) {
        const int lines = kBow.LineCount(c.fineness);
        EXPECT_TRUE(lines >= c.least && lines <= c.most) << lines;
        // Rows cut short by mostLines cannot promise their deviation and are passed over. The
        // limit below is 0.01 squared.
        for (int i = 0; i < lines && HasValue(c.fineness.maxDeviation) && lines < 100; ++i) {
            const WKSPoint a = kBow.PointAt(1.0 * i / lines), b = kBow.PointAt((i + 1.0) / lines);
            EXPECT_LE(ProjectOnLine(kBow.PointAt((i + 0.5) / lines), a, b).squaredDistance, 1e-4);
        }
    }
    // It turns by 3.54 in all, there and back, and 3.54 / 0.5 = 7.07 takes 8 lines.
    EXPECT_GE(kS.LineCount({.maxTurn = 0.5}), 8);  // although both its ends point the same way
    // The direction flips at the cusp however fine the steps are, so the count must stop at a
    // bound.
    EXPECT_LE((BezierCore{{0, 0}, {10, 10}, {0, 10}, {10, 0}}.LineCount({.maxTurn = 0.01})), 6000);  // a cusp
    // The last two legs are both (1.1, 0.7), so the curvature falls to zero just at the end.
    const BezierCore endsStraight{{0, 0}, {1.4000000000000001, 0.1}, {2.5, 0.79999999999999993}, {3.6, 1.5}};
    EXPECT_EQ(BendsOf(endsStraight).count, 1);  // although rounding puts an inflection just before its end
    EXPECT_NEAR(kBow.FarthestFromLine({0, 0}, {10, 0}, 0, 1).distance, 3, 1e-14);
    // With both points the same, distance is measured from that point: the stretch's ends, about
    // 4.4 away, beat the top at 3.
    EXPECT_NEAR(kBow.FarthestFromLine({5, 0}, {5, 0}, 0.2, 0.8).distance, Distance(kBow.PointAt(0.2), {5, 0}), 1e-14);
}

TEST(BezierCore, AtTheBoundary) {
    const double up = 0.5 - std::sqrt(1 / 12.0);  // where the bow is 2 high: t (1 - t) = 1/6
    // Crossings go clockwise round the window: left side, top, right side, bottom. A touch from
    // within counts twice, as leaving and coming back, but a touch from outside does not count.
    const struct {
        const char* name;
        WKSEnvelope window;
        std::vector<double> parameters;
    } cases[] = {
        {"over the bottom", {-1, 2, 11, 9}, {1 - up, up}},  // round the boundary, not along the curve
        {"all of it within", {-1, -1, 11, 4}, {}},
        {"past it within the tolerance", {-1, 2.9995, 11, 9}, {}},
        {"against the top from within", {-1, -1, 11, 2.9995}, {0.5, 0.5}},
        {"that, between two sides", {1.5625, -1, 8.4375, 3}, {0.25, 0.5, 0.5, 0.75}},
        {"starting on the boundary", {0, -1, 20, 9}, {0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const BoundaryCrossings crossings = kBow.CrossBoundary(c.window, false, InForce(0.001));
        ASSERT_EQ(crossings.count, static_cast<int>(c.parameters.size()));
        for (int i = 0; i < crossings.count; ++i) {
            // Crossings are ratios of length, while the table holds parameters.
            EXPECT_NEAR(crossings.ratios[i], kBow.RatioAt(c.parameters[i]), 1e-14);
        }
    }
}

// The first two windows lie within the bow's envelope, so comparing envelopes would not do. The
// one about all of it has no crossing with the curve and still does not miss it.
TEST(BezierCore, MissesRectangles) {
    const struct {
        const char* name;
        WKSEnvelope window;
        bool misses;
    } cases[] = {
        {"under the bow", {3, 0, 7, 2}, true},
        {"in a corner of its extent", {0, 2.8, 1, 3}, true},
        {"about its top", {4, 2, 6, 4}, false},
        {"about all of it", {-1, -1, 11, 4}, false},
        {"over it within the tolerance", {4, 3.0005, 6, 4}, false},
    };
    for (const auto& c : cases) EXPECT_EQ(Disjoint(c.window, kBow, InForce(0.001)), c.misses) << c.name;
}

TEST(BezierCore, StoredRecords) {
    uint8_t record[BezierCore::kRecordSize];
    kS.WriteRecord(record);
    EXPECT_EQ(BezierCore::FromRecord(kS.from, kS.to, record, {}), kS);
    const double infinite = kInfinity;
    // Copied as bytes, since a double at this offset may not be aligned. One infinite number must
    // make the whole curve empty.
    std::memcpy(record + 12, &infinite, sizeof infinite);
    EXPECT_TRUE(BezierCore::FromRecord(kS.from, kS.to, record, {}).IsEmpty());
}

}  // namespace ZEPH
