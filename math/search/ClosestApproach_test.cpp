/*
 * Checks the tree searches against answers that need no tree. Random star rings and spiral ramps
 * are built as PolycurveData, a plain loop over segments or pairs of segments gives the expected
 * value, and the search has to agree with it. The last test instead compares small squares with
 * distances and elements worked out by hand. Data, view, tree and shape are made in that order; a
 * shape only refers to its view and tree, so both are named variables that outlive it. Fixed seeds
 * make the random cases repeatable.
 */
#include "math/search/ClosestApproach.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "math/lines/Distances3D.h"
#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

using std::numbers::pi;

// A ring of so many vertices about a centre, with every third side a circular arc if wanted.
static void AddStar(PolycurveData& data, WKSPoint center, double radius, int vertices, std::mt19937& random,
                    bool withArcs = false) {
    // Every vertex gets a reach of its own between half the radius and all of it. The ring is
    // jagged, but as the angle only ever advances, straight sides cannot cross each other.
    std::uniform_real_distribution<double> share(0.5, 1);
    data.StartPart();
    const size_t start = data.points.size();
    for (int i = 0; i < vertices; ++i) {
        const double angle = 2 * pi * i / vertices, reach = radius * share(random);
        const WKSPoint next = center + reach * WKSPoint{std::cos(angle), -std::sin(angle)};
        if (withArcs && i % 3 == 1) {
            // An arc starts from the vertex before it. The first vertex, with i = 0, is always
            // added plainly, so that vertex belongs to this ring; arcs lead to vertices 1, 4, 7
            // and so on.
            data.AddCurve(ArcOverChord(data.points.back(), next, 0.8));
        } else {
            data.Add(next);
        }
    }
    // Repeating the first vertex closes the ring. This last side is straight even where arcs are
    // wanted.
    data.Add(data.points[start]);
}

// Centres stand 2.5 apart, seven to a row: part 8 lands in column 1 of row 1, at (2.5, 2.5) from
// the given centre. With a radius of 1, stars with straight sides stay at least 0.5 apart.
static PolycurveData StarsAt(WKSPoint center, int parts, int vertices, std::mt19937& random, bool areas,
                             bool withArcs = false) {
    PolycurveData data{.areas = areas};
    for (int i = 0; i < parts; ++i) {
        AddStar(data, center + WKSPoint{2.5 * (i % 7), 2.5 * (i / 7)}, 1, vertices, random, withArcs);
        // The vertices of the hole lie at most 0.4 from the centre, those of the star at least
        // 0.5. Both rings run the same way round, which is enough because the inside goes by the
        // number of enclosing rings, not by their direction.
        if (areas && i % 2) AddStar(data, center + WKSPoint{2.5 * (i % 7), 2.5 * (i / 7)}, 0.4, 5, random);  // a hole
    }
    return data;
}

// The expected location comes from the parity of the ray's crossings with all segments, counted
// one by one. With 30 parts there are 30 * 61 sides of stars and 15 * 5 of holes, 1905 in all, so
// the tree has much to skip.
TEST(SegmentTree, LocatesPointsAsAWalkAlongAllSegmentsDoes) {
    std::mt19937 random(7);
    const Tolerances tolerances{.xy = 1e-3, .xyInForce = true};
    for (const bool withArcs : {false, true}) {
        for (const int parts : {1, 2, 30}) {
            const PolycurveData data = StarsAt({0, 0}, parts, 61, random, true, withArcs);
            const PolycurveView view = data.View();
            const SegmentTree tree(view, tolerances);
            const IndexedShape shape(view, tree);
            // Thirty parts have centres up to (15, 10), so with a radius of 1 the range leaves
            // room for points outside on all four sides.
            std::uniform_real_distribution<double> x(-1.5, 17), y(-1.5, 12);
            for (int i = 0; i < 3000; ++i) {
                // Vertices themselves, and their heights, are what a ray may stumble over.
                const WKSPoint& vertex = view.points[static_cast<size_t>(i) % view.points.size()];
                const WKSPoint p = i % 3 == 0   ? WKSPoint{x(random), y(random)}
                                   : i % 3 == 1 ? WKSPoint{x(random), vertex.y}
                                                : vertex;
                RayCrossings all;
                for (const PolySegment& segment : Segments(view)) {
                    const RayCrossings one =
                        VisitCore(segment, tolerances, [&](const auto& core) { return CrossRay(core, p, tolerances); });
                    all.count += one.count;
                    all.onSegment |= one.onSegment;
                }
                // Lying on any segment outranks the parity, just as Locate returns at once when it
                // meets such a segment.
                const Location expected = all.onSegment   ? Location::Boundary
                                          : all.count & 1 ? Location::Interior
                                                          : Location::Exterior;
                ASSERT_EQ(Locate(shape, p, tolerances), expected) << p.x << " " << p.y << " of " << parts;
            }
        }
    }
}

