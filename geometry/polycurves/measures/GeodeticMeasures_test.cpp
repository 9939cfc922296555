// Geodetic measures and lines where longitudes jump: at the antimeridian and round the poles.

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Areas.h"
#include "zeph/Operators.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

// Measures shapes whose outlines cross the antimeridian, touch a pole or reach the edge of a map,
// and compares each result with a known figure or with the same shape drawn another way. Most
// tests build a geometry from text in a numbered reference, project, densify or construct it, and
// then measure it again. The two helpers at the top return square kilometres and kilometres, while
// tests that call the interfaces directly work in metres. Comparisons are mostly ratios near 1, so
// one tolerance serves shapes of very different sizes. Where both sides of a ratio come from the
// same measuring code, an error common to both would cancel, so other tests use absolute figures.
static double GeodeticAreaOf(const ComPtr<IGeometry>& polygon) {
    double area = 0;
    EXPECT_EQ(RequiredInterface<IAreaGeodetic>(polygon)->GetGeodeticArea(GeodeticType::Geodesic, nullptr, &area), S_OK);
    return area / 1e6;
}

// Metres become kilometres here. The check is an EXPECT because the fatal ASSERT macros return
// without a value and compile only in functions returning void. After a failed call the test
// therefore runs on with whatever the length then holds, which starts as 0.
static double GeodeticLengthOf(const ComPtr<IGeometry>& polycurve) {
    double length = 0;
    const auto measures = RequiredInterface<IPolycurveGeodetic>(polycurve);
    EXPECT_EQ(measures->GetGeodeticLength(GeodeticType::Geodesic, nullptr, &length), S_OK);
    return length / 1e3;
}

// Sides of a whole turn are steps over the antimeridian, unless they lead round the world.
TEST(GeodeticMeasures, RingsWithVerticesAt180AndAtMinus180) {
    // Two degrees wide and one high, like the ring from 179 over 180 to -179. Moving a shape along
    // its parallels leaves its geodetic area as it was, so this copy without a jump gives the
    // expected value.
    const char* const island = "POLYGON ((-1 -17, -1 -16, 1 -16, 1 -17, -1 -17))";  // in the middle of the map
    // Has its vertices at the same 120 degree spacing as the ring round the pole that is compared
    // with it. Sides are geodesics, which leave the parallel between vertices, so a cap with other
    // vertices on 70 south would have another area.
    const char* const cap = "POLYGON ((-180 -90, -180 -70, -60 -70, 60 -70, 180 -70, 180 -90, -180 -90))";
    const struct {
        // The third member is a shape of equal area that needs no step over the antimeridian, or
        // null where a fixed number of square kilometres is used instead.
        const char *name, *polygon, *same;
    } cases[] = {
        {"both ways in one latitude each",
         "POLYGON ((179 -17, 179 -16, 180 -16, -180 -16, -179 -16, -179 -17, -180 -17, 180 -17, 179 -17))", island},
        {"one way only", "POLYGON ((179 -17, 179 -16, -179 -16, -179 -17, -180 -17, 180 -17, 179 -17))", island},
        {"as files have it, clockwise in the plane",
         "POLYGON ((179 -17, 180 -17, -180 -17, -179 -17, -179 -16, 179 -16, 179 -17), (10 -17, 10 -16, 12 -16, 12 "
         "-17, 10 -17))",
         "POLYGON ((-2 -17, -2 -16, 2 -16, 2 -17, -2 -17))"},
        {"round a pole", "POLYGON ((-180 -70, -60 -70, 60 -70, 180 -70, -180 -70))", cap},
        {"round a pole, with a hole there",
         "POLYGON ((180 60, 120 60, 60 60, 0 60, -60 60, -120 60, 180 60), "
         "(0 75, 60 75, 120 75, 180 75, -120 75, -60 75, 0 75))",
         "POLYGON ((-180 60, -180 75, -120 75, -60 75, 0 75, 60 75, 120 75, 180 75, "
         "180 60, 120 60, 60 60, 0 60, -60 60, -120 60, -180 60))"},
        {"the same, as a reader may have turned its rings",
         "POLYGON ((180 60, 120 60, 60 60, 0 60, -60 60, -120 60, 180 60), "
         "(0 75, -60 75, -120 75, 180 75, 120 75, 60 75, 0 75))",
         "POLYGON ((-180 60, -180 75, -120 75, -60 75, 0 75, 60 75, 120 75, 180 75, "
         "180 60, 120 60, 60 60, 0 60, -60 60, -120 60, -180 60))"},
        {"round a pole, with a hole across the antimeridian",
         "POLYGON ((180 60, 120 60, 60 60, 0 60, -60 60, -120 60, 180 60), (160 70, -160 70, -160 80, 160 80, 160 70))",
         "POLYGON ((180 60, 120 60, 60 60, 0 60, -60 60, -120 60, 180 60), (-20 70, 20 70, 20 80, -20 80, -20 70))"},
        {"from pole to pole", "POLYGON ((-170 -90, -170 0, -170 90, 0 90, 170 90, 170 0, 170 -90, 0 -90, -170 -90))",
         "POLYGON ((-170 -90, -170 90, 0 90, 170 90, 170 -90, 0 -90, -170 -90))"},
        {"both caps, with more vertices along their poles",
         "POLYGON ((-180 80, -180 90, 10 90, 180 90, 180 80, 90 80, 0 80, 0 -80, 90 -80, 180 -80, 180 -90, -20 -90, "
         "-180 -90, -180 -80, -90 -80, -1 -80, -1 80, -90 80, -180 80))",
         "POLYGON ((-180 80, -180 90, 180 90, 180 80, 90 80, 0 80, 0 -80, 90 -80, 180 -80, 180 -90, -180 -90, "
         "-180 -80, -90 -80, -1 -80, -1 80, -90 80, -180 80))"},
        {"three quarters of the world, with vertices along the poles",
         "POLYGON ((-180 -90, -180 90, -90 90, 0 90, 90 90, 90 -90, 0 -90, -90 -90, -180 -90))",
         "MULTIPOLYGON (((-180 -90, -180 90, -90 90, -90 -90, -180 -90)), ((-90 -90, -90 90, 0 90, 0 -90, -90 -90)), "
         "((0 -90, 0 90, 90 90, 90 -90, 0 -90)))"},
        {"all of the world, with vertices halfway along the poles",
         "POLYGON ((-180 -90, -180 90, 0 90, 180 90, 180 -90, 0 -90, -180 -90))",
         "POLYGON ((-180 -90, -180 90, 180 90, 180 -90, -180 -90))"},
        {"a counterclockwise shell across the antimeridian, with a clockwise hole beside it",
         "POLYGON ((170 -20, -170 -20, -170 -10, 170 -10, 170 -20), (172 -18, 172 -12, 178 -12, 178 -18, 172 -18))",
         "POLYGON ((0 -20, 0 -10, 20 -10, 20 -20, 0 -20), (2 -18, 8 -18, 8 -12, 2 -12, 2 -18))"},
        {"a cap with its edge", "POLYGON ((-180 -90, -180 -70, 180 -70, 180 -90, -180 -90))", nullptr},
    };
    for (const auto& c : cases) {
        const auto polygon = FromText(c.polygon, Reference(4326).Get());
        // The side of the last one follows its parallel.
        const double kilometres = c.same ? GeodeticAreaOf(FromText(c.same, Reference(4326).Get())) : 15394567;
        EXPECT_NEAR(GeodeticAreaOf(polygon) / kilometres, 1, 0.01) << c.name;
        // Normalizing works on the polygon in place and may move vertices to the other end of the
        // longitude range. The area is measured again because such a move must not turn the ring
        // into its complement on the globe.
        EXPECT_EQ(polygon->NormalizeLongitude(), S_OK);
        EXPECT_NEAR(GeodeticAreaOf(polygon) / kilometres, 1, 0.01) << c.name;
    }
}

