/*
 * Checks overlays and their relatives against answers written by hand, against GEOS on random
 * input, and against areas that have to add up. Text cases become features, go through the call
 * under test and come back as GEOS geometries; both sides pass through oracle::Normal before they
 * are compared. Later tests build their paths from plain arrays, because they look at Zs,
 * measures, IDs and curves point by point. Most work with kTenth, where 0.1 decides what belongs
 * together, and a few bring a frame of their own.
 */
#include "topology/operations/Overlay.h"

#include <gtest/gtest.h>

#include "topology/testing/Oracle.h"
#include "topology/base/ShapePaths.h"
#include "topology/operations/Relate.h"

namespace ZEPH::topology {

// Whole coordinates, and a tolerance of a tenth.
constexpr Frame kTenth{-1e6, -1e6, 1e3, 0.1};

class Overlays : public testing::Test {
protected:
    // GoogleTest calls this once before the first test of the suite, not before each test, so the
    // tests share whatever it starts.
    static void SetUpTestSuite() { oracle::Start(); }
};

// The gap between a long side and a dense boundary closes as far as it is within the tolerance, and no farther.
TEST_F(Overlays, ALongSideIsNotDraggedAlongADenseBoundary) {
    samples::Points below{{1000, -10}, {0, -10}};
    for (int x = 0; x <= 1000; ++x) below.push_back({x * 1.0, 0});
    for (double rise : {0.2, 1.0, 5.0}) {
        // The side from (1000, rise) back to (0, 0) leaves the dense boundary at a slope of rise /
        // 1000, so it is close to it at first and then parts from it.
        const samples::Points above{{0, 0}, {0, 10}, {1000, 10}, {1000, rise}};
        const Path paths[] = {{below}, {above}};
        const Feature first{Kind::Area, {paths, 1}}, second{Kind::Area, {paths + 1, 1}};
        const Shape both = Overlay(kTenth, Operation::Union, {&first, 1}, {&second, 1}).areas;
        double gapStart = HUGE_VAL;
        // Where the two have become one, the boundary's vertices lie inside the union and vanish.
        // The smallest x left on y = 0 is therefore where the gap starts. The corner at x = 0
        // belongs to the outline anyway and is passed over. If no vertex is left, HUGE_VAL stays
        // and the check fails.
        for (const WKSPoint& p : both.points) gapStart = p.y == 0 && p.x > 0 ? std::min(gapStart, p.x) : gapStart;
        // The side is a tolerance away from the boundary where rise * x / 1000 = 0.1: at x = 500
        // for a rise of 0.2, at 100 for 1 and at 20 for 5. The slack below is 11, 3 and 1.4 for
        // these.
        const double parting = 1000 * kTenth.tolerance / rise;
        EXPECT_NEAR(gapStart, parting, 1 + parting / 50) << rise;
    }
}

// The coordinates lie just within or just beyond 0.1. A side at 10.05 is 0.05 from the one at 10
// and joins it, while one at 10.2 stays apart. A corner at (10.05, 0.05) is about 0.07 from (10,
// 0) and goes there, since the first geometry's corner holds. Corners with no vertex near them,
// such as (10.05, 2), keep their place, and the other side bends to them.
TEST_F(Overlays, WithinTheTolerance) {
    // clang-format off
    const struct { const char *name, *first, *second; Operation operation; const char* expected; } cases[] = {
        {"sides that nearly meet become one, free corners stay",
         "POLYGON((0 0,0 10,10 10,10 0,0 0))", "POLYGON((10.05 2,10.05 8,20 8,20 2,10.05 2))", Operation::Union,
         "GEOMETRYCOLLECTION(MULTIPOLYGON(((0 0,0 10,10 10,10.05 8,20 8,20 2,10.05 2,10 0,0 0))))"},
        {"a gap beyond the tolerance stays",
         "POLYGON((0 0,0 10,10 10,10 0,0 0))", "POLYGON((10.2 2,10.2 8,20 8,20 2,10.2 2))", Operation::Union,
         "GEOMETRYCOLLECTION(MULTIPOLYGON(((0 0,0 10,10 10,10 0,0 0)),((10.2 2,10.2 8,20 8,20 2,10.2 2))))"},
        {"an overlap thinner than the tolerance is none",
         "POLYGON((0 0,0 10,10 10,10 0,0 0))", "POLYGON((9.95 0,9.95 10,20 10,20 0,9.95 0))", Operation::Difference,
         "GEOMETRYCOLLECTION(MULTIPOLYGON(((0 0,0 10,10 10,10 0,0 0))))"},
        {"the first geometry's corner holds",
         "POLYGON((0 0,0 10,10 10,10 0,0 0))", "POLYGON((10.05 0.05,10 10.05,20 10,20 0,10.05 0.05))", Operation::Union,
         "GEOMETRYCOLLECTION(MULTIPOLYGON(((0 0,0 10,10 10,20 10,20 0,10 0,0 0))))"},
        {"a corner between two close vertices leaves no hole",
         "POLYGON((0 0,0 10,10 10,10 5.08,10 4.915,10 0,0 0))", "POLYGON((9.92 5,9.92 10,20 10,20 4,9.92 5))",
         Operation::Union, "GEOMETRYCOLLECTION(MULTIPOLYGON(((0 0,0 10,10 10,20 10,20 4,10 4.915,10 0,0 0))))"},
        {"a corner moves one way, and its side still takes a vertex on the other",
         "POLYGON((0 0,0 10,10.08 10,9.92 9,10 0,0 0))", "POLYGON((10 0,10 10,20 10,20 0,10 0))", Operation::Union,
         "GEOMETRYCOLLECTION(MULTIPOLYGON(((0 0,0 10,10.08 10,20 10,20 0,10 0,0 0))))"},
        {"a line that nearly follows a side runs along it",
         "LINESTRING(0 5,10 5.05,20 5)", "POLYGON((5 0,5 5,15 5,15 0,5 0))", Operation::Difference,
         "GEOMETRYCOLLECTION(MULTILINESTRING((0 5,5 5),(15 5,20 5)))"},
        {"a line whose ends have moved still takes what it had within the tolerance",
         "LINESTRING(0 0.06,10 -0.03,15 -0.07,20 -0.03,30 0.06)", "LINESTRING(0 0,30 0)", Operation::Difference,
         "GEOMETRYCOLLECTION EMPTY"},
        {"a stretch of a border that begins to one side of it and ends to the other lies on it",
         "LINESTRING(0 0.06,5 -0.06)", "LINESTRING(0 0,50 0)", Operation::Difference, "GEOMETRYCOLLECTION EMPTY"},
        {"a point beside a line is on it", "POINT(5 0.05)", "LINESTRING(0 0,10 0)", Operation::Difference,
         "GEOMETRYCOLLECTION EMPTY"},
    };
    // clang-format on
    for (const auto& c : cases) {
        const oracle::Features first(oracle::FromText(c.first).get()), second(oracle::FromText(c.second).get());
        const OverlayResult result = Overlay(kTenth, c.operation, first.All(), second.All());
        EXPECT_EQ(oracle::Normal(oracle::FromResult(result).get()), oracle::Normal(oracle::FromText(c.expected).get()))
            << c.name;
    }
}

// Small whole coordinates, where points meet lines and lines meet lines all the time.
TEST_F(Overlays, MatchTheOracle) {
    // The tolerance is about 3.7e-9, far less than the distance between whole coordinates. Hardly
    // anything is drawn together that does not meet in truth, so the results can be held against
    // those of GEOS, which gets no tolerance here.
    constexpr Frame kFine{0, 0, 0x1p30, 0x1p-28};
    using Call = GEOSGeometry* (*)(const GEOSGeometry*, const GEOSGeometry*);
    const std::pair<Operation, Call> operations[] = {{Operation::Union, GEOSUnion},
                                                     {Operation::Intersection, GEOSIntersection},
                                                     {Operation::Difference, GEOSDifference},
                                                     {Operation::SymmetricDifference, GEOSSymDifference}};
    samples::Source source(1);
    for (int run = 0; run < 2000; ++run) {
        const oracle::Geometry first = oracle::Random(source, 4 + run % 8),
                               second = oracle::Random(source, 4 + run % 8);
        const oracle::Features a(first.get()), b(second.get());
        for (const auto& [operation, call] : operations) {
            const oracle::Geometry expected = oracle::Checked(call(first.get(), second.get())),
                                   result = oracle::FromResult(Overlay(kFine, operation, a.All(), b.All()));
            // An empty geometry has no distance to another, so it is measured only if neither is
            // empty. Otherwise it stays zero, and the comparison of emptiness below decides.
            double distance = 0;
            if (!GEOSisEmpty(expected.get()) && !GEOSisEmpty(result.get())) {
                GEOSHausdorffDistance(expected.get(), result.get(), &distance);
            }
            // The distance alone is not enough: an area with a hole and the same area with the
            // hole filled by another have the same lines, but not the same sum of areas. The first
            // mismatch ends the test, and both inputs are printed so that the pair can be tried by
            // itself.
            ASSERT_TRUE(GEOSisEmpty(expected.get()) == GEOSisEmpty(result.get()) && distance < 1e-6 &&
                        GEOSisValid(result.get()) == 1 &&
                        std::fabs(oracle::Area(expected.get()) - oracle::Area(result.get())) < 1e-6 &&
                        std::fabs(oracle::Length(expected.get()) - oracle::Length(result.get())) < 1e-6)
                << static_cast<int>(operation) << ' ' << oracle::Normal(first.get()) << ' '
                << oracle::Normal(second.get());
        }
    }
}

// Calls that take several geometries and answer with one shape.
TEST_F(Overlays, OtherCalls) {
    using Features = std::span<const Feature>;
    using Call = oracle::Geometry (*)(Features, Features);
    // These lambdas capture nothing, which lets them convert to the plain function pointer `Call`;
    // kTenth can be used inside as it is a constant of the namespace. Cut takes one feature to be
    // cut, hence a[0].
    const Call cut = [](Features a, Features b) { return oracle::FromAreas(Cut(kTenth, a[0], b)); };
    // In its case the line around (15, 2) and (15, 8) closes against the old side at x = 10 and
    // gives an area. The line to (-5, 5) closes nothing, and the old hole is not filled.
    const Call complete = [](Features a, Features b) { return oracle::FromAreas(AutoComplete(kTenth, a, b)); };
    // Arcs and Unite look at one set of features, so their rows have POINT EMPTY in the second
    // column. The side at x = 5, which both areas have, comes out once, and the other lines break
    // at its ends.
    const Call arcs = [](Features a, Features) { return oracle::FromLines(Arcs(kTenth, a)); };
    // The two lines of the first such case cross at (5, 0) and (10, 5). Both also run from (15,
    // 10) to (17, 10), and that stretch adds no point.
    const Call points = [](Features a, Features b) { return oracle::FromPoints(IntersectionPoints(kTenth, a, b)); };
    // The side at x = 5 between the two areas runs through the inside of the first geometry, so it
    // is no common border. What remains is x = 0 and x = 9, from y = 5 to 6.
    const Call borders = [](Features a, Features b) { return oracle::FromLines(SharedLines(kTenth, a, b)); };
    const Call unite = [](Features a, Features) { return oracle::FromAreas(Unite(kTenth, a)); };
    // clang-format off
    const struct { const char* name; Call call; const char *first, *second, *expected; } cases[] = {
        {"a line that ends inside cuts nothing", cut, "POLYGON((0 0,0 10,10 10,10 0,0 0))",
         "MULTILINESTRING((-5 5,15 5),(5 5,5 8))",
         "MULTIPOLYGON(((0 0,0 5,5 5,10 5,10 0,0 0)),((0 5,0 10,10 10,10 5,5 5,0 5)))"},
        {"a closed line cuts a hole and its filling", cut, "POLYGON((0 0,0 10,10 10,10 0,0 0))",
         "LINESTRING(2 2,2 4,4 4,4 2,2 2)",
         "MULTIPOLYGON(((0 0,0 10,10 10,10 0,0 0),(2 2,4 2,4 4,2 4,2 2)),((2 2,2 4,4 4,4 2,2 2)))"},
        {"new areas close against old ones, an old gap stays", complete,
         "MULTIPOLYGON(((0 0,0 10,10 10,10 0,0 0),(2 2,4 2,4 4,2 4,2 2)))",
         "MULTILINESTRING((10 2,15 2,15 8,10 8),(0 5,-5 5))",
         "MULTIPOLYGON(((10 2,10 8,15 8,15 2,10 2)))"},
        {"arcs: a shared boundary once", arcs, "MULTIPOLYGON(((0 0,0 5,5 5,5 0,0 0)),((5 0,5 5,9 5,9 0,5 0)))",
         "POINT EMPTY",
         "MULTILINESTRING((5 0,0 0,0 5,5 5),(5 5,5 0),(5 5,9 5,9 0,5 0))"},
        {"points where lines cross, not where they run together", points, "LINESTRING(0 0,10 0,10 10,20 10)",
         "LINESTRING(5 -5,5 5,15 5,15 10,17 10)", "MULTIPOINT(5 0,10 5)"},
        {"common border of an area and two that are not united", borders, "POLYGON((0 5,0 9,9 9,9 5,0 5))",
         "MULTIPOLYGON(((0 0,0 6,5 6,5 0,0 0)),((5 0,5 6,9 6,9 0,5 0)))", "MULTILINESTRING((0 5,0 6),(9 6,9 5))"},
        {"points where their boundaries cross", points, "POLYGON((-1 5,-1 9,10 9,10 5,-1 5))",
         "MULTIPOLYGON(((0 0,0 6,5 6,5 0,0 0)),((5 0,5 6,9 6,9 0,5 0)))", "MULTIPOINT(0 5,9 5)"},
        {"a union of untidy areas: one turns the wrong way, one crosses itself", unite,
         "GEOMETRYCOLLECTION(POLYGON((0 0,10 0,10 10,0 10,0 0)),POLYGON((5 5,5 15,15 15,15 5,5 5)),"
         "POLYGON((20 0,30 10,30 0,20 10,20 0)))", "POINT EMPTY",
         "MULTIPOLYGON(((0 0,0 10,5 10,5 15,15 15,15 5,10 5,10 0,0 0)),"
         "((20 0,20 10,25 5,20 0)),((25 5,30 10,30 0,25 5)))"},
    };
    // clang-format on
    for (const auto& c : cases) {
        const oracle::Features first(oracle::FromText(c.first).get()), second(oracle::FromText(c.second).get());
        EXPECT_EQ(oracle::Normal(c.call(first.All(), second.All()).get()),
                  oracle::Normal(oracle::FromText(c.expected).get()))
            << c.name;
    }
}

TEST_F(Overlays, PartsAddUp) {
    const std::vector<samples::Polygon> blobs = samples::Blobs(200, 60, 90);
    const samples::Features features(blobs);
    for (size_t i = 0; i + 1 < blobs.size(); ++i) {
        // Answers with the area of one operation on two blobs, and on the way checks that the
        // result is a simple shape, so that each sum below rests on valid parts.
        const auto area = [&](Operation operation, size_t a, size_t b) {
            const Shape shape =
                Overlay(samples::kFrame, operation, {&features.all[a], 1}, {&features.all[b], 1}, Kind::Area).areas;
            EXPECT_EQ(Validate(samples::kFrame, ShapePaths(shape).AsArea()), Validity::Simple);
            return oracle::Area(oracle::FromAreas(shape).get());
        };
        const double first = oracle::Area(oracle::Polygon(blobs[i]).get()),
                     common = area(Operation::Intersection, i, i + 1), rest = area(Operation::Difference, i, i + 1);
        // What the second blob takes from the first and what it leaves must make up the first. The
        // union is then that rest and the whole second blob, which do not overlap.
        ASSERT_NEAR(first, common + rest, 1e-2);
        ASSERT_NEAR(area(Operation::Union, i, i + 1), rest + oracle::Area(oracle::Polygon(blobs[i + 1]).get()), 1e-2);
    }
}

// Two squares of ten; the first has Zs and IDs and a true curve along its right side, the second Zs and Ms.
TEST_F(Overlays, ResultsKeepWhatTheirSourcesCarry) {
    const double nan = std::nan("");
    const samples::Points first{{0, 0}, {0, 10}, {10, 10}, {10, 8}, {10, 0}, {0, 0}},
        second{{5, 5.0001}, {5, 15}, {15, 15}, {15, 5.0001}, {5, 5.0001}};
    // Z rises from 1 to 9 on the way from (10, 8) to (10, 0). At y = 5, which is 3 of 8 units
    // along, it is 1 + 8 * 3 / 8 = 4.
    const std::vector<double> firstZ{1, 1, 1, 1, 9, 1}, secondZ{4, 4, 4, 4, 4}, secondM{0, 10, 20, 30, 40};
    const std::vector<int32_t> ids{1, 2, 3, 4, 5, 1};
    // The run starts at point 2 and takes two lines: from (10, 10) over (10, 8) to (10, 0).
    const CurveRun run{2, 2, 77};
    const Path a{first, firstZ, {}, ids, {&run, 1}}, b{second, secondZ, secondM, {}, {}};
    const Feature areas[] = {{Kind::Area, {&a, 1}}, {Kind::Area, {&b, 1}}};
    const Shape shape = Overlay(kTenth, Operation::Intersection, {&areas[0], 1}, {&areas[1], 1}, Kind::Area).areas;

    // Measures come from the second square alone. Its lower side goes from 30 at x = 15 to 40 at x
    // = 5, which makes 35 at x = 10; its left side goes from 0 to 10 and is at 5 where y = 10. The
    // corners inside it touch none of its sides and get NaN. Points that the first square does not
    // have as vertices get the ID 0.
    const struct {
        WKSPoint point;
        double z, m;
        int32_t id;
    } expected[] = {
        {{10, 10}, 1, nan, 3},  // the first square's corner, which lies inside the second
        {{10, 8}, 1, nan, 4},
        {{10, 5}, 4, 35, 0},  // new: from the first square's side, and the second's where that has nothing
        {{5, 5.0001}, 4, 0, 0},
        {{5, 10}, 1, 5, 0},
    };
    // One more than expected, since the ring repeats its first point at the end.
    ASSERT_EQ(shape.points.size(), std::size(expected) + 1);
    // The ring may start at any of its corners, so the comparison begins where (10, 10) is found
    // and goes round modulo 5, which leaves out the closing point.
    size_t start = 0;
    while (start < 5 && shape.points[start] != expected[0].point) ++start;
    for (size_t i = 0; i < std::size(expected); ++i) {
        const size_t k = (start + i) % 5;
        EXPECT_NEAR(shape.points[k].x, expected[i].point.x, 1e-3) << i;
        EXPECT_NEAR(shape.points[k].y, expected[i].point.y, 1e-3) << i;
        EXPECT_NEAR(shape.z[k], expected[i].z, 1e-3) << i;
        // NaN is not equal to itself, so a missing measure has to be compared by std::isnan and
        // kept away from EXPECT_NEAR.
        EXPECT_EQ(std::isnan(shape.m[k]), std::isnan(expected[i].m)) << i;
        if (!std::isnan(expected[i].m)) { EXPECT_NEAR(shape.m[k], expected[i].m, 1e-2) << i; }
        EXPECT_EQ(shape.ids[k], expected[i].id) << i;
    }
    ASSERT_EQ(shape.curves.size(), 1u);
    EXPECT_EQ(shape.curves[0].curve, 77);
    EXPECT_EQ(shape.points[shape.curves[0].first], (WKSPoint{10, 10}));
    EXPECT_EQ(shape.curves[0].count, 2u);
    EXPECT_EQ(shape.curves[0].from, 0);
    // Each of the run's two lines stands for half of the curve. The piece keeps the first line
    // whole and 3 of the 8 units of the second, which ends it at 0.6875.
    EXPECT_NEAR(shape.curves[0].to, 0.5 + 0.5 * 3 / 8, 1e-3);
}

TEST_F(Overlays, ACornerOnTheOthersSideKeepsItsId) {
    const samples::Points left{{0, 0}, {0, 10}, {10, 10}, {10, 0}, {0, 0}},
        right{{10, 5}, {10, 15}, {20, 15}, {20, 5}, {10, 5}};
    const std::vector<int32_t> leftIds{1, 2, 3, 4, 1}, rightIds{11, 12, 13, 14, 11};
    const Path paths[] = {{.points = left, .ids = leftIds}, {.points = right, .ids = rightIds}};
    const Feature areas[] = {{Kind::Area, {paths, 1}}, {Kind::Area, {paths + 1, 1}}};
    // The left square has no vertex at (10, 5), where its side passes. The ID 11 must therefore
    // come from the right square, whether that is the first or the second geometry.
    for (const int first : {0, 1}) {
        const Shape both = Overlay(kTenth, Operation::Union, {&areas[first], 1}, {&areas[1 - first], 1}).areas;
        const auto corner = std::ranges::find(both.points, right[0]);
        ASSERT_NE(corner, both.points.end());
        EXPECT_EQ(both.ids[static_cast<size_t>(corner - both.points.begin())], 11) << first;
    }
}

// The line goes through one point twice, and the area has a vertex with another measure on it.
TEST_F(Overlays, ALineKeepsItsOwnMeasures) {
    // M equals x on the first leg, which enters the box at x = 3.8. The route passes (5, 5) with 5
    // and again with 25. Its last leg starts on the box's side from (11, -1) to (7, 3) and leaves
    // it at that vertex, where the route's own measure is 23.
    const samples::Points route{{0, 0}, {10, 10}, {10, 0}, {0, 10}}, box{{-1, 5}, {-1, 11}, {11, 11}, {11, -1}, {7, 3}};
    const std::vector<double> routeM{0, 10, 20, 30}, boxM(box.size(), 99);
    const Path line{.points = route, .m = routeM}, ring{.points = box, .m = boxM};
    const Feature first{Kind::Lines, {&line, 1}}, second{Kind::Area, {&ring, 1}};
    const Shape inside = Overlay(kTenth, Operation::Intersection, {&first, 1}, {&second, 1}).lines;
    const std::vector<double> expected{4, 5, 10, 20, 23, 25, 30};
    std::vector<double> measures;
    // Rounding turns the 3.8 at the entry into 4. A 99 in the list would be a measure taken from
    // the box.
    for (size_t i = 0; i < inside.points.size(); ++i) measures.push_back(std::round(inside.m[i]));
    EXPECT_EQ(measures, expected);
}

TEST_F(Overlays, ARoadThatEndsWhereItStartsHasTwoMeasuresThere) {
    const samples::Points route{{0, 0}, {0, 100}, {100, 100}, {100, 0}, {0, 0}},
        box{{-50, -50}, {-50, 50}, {50, 50}, {50, -50}};
    const std::vector<double> measures{0, 100, 200, 300, 400};
    const Path line{.points = route, .m = measures}, ring{.points = box};
    const Feature road{Kind::Lines, {&line, 1}}, window{Kind::Area, {&ring, 1}};
    // The window keeps the road's first 50 units and its last 50, which meet at (0, 0) with the
    // measures 0 and 400. Joining them there would lose one of the two, so both ways of joining
    // have to leave two parts.
    for (const Joining joining : {Joining::AlongSources, Joining::CutAtNodes}) {
        const Shape inside =
            Overlay(kTenth, Operation::Intersection, {&road, 1}, {&window, 1}, Kind::Lines, {}, joining).lines;
        EXPECT_EQ(inside.parts.size(), 2u);
        EXPECT_EQ(inside.m, (std::vector<double>{0, 50, 350, 400}));
    }
}

TEST_F(Overlays, EndAtTheirLimitOfNodes) {
    samples::Points zigzag, across;
    // One line runs up and down over the full height while it moves right, the other left and
    // right over the full width while it moves up. So each of the 1999 pieces of one crosses each
    // of the other's.
    for (int i = 0; i < 2000; ++i) {
        zigzag.push_back({i * 1.0, i % 2 * 2000.0});
        across.push_back({i % 2 * 2000.0, i * 1.0});
    }
    const Path lines[] = {{zigzag}, {across}};
    const Feature first{Kind::Lines, {lines, 1}}, second{Kind::Lines, {lines + 1, 1}};
    Frame frame = kTenth;
    frame.mostNodes = 20'000;
    try {
        Overlay(frame, Operation::Intersection, {&first, 1}, {&second, 1});
        ADD_FAILURE() << "four million crossings";
    } catch (const Status& status) { EXPECT_EQ(status, kTooManyNodes); }
    // The same frame with its low limit is used here: the relations have to be answered, not ended
    // by an exception, which would fail the test.
    EXPECT_TRUE(Relates(frame, Relation::Intersects, {&first, 1}, {&second, 1}));
    EXPECT_FALSE(Relates(frame, Relation::Touches, {&first, 1}, {&second, 1}));
}

// The second point first goes to the first, and then to the third, which is nearer.
TEST_F(Overlays, AVertexKeepsItsValuesWhenAnEarlierPointMovesThere) {
    // The second point is 0.09 from the first and 0.03 from the third; the third is 0.12 from the
    // first, beyond the tolerance, and so remains a point of its own.
    const samples::Points points{{0, 0}, {0.09, 0}, {0.12, 0}};
    const std::vector<double> z{1, 2, 3};
    const Path path{points, z};
    const Shape shape = Simplify(kTenth, {Kind::Points, {&path, 1}}).value();
    EXPECT_EQ(shape.points, (samples::Points{points[0], points[2]}));
    // The third vertex keeps its own Z of 3, although the second, with a Z of 2, comes before it
    // in the path.
    EXPECT_EQ(shape.z, (std::vector<double>{1, 3}));
}

TEST_F(Overlays, AShortPieceOfACurveStaysALine) {
    const samples::Points arc{{0, 0}, {1000, 100}, {2000, 0}};
    const CurveRun run{0, 2, 7};
    const Path curve{.points = arc, .curves = {&run, 1}};
    // The arc rises by a tenth of its width here, so the pieces are about 90.4 and 110.5 long.
    // With a tolerance of 10, the shorter one comes back without a curve and the longer one with
    // it.
    for (const auto& [width, curves] : {std::pair(90.0, 0u), std::pair(110.0, 1u)}) {
        const samples::Points window{{100, -50}, {100, 150}, {100 + width, 150}, {100 + width, -50}};
        const Path ring{window};
        const Feature line{Kind::Lines, {&curve, 1}}, area{Kind::Area, {&ring, 1}};
        EXPECT_EQ(Overlay({0, 0, 1, 10}, Operation::Intersection, {&line, 1}, {&area, 1}).lines.curves.size(), curves);
    }
}

}  // namespace ZEPH::topology