// Both shapes are lines, not areas, so one inside the other does not count as contact and the
// minimum over all pairs of segments is the whole answer. Every fourth round gives the first shape
// arcs.
TEST(ClosestApproach, FindsWhatAllPairsWouldGive) {
    std::mt19937 random(11);
    const Tolerances tolerances{.xy = 1e-4, .xyInForce = true};
    for (int i = 0; i < 60; ++i) {
        std::uniform_real_distribution<double> position(-6, 6);
        const bool withArcs = i % 4 == 3;
        const PolycurveData a = StarsAt({0, 0}, 1 + i % 3, 23, random, false, withArcs);
        const PolycurveData b = StarsAt({position(random), position(random)}, 1 + i % 2, 17, random, false);
        double expected = kNoLimit;
        for (const PolySegment& first : Segments(a.View())) {
            for (const PolySegment& second : Segments(b.View())) {
                expected = std::min(expected, DistanceOfSegments(first, second, tolerances).distance);
            }
        }
        const PolycurveView viewA = a.View(), viewB = b.View();
        const SegmentTree treeA(viewA, tolerances), treeB(viewB, tolerances);
        const IndexedShape shapeA(viewA, treeA), shapeB(viewB, treeB);
        const Approach found = ClosestApproach(shapeA, shapeB, {}, tolerances);
        // The comparison is exact: the search has to arrive at the very number that the loop
        // found, so passing over a nearer pair or measuring it differently shows up. The distance
        // between the two points is worked out anew from rounded coordinates and gets a small
        // allowance.
        EXPECT_EQ(found.distance, expected);
        EXPECT_NEAR(Distance(found.onA, found.onB), expected, 1e-12);
        EXPECT_DOUBLE_EQ(ClosestApproach(shapeA, shapeB, {.anyNearest = true}, tolerances).distance, expected);
        // A limit just below the distance must find nothing. Shapes that meet are the exception:
        // their limit is 0 * 0.999 = 0, and contact lies within it.
        EXPECT_EQ(bool(ClosestApproach(shapeA, shapeB, {expected * 0.999, true}, tolerances)), expected == 0);
        // With firstWithin any pair inside the limit will do, so only success is checked, not the
        // distance.
        EXPECT_TRUE(ClosestApproach(shapeA, shapeB, {expected * 1.001, true}, tolerances));
    }
}

// All turns of both lie above each other.
TEST(ClosestApproach, OfSpiralRampsIsThatOfTheNearestPair) {
    // Vertices step round a circle by one radian while the height grows with the square of i, from
    // 0 to 0.01 * 399 * 399 = 1592.01 on the first ramp. The second starts at 700, so their
    // heights overlap from there on. Boxes in x and y alone could hardly tell the turns apart.
    const Tolerances tolerances{.xy = 1e-4, .xyInForce = true, .z = 1e-4};
    const auto ramp = [](double radius, double start) {
        PolycurveData data{.attributes = kVertexZ};
        data.StartPart();
        for (int i = 0; i < 400; ++i) {
            data.Add({radius * std::cos(i), radius * std::sin(i)}, {.z = start + 0.01 * i * i, .presence = kVertexZ});
        }
        return data;
    };
    const PolycurveData a = ramp(5, 0), b = ramp(5.1, 700);
    const PolycurveView viewA = a.View(), viewB = b.View();
    double expected = kNoLimit;
    for (size_t i = 0; i + 1 < a.points.size(); ++i) {
        for (size_t k = 0; k + 1 < b.points.size(); ++k) {
            // Each ramp is a single part, so any two consecutive vertices form a segment, 399 on
            // each ramp.
            const Distance3D pair = DistanceSegments(viewA.PointZ(i), viewA.PointZ(i + 1), viewB.PointZ(k),
                                                     viewB.PointZ(k + 1), tolerances);
            expected = std::min(expected, pair.distance);
        }
    }
    const SegmentTree treeA(viewA, tolerances), treeB(viewB, tolerances);
    const ApproachZ found = ClosestApproachInSpace({viewA, treeA}, {viewB, treeB}, {}, tolerances);
    EXPECT_EQ(found.distance, expected);
}

// The sides of a square are numbered 0 left, 1 top, 2 right and 3 bottom. For "side by side", the
// gap of 2 is reached from sides 1, 2 and 3 of the first square; the last is 3, whose end (1, 0)
// faces (3, 0), shared by sides 0 and 3 of the second, so the pair is 3 and 3.
TEST(ClosestApproach, InsidesCountAndTheLastOfEqualPositionsDoes) {
    const Tolerances tolerances{.xy = 1e-4, .xyInForce = true};
    const auto square = [](const WKSPoint& lowerLeft, double side, bool areas) {
        PolycurveData data{.areas = areas};
        data.StartPart();
        for (const WKSPoint& corner : {WKSPoint{0, 0}, {0, 1}, {1, 1}, {1, 0}, {0, 0}}) {
            data.Add(lowerLeft + side * corner);
        }
        return data;
    };
    const struct {
        const char* name;
        PolycurveData a, b;
        double distance;
        uint32_t elementA, elementB;
    } cases[] = {
        {"within the area", square({0, 0}, 8, true), square({3, 3}, 1, false), 0, Approach::kNoElement,
         Approach::kNoElement},
        {"within the line", square({0, 0}, 8, false), square({3, 3}, 1, false), 3, 3, 3},
        {"side by side", square({0, 0}, 1, true), square({3, 0}, 1, true), 2, 3, 3},
        {"touching corners", square({0, 0}, 1, true), square({1, 1}, 1, false), 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const PolycurveView a = c.a.View(), b = c.b.View();
        const SegmentTree treeA(a, tolerances), treeB(b, tolerances);
        // The kind of each shape follows from its view's areas flag. That is why the same two
        // squares are 0 apart when the outer one is an area and 3 apart when it is a line.
        const Approach found = ClosestApproach({a, treeA}, {b, treeB}, {}, tolerances);
        EXPECT_EQ(found.distance, c.distance);
        // Where shapes meet, any shared position may be reported, so elements are compared only
        // for shapes that lie apart.
        if (c.distance == 0) continue;
        EXPECT_EQ(found.elementA, c.elementA);
        EXPECT_EQ(found.elementB, c.elementB);
    }
}

}  // namespace ZEPH