// Where half a turn has one more last digit, it must not lead the other way round.
TEST(GeodeticMeasures, HalfATurnAlongAPoleInGrads) {
    const auto grads = Reference(4807);
    const auto caps = FromText(
        "POLYGON ((-200 90, -200 100, 200 100, 200 90, 100 90, 0 90, 0 -90, 100 -90, 200 -90, 200 -100, "
        "-200 -100, -200 -90, -100 -90, -1 -90, -1 90, -100 90, -200 90))",
        grads.Get());
    // Differs from the outline above only by the vertices (0 100) and (0 -100). They split each
    // side along a pole, 400 grads or a whole turn long, into two of 200, exactly half a turn
    // each. A side at a pole covers no ground, so the areas have to agree almost to the last
    // digits.
    const auto withVertices = FromText(
        "POLYGON ((-200 90, -200 100, 0 100, 200 100, 200 90, 100 90, 0 90, 0 -90, 100 -90, 200 -90, 200 -100, 0 -100, "
        "-200 -100, -200 -90, -100 -90, -1 -90, -1 90, -100 90, -200 90))",
        grads.Get());
    EXPECT_NEAR(GeodeticAreaOf(withVertices) / GeodeticAreaOf(caps), 1, 1e-9);
}

TEST(GeodeticMeasures, HolesRoundPolesOnMapsThatEndBeforeThem) {
    // The hole goes once round the south pole: five steps of 60 degrees from 170 to -130, one of
    // 40 to -170, and a last one of 20 over the antimeridian, 360 together. Read as a step of 340
    // degrees back through Greenwich, that last side would make the hole miss the pole.
    const char* const sea =
        "POLYGON ((-180 -90, -180 0, -90 0, 0 0, 90 0, 180 0, 180 -90, -180 -90), "
        "(170 -84, 110 -67, 50 -67, -10 -67, -70 -67, -130 -67, -170 -84, 170 -84))";
    const struct {
        const char *name, *polygon;
        int code;
    } cases[] = {
        {"the sea round a continent at the pole", sea, 3857},
        {"the same, on a map with its edges elsewhere", sea, 3832},
        {"holes at both poles",
         "POLYGON ((-180 -90, -180 90, 180 90, 180 -90, -180 -90), "
         "(170 -84, 110 -67, 50 -67, -10 -67, -70 -67, -130 -67, -170 -84, 170 -84), "
         "(170 84, 110 67, 50 67, -10 67, -70 67, -130 67, -170 84, 170 84))",
         3857},
    };
    for (const auto& c : cases) {
        const auto polygon = FromText(c.polygon, Reference(4326).Get());
        const double area = GeodeticAreaOf(polygon);
        // Goes to the map and then back to degrees, with the same polygon throughout. The second
        // round thus starts from an outline already projected and densified, and errors of the
        // first round would carry over into it.
        for (const int code : {c.code, 4326}) {
            ASSERT_EQ(polygon->Project(Reference(code).Get()), S_OK);
            EXPECT_NEAR(GeodeticAreaOf(polygon) / area, 1, 1e-3) << c.name << ", " << code;
            // The limit of 1e6 is in metres, so sides longer than 1000 kilometres get vertices
            // between their ends. These must follow the sides as they were measured before,
            // including those at the edge of the map.
            ASSERT_EQ(RequiredInterface<IPolycurveGeodetic>(polygon)->DensifyGeodetic(
                          GeodeticType::Geodesic, nullptr, GeodeticDensifyMethod::Length, 1e6),
                      S_OK);
            EXPECT_NEAR(GeodeticAreaOf(polygon) / area, 1, 1e-3) << c.name << ", densified, " << code;
        }
    }
}

