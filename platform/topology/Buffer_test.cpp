/*
 * Tests the shapes that Buffers makes from points, lines and areas, each time against a result
 * found in another way. Small figures have areas worked out by hand, random walks are checked
 * point by point by their distance from the line, and rivers are compared with what GEOS makes of
 * them. Further tests compare a whole line with the union of its pieces, follow the arcs of a
 * result back to their circles, and draw with the pen alone. The last one passes distances that
 * have to be refused with a status.
 */
#include "platform/topology/Buffer.h"

#include <gtest/gtest.h>

#include "platform/foundation/Rings.h"
#include "platform/topology/BufferCurve.h"
#include "platform/topology/Oracle.h"
#include "platform/topology/ShapePaths.h"

namespace ZEPH::topology {
namespace {

using Side = BufferStyle::Side;
using End = BufferStyle::End;
using Join = BufferStyle::Join;
using std::numbers::pi;

constexpr Frame kFine{0, 0, 1e7, 1e-6};

double AreaOf(const Shape& shape) { return oracle::Area(oracle::FromAreas(shape).get()); }

TEST(Buffer, AreasWorkedByHand) {
    // The two legs are strips of 10 by 2 that share a unit square at the inner side of the corner,
    // which makes 40 - 1 = 39. The joins differ in what they add at the outer side: a quarter disc
    // of pi / 4, a whole unit square for the mitre, half of it for the bevel. Round ends add two
    // half discs, thus pi.
    const char* const bend = "LINESTRING(0 0,10 0,10 10)";        // to the left
    const char* const square = "POLYGON((0 0,0 10,10 10,10 0,0 0))";
    const char* const frame = "POLYGON((0 0,0 10,10 10,10 0,0 0),(4 4,6 4,6 6,4 6,4 4))";
    // A limit of 1 cuts the mitre at distance 1 from the vertex, while its tip is sqrt(2) away.
    // The triangle that falls off has a right angle at the tip and the height h = sqrt(2) - 1, so
    // its area is h * h, about 0.17.
    const double cutOff = std::pow(std::numbers::sqrt2 - 1, 2);
    const struct {
        const char *name, *geometry;
        double distance;
        BufferStyle style;
        double area;
        // Holes count too: the frame at no distance has its outer ring and one hole, so 2.
        size_t rings;
    } cases[] = {
        {"two points", "MULTIPOINT(0 0,5 0)", 1, {}, 2 * pi, 2},
        {"round", bend, 1, {}, 39 + 1.25 * pi, 1},
        {"flat ends", bend, 1, {.ends = End::Flat}, 39 + pi / 4, 1},
        {"a mitre", bend, 1, {.ends = End::Flat, .joins = Join::Mitre}, 40, 1},
        {"a mitre at its limit", bend, 1, {.ends = End::Flat, .joins = Join::Mitre, .mitreLimit = 1}, 40 - cutOff, 1},
        {"a bevel", bend, 1, {.ends = End::Flat, .joins = Join::Bevel}, 39.5, 1},
        {"the inner side", bend, 1, {.side = Side::Left, .ends = End::Flat}, 19, 1},
        {"the outer side with round ends", bend, 1, {.side = Side::Right}, 20 + 0.75 * pi, 1},
        {"a closed line has no ends", "LINESTRING(0 0,0 10,10 10,10 0,0 0)", 1, {.ends = End::Flat}, 76 + pi, 2},
        {"a line that runs back", "LINESTRING(0 0,10 0,4 0)", 1, {}, 20 + pi, 1},
        {"a line without length", "LINESTRING(3 3,3 3)", 1, {}, pi, 1},
        {"and with flat ends", "LINESTRING(3 3,3 3)", 1, {.ends = End::Flat}, 0, 0},
        {"a line at no distance", bend, 0, {}, 0, 0},
        {"an area at no distance", frame, 0, {}, 96, 2},
        {"a hole shrinks", frame, 0.5, {}, 119 + pi / 4, 2},
        {"a hole closes", frame, 3, {}, 220 + 9 * pi, 1},
        {"a hole grows", frame, -1, {}, 52 - pi, 2},
        {"an area vanishes", square, -7, {}, 0, 0},
        {"a hexagon does not come out on the far side", "POLYGON((2 0,1 -1.7,-1 -1.7,-2 0,-1 1.7,1 1.7,2 0))", -2.7,
         {}, 0, 0},
        {"a spike grows too", "POLYGON((0 0,0 10,5 10,5 20,5 10,10 10,10 0,0 0))", 1, {}, 158 + 1.5 * pi, 1},
        {"the band outside", square, 1, {.outsideOnly = true}, 40 + pi, 2},
        {"the band inside", square, -1, {.outsideOnly = true}, 36, 2},
    };
    oracle::Start();
    for (auto [name, geometry, distance, style, area, rings] : cases) {
        // The longest arcs are those round the frame at distance 3, together 6 * pi or 18.8 long.
        // An error of 1e-5 along all of them changes the area by 1.9e-4, just within the 2e-4
        // allowed below.
        style.deviation = 1e-5;
        const oracle::Features input(oracle::FromText(geometry).get());
        const Shape shape = Buffers(kFine, style).Make(input.Whole(), distance).shape;
        EXPECT_NEAR(AreaOf(shape), area, 2e-4) << name;
        EXPECT_EQ(shape.parts.size(), rings) << name;
    }
}

// Walks that cross themselves, and the areas that they enclose, at distances from far below their steps to far above.
TEST(Buffer, OutlinesKeepTheirDistance) {
    oracle::Start();
    samples::Source source(1);
    for (int run = 0; run < 300; ++run) {
        SCOPED_TRACE(run);
        samples::Points walk{{0, 0}};
        for (uint32_t i = 2 + source.Below(25); i > 0; --i) {
            walk.push_back(source.Near(walk.back().x, walk.back().y, 2));
        }
        // Runs 0, 3, 6 take the walk as a line, runs 1, 4, 7 grow the area that it encloses, and
        // runs 2, 5, 8 shrink it.
        const Kind kind = run % 3 ? Kind::Area : Kind::Lines;
        if (kind == Kind::Area) walk.push_back(walk[0]);
        const bool shrinks = run % 3 == 2;
        // From about 0.05 to 20, but only to 1.65 where an area shrinks, as larger distances leave
        // less and less of it to test.
        const double radius = std::exp(source.Between(-3, shrinks ? 0.5 : 3)), deviation = radius / 200;
        const Path path{walk};
        const Shape shape =
            Buffers(kFine, {.deviation = deviation}).Make({kind, {&path, 1}}, shrinks ? -radius : radius).shape;
        ASSERT_EQ(Validate(kFine, ShapePaths(shape).AsArea()), Validity::Simple);

        const oracle::Geometry line = oracle::Line(walk), buffer = oracle::FromAreas(shape);
        // This also catches leftovers inside the buffer: a corner of such a piece would be nearer
        // to the line than the radius.
        for (const WKSPoint& p : shape.points) ASSERT_NEAR(oracle::Distance(p, line.get()), radius, deviation);
        for (int i = 0; i < 20; ++i) {
            const WKSPoint p = source.Near(walk[1].x, walk[1].y, 2 + radius);
            const double distance = oracle::Distance(p, line.get());
            // So close to the outline, a flattened arc may leave the point on either side.
            if (std::fabs(distance - radius) < deviation) continue;
            const bool inside = kind == Kind::Area && LocateInRing(p, walk) == RingSide::Inside;
            // A shrunk area keeps what is inside and farther from its border than the radius. A
            // grown one adds what is nearer than that. For lines `inside` is false, so the
            // distance alone decides.
            const bool belongs = shrinks ? inside && distance > radius : inside || distance < radius;
            // An empty shape holds no point, so that is settled before a distance to it is
            // measured. A distance of 0 means inside or on the border.
            ASSERT_EQ(!shape.IsEmpty() && oracle::Distance(p, buffer.get()) == 0, belongs);
        }
    }
}

TEST(Buffer, StylesMatchTheOracle) {
    const struct { BufferStyle style; int ends, joins; double distance; } cases[] = {
        {{}, GEOSBUF_CAP_ROUND, GEOSBUF_JOIN_ROUND, 700},
        {{.ends = End::Flat}, GEOSBUF_CAP_FLAT, GEOSBUF_JOIN_ROUND, 45},
        {{.joins = Join::Mitre}, GEOSBUF_CAP_ROUND, GEOSBUF_JOIN_MITRE, 45},
        {{.ends = End::Flat, .joins = Join::Bevel}, GEOSBUF_CAP_FLAT, GEOSBUF_JOIN_BEVEL, 15},
    };
    oracle::Start();
    for (const samples::Points& river : samples::Rivers(4, 200)) {
        const Path path{river};
        for (const auto& [style, ends, joins, distance] : cases) {
            const Shape shape = Buffers(samples::kFrame, style).Make({Kind::Lines, {&path, 1}}, distance).shape;
            // With 32 pieces to a quarter circle, the chords of GEOS miss the arc by 0.0003 of the
            // distance at most, far less than the gap of 0.0025 allowed below. The 5 is the mitre
            // limit.
            const oracle::Geometry expected(
                GEOSBufferWithStyle(oracle::Line(river).get(), distance, 32, ends, joins, 5));
            // The oracle first takes wiggles of a hundredth of the distance out of its line.
            EXPECT_LT(oracle::Gap(oracle::FromAreas(shape).get(), expected.get()), distance / 400) << ends << joins;
        }
    }
}

// Two lines with their corner are too few to have a core. All such pairs together make the whole buffer.
TEST(Buffer, ACoreChangesNothing) {
    oracle::Start();
    samples::Points river = samples::Rivers(1, 120)[0];
    river[60] = river[60] + WKSPoint{25, 25};       // sharp corners
    std::vector<Path> pairs;
    // Neighbouring pairs share a line, so that each inner corner of the river is the middle of one
    // pair. The paths only view `river`, which must not change from here on.
    for (size_t i = 0; i + 2 < river.size(); ++i) pairs.push_back({std::span(river).subspan(i, 3)});
    const Path whole{river};
    for (Join joins : {Join::Mitre, Join::Bevel}) {
        // The ends have to be flat: a round end of one pair would bulge out beyond the bevel that
        // the whole line has at that corner.
        Buffers buffers(samples::kFrame, {.ends = End::Flat, .joins = joins, .deviation = 0.001});
        const auto bufferOf = [&](std::span<const Path> paths) {
            std::vector<Feature> lines;
            for (const Path& path : paths) lines.push_back({Kind::Lines, {&path, 1}});
            const double distance = 200;
            return oracle::FromAreas(buffers.Unite(lines, {&distance, 1}).shape);
        };
        EXPECT_LT(oracle::Gap(bufferOf({&whole, 1}).get(), bufferOf(pairs).get()), samples::kFrame.tolerance);
    }
}

// Two overlapping discs and a square with a round hole, all in one: arcs survive the union and know their turn.
// The mitred buffer of a regular polygon is a larger one, however short its sides are beside the distance.
TEST(Buffer, MitresFarAboveTheSpacingOfPoints) {
    constexpr int kSides = 200;
    constexpr double kRadius = 10, kDistance = 50;
    samples::Points ring;
    // The remainder makes the last point exactly the first, which sin and cos of a full turn would
    // miss by rounding.
    for (int i = 0; i <= kSides; ++i) ring.push_back(Rotate({kRadius, 0}, -2 * pi * (i % kSides) / kSides));
    const Path path{ring};
    // Each side moves outwards by the distance, so the apothem grows by just that, to about 60. A
    // regular polygon of n sides with apothem a has the area n * a * a * tan(pi / n).
    const double apothem = kRadius * std::cos(pi / kSides) + kDistance;
    // The distance exceeds the radius, so the buffer of the closed line fills its middle and
    // equals that of the area.
    for (Kind kind : {Kind::Area, Kind::Lines}) {
        const Shape buffer = Buffers(kFine, {.joins = Join::Mitre}).Make({kind, {&path, 1}}, kDistance).shape;
        EXPECT_NEAR(AreaOf(buffer), kSides * apothem * apothem * std::tan(pi / kSides), 0.01);
    }
}

TEST(Buffer, ArcsAreRuns) {
    const samples::Points centres{{0, 0}, {3, 0}};
    const samples::Points shell{{20, 0}, {20, 20}, {40, 20}, {40, 0}}, hole{{29, 9}, {31, 9}, {31, 11}, {29, 11}};
    const Path paths[] = {{centres}, {shell}, {hole}};
    const Feature features[] = {{Kind::Points, {paths, 1}}, {Kind::Area, {paths + 1, 2}}};
    const double distances[] = {2, -1};
    const auto [shape, circles] = Buffers(kFine, {.deviation = 1e-3, .arcs = true}).Unite(features, distances);

    // The length of an arc divided by its radius is the angle it turns through. Chords are a
    // little shorter than their arc, hence the wider limits below.
    double clockwise = 0, counterclockwise = 0;     // radians
    for (const CurvePiece& arc : shape.curves) {
        const auto [centre, radius] = circles[arc.curve];
        const std::span<const WKSPoint> points = std::span(shape.points).subspan(arc.first, arc.count + 1);
        for (const WKSPoint& p : points) EXPECT_NEAR(Distance(p, centre), radius, 1e-3);
        (arc.from < arc.to ? clockwise : counterclockwise) += PathLength(points) / radius;
    }
    // One arc is left of each disc, and four quarter circles round the corners of the hole, which
    // grows as the square shrinks.
    EXPECT_EQ(shape.curves.size(), 6u);
    // Discs of radius 2 with centres 3 apart meet at 1.5 from each centre. Each loses an arc of 2
    // * acos(1.5 / 2) and keeps 2 * (pi - acos(0.75)).
    EXPECT_NEAR(clockwise, 4 * (pi - std::acos(0.75)), 1e-2);
    EXPECT_NEAR(counterclockwise, 2 * pi, 1e-2);
}

// On a map whose x is stretched, as longitudes are, a disc is an ellipse.
TEST(Buffer, ThePenTakesItsPlacesFromAPolicy) {
    const BufferStyle style;
    const ArcSteps steps(1, 1e-6);
    RawCurves curves;
    const auto stretched = [](WKSPoint at, Direction vector) { return at + WKSPoint{3 * vector.x, vector.y}; };
    BufferPen(style, 1, steps, stretched, curves).Disc({10, 50});
    // The ellipse has half axes of 3 and 1.
    EXPECT_NEAR(RingArea(curves.points), 3 * pi, 1e-4);
}

TEST(Buffer, RefusesDistancesWithoutMeaning) {
    const samples::Points line{{0, 0}, {1, 1}};
    const Path path{line};
    const std::pair<double, Status> cases[] = {{-1, kNegativeDistance}, {kNoValue, kOutOfBounds}, {1e30, kOutOfBounds}};
    for (const auto& [distance, expected] : cases) {
        try {
            Buffers(kFine).Make({Kind::Lines, {&path, 1}}, distance);
            // Reached only if nothing was thrown.
            ADD_FAILURE() << distance;
        } catch (Status status) {
            EXPECT_EQ(status, expected) << distance;
        }
    }
}

}  // namespace
}  // namespace ZEPH::topology
