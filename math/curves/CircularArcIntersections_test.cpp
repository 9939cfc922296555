/*
 * These tests pin down how circular arcs meet lines, boxes and one another, with hand-computed
 * tables for the clear cases and random input for the rest. The tables build arcs from angles or
 * chords, run one query and compare points, parameters, counts and flags. A separate test checks
 * the closed forms against fine polylines of the same arcs, and the last one feeds extreme numbers
 * to check that calls return and counts stay bounded. The tests share no state apart from the
 * small tolerance helper, and the random ones use fixed seeds.
 */
#include <gtest/gtest.h>

#include <limits>
#include <random>
#include <vector>

#include "math/curves/CircularArcCore.h"

namespace ZEPH {

using std::numbers::pi;

// Sets the flag along with the value, so that a test can choose between a tolerance in force and a
// default-made Tolerances without it.
static Tolerances InForce(double xy) {
    Tolerances tolerances;
    tolerances.xy = xy;
    tolerances.xyInForce = true;
    return tolerances;
}

TEST(CircularArcIntersections, Lines) {
    // Runs counterclockwise from (5, 0) over (0, 5) to (-5, 0), so a parameter on it is the angle
    // divided by pi: (4, 3) lies at asin(0.6) / pi, about 0.205.
    const CircularArcCore upper = ArcOfAngles({0, 0}, 5, 0, pi);
    const struct {
        const char* name;
        LineCore line;
        // Extensions let parameters leave the range 0 to 1. On the circle beyond the end, (4, -3)
        // has 2 - asin(0.6) / pi, about 1.795. A tangent is measured in lengths of the arc: 3 down
        // from (5, 0), with an arc of length 5 * pi, gives -3 / (5 * pi), about -0.19.
        uint32_t extension, arcExtension;
        // Compared index by index, so the order of the points is part of what is expected.
        std::vector<SegmentIntersection> expected;
        // clang-format off
    } cases[] = {
        {"through the arc", {{-6, 3}, {6, 3}}, ExtendNowhere, ExtendNowhere,
         {{{-4, 3}, 1 / 6.0, 1 - std::asin(0.6) / pi, false}, {{4, 3}, 5 / 6.0, std::asin(0.6) / pi, false}}},
        {"from end to end", {{5, 0}, {-5, 0}}, ExtendNowhere, ExtendNowhere, {{{5, 0}, 0, 0, false}, {{-5, 0}, 1, 1, false}}},
        {"past the top", {{-6, 5}, {6, 5}}, ExtendNowhere, ExtendNowhere, {{{0, 5}, 0.5, 0.5, true}}},
        {"past it within the tolerance", {{-6, 5.0005}, {6, 5.0005}}, ExtendNowhere, ExtendNowhere, {{{0, 5.0005}, 0.5, 0.5, true}}},
        {"on along the tangent", {{-5, 0}, {-5, -9}}, ExtendNowhere, ExtendNowhere, {{{-5, 0}, 0, 1, true}}},
        {"ends on the arc", {{0, 9}, {3, 4.0005}}, ExtendNowhere, ExtendNowhere, {{{3, 4}, 1, std::asin(0.8) / pi, false}}},
        {"stops before it", {{0, 9}, {3, 4.1}}, ExtendNowhere, ExtendNowhere, {}},
        {"below it", {{-6, -3}, {6, -3}}, ExtendNowhere, ExtendNowhere, {}},
        {"crosses once at a shallow angle, and ends close by", {{-2, 4.99}, {-0.31, 4.99}}, ExtendNowhere, ExtendNowhere,
         {{{-0.31607, 4.99}, 0.99641, 0.52014, false}}},
        {"below it, but the circle runs on", {{0, -3}, {6, -3}}, ExtendNowhere, ExtendCurveAtEnd,
         {{{4, -3}, 2 / 3.0, 2 - std::asin(0.6) / pi, false}}},
        {"below it, where its tangents run", {{-6, -3}, {6, -3}}, ExtendNowhere, ExtendBothTangents,
         {{{5, -3}, 11 / 12.0, -3 / (5 * pi), false}, {{-5, -3}, 1 / 12.0, 1 + 3 / (5 * pi), false}}},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const SegmentIntersections found = Intersect(c.line, c.extension, upper, c.arcExtension, InForce(0.001));
        // Must stop the test on a mismatch, because the loop below indexes the found points by the
        // expected size.
        ASSERT_EQ(found.Count(), static_cast<int>(c.expected.size()));
        for (size_t i = 0; i < c.expected.size(); ++i) {
            const SegmentIntersection &intersection = found.Found()[i], &expected = c.expected[i];
            // Leaves room for the 0.0005 by which some lines miss the arc, so a point on either
            // curve passes. It is still strict enough for the shallow crossing: the line's end at
            // x = -0.31 is also within tolerance of the arc, but 0.006 from the crossing, so
            // reporting that end instead would fail.
            EXPECT_LE(Distance(intersection.point, expected.point), 0.0006);
            EXPECT_NEAR(intersection.parameterA, expected.parameterA, 1e-4);
            EXPECT_NEAR(intersection.parameterB, expected.parameterB, 1e-4);
            EXPECT_EQ(intersection.touches, expected.touches);
        }
    }
}

TEST(CircularArcIntersections, Arcs) {
    // The full circle starts at angle 1, which matters where arcs share a circle: its start then
    // counts as an end of the overlap. With the upper half that makes three points, at angles 0, 1
    // and pi.
    const CircularArcCore upper = ArcOfAngles({0, 0}, 5, 0, pi), full = ArcOfAngles({0, 0}, 5, 1, 2 * pi);
    const struct {
        const char* name;
        CircularArcCore a, b;
        int count, touches;
        // The two flags are independent: the halves of a circle have the same carrier but share no
        // stretch. Where arcs do overlap, the points found are the ends of the shared part; angles
        // 0 to 2 against 3 down to 1 share 1 to 2, hence two touches.
        bool overlap, sameCarrier;
    } cases[] = {
        {"crossing twice", upper, ArcOfAngles({0, 5}, 5, 0, -pi), 2, 0, false, false},
        {"side by side", upper, ArcOfAngles({10, 0}, 5, 0, pi), 1, 1, false, false},
        {"one within the other", full, ArcOfAngles({0, 2}, 3, 0, 2 * pi), 1, 1, false, false},
        {"passing close by within it", full, ArcOfAngles({0, 0.9995}, 4, 0, 2 * pi), 1, 1, false, false},
        {"reaching a little way into it", full, ArcOfAngles({8.9995, 0}, 4, 0, 2 * pi), 1, 1, false, false},
        {"almost the same circle", full, ArcOfAngles({0.0015, 0}, 5, 0, 2 * pi), 2, 0, false, false},
        {"side by side where both start, across each other on the far side", ArcOfAngles({0, 0}, 5, pi / 2, 2 * pi),
         ArcOfAngles({0.06, 0.0003}, 5, pi / 2, 2 * pi), 3, 2, true, true},
        {"about one centre", full, ArcOfAngles({0, 0}, 4, 0, 2 * pi), 0, 0, false, false},
        {"both halves of a circle", upper, ArcOfAngles({0, 0}, 5, pi, pi), 2, 0, false, true},
        {"one after the other", ArcOfAngles({0, 0}, 5, 0, 1), ArcOfAngles({0, 0}, 5, 1, 1), 1, 0, false, true},
        {"running together for a while", ArcOfAngles({0, 0}, 5, 0, 2), ArcOfAngles({0, 0}, 5, 3, -2), 2, 2, true, true},
        {"the same twice", upper, upper, 2, 2, true, true},
        {"the same circle", full, ArcOfAngles({0, 0}, 5, 2, -2 * pi), 2, 2, true, true},
        {"part of a circle", full, upper, 3, 3, true, true},
        {"a point on it", full, PointArc({0, 5}, 0, 1), 1, 1, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Counts and flags must not depend on which arc comes first. The order of the points may,
        // so it is not compared here.
        for (const bool exchanged : {false, true}) {
            const SegmentIntersections found =
                Intersect(exchanged ? c.b : c.a, 0, exchanged ? c.a : c.b, 0, InForce(0.001));
            int touches = 0;
            for (const SegmentIntersection& intersection : found.Found()) {
                touches += intersection.touches;
                // Checked against the arcs themselves and not their full circles, so a point
                // beyond an end fails even if it lies on both circles.
                for (const CircularArcCore& arc : {c.a, c.b})
                    EXPECT_LE(arc.Nearest(intersection.point, ExtendNowhere, {}).distance, 0.001);
            }
            EXPECT_EQ(found.Count(), c.count);
            EXPECT_EQ(touches, c.touches);
            EXPECT_EQ(found.overlap, c.overlap);
            EXPECT_EQ(found.sameCarrier, c.sameCarrier);
        }
    }
}

TEST(CircularArcIntersections, ThePointToTheLeftComesFirst) {
    // The centres are 6 apart, so the circles cross at x = 3 and y = 4 or -4, since 3, 4 and 5
    // make a right triangle. Left is seen when looking from the first centre to the second, so
    // exchanging the arcs swaps the points.
    const CircularArcCore a = ArcOfAngles({0, 0}, 5, 0, 2 * pi), b = ArcOfAngles({6, 0}, 5, 0, 2 * pi);
    EXPECT_LE(Distance(Intersect(a, 0, b, 0, {}).Found()[0].point, {3, 4}), 1e-14);
    EXPECT_LE(Distance(Intersect(b, 0, a, 0, {}).Found()[0].point, {3, -4}), 1e-14);
}

// What lines that follow both closely find, the closed forms find too, and nothing else; from almost straight arcs to
// almost whole circles.
TEST(CircularArcIntersections, AgreeWithFineSubdivision) {
    // The fixed seed repeats the same arcs from run to run, so the index printed with a failure
    // leads back to its pair.
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> position(-1, 1), power(-4, 0);
    const auto arc = [&] {
        // Draws the exponent evenly, not the sweep, so that each power of ten from 2 * pi / 10000
        // up to a whole turn gets a like share. An even draw of sweeps would hardly ever give a
        // nearly straight arc.
        const double sweep = 2 * pi * std::pow(10, power(random));
        return ArcOverChord({position(random), position(random)}, {position(random), position(random)},
                            position(random) < 0 ? sweep : -sweep);
    };
    const auto lines = [](const CircularArcCore& arc) {
        std::vector<LineCore> lines;
        Densify(arc, {.maxDeviation = 1e-5}, [&](const SegmentPosition& p) {
            if (!lines.empty()) lines.back().to = p.point;
            // A position closes the line before it and, short of parameter 1, opens the next,
            // which is a mere point until its end arrives. Three positions thus give two lines,
            // and the last leaves no empty one behind.
            if (p.parameter < 1) lines.push_back({p.point, p.point});
        });
        return lines;
    };
    const Tolerances tolerances = InForce(1e-9);
    int crossings = 0;
    for (int i = 0; i < 1000; ++i) {
        const CircularArcCore a = arc(), b = arc();
        const SegmentIntersections found = Intersect(a, 0, b, 0, tolerances);
        for (const SegmentIntersection& intersection : found.Found()) {
            EXPECT_LE(a.Nearest(intersection.point, 0, {}).distance, 1e-9);
            EXPECT_LE(b.Nearest(intersection.point, 0, {}).distance, 1e-9);
            EXPECT_LE(Distance(a.PointAt(intersection.parameterA), b.PointAt(intersection.parameterB)), 1e-9);
        }
        // The distance has to be exactly 0, not just small, whenever the same tolerances yield an
        // intersection, and must not be 0 otherwise.
        EXPECT_EQ(DistanceBetween(a, b, tolerances).distance == 0, found.Count() > 0);
        for (const LineCore& line : lines(a)) {
            for (const LineCore& other : lines(b)) {
                const SegmentIntersections expected = Intersect(line, 0, other, 0, tolerances);
                const double slant = std::abs(Cross(line.DirectionAt(0), other.DirectionAt(0)));
                // Nearly parallel lines are left out: a tiny deviation moves their crossing far
                // along them, or makes it vanish.
                if (expected.Count() == 0 || slant < 0.05) continue;
                const WKSPoint& p = expected.Found()[0].point;
                const auto isNear = [&](const SegmentIntersection& intersection) {
                    // Either polyline may stray 1e-5 from its arc, and a flat crossing stretches
                    // that error, hence the division: a slant of 0.5 allows 4e-5, and 0.05, the
                    // least that gets here, 4e-4.
                    return Distance(p, intersection.point) < 2e-5 / slant;
                };
                // Near an end the polylines may cross where the arcs just fail to reach each
                // other. The margin exceeds the 4e-4 by which a crossing can be displaced.
                const bool atAnEnd =
                    std::min({Distance(p, a.from), Distance(p, a.to), Distance(p, b.from), Distance(p, b.to)}) < 1e-3;
                EXPECT_TRUE(atAnEnd || std::ranges::any_of(found.Found(), isNear)) << i;
                ++crossings;
            }
        }
    }
    // Guards against an empty success: if few pairs crossed, or the filter above dropped them, the
    // checks in the loop would prove nothing.
    EXPECT_GT(crossings, 200);
}

TEST(CircularArcIntersections, Distances) {
    const CircularArcCore upper = ArcOfAngles({0, 0}, 5, 0, pi);
    const struct {
        LineCore line;
        double distance;
        // The line below the arc is equally far from both of its ends; the pair at the arc's
        // start, (5, 0), is the one expected.
        WKSPoint onLine, onArc;
    } lines[] = {
        {{{-9, 7}, {9, 7}}, 2, {0, 7}, {0, 5}},
        {{{-9, -3}, {9, -3}}, 3, {5, -3}, {5, 0}},
        {{{0, 0}, {0, 4}}, 1, {0, 4}, {0, 5}},
    };
    for (const auto& c : lines) {
        const SegmentDistance found = DistanceBetween(c.line, upper, {});
        EXPECT_NEAR(found.distance, c.distance, 1e-14);
        EXPECT_LE(Distance(found.onA, c.onLine) + Distance(found.onB, c.onArc), 1e-14);
        // The same line as a straight arc, and in second place, has to give the same distance.
        EXPECT_NEAR(DistanceBetween(upper, StraightArc(c.line.from, c.line.to), {}).distance, c.distance, 1e-14);
    }
    const struct {
        // A box counts with its inside: the first one holds the whole arc without its sides
        // meeting it, and is still at distance 0. The last reaches out to (0.6, 0.8), 1 from the
        // centre, which leaves 5 - 1 = 4.
        WKSEnvelope box;
        double distance;
    } boxes[] = {
        {{-9, -9, 9, 9}, 0},
        {{-1, 4, 1, 6}, 0},
        {{-1, 7, 1, 8}, 2},
        {{0, 0, 0.6, 0.8}, 4},
    };
    for (const auto& [box, distance] : boxes) {
        EXPECT_NEAR(DistanceBetween(box, upper, {}).distance, distance, 1e-14);
        EXPECT_EQ(Disjoint(box, upper, {}), distance > 0);
    }
    // The distance between the centres less both radii, as the nearest points, on the line through
    // the centres, lie on both half circles.
    EXPECT_NEAR(DistanceBetween(upper, ArcOfAngles({20, 20}, 5, -pi, pi), {}).distance, std::sqrt(800) - 10, 1e-13);
    // A circle inside the other's: it reaches out to (4, 0), 1 short of the arc's start at (5, 0).
    EXPECT_NEAR(DistanceBetween(ArcOfAngles({1, 0}, 3, 0, 2 * pi), upper, {}).distance, 1, 1e-13);
}

TEST(CircularArcIntersections, OrderFromACommonStart) {
    // Clockwise, so it bulges upwards and leaves its start at half the sweep, 0.5 radians, above
    // the chord. The results below are -1 where the first curve leaves to the right of the second,
    // 1 where it leaves to the left, and 0 where both are the same.
    const CircularArcCore rising = ArcOverChord({0, 0}, {2, 0}, -1);
    const Tolerances tolerances = InForce(1e-6);
    EXPECT_EQ(OrderFromCommonStart(LineCore{{0, 0}, {2, 0}}, rising, tolerances), -1);  // they meet again
    EXPECT_EQ(OrderFromCommonStart(LineCore{{0, 0}, {1, 3}}, rising, tolerances), 1);
    EXPECT_EQ(OrderFromCommonStart(rising, ArcOverChord({0, 0}, {1, 0}, 1), tolerances), 1);
    EXPECT_EQ(OrderFromCommonStart(rising, rising, tolerances), 0);
}

TEST(CircularArcIntersections, Rectangles) {
    // Distances along the boundary run clockwise from (0, 0), up the left side first: (0, 5) is at
    // 5, (5, 10) at 15, (10, 5) at 25 and (5, 0) at 35.
    const WKSEnvelope box{0, 0, 10, 10};
    // clang-format off
    const struct { const char* name; CircularArcCore arc; std::vector<double> ratios, along; } cases[] = {
        {"within", ArcOfAngles({5, 5}, 4, 0, 2 * pi), {}, {}},
        {"touches from within count twice", ArcOfAngles({5, 5}, 5, pi / 4, 2 * pi),
         {0.375, 0.375, 0.125, 0.125, 0.875, 0.875, 0.625, 0.625}, {5, 5, 15, 15, 25, 25, 35, 35}},
        {"round about it", ArcOfAngles({5, 5}, 9, 0, 2 * pi), {}, {}},
        {"in at the left, out at the top", ArcOfAngles({0, 10}, 5, -pi, 2 * pi), {0.25, 0.5}, {5, 15}},
        {"over one side and back", ArcOfAngles({5, 10}, 2, -pi / 2, 2 * pi), {0.75, 0.25}, {13, 17}},
        {"out of it", ArcOfAngles({5, 10}, 2, -pi / 2, pi), {0.5}, {17}},
        {"starting on the boundary", ArcOfAngles({10, 5}, 2, pi / 2, pi), {0, 1}, {23, 27}},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const BoundaryCrossings found = c.arc.CrossBoundary(box, false, InForce(0.001));
        ASSERT_EQ(found.count, static_cast<int>(c.ratios.size()));
        // Crossings are expected in order along the boundary, not along the arc: going over the
        // top side and back gives 13 before 17, though their ratios are 0.75 and 0.25.
        for (int i = 0; i < found.count; ++i) {
            EXPECT_NEAR(found.boundaryDistances[i], c.along[i], 1e-9);
            EXPECT_NEAR(found.ratios[i], c.ratios[i], 1e-12);
        }
    }
}

// No numbers, however odd, lead to an endless loop or beyond what a result can hold.
TEST(CircularArcIntersections, SurviveAnyNumbers) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    // Chosen for where doubles give way: 5e-324 is the smallest above zero, at 1e16 adding 1 is
    // lost, the square of 1e155 overflows, and so does twice -1e308.
    const double numbers[] = {0,     -0.0,  1,      -1,        5e-324,     1e-9,    1e16,
                              -1e16, 1e155, -1e308, kInfinity, -kInfinity, kNoValue};
    std::mt19937_64 random(1);
    const auto any = [&] { return numbers[random() % std::size(numbers)]; };
    const auto anyPoint = [&] { return WKSPoint{any(), any()}; };
    for (int i = 0; i < 20000; ++i) {
        const CircularArcCore arcs[] = {ArcAbout(anyPoint(), anyPoint(), anyPoint(), random() % 2, random() % 2),
                                        ArcOfAngles(anyPoint(), any(), any(), any()),
                                        ArcOverChord(anyPoint(), anyPoint(), any()),
                                        ArcThrough(anyPoint(), anyPoint(), anyPoint())};
        // The first arc takes the four ways of making one in turn and the second picks at random,
        // so the pairings get mixed.
        const CircularArcCore &a = arcs[i % 4], &b = arcs[random() % 4];
        const Tolerances tolerances = i % 3 ? InForce(any()) : Tolerances{};
        EXPECT_LE(Intersect(a, random() % 16, b, random() % 16, tolerances).Found().size(), 31u);
        EXPECT_LE(
            Intersect(LineCore{anyPoint(), anyPoint()}, random() % 16, b, random() % 16, tolerances).Found().size(),
            31u);
        EXPECT_LE(a.CrossBoundary({any(), any(), any(), any()}, false, tolerances).count, 10);
        EXPECT_LE(a.LineCount({any(), any(), any(), 7}), 7);
        // Has to hold for sweeps of many turns too, since ArcOfAngles keeps a sweep such as 1e16
        // as given.
        EXPECT_LE(a.Turns(Axis::X).count, 2);
        // The results of these last calls are not looked at: for such input it is enough that they
        // return.
        DistanceBetween(a, b, tolerances);
        OrderFromCommonStart(a, b, tolerances);
        a.FarthestFromLine(anyPoint(), anyPoint(), any(), any());
    }
}

}  // namespace ZEPH