TEST(GeodeticMeasures, WhatMapsShowOfTheFarSide) {
    const char* const sea =
        "POLYGON ((-180 -90, -180 90, 180 90, 180 -90, -180 -90), (10 10, 50 10, 50 40, 10 40, 10 10))";
    const auto world = FromText(sea, Reference(4326).Get());
    // Taken in degrees before any projection, as the reference for all later measurements of this
    // polygon, which is projected from one map straight to the next.
    const double area = GeodeticAreaOf(world);
    ASSERT_EQ(world->Project(Reference(3832).Get()), S_OK);  // whose edges lie at 30 degrees west
    EXPECT_NEAR(GeodeticAreaOf(world) / area, 1, 1e-3);

    // This azimuthal equal-area map is centred on Europe and draws the whole globe as a disc. Its
    // rim stands for the single point opposite the centre, so the outer ring of a polygon covering
    // the world has no edge of its own on the ground there.
    ASSERT_EQ(world->Project(Reference(3035).Get()), S_OK);
    ASSERT_EQ(RequiredInterface<IPolycurveGeodetic>(world)->DensifyGeodetic(GeodeticType::Geodesic, nullptr,
                                                                            GeodeticDensifyMethod::Length, 1e6),
              S_OK);
    EXPECT_NEAR(GeodeticAreaOf(world) / area, 1, 1e-3);  // and not the hole alone

    // Each strip is 6 of 360 degrees wide, a sixtieth of the globe or about 8.5 million square
    // kilometres. Taking the other side of the outline would make the ratio 59 instead of 1.
    const std::pair<const char*, int> zones[] = {
        {"POLYGON ((12 -90, 12 0, 12 90, 18 90, 18 0, 18 -90, 12 -90))", 32633},
        {"POLYGON ((12 -90, 12 90, 18 90, 18 -90, 12 -90))", 8857},  // whose poles are lines
    };
    for (const auto& [text, code] : zones) {
        const auto zone = FromText(text, Reference(4326).Get());
        const double areaOfZone = GeodeticAreaOf(zone);
        ASSERT_EQ(zone->Project(Reference(code).Get()), S_OK);
        EXPECT_NEAR(GeodeticAreaOf(zone) / areaOfZone, 1, 1e-3) << code;  // and not the rest of the globe
    }

    // Round the point opposite Europe, and the south pole. The map ends in a circle about that point.
    const auto south = FromText(
        "POLYGON ((-180 -90, -180 -40, -150 -40, -120 -40, -90 -40, -60 -40, -30 -40, 0 -40, 30 -40, 60 -40, 90 -40, "
        "120 -40, 150 -40, 180 -40, 180 -90, -180 -90))",
        Reference(4258).Get());
    ASSERT_EQ(south->Project(Reference(3035).Get()), S_OK);
    // In kilometres. On the map the rim is a circle with twice the earth's radius, some 80000
    // kilometres round, but on the ground it closes about one point. Only a small amount is
    // therefore added to the length of the parallel at 40 south.
    constexpr double kParallel = 30726, kRim = 70;
    EXPECT_NEAR(GeodeticLengthOf(south), kParallel + kRim, 100);
}

