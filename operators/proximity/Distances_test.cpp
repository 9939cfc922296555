#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>

#include "geometry/formats/TestGeometries.h"
#include "operators/environment/EnvironmentBodies.h"
#include "operators/proximity/GeodesicSearch.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/Library.h"
#include "zeph/Segments.h"

namespace ZEPH {

TEST(Distances, NearestPointsAndTheirElements) {
    const struct {
        const char *name, *a, *b, *onA, *onB;
        int32_t indexOnA, indexOnB;
        double distance;
    } cases[] = {
        {"point and line", "POINT (2 3)", "LINESTRING (0 0, 1 0, 9 0)", "POINT (2 3)", "POINT (2 0)", 0, 1, 3},
        {"the last of two segments at a vertex", "POINT (5 -3)", "LINESTRING (0 5, 5 0, 9 5)", "POINT (5 -3)",
         "POINT (5 0)", 0, 1, 3},
        {"the first of equally near points", "MULTIPOINT (0 0, 4 0)", "MULTIPOINT (2 0, 9 9)", "POINT (0 0)",
         "POINT (2 0)", 0, 0, 2},
        {"inside a polygon", "POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "POINT (4 4)", "POINT (4 4)", "POINT (4 4)", -1, 0,
         0},
        {"on the side of a polygon that has no simple form", "POLYGON ((0 0, 0 9, 9 9, 1e16 0, 0 0))", "POINT (0 4)",
         "POINT (0 4)", "POINT (0 4)", -1, 0, 0},
        {"segments count over all parts", "MULTILINESTRING ((0 0, 1 0), (0 5, 3 5, 3 9))", "LINESTRING (6 0, 6 5.5)",
         "POINT (3 5.5)", "POINT (6 5.5)", 2, 0, 3},
        {"where lines cross", "LINESTRING (0 0, 4 4, 10 10)", "LINESTRING (0 10, 10 0)", "POINT (5 5)", "POINT (5 5)",
         1, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto onA = NewPoint(), onB = NewPoint();
        int32_t indexOnA = 7, indexOnB = 7;
        double distance = 0;
        EXPECT_EQ(operators::NearestPoints(-1, FromText(c.a).Get(), FromText(c.b).Get(), operators::Space::Plane, -1,
                                           onA.Get(), onB.Get(), &indexOnA, &indexOnB, &distance),
                  S_OK);
        EXPECT_EQ(distance, c.distance);
        EXPECT_EQ(ToText(onA), c.onA);
        EXPECT_EQ(ToText(onB), c.onB);
        EXPECT_EQ(indexOnA, c.indexOnA);
        EXPECT_EQ(indexOnB, c.indexOnB);
    }
}

TEST(Distances, FollowCurvesInSpace) {
    PolycurveData bend{.attributes = kVertexZ};
    bend.StartPart();
    bend.Add({-200, 0}, {.z = 50, .presence = kVertexZ});
    bend.Add({-100, 0}, {.z = 50, .presence = kVertexZ});
    bend.AddCurve(ArcAbout({0, 0}, {-100, 0}, {100, 0}, false, true), {.z = 50, .presence = kVertexZ});
    const auto road = NewPolycurve(std::move(bend), nullptr);
    int32_t indexOnLamp = 0, indexOnRoad = 0;
    double distance = 0;
    EXPECT_EQ(operators::NearestPoints(-1, FromText("POINT Z (0 100 80)").Get(), road->This(),
                                       operators::Space::ThreeDimensions, -1, nullptr, nullptr, &indexOnLamp,
                                       &indexOnRoad, &distance),
              S_OK);
    EXPECT_NEAR(distance, 30, 1e-6);
    EXPECT_EQ(indexOnRoad, 1);

    PolycurveData circle{.attributes = kVertexZ, .areas = true};
    circle.StartPart();
    circle.Add({100, 0}, {.z = 50, .presence = kVertexZ});
    circle.AddCurve(FullCircle({0, 0}, {100, 0}, false), {.z = 50, .presence = kVertexZ});
    const auto disc = NewPolycurve(std::move(circle), nullptr);
    EXPECT_EQ(disc->ReturnDistance3D(FromText("POINT Z (81 60.75 50)").Get(), &distance), S_OK);
    EXPECT_NEAR(distance, 1.25, 1e-5);
}

TEST(Distances, InSpace) {
    const auto boxOf = [](const char* corners) {
        ComPtr<IEnvelope> box;
        FromText(corners)->GetEnvelope(box.Receive());
        return Query<IGeometry>(box);
    };
    const auto box = boxOf("MULTIPOINT Z (0 0 0, 9 9 2)");
    const auto segment = CreateObject<ILine>(CLSID_Line);
    segment->PutCoords(Query<IPoint>(FromText("POINT Z (0 0 1)")).Get(),
                       Query<IPoint>(FromText("POINT Z (9 0 1)")).Get());
    const auto halfCircle = CreateObject<ISegmentCollection>(CLSID_Polyline);
    const auto arc = CreateObject<IConstructCircularArc>(CLSID_CircularArc);
    arc->ConstructThroughThreePoints(Query<IPoint>(FromText("POINT (2 2)")).Get(),
                                     Query<IPoint>(FromText("POINT (4 4)")).Get(),
                                     Query<IPoint>(FromText("POINT (6 2)")).Get(), VARIANT_FALSE);
    Query<IZAware>(halfCircle)->PutZAware(VARIANT_TRUE);
    Query<ISegmentZ>(arc)->PutZs(2, 2);
    halfCircle->AddSegment(Query<ISegment>(arc).Get(), nullptr, nullptr);
    const struct {
        const char* name;
        ComPtr<IGeometry> a, b;
        double distance;
    } cases[] = {
        {"points", FromText("POINT Z (0 0 0)"), FromText("POINT Z (3 4 12)"), 13},
        {"a point over a line", FromText("POINT Z (5 0 4)"), FromText("LINESTRING Z (0 0 0, 9 0 0)"), 4},
        {"a point over a segment, which has heights but is not aware of them", FromText("POINT Z (5 0 4)"),
         Query<IGeometry>(segment), 3},
        {"lines that only cross in the plane", FromText("LINESTRING Z (0 0 0, 4 4 0)"),
         FromText("LINESTRING Z (0 4 3, 4 0 3)"), 3},
        {"half a circle over a face", FromText("POLYGON Z ((0 0 0, 0 9 0, 9 9 0, 9 0 0, 0 0 0))"),
         Query<IGeometry>(halfCircle), 2},
        {"a point over a ring on one line, with an area far away", FromText("POINT Z (1 0 2)"),
         FromText("MULTIPOLYGON Z (((0 0 0, 2 0 0, 1 0 0, 0 0 0)), ((50 0 0, 50 5 1, 55 0 0, 50 0 0)))"), 2},
        {"a point over a box", FromText("POINT Z (5 5 6)"), box, 4},
        {"a point in a box", box, FromText("POINT Z (5 5 1)"), 0},
        {"a line past the edge of a box", FromText("LINESTRING Z (12 -5 6, 12 20 6)"), box, 5},
        {"a line through a box", FromText("LINESTRING Z (-5 5 1, 20 5 1)"), box, 0},
        {"boxes apart", box, boxOf("MULTIPOINT Z (11 10 4, 20 20 20)"), 3},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        double distance = -1;
        EXPECT_EQ(operators::Distance(c.a.Get(), c.b.Get(), operators::Space::ThreeDimensions, &distance), S_OK);
        EXPECT_DOUBLE_EQ(distance, c.distance);
        VARIANT_BOOL apart = VARIANT_FALSE;
        EXPECT_EQ(operators::Disjoint(c.a.Get(), c.b.Get(), operators::Space::ThreeDimensions, &apart),
                  c.distance > 0 ? S_OK : S_FALSE);
        const auto onA = NewPoint(), onB = NewPoint();
        EXPECT_EQ(operators::NearestPoints(-1, c.a.Get(), c.b.Get(), operators::Space::ThreeDimensions, -1, onA.Get(),
                                           onB.Get(), nullptr, nullptr, &distance),
                  S_OK);
        EXPECT_DOUBLE_EQ(Distance(PositionZOf(onA.Get()), PositionZOf(onB.Get())), c.distance);
    }
    // Where heights count in another unit than x and y, the nearest point is that to which the distance was measured.
    const auto globe = Reference(4326);
    const auto lift = FromText("LINESTRING Z (9 50 0, 9.003 50 400)", globe.Get());
    const auto place = FromText("POINT Z (9.003 50 0)", globe.Get());
    const auto nearest = NewPoint();
    double distance = 0, toNearest = -1;
    EXPECT_EQ(Query<IProximityOperator3D>(lift)->QueryNearestPoint3D(Query<IPoint>(place).Get(), 0, nearest.Get()),
              S_OK);
    EXPECT_EQ(Query<IProximityOperator3D>(lift)->ReturnDistance3D(place.Get(), &distance), S_OK);
    EXPECT_EQ(Query<IProximityOperator3D>(place)->ReturnDistance3D(nearest.Get(), &toNearest), S_OK);
    EXPECT_NEAR(toNearest, distance, 1e-9);

    const auto withHeights = [](int code) {
        return Query<ISpatialReference>(NewReference(
            {projection::ByCode<projection::CoordSys>(26918), projection::ByCode<projection::VertCS>(code)}));
    };
    const auto inMeters = FromText("POINT Z (5e5 45e5 100)", withHeights(5703).Get());
    const auto inFeet = FromText("POINT Z (5e5 45e5 100)", withHeights(6360).Get());
    EXPECT_EQ(operators::Distance(inMeters.Get(), inFeet.Get(), operators::Space::ThreeDimensions, &distance),
              GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES);
    EXPECT_EQ(operators::Distance(inMeters.Get(), inFeet.Get(), operators::Space::Plane, &distance), S_OK);

    const auto pipe = FromText("LINESTRING Z (0 0 3, 9 0 nan, 18 0 3)");  // no side of it has both heights
    EXPECT_EQ(operators::Distance(pipe.Get(), FromText("POINT Z (5 0 4)").Get(), operators::Space::ThreeDimensions,
                                  &distance),
              GEOMETRY_E_MISSING_Z);
}

// Shapes that reach over the antimeridian or round a pole, and those of a map.
TEST(GeodesicDistances, AreZeroInside) {
    const char* const island = "POLYGON ((179 -17, 179 -16, -179 -16, -179 -17, 179 -17))";
    const char* const cap = "POLYGON ((180 60, 120 60, 60 60, 0 60, -60 60, -120 60, 180 60))";
    const struct {
        const char *name, *area, *other;
        int reference;
        double kilometres;
    } cases[] = {
        {"from 179 to -179", island, "POINT (-179.5 -16.5)", 4326, 0},
        {"the same, a turn on", "POLYGON ((179 -17, 179 -16, 181 -16, 181 -17, 179 -17))", "POINT (-179.5 -16.5)", 4326,
         0},
        {"not all round the world", island, "POINT (-178 -16.5)", 4326, 106.76},
        {"a line that goes on", island, "LINESTRING (175 -20, 185 -13)", 4326, 0},
        {"round a pole", cap, "POINT (10 85)", 4326, 0},
        {"points on a map", "POINT (500000 0)", "POINT (500000 1000)", 32633, 1.0004},
    };
    for (const auto& c : cases) {
        for (const bool densify : {false, true}) {
            const auto reference = Reference(c.reference);
            const auto area = FromText(c.area, reference.Get()), other = FromText(c.other, reference.Get());
            double distance = -1;
            EXPECT_EQ(operators::GeodesicDistance(-1, reference.Get(), area.Get(), other.Get(), -1, nullptr, nullptr,
                                                  densify, GeodeticType::Geodesic, GeodeticType::Geodesic, &distance),
                      S_OK);
            EXPECT_NEAR(distance / 1000, c.kilometres, 0.01) << c.name;
        }
    }
}

// A disc has one vertex, or two.
TEST(GeodesicDistances, EndAtCurves) {
    const struct {
        const char *name, *point;
        int reference;
        WKSPoint center;
        double radius, metres;
    } cases[] = {
        {"along a meridian", "POINT (10 51.58)", 4326, {10, 50}, 1, 64527.217},
        {"from inside", "POINT (10.5 50.3)", 4326, {10, 50}, 1, 0},
        {"on a map", "POINT (500063 5500084)", 32632, {500000, 5500000}, 100, 5.002},
    };
    for (const auto& c : cases) {
        const auto reference = Reference(c.reference);
        PolycurveData disc{.areas = true};
        disc.StartPart();
        disc.Add(c.center - WKSPoint{c.radius, 0});
        disc.AddCurve(FullCircle(c.center, disc.points[0], false));
        double distance = -1;
        EXPECT_EQ(operators::GeodesicDistance(-1, reference.Get(), NewPolycurve(disc, reference.Get())->This(),
                                              FromText(c.point, reference.Get()).Get(), -1, nullptr, nullptr, true,
                                              GeodeticType::Geodesic, GeodeticType::Geodesic, &distance),
                  S_OK);
        EXPECT_NEAR(distance, c.metres, 2e-3 + 2e-6 * c.metres) << c.name;
    }
}

// A flight along a parallel leads north of it.
TEST(GeodesicDistances, SharedPointLiesOnTheGeodesic) {
    const auto reference = Reference(4326);
    const auto flight = FromText("LINESTRING (0 50, 20 50)", reference.Get());
    const auto zone = FromText("POLYGON ((9.9 49.9, 9.9 50.6, 10.1 50.6, 10.1 49.9, 9.9 49.9))", reference.Get());
    const auto onFlight = Create<Point>();
    double distance = -1;
    EXPECT_EQ(operators::GeodesicDistance(-1, reference.Get(), flight.Get(), zone.Get(), -1, onFlight.Get(), nullptr,
                                          true, GeodeticType::Geodesic, GeodeticType::Geodesic, &distance),
              S_OK);
    EXPECT_EQ(distance, 0);
    EXPECT_NEAR(PositionOf(onFlight.Get()).y, 50.432, 0.001);
}

// What a coast keeps for the next ship goes when it changes.
TEST(GeodesicDistances, FollowACoastThatChanges) {
    const struct {
        int code;
        WKSPoint center;
        double radius;
    } coasts[] = {{4326, {15, 3}, 1}, {4326, {179.5, 3}, 1}, {32633, {500000, 300000}, 1e5}};
    for (const auto& [code, center, radius] : coasts) {
        const bool isGlobe = code == 4326;
        PolycurveData ring{.areas = true};
        ring.StartPart();
        for (int i = 0; i <= 300; ++i) {
            const double angle = -2 * std::numbers::pi * (i % 300) / 300;
            ring.Add(center + radius * WKSPoint{std::cos(angle), std::sin(angle)});
        }
        const auto coast = NewPolycurve(std::move(ring), Reference(code).Get());
        const auto ship = FromText("POINT (18 3)", Reference(4326).Get());
        const auto distanceTo = [&](IGeometry* geometry) {
            double distance = -1;
            operators::GeodesicDistance(-1, Reference(4326).Get(), ship.Get(), geometry, -1, nullptr, nullptr, true,
                                        GeodeticType::Geodesic, GeodeticType::Geodesic, &distance);
            return distance;
        };
        double last = 0;
        const std::function<void()> changes[] = {[] {}, [&] { coast->Move(radius / 2, 0); },
                                                 [&] { coast->PutSpatialReference(Reference(32632).Get()); }};
        for (const auto& change : std::span(changes).first(isGlobe ? 2 : 3)) {
            change();
            ComPtr<IClone> copy;
            coast->Clone(copy.Receive());
            const double distance = distanceTo(coast->This());
            EXPECT_EQ(distance, distanceTo(Query<IGeometry>(copy).Get()));
            EXPECT_EQ(distance, distanceTo(coast->This()));
            EXPECT_GT(std::abs(distance - last), 1000);
            last = distance;
        }
    }
}

TEST(GeodesicSearch, FindsWhatAllPairsWouldGive) {
    using projection::CurveType;
    const projection::Ellipsoid ellipsoid{6378137, 1 / 298.257223563};
    std::mt19937 random(3);
    std::uniform_real_distribution<double> position(-1, 1), step(-0.02, 0.02);
    for (const CurveType type : {CurveType::Geodesic, CurveType::GreatEllipse}) {
        const auto walk = [&](double longitude) {
            std::vector<GeodeticSegment> segments;
            WKSPoint at{longitude + position(random), position(random)};
            for (int i = 0; i < 20; ++i) {
                const WKSPoint next = at + WKSPoint{step(random), step(random)};
                segments.push_back({at, next, type});
                at = next;
            }
            return segments;
        };
        for (const double apart : {0.0, 1.0, 2.0, std::numbers::pi}) {
            const auto a = walk(0), b = walk(apart);
            double expected = 1e300;
            for (const auto& first : a) {
                for (const auto& second : b) {
                    expected = std::min(expected, NearestOnSegments(ellipsoid, first, second, type).distance);
                }
            }
            const auto found =
                NearestOnEllipsoid(ellipsoid, GeodesicTree(ellipsoid, a), GeodesicTree(ellipsoid, b), type);
            EXPECT_EQ(found.distance, expected);
        }
    }
}

}  // namespace ZEPH