TEST(GeodeticMeasures, LinesOnPolarMapsHaveNoCornerAtTheAntimeridian) {
    const auto globe = Reference(4326), map = Reference(3413);
    // Takes longitude and latitude and hands back the point in the polar map's coordinates, so
    // that the places can be written in degrees while the construction gets its input on the map.
    const auto at = [&](double x, double y) {
        const auto point = Create<Point>(WKSPoint{x, y}, globe.Get());
        Check(point->Project(map.Get()));
        return point;
    };
    const auto line = FromText("LINESTRING EMPTY", map.Get());
    // From 151 east to 107 west the short way leads over the antimeridian: 29 degrees to 180 and
    // 73 beyond it, 102 in all. The last argument allows at most 100 kilometres between vertices.
    ASSERT_EQ(RequiredInterface<IConstructGeodetic>(line)->ConstructGeodeticLineFromPoints(
                  GeodeticType::Geodesic, at(151, 70).Get(), at(-107, 63).Get(), nullptr, GeodeticDensifyMethod::Length,
                  100000),
              S_OK);
    EXPECT_NEAR(GeodeticLengthOf(line), 4062.24, 0.01);
    // The length drawn on the map is checked beside the geodetic one, since a corner or detour
    // would lengthen it. The two differ because this map is true to scale only at 70 degrees
    // north.
    EXPECT_NEAR(Length(ViewOf(*line)) / 1e3, 4046.53, 0.01);

    // What more vertices draw is what was meant before, across the antimeridian, round the pole, and with a hole there.
    for (const char* const text :
         {"POLYGON ((150 60, 150 75, -150 75, -150 60, 150 60))", "POLYGON ((90 60, 0 60, -90 60, 180 60, 90 60))",
          "POLYGON ((90 60, 0 60, -90 60, 180 60, 90 60), (90 80, 180 80, -90 80, 0 80, 90 80))"}) {
        PolycurveData data = CopyOf(ViewOf(*FromText(text)));
        // Projects the vertices in place and only the vertices, so the sides become whatever the
        // map draws between them. The returned count must equal the number of points, which shows
        // that none was left out.
        ASSERT_EQ(PointProjection(globe.Get(), map.Get()).Run(data.points), data.points.size());
        const auto polygon = ComPtr<IGeometry>(NewPolycurve(std::move(data), map.Get())->This());
        const double before = GeodeticAreaOf(polygon);
        ASSERT_EQ(RequiredInterface<IPolycurveGeodetic>(polygon)->DensifyGeodetic(
                      GeodeticType::Geodesic, nullptr, GeodeticDensifyMethod::Length, 100000),
                  S_OK);
        EXPECT_NEAR(GeodeticAreaOf(polygon) / before, 1, 1e-6) << text;
        // Proves that vertices were added, without which the comparison of areas would say
        // nothing. The first outline is about 8200 kilometres long, so steps of at most 100 make
        // at least 83 segments.
        EXPECT_GT(ViewOf(*polygon).SegmentCount(), 80u);
    }

    // A part that is started but gets no points. Densifying has to pass over it and succeed,
    // although there is no first vertex to begin from.
    PolycurveData emptyRing{.areas = true};
    emptyRing.StartPart();
    EXPECT_EQ(NewPolycurve(std::move(emptyRing), globe.Get())->DensifyGeodeticByLength(100000), S_OK);

    // A buffer is one curve.
    const auto buffered = at(180, 75);
    ComPtr<IGeometry> buffer;
    ASSERT_EQ(RequiredInterface<ITopologicalOperator>(buffered)->Buffer(500000, buffer.Receive()), S_OK);
    // Has to be read before the next call, which replaces the curve in this same geometry by short
    // straight segments.
    const double curved = GeodeticAreaOf(buffer);
    ASSERT_EQ(RequiredInterface<IPolycurve>(buffer)->Densify(0, 100), S_OK);
    EXPECT_NEAR(curved / GeodeticAreaOf(buffer), 1, 1e-3);
}

// With few vertices, they took a way round it.
TEST(GeodeticMeasures, GeodesicsLeadStraightPastAPole) {
    constexpr auto kByLength = GeodeticDensifyMethod::Length;
    const auto map = Reference(6931);
    // Coordinates are metres from the pole, which lies at 0 0 on this map. The leg passes it at
    // 400 metres, where the longitude turns by almost half a circle within a short way. The limit
    // of 1000 kilometres asks for no extra vertices on sides this short, so the drawn length must
    // stay that of the straight sides.
    const struct {
        const char *name, *geometry;
        double kilometres;
    } cases[] = {
        {"a leg", "LINESTRING (-40000 400, 40000 400)", 80},
        {"an area with the pole beside its middle", "POLYGON ((-5e4 -4e4, -5e4 6e4, 5e4 6e4, 5e4 -4e4, -5e4 -4e4))",
         400},
        {"an area with the pole at its side", "POLYGON ((-5e4 -1e3, -5e4 99e3, 5e4 99e3, 5e4 -1e3, -5e4 -1e3))", 400},
    };
    for (const auto& c : cases) {
        const auto polycurve = FromText(c.geometry, map.Get());
        ASSERT_EQ(RequiredInterface<IPolycurveGeodetic>(polycurve)->DensifyGeodetic(GeodeticType::Geodesic, nullptr,
                                                                                    kByLength, 1e6),
                  S_OK);
        EXPECT_NEAR(Length(ViewOf(*polycurve)) / 1e3, c.kilometres, 0.01) << c.name;
    }
    // The lower side runs exactly through the pole. The square has 10000 square kilometres on the
    // map, but the scale at the pole is about 0.97, and 10000 / 0.97 squared gives roughly 10630
    // on the ground.
    const auto tile = FromText("POLYGON ((-5e4 0, -5e4 1e5, 5e4 1e5, 5e4 0, -5e4 0))", Reference(3413).Get());
    EXPECT_NEAR(GeodeticAreaOf(tile), 10630, 10);  // and not the world

    const auto start = Create<Point>(WKSPoint{-40000, 400}, map.Get());
    const auto line = FromText("LINESTRING EMPTY", map.Get());
    // The pole lies about 40 kilometres ahead at azimuth 0. Leaving at 1 degree, the line passes
    // it at 40 x sin 1 degree, some 700 metres, and goes on for another 40 kilometres.
    ASSERT_EQ(RequiredInterface<IConstructGeodetic>(line)->ConstructGeodeticLineFromDistance(
                  GeodeticType::Geodesic, start.Get(), nullptr, 80000, 1, kByLength, 1e6),
              S_OK);
    EXPECT_NEAR(Length(ViewOf(*line)) / 1e3, 80, 0.01);
}

// Also where the shortest way to their end leads the other way round.
TEST(GeodeticMeasures, LinesByDistanceLeaveWhereTheyAreSent) {
    // Distances are in kilometres and converted in the call, but the step is passed on as metres.
    // The parallel at 60 south is about 20000 kilometres long, so 12000 is more than half of it,
    // and 64000 is about 1.6 times round the globe.
    const struct {
        const char* name;
        GeodeticType type;
        double latitude, kilometres, step;
    } cases[] = {
        {"along a parallel, more than half round", GeodeticType::RhumbLine, -60, 12000, 20000},
        {"a geodesic, more than half round", GeodeticType::Geodesic, 35, 25000, 20000},
        {"a geodesic, more than once round", GeodeticType::Geodesic, 35, 64000, 20000},
        {"in steps without limit", GeodeticType::Geodesic, 35, 5000, HUGE_VAL},
    };
    for (const auto& c : cases) {
        const auto start = Create<Point>(WKSPoint{10, c.latitude}, Reference(4326).Get());
        const auto line = FromText("LINESTRING EMPTY");
        ASSERT_EQ(RequiredInterface<IConstructGeodetic>(line)->ConstructGeodeticLineFromDistance(
                      c.type, start.Get(), nullptr, c.kilometres * 1000, 90, GeodeticDensifyMethod::Length, c.step),
                  S_OK);
        EXPECT_NEAR(GeodeticLengthOf(line) / c.kilometres, 1, 1e-5) << c.name;
        // The length alone would not notice a line that left westwards. With azimuth 90 the vertex
        // after the start has to lie east of longitude 10.
        EXPECT_GT(ViewOf(*line).points[1].x, 10) << c.name;
    }
}

// In degrees it is straight.
TEST(GeodeticMeasures, ALegAlongAParallelBendsOnItsMap) {
    const auto start = Create<Point>(WKSPoint{15, 60}, Reference(4326).Get());
    Check(start->Project(Reference(32633).Get()));
    const auto leg = FromText("LINESTRING EMPTY");
    ASSERT_EQ(RequiredInterface<IConstructGeodetic>(leg)->ConstructGeodeticLineFromDistance(
                  GeodeticType::RhumbLine, start.Get(), nullptr, 100000, 90, GeodeticDensifyMethod::Deviation, 1),
              S_OK);
    const std::vector<WKSPoint> line(ViewOf(*leg).points.begin(), ViewOf(*leg).points.end());
    for (size_t i = 1; i < line.size(); ++i) {
        // The middle of a segment is where a short chord strays furthest from its curve. It is
        // taken on the map and projected back to degrees, where the parallel has the constant
        // latitude 60.
        WKSPoint middle = 0.5 * (line[i - 1] + line[i]);
        PointProjection(Reference(32633).Get(), Reference(4326).Get()).Run({&middle, 1});
        // One metre expressed in degrees of latitude, the same as the deviation asked for. A
        // single chord of 100 kilometres would miss the parallel by about 340 metres in its
        // middle.
        EXPECT_NEAR(middle.y, 60, 1 / 111e3);
    }
}

// The centre at 88 north is some 223 kilometres from the pole, so a radius of 500 kilometres
// encloses it and the outline passes through every longitude. Both references are tried because in
// degrees such a ring runs from one side of the map to the other, while on the polar map it is
// closed and round.
TEST(GeodeticMeasures, ACircleRoundAPoleIsNoLineToIt) {
    for (const int code : {4326, 3413}) {
        const auto center = Create<Point>(WKSPoint{20, 88}, Reference(4326).Get());
        Check(center->Project(Reference(code).Get()));
        const auto circle = FromText("LINESTRING EMPTY", Reference(code).Get());
        ASSERT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(
                      center.Get(), nullptr, 500000, GeodeticDensifyMethod::Deviation, 100),
                  S_OK);
        // On the curved surface a circle is slightly shorter than 2 pi times its radius, here by
        // about 3 kilometres of 3142, which the tolerance of 5 takes in.
        EXPECT_NEAR(GeodeticLengthOf(circle), 2 * std::numbers::pi * 500, 5) << code;
        EXPECT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(
                      center.Get(), nullptr, 1e300, GeodeticDensifyMethod::Deviation, 1000),
                  E_INVALIDARG);  // and not an outline without end
        EXPECT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(
                      center.Get(), nullptr, 500000, GeodeticDensifyMethod::Angle, 1000),
                  GEOMETRY_E_INVALID_ANGLE);
        EXPECT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(
                      center.Get(), nullptr, 0, GeodeticDensifyMethod::Angle, 1),
                  GEOMETRY_E_UNSUITABLE_RADIUS);  // and not a ring of one point, many times
        const auto pole = Create<Point>(WKSPoint{20, 90}, Reference(4326).Get());
        Check(pole->Project(Reference(code).Get()));
        ASSERT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(
                      pole.Get(), nullptr, 100000, GeodeticDensifyMethod::Deviation, 100),
                  S_OK);
        // A deviation of 100 metres at this radius needs steps of about 5 degrees, which leave the
        // outline some 0.2 kilometres short. A decagon would measure 618 instead of 628
        // kilometres.
        EXPECT_NEAR(GeodeticLengthOf(circle), 2 * std::numbers::pi * 100, 1) << code;  // and not a decagon
    }
}

TEST(GeodeticMeasures, ACircleThroughAPoleIsNotTheWorld) {
    for (const WKSPoint& p : {WKSPoint{0, -82}, WKSPoint{180, 60}, WKSPoint{33.3, 70}, WKSPoint{50, -55}}) {
        // The sign of the latitude picks the pole of the centre's own hemisphere, and the distance
        // to it becomes the radius, so the outline touches the pole and neither clearly encloses
        // it nor leaves it out.
        const auto center = Create<Point>(p, Reference(4326).Get()),
                   pole = Create<Point>(WKSPoint{0, std::copysign(90, p.y)}, Reference(4326).Get());
        double radius = 0;
        Check(center->GeodeticDistance(pole.Get(), GeodeticType::Geodesic, &radius, nullptr, nullptr));
        // A spherical cap has the area 2 pi x earth x height. From 82 south the radius is about
        // 893 kilometres and the height 62.5, which makes some 2.5 million square kilometres,
        // against 510 million for the globe. The radius arrives in metres, hence the division by
        // 1000.
        const double earth = 6371, height = earth * (1 - std::cos(radius / 1000 / earth));
        for (const double step : {1.0, 2.4}) {
            const auto circle = FromText("POLYGON EMPTY", Reference(4326).Get());
            ASSERT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(
                          center.Get(), nullptr, radius, GeodeticDensifyMethod::Angle, step),
                      S_OK);
            EXPECT_NEAR(GeodeticAreaOf(circle) / (2 * std::numbers::pi * earth * height), 1, 0.01) << p.x;
        }
    }
}

// All of the world, but for a lake in the Pacific across the antimeridian.
TEST(GeodeticMeasures, ACircleWithBothPolesFitsTheWorld) {
    const auto center = Create<Point>(WKSPoint{3.32, 6.58}, Reference(4326).Get());
    const auto circle = FromText("POLYGON EMPTY", Reference(4326).Get());
    ASSERT_EQ(RequiredInterface<IConstructGeodetic>(circle)->ConstructGeodeticCircle(center.Get(), nullptr, 13e6,
                                                                                     GeodeticDensifyMethod::Angle, 1),
              S_OK);
    // Both figures are in square degrees, from the flat outline and not from the globe. The radius
    // of 13000 kilometres spans about 117 degrees, and both poles lie within 97 of the centre. The
    // outline therefore has to fill most of the 64800 and stay below it.
    const double world = 360 * 180, area = Area(ViewOf(*circle));
    EXPECT_GT(area, world * 0.7);
    EXPECT_LT(area, world);
}

TEST(GeodeticMeasures, EmptyRingsDoNotCountWhereAMapIsCut) {
    // The map ends in the west at about -20037508, so the island reaches some 2.5 kilometres
    // beyond that edge.
    PolycurveData island =
        CopyOf(ViewOf(*FromText("POLYGON ((-20040000 0, -20040000 9000, -20030000 9000, -20030000 0, -20040000 0))")));
    const double area = GeodeticAreaOf(ComPtr<IGeometry>(NewPolycurve(island, Reference(3857).Get())->This()));
    // 90 square kilometres on the map. The map uses spherical formulas, and near the equator the
    // ellipsoid is shorter from north to south by a factor of 0.9933, which gives 89.4.
    EXPECT_NEAR(area, 89.4, 0.1);
    island.StartPart();
    // Exactly equal, since a ring without points must have no part in deciding where the outline
    // is cut or shifted. The island is copied into both polycurves rather than moved, because it
    // is used twice.
    EXPECT_EQ(GeodeticAreaOf(ComPtr<IGeometry>(NewPolycurve(island, Reference(3857).Get())->This())), area);
}

TEST(GeodeticMeasures, ShedsKeepTheirDigitsOnMapsThatCountToTheWest) {
    const auto shed = FromText("POLYGON ((100000 200000, 100000 200005, 100005 200005, 100005 200000, 100000 200000))",
                               Reference(3052).Get());
    // Back to square metres: 5 x 5 is 25. Doubles near the surface of the globe, 5.1e14 square
    // metres, lie 0.0625 apart, so an area found as a difference from the whole world could use up
    // most of the tolerance of 0.1.
    EXPECT_NEAR(GeodeticAreaOf(shed) * 1e6, 25, 0.1);
}

// And not along the few lines that draw it.
TEST(GeodeticMeasures, DiscsAreMeasuredAlongTheirCircle) {
    constexpr double kScaleOfMap = 0.9996;  // on its central meridian
    for (const double meters : {5, 100, 2000}) {
        const auto disc = FromText("POLYGON EMPTY", Reference(25832).Get());
        ASSERT_EQ(RequiredInterface<ISegmentCollection>(disc)->SetCircle(Create<Point>(WKSPoint{500000, 5934000}).Get(),
                                                                         meters),
                  S_OK);
        // Map metres divided by the scale give the radius on the ground, so 5 on the map become
        // about 5.002, here in kilometres.
        const double radius = meters / 1e3 / kScaleOfMap;
        // For 2000 metres the second term is about 1e-7 and outweighs the first. For 5 metres it
        // is far below 1e-9, and the constant alone sets the limit.
        const double allowed = 1e-9 + std::pow(radius / 6380, 2);  // the scale grows beside the meridian
        EXPECT_NEAR(GeodeticAreaOf(disc) / (std::numbers::pi * radius * radius), 1, allowed) << meters;
        EXPECT_NEAR(GeodeticLengthOf(disc) / (2 * std::numbers::pi * radius), 1, allowed) << meters;
    }
}

// Two degrees of the equator are 223 kilometres, so steps of at most 150 make two segments and
// three vertices. The way over the pole is about 2234 kilometres, three steps and four vertices,
// and the pole falls inside the middle step. The other three of the seven belong to the pole,
// where the longitude changes, and index 2 is already halfway up from 100 to 300.
TEST(GeodeticMeasures, HeightsGrowAlongTheWay) {
    const struct {
        const char *name, *from, *to;
        double step;
        size_t vertices, middle;
    } cases[] = {
        {"along the equator", "POINT Z (15 0 100)", "POINT Z (17 0 300)", 150000, 3, 1},
        {"over a pole between two steps", "POINT Z (0 80 100)", "POINT Z (180 80 300)", 1e6, 7, 2},
    };
    for (const auto& c : cases) {
        const auto from = FromText(c.from, Reference(4326).Get()), to = FromText(c.to, Reference(4326).Get()),
                   line = FromText("LINESTRING Z EMPTY");
        ASSERT_EQ(RequiredInterface<IConstructGeodetic>(line)->ConstructGeodeticLineFromPoints(
                      GeodeticType::Geodesic, RequiredInterface<IPoint>(from).Get(),
                      RequiredInterface<IPoint>(to).Get(), nullptr, GeodeticDensifyMethod::Length, c.step),
                  S_OK);
        const auto view = ViewOf(*line);
        ASSERT_EQ(view.zs.size(), c.vertices) << c.name;
        EXPECT_NEAR(view.zs[c.middle], 200, 1e-6) << c.name;
    }
}

// On WGS 84, whose surface measures 510065621.724 square kilometres, and whose quadrant 10001965.729 metres.
TEST(GeodeticMeasures, KnownFigures) {
    const double surface = 510065621724088.44;
    const struct {
        const char* name;
        const char* geometry;
        // In metres and square metres. Sides along a pole add nothing, so the outline of the world
        // counts only its two meridians of two quadrants each. The half globe likewise counts its
        // seam at 180 twice, once down and once up.
        double length, area;
    } cases[] = {
        {"an octant", "POLYGON ((0 0, 0 90, 90 0, 0 0))", 2 * 10001965.729 + 10018754.171, surface / 8},
        {"a degree of the equator", "LINESTRING (0 0, 1 0)", 111319.490793, 0},
        {"half the globe, round a pole", "POLYGON ((-180 -90, -180 0, -90 0, 0 0, 90 0, 180 0, 180 -90, -180 -90))",
         4 * 10018754.171 + 2 * 10001965.729, surface / 2},
        {"an octant that jumps over the antimeridian", "POLYGON ((135 0, 135 90, -135 0, 135 0))",
         2 * 10001965.729 + 10018754.171, surface / 8},
        // Both figures as GeographicLib has them.
        {"most of the globe, with one vertex at the pole", "POLYGON ((0 -60, 0 90, 240 -60, 160 -60, 80 -60, 0 -60))",
         45865174.552381, 322941043737290.44},
        {"the world", "POLYGON ((-180 -90, -180 90, 180 90, 180 -90, -180 -90))", 4 * 10001965.729, surface},
    };
    for (const auto& c : cases) {
        const auto geometry = FromText(c.geometry, Reference(4326).Get());
        double length = 0, area = 0;
        EXPECT_EQ(Query<IPolycurveGeodetic>(geometry)->GetGeodeticLength(GeodeticType{}, nullptr, &length), S_OK);
        EXPECT_NEAR(length / c.length, 1, 1e-9) << c.name;
        const auto polygon = Query<IAreaGeodetic>(geometry);
        // A line offers no interface for areas, so the query yields null and the case ends here.
        // Its expected area of 0 is thus never used as a divisor.
        if (!polygon) continue;
        EXPECT_EQ(polygon->GetGeodeticArea(GeodeticType{}, nullptr, &area), S_OK);
        EXPECT_NEAR(area / c.area, 1, 1e-9) << c.name;
    }
}

// Clockwise in longitude and latitude, this one runs the other way round on the globe, where its long side bulges north.
TEST(GeodeticMeasures, ASliverIsNotTheWorldWithoutIt) {
    // The geodesic from 20 back to 0 rises to about 50.43 degrees in its middle, well above the
    // vertex at 50.0001. That vertex thus lies south of the long side on the globe, and the
    // direction of the ring is reversed.
    const auto sliver = FromText("POLYGON ((0 50, 10 50.0001, 20 50, 0 50))", Reference(4326).Get());
    double area = 0;
    EXPECT_EQ(Query<IAreaGeodetic>(sliver)->GetGeodeticArea(GeodeticType{}, nullptr, &area), S_OK);
    // In square metres. The bulge of the long side, less those of the two short ones, leaves
    // roughly 3.4e10, while the globe without it would be about 5.1e14.
    EXPECT_GT(area, 2e10);
    EXPECT_LT(area, 6e10);
}

// One with a fix that has no coordinates, and one in feet: a length of 0 would be believed.
TEST(GeodeticMeasures, RefuseWhatTheMapDoesNotHold) {
    // The second track is 400000 and 5600000 metres written in feet. Read as metres, its northing
    // of 18 million lies far beyond the 10 million or so at which this map reaches the pole.
    for (const char* text : {"LINESTRING (400000 5600000, nan nan, 400200 5600000, 400300 5600000)",
                             "LINESTRING (1312336 18372703, 1312664 18372703)"}) {
        double length = 0;
        const auto track = FromText(text, Reference(25832).Get());
        // Failure codes are negative as an HRESULT, so this accepts any of them and rejects
        // success.
        EXPECT_LT(Query<IPolycurveGeodetic>(track)->GetGeodeticLength(GeodeticType{}, nullptr, &length), 0) << text;
    }
}

// The side along the pole has no length on the globe, and yet holds the polygon open.
TEST(GeodeticMeasures, MoreVerticesLeaveACapWhole) {
    for (const auto method : {GeodeticDensifyMethod::Length, GeodeticDensifyMethod::Deviation}) {
        const auto cap = FromText("POLYGON ((-180 -90, -180 -70, -60 -70, 60 -70, 180 -70, 180 -90, -180 -90))",
                                  Reference(4326).Get());
        ASSERT_EQ(Query<IPolycurveGeodetic>(cap)->DensifyGeodetic(GeodeticType::RhumbLine, nullptr, method, 1e5), S_OK);
        // Losing the side along the pole would lift the lower bound from -90. The rhumb lines
        // along 70 south keep to their parallel, so the upper bound must not move either.
        EXPECT_EQ(ExtentOf(cap.Get()), (WKSEnvelope{-180, -90, 180, -70}));
        EXPECT_NEAR(Area(ViewOf(*cap)), 360 * 20, 1e-6);
    }
}

// The level stretch of 20 metres is split once by the limit of 15, and the new vertex also has
// height 10. The shaft has no horizontal length, but its lower end has to remain as a vertex of
// its own, or the height 0 would be lost.
TEST(GeodeticMeasures, MoreVerticesLeaveAShaftItsEnd) {
    const auto pipe =
        FromText("LINESTRING Z (412000 5712000 10, 412020 5712000 10, 412020 5712000 0)", Reference(25832).Get());
    ASSERT_EQ(Query<IPolycurve4>(pipe)->DensifyGeodeticByLength(15), S_OK);
    EXPECT_TRUE(std::ranges::equal(ViewOf(*pipe).zs, std::array{10., 10., 10., 0.}));
}

}  // namespace ZEPH
