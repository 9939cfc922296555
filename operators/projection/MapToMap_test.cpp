// Whole polygons from any kind of map to any other.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "geometry/base/PolycurveProjection.h"
#include "geometry/formats/TestGeometries.h"
#include "geometry/multipatch/MultiPatch.h"
#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "projection/definitions/DefinitionText.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "runtime/Creation.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Paths.h"
#include "zeph/ShapePreserving.h"

namespace ZEPH {

namespace {

using std::numbers::pi;

// The null second member of the pair leaves the reference with a coordinate system and nothing
// beside it. NewReference hands out another interface, so the result is queried for
// ISpatialReference.
ComPtr<ISpatialReference> Reference(int code) {
    return Query<ISpatialReference>(NewReference({projection::ByCode<projection::CoordSys>(code), nullptr}));
}

// Of maps that the registry does not have.
ComPtr<ISpatialReference> WorldMap(const std::string& method, const std::string& parameter,
                                   const std::string& spheroid = "6378137.0,298.257223563") {
    // The arguments go into the text as they are. A parameter must therefore bring its own quotes
    // and its value, as in "Central_Meridian",20.0 with the quotes round the name, and a spheroid
    // is its semi-major axis in metres, a comma and the inverse flattening, where 0.0 stands for a
    // sphere.
    return Query<ISpatialReference>(NewReference(*projection::PairFromText(
        "PROJCS[\"World\",GEOGCS[\"GCS_WGS_1984\",DATUM[\"D_WGS_1984\",SPHEROID[\"WGS_1984\"," + spheroid +
        "]],"
        "PRIMEM[\"Greenwich\",0.0],UNIT[\"Degree\",0.0174532925199433]],PROJECTION[\"" +
        method + "\"],PARAMETER[" + parameter + "],UNIT[\"Meter\",1.0]]")));
}

struct Circle {
    WKSPoint center;
    double radius;  // kilometres; a hole's is below 0
};

// Each circle becomes a part of 180 vertices, two degrees apart. The sign of the radius decides
// which way it runs: with 3000 it starts in the west and goes on to the north, clockwise, while
// -1000 starts in the east and goes to the north, counterclockwise, as a hole has to run against
// its shell. Since only x takes the sign, both pass the north first.
PolycurveData Rings(std::span<const Circle> circles) {
    PolycurveData data{.areas = true};
    for (const auto& [center, radius] : circles) {
        constexpr int kVertices = 180;
        data.StartPart();
        for (int i = 0; i < kVertices; ++i) {
            const double angle = 2 * pi * i / kVertices;
            // Centre and radius are both in kilometres, and the factor turns their sum into
            // metres. The circles therefore suit maps in metres; for the globe they must be
            // projected or rescaled first.
            data.Add(1000 * (center + WKSPoint{-radius * std::cos(angle), std::abs(radius) * std::sin(angle)}));
        }
        data.ClosePart();
    }
    return data;
}

// Turns each ring so that another vertex comes first, without changing its shape. The closing
// vertex is left out of the count, or it would end up as a double in the middle: of 180 vertices a
// share of 0.5 begins at number 90, and the modulo brings the walk back past 179 to 0. Only points
// are carried over, so rings with curves or heights do not belong here.
PolycurveData BeginningAt(const PolycurveData& rings, double share) {
    PolycurveData result{.areas = true};
    for (size_t part = 0; part < rings.partStarts.size(); ++part) {
        const auto ring = rings.View().Part(part);
        const size_t count = ring.size() - 1, first = static_cast<size_t>(share * static_cast<double>(count));
        result.StartPart();
        for (size_t i = 0; i < count; ++i) result.Add(ring[(first + i) % count]);
        result.ClosePart();
    }
    return result;
}

// Takes the way through the geometry object, where most tests here call ProjectPolycurve directly.
// The area is planar and in the units of the target, so square degrees for 4326: two results
// compare only when they have the same target, or when both targets are equal-area maps in metres.
double AreaThere(PolycurveData data, ISpatialReference* from, ISpatialReference* to, bool looksAtSegment = false) {
    const auto polygon = NewPolycurve(std::move(data), from);
    const ComPtr<IGeometry> geometry(polygon->This());
    ComPtr<ISegment> segment;
    // The segment is held until the function returns, so the projection meets a geometry that has
    // already handed out a part of itself. The area must not depend on that.
    if (looksAtSegment) Check(Query<ISegmentCollection>(geometry)->GetSegment(0, segment.Receive()));
    EXPECT_EQ(geometry->Project(to), S_OK);
    return Area(ViewOf(*geometry));
}

}  // namespace

// The same area comes out by way of the globe, whatever vertex a ring begins with.
TEST(MapToMap, GoesTheSameWayAsByTheGlobe) {
    constexpr int kNorth = 3575, kSouth = 3031;  // their maps of the poles
    // Centres and radii are in kilometres on the home map, whose origin is the pole. A circle that
    // covers 0, 0 thus holds the pole, and one whose distance from there exceeds its radius does
    // not: the hole at 1000, -1000 lies 1414 km away and has a radius of 500.
    const struct {
        const char* name;
        int home;
        std::vector<Circle> circles;
    } shapes[] = {
        {"a cap", kSouth, {{{0, 0}, 3000}}},
        {"the sea round Antarctica", kSouth, {{{0, 0}, 3000}, {{0, 0}, -1000}}},
        {"with islands on the antimeridian", kSouth, {{{0, 0}, 3000}, {{0, 0}, -1000}, {{0, -2000}, -200}}},
        {"a hole beside the pole", kSouth, {{{0, 0}, 3000}, {{1000, -1000}, -500}}},
        {"an island in a lake with the pole", kNorth, {{{1000, 1000}, 4000}, {{300, 0}, -1500}, {{300, 0}, 500}}},
        {"on the antimeridian", kNorth, {{{0, 3000}, 1000}, {{100, 3000}, -300}, {{-100, 3000}, 100}}},
        {"on both sides of it", kNorth, {{{-400, 3000}, 300}, {{400, 3000}, 300}}},
    };
    // Polar, conic, transverse, cylindrical, of the world, and the globe.
    std::vector<std::pair<int, ComPtr<ISpatialReference>>> systems;
    // 4326 has to stay first, as systems[0] is taken for the globe through which the expected
    // areas are found.
    for (const int code : {4326, 3575, 3031, 3035, 5070, 32633, 3857, 6933, 8857, 8859}) {
        systems.emplace_back(code, Reference(code));
    }
    ISpatialReference* const globe = systems[0].second.Get();
    for (const auto& shape : shapes) {
        PolycurveData onGlobe = Rings(shape.circles);
        bool isSimple = true;
        ProjectPolycurve(onGlobe, isSimple, *Reference(shape.home), *globe, {});
        for (const auto& [from, source] : systems) {
            PolycurveData start = onGlobe;
            ProjectPolycurve(start, isSimple, *globe, *source, {});
            // Some maps show nothing of some shapes, and then there is nothing to send on.
            if (start.IsEmpty()) continue;
            PolycurveData back = start;
            // What the source map could not hold is already missing from `start`. Going back from
            // there, and not from `onGlobe`, makes the expected area that of the same remainder,
            // so a loss on the first map is not mistaken for an error on the way to the second.
            ProjectPolycurve(back, isSimple, *source, *globe, {});
            for (const auto& [to, target] : systems) {
                const double expected = AreaThere(back, globe, target.Get());
                for (const double share : {0., 0.6}) {
                    const double area = AreaThere(BeginningAt(start, share), source.Get(), target.Get(), share == 0.6);
                    // The tolerance is a share of the expected area. Where the target shows
                    // nothing of the shape it becomes 0, and the direct way must then give exactly
                    // nothing too. The second share also covers the geometry of which a segment
                    // was handed out.
                    EXPECT_NEAR(area, expected, 1e-3 * expected) << shape.name << " from " << from << " to " << to;
                }
            }
        }
    }
}

// Where a map draws circles as circles they stay curves, and elsewhere they become lines: this one would be a metre off on a
// web map. Both keep the area.
TEST(MapToMap, CirclesBecomeWhatTheyAreThere) {
    const struct {
        int to;
        bool staysCurve;
    } cases[] = {{32632, true}, {3395, true},  {3857, false}, {3035, false},
                 {4326, false}, {6933, false}, {3575, false}};
    const auto from = Reference(32633);
    const WKSPoint center{600000, 5600000}, start = center - WKSPoint{1000, 0};
    PolycurveData circle{.areas = true}, lines{.areas = true};
    // One vertex and one curve that comes back to it make the whole ring, so no ClosePart is
    // needed.
    circle.StartPart();
    circle.Add(start);
    circle.AddCurve(FullCircle(center, start, false));
    lines.StartPart();
    // The modulo makes the last vertex exactly the first, which the sine of a full turn would miss
    // by rounding. With half a degree between vertices the polygon is smaller than the circle by
    // about 1.3e-5 of its area, far less than the 1e-3 allowed below.
    for (int i = 0; i <= 720; ++i) {
        const double angle = 2 * pi * (i % 720) / 720;
        lines.Add(center + 1000 * WKSPoint{-std::cos(angle), std::sin(angle)});
    }
    for (const auto& c : cases) {
        PolycurveData data = circle;
        bool isSimple = true;
        ProjectPolycurve(data, isSimple, *from, *Reference(c.to), {});
        EXPECT_EQ(data.View().HasCurves(), c.staysCurve) << c.to;
        EXPECT_NEAR(Area(data.View()) / AreaThere(lines, from.Get(), Reference(c.to).Get()), 1, 1e-3) << c.to;
    }
}

// A large arc is no arc on another map, but a few arcs follow it; one across the edge of a map becomes lines that are cut.
TEST(MapToMap, ArcsKeepTheirAreas) {
    const struct {
        const char* name;
        int from;
        WKSPoint center;
        double radius, share;  // of the circle, closed by a chord
        std::vector<int> targets;
    } cases[] = {
        {"a circle of 100 km", 32633, {300000, 1000000}, 1e5, 1, {3857, 3395, 32632, 3035}},
        {"half of it", 32633, {300000, 1000000}, 1e5, 0.5, {3857, 3395, 32632, 3035}},
        {"three quarters of a small one", 32633, {600000, 5600000}, 1e3, 0.75, {3857, 3035, 6933, 4326}},
        {"a circle on the antimeridian", 3413, {-1e6, 1e6}, 1e3, 1, {3857, 6933, 8857, 4326}},
    };
    for (const auto& c : cases) {
        // A share of the circle counts from its westernmost point by way of the north: 0.25 is the
        // top and 0.5 the easternmost point.
        const auto at = [&](double share) {
            const double angle = 2 * pi * share;
            return c.center + c.radius * WKSPoint{-std::cos(angle), std::sin(angle)};
        };
        PolycurveData curves{.areas = true}, lines{.areas = true};
        curves.StartPart();
        curves.Add(at(0));
        // The ends of a full circle coincide, so three points along it cannot tell it from others,
        // and it is made from its centre. Half a circle goes through the shares 0, 0.25 and 0.5,
        // and ClosePart then adds the chord along the diameter.
        if (c.share == 1) curves.AddCurve(FullCircle(c.center, at(0), false));
        else curves.AddCurve(ArcThrough(at(0), at(c.share / 2), at(c.share)));
        curves.ClosePart();
        lines.StartPart();
        // Dividing by 3599 puts the last of the 3600 vertices at the end of the arc itself, so
        // that ClosePart draws the same chord here as for the curve.
        for (double i = 0; i < 3600; ++i) lines.Add(at(c.share * i / 3599));
        lines.ClosePart();
        const auto from = Reference(c.from);
        for (const int code : c.targets) {
            const auto to = Reference(code);
            EXPECT_NEAR(AreaThere(curves, from.Get(), to.Get()) / AreaThere(lines, from.Get(), to.Get()), 1, 5e-4)
                << c.name << " to " << code;
        }
    }
}

// Some maps end in a pole, others in a line, and some are torn where others are whole. What one of them has parted meets
// again on the next, and the sea keeps its islands.
TEST(MapToMap, TornMapsPartNothingForGood) {
    const auto globe = Reference(4326);
    const ComPtr<ISpatialReference> maps[] = {
        Reference(8857),  // Equal Earth about Greenwich, and about 150 degrees east
        Reference(8859),
        Reference(6933),
        Reference(3575),
        WorldMap("Sinusoidal", "\"Central_Meridian\",20.0"),
        WorldMap("Bonne", "\"Standard_Parallel_1\",45.0"),
        WorldMap("Bonne", "\"Standard_Parallel_1\",90.0")};
    PolycurveData sea{.areas = true}, island{.areas = true};
    // The ring goes up the antimeridian to the pole, along the pole from -180 to 180, down again,
    // and back along the coast in 121 vertices three degrees apart. The loop ends at -180, where
    // the ring began, so it needs no ClosePart.
    sea.StartPart();
    for (const WKSPoint& p : {WKSPoint{-180, -75}, {-180, 90}, {180, 90}}) sea.Add(p);
    for (int x = 180; x >= -180; x -= 3) sea.Add({static_cast<double>(x), -75});  // Antarctica's coast
    // On one of the edges each.
    for (const WKSPoint& center : {WKSPoint{-30, 70}, {175, -10}, {20, 40}}) {
        island.StartPart();
        for (int i = 0; i <= 120; ++i) {
            const double angle = 2 * pi * (i % 120) / 120;
            island.Add(center + WKSPoint{-4 * std::cos(angle), 4 * std::sin(angle)});
        }
        // The island just finished becomes a hole in the sea. It is reversed because a hole runs
        // against its shell, while the island by itself stays a shell.
        sea.AppendReversedPart(island.View(), island.partStarts.size() - 1, {});
    }
    for (const PolycurveData* shape : {&sea, &island}) {
        // One expected area serves for all the maps, since each of them is equal-area and in
        // metres.
        const double expected = AreaThere(*shape, globe.Get(), Reference(6933).Get());
        for (const auto& first : maps) {
            for (const auto& second : maps) {
                PolycurveData data = *shape;
                bool isSimple = true;
                ProjectPolycurve(data, isSimple, *globe, *first, {});
                // The second projection starts from what the first has left, cuts and all. It has
                // to join the pieces along the seams of the first map before it cuts at its own.
                ProjectPolycurve(data, isSimple, *first, *second, {});
                EXPECT_NEAR(Area(data.View()) / expected, 1, 1e-3) << &first - maps << " to " << &second - maps;
                // The sea reaches round the globe, so it may be cut anywhere. The map about 150
                // degrees east ends at 150 - 180 = -30, right through the first island. For the
                // other cases the three islands may come in four parts at most.
                const bool isCutThere = shape == &sea || &second == &maps[1];
                EXPECT_TRUE(isCutThere || data.partStarts.size() <= 4) << "parts that have not met again";
            }
        }
    }
}

// The vertex at a pole of these maps does not tell how far an area turns there.
TEST(MapToMap, GeodeticAreasAreWiderThanHalfTheWorld) {
    for (const auto& map : {WorldMap("Sinusoidal", "\"Central_Meridian\",10.0"), Reference(3035)}) {
        for (const int width : {200, 359}) {
            // A width of 200 gives longitudes from -90 to 110, and 359 gives -169.5 to 189.5,
            // beyond the antimeridian. Both reach from pole to pole.
            const WKSEnvelope zone{10. - width / 2., -90, 10. + width / 2., 90};
            PolycurveData data{.areas = true};
            data.StartPart();
            const auto corners = CornerRing(zone);
            for (size_t i = 0; i + 1 < corners.size(); ++i) {
                // Eighteen steps to a side put vertices 10 degrees apart along the meridians.
                // Along the poles, they give many longitudes to one and the same place. The last
                // corner repeats the first and is left to ClosePart.
                for (int k = 0; k < 18; ++k) data.Add(corners[i] + k / 18. * (corners[i + 1] - corners[i]));
            }
            data.ClosePart();
            const ComPtr<IGeometry> polygon(NewPolycurve(std::move(data), Reference(4326).Get())->This());
            // The polygon is projected in place, so the second round measures what has come back
            // from the map and not the original.
            for (const auto& reference : {map, Reference(4326)}) {
                ASSERT_EQ(polygon->Project(reference.Get()), S_OK);
                double area = 0;
                ASSERT_EQ(Query<IAreaGeodetic>(polygon)->GetGeodeticArea(GeodeticType{}, nullptr, &area), S_OK);
                // The divisor is the surface of the whole ellipsoid in square metres. A zone from
                // pole to pole has the share of its width in a full turn: 200 / 360 is 0.556, and
                // a result for the other side would be 0.444.
                EXPECT_NEAR(area / 510065621724088, width / 360., 1e-3);
            }
        }
    }
}

// There, geodesics between vertices can pass the other side of the pole than the map's lines.
TEST(MapToMap, FarFromTheMiddleAnAreaIsNotTheWorldWithoutIt) {
    const auto polygon = FromText("POLYGON ((30 50, 30 80, 180 80, 180 50, 30 50))", Reference(4326).Get());
    ASSERT_EQ(polygon->Project(Reference(3031).Get()), S_OK);
    double area = 0;
    ASSERT_EQ(Query<IAreaGeodetic>(polygon)->GetGeodeticArea(GeodeticType{}, nullptr, &area), S_OK);
    // The whole Earth has about 5.1e14 square metres. The bound is a fiftieth of that, so an area
    // taken for the world without it fails by far.
    EXPECT_LT(area, 1e13);
}

// On this map the pole lies about 10 002 km from the equator, so a tile from 9500 to 10 500 km
// goes beyond it. The part above has no place on the globe, yet what remains must end at exactly
// 90 and not at the last vertex below.
TEST(MapToMap, TilesReachUpToThePole) {
    const auto map = WorldMap("Sinusoidal", "\"Central_Meridian\",0.0");
    const auto tile = FromText("POLYGON ((-5e5 9.5e6, -5e5 10.5e6, 5e5 10.5e6, 5e5 9.5e6, -5e5 9.5e6))", map.Get());
    ASSERT_EQ(tile->Project(Reference(4326).Get()), S_OK);
    EXPECT_EQ(ExtentOf(tile.Get()).yMax, 90);
}

TEST(MapToMap, EdgesOfSmallMoonsAreDrawnAsFinelyAsThoseOfTheEarth) {
    std::vector<size_t> vertices;
    for (const char* const spheroid : {"6378137.0,0.0", "6200.0,0.0"}) {
        const auto map = WorldMap("Mollweide", "\"Central_Meridian\",0.0", spheroid);
        // The globe is taken from the map itself, so that the cell lies on the same sphere and no
        // change of datum comes in.
        const auto globe = Query<ISpatialReference>(GeographicSystemOf(map.Get()));
        const auto cell = FromText("POLYGON ((178 60, 178 80, 180 80, 180 60, 178 60))", globe.Get());
        ASSERT_EQ(cell->Project(map.Get()), S_OK);
        vertices.push_back(ViewOf(*cell).points.size());
    }
    // The spheres differ in radius by a factor of about a thousand. Equal counts mean that the
    // spacing of vertices along the curved edge follows the size of the body and is no fixed
    // length in metres.
    EXPECT_EQ(vertices[0], vertices[1]);
}

// The pole has every longitude. Of these it is the meridian's own that counts, or a streak runs across the map.
TEST(MapToMap, MeridiansEndAtThePole) {
    for (const auto& [map, sign] : {std::pair(3575, 1), std::pair(3031, -1)}) {
        PolycurveData meridian;
        meridian.StartPart();
        for (const int latitude : {50, 70, 90}) meridian.Add({40, static_cast<double>(sign * latitude)});
        bool isSimple = false;
        // On the map the end at the pole is a single point without a longitude. On the way back it
        // must get the 40 degrees of its neighbours, or the width measured below is not 0. The
        // latitude has to come out as 90 without any rounding.
        ProjectPolycurve(meridian, isSimple, *Reference(4326), *Reference(map), {});
        ProjectPolycurve(meridian, isSimple, *Reference(map), *Reference(4326), {});
        EXPECT_NEAR(Width(EnvelopeOf(meridian.points)), 0, 1e-9);
        EXPECT_EQ(meridian.points.back().y, 90 * sign);
    }
}

// Their ends lie a turn away from their starts. Rounding on the way back left a side without length, which no overlay takes.
TEST(MapToMap, RingsRoundAPoleHaveNoVertexTwice) {
    // The centre lies 100 km from the pole and the radius is 3000 km, so the ring runs round the
    // pole, but not at one latitude.
    const Circle cap{{100, 0}, 3000};
    // Ten times 0.1 adds up to slightly less than 1, so there is an eleventh round, which begins
    // with the last vertex, number 179.
    for (double share = 0; share < 1; share += 0.1) {
        PolycurveData data = BeginningAt(Rings({&cap, 1}), share);
        bool isSimple = true;
        ProjectPolycurve(data, isSimple, *Reference(3575), *Reference(4326), {});
        for (size_t i = 1; i < data.points.size(); ++i) {
            EXPECT_GT(Distance(data.points[i - 1], data.points[i]), 1e-9) << share;
        }
    }
}

// A face on the far side of the world does not cost the others, nor a triangle the rest of its strip.
TEST(MapToMap, SurfacesLoseNoMoreThanWhatTheMapCannotShow) {
    const auto surface = Create<MultiPatch>();
    VertexArrays vertices(std::vector<WKSPoint>{{14, 50},
                                                {14, 51},
                                                {15, 51},
                                                {14, 50},  // a face here
                                                {-170, 0},
                                                {-170, 1},
                                                {-169, 1},
                                                {-170, 0},  // one far away
                                                {14, 50},
                                                {14, 51},
                                                {15, 50},
                                                {15, 51},
                                                {-170, 0}});  // a strip
    // The heights form an array of their own and need one value for each vertex, as kVertexZ
    // announces them below.
    vertices.zs.assign(vertices.Count(), 5);
    PatchColumns columns;
    columns.starts = {0, 4, 8};
    for (const auto kind :
         {MultiPatchPartType::OuterRing, MultiPatchPartType::OuterRing, MultiPatchPartType::TriangleStrip}) {
        columns.words.push_back(static_cast<uint32_t>(kind));
    }
    surface->Become(std::move(vertices), std::move(columns), kVertexZ);
    ASSERT_EQ(surface->PutSpatialReference(Reference(4326).Get()), S_OK);
    ASSERT_EQ(surface->Project(Reference(32633).Get()), S_OK);
    EXPECT_EQ(surface->Columns().starts, (std::vector<int32_t>{0, 4}));
    // The strip of five vertices holds three triangles, and just the last one uses the vertex at
    // -170. The other two are written out with three vertices each, after the four of the first
    // face. This is why the kind changes from a strip to separate triangles.
    EXPECT_EQ(surface->Vertices().Count(), 4u + 2 * 3);
    EXPECT_EQ(surface->Columns().Kind(1), MultiPatchPartType::Triangles);
}

// What a geometry says of itself counts, not for what the projector was set up.
TEST(ShapePreservingProject, StartsFromTheGeometrysOwnReference) {
    const auto projector = CreateObject<IShapePreservingProject>(CLSID_ShapePreservingProject);
    ASSERT_EQ(projector->SetupSimple(Reference(32632).Get(), Reference(4326).Get()), S_OK);
    const char* const shapes[] = {"POINT (500000 5500000)", "LINESTRING (500000 5500000, 500000 5500100)"};
    for (const char* const shape : shapes) {
        // An easting of 500000 lies on the central meridian of a zone: 9 degrees in 32632 and 15
        // in 32633. A geometry without a reference, here 0, is taken to be in the system of the
        // setup and comes to 9 as well.
        for (const auto& [own, longitude] : {std::pair(0, 9.), std::pair(32632, 9.), std::pair(32633, 15.)}) {
            ComPtr<IGeometry> projected;
            const auto geometry = FromText(shape, own == 0 ? nullptr : Reference(own).Get());
            ASSERT_EQ(projector->Project(geometry.Get(), projected.Receive()), S_OK);
            EXPECT_NEAR(ExtentOf(projected.Get()).xMin, longitude, 1e-9) << shape << " in " << own;
        }
    }
}

// Neighbours share their boundaries: what a side becomes does not depend on a rounded corner elsewhere.
TEST(ShapePreservingProject, SharedSidesStayAlike) {
    const auto from = Reference(25832), to = Reference(4326);
    std::vector<WKSPoint> sides[2];
    for (const bool isRounded : {false, true}) {
        const WKSPoint corner{600000, 5600000};
        WKSPoint end = corner + WKSPoint{3000, 0};
        PolycurveData area{.areas = true};
        area.StartPart();
        for (const WKSPoint& p : {corner, end, end - WKSPoint{0, 100}}) area.Add(p);
        // The arc has its centre 10 m west of the last vertex and begins at angle 0, which is that
        // very vertex. A quarter turn clockwise takes it to the south, away from the side that is
        // compared.
        if (isRounded) area.AddCurve(ArcOfAngles(end - WKSPoint{10, 100}, 10, 0, -pi / 2));
        area.ClosePart();
        bool isSimple = true;
        ProjectPolycurve(area, isSimple, *from, *to, {}, {}, ShapePreservation{});
        // The corner is projected by itself and then looked up by exact equality. That works
        // because a vertex comes to the same place with or without neighbours.
        PointProjection(from.Get(), to.Get()).Run({&end, 1});
        const auto last = std::ranges::find(area.points, end);
        sides[isRounded].assign(area.points.begin(), last);
    }
    // More than one vertex before the corner means that the side has been given some in between.
    // Otherwise the comparison would say nothing about how it is divided.
    EXPECT_GT(sides[0].size(), 1u);
    EXPECT_EQ(sides[0], sides[1]);
}

// Nor on whether the edge of the map cuts the area elsewhere.
TEST(ShapePreservingProject, WhatAnEdgeCutsStillFitsItsNeighbour) {
    const auto project = [](const char* sheet) {
        PolycurveData data = CopyOf(ViewOf(*FromText(sheet)));
        bool isSimple = true;
        ProjectPolycurve(data, isSimple, *Reference(3857), *Reference(8857), {}, {}, ShapePreservation{});
        return data.points;
    };
    const auto whole = project("POLYGON ((-19e6 8e6, -19e6 9e6, -18e6 9e6, -18e6 8e6, -19e6 8e6))");
    // The web map ends at about -20.04e6, so this sheet is cut and the other is not. They share
    // the side at -19e6.
    const auto cut = project("POLYGON ((-21e6 8e6, -21e6 9e6, -19e6 9e6, -19e6 8e6, -21e6 8e6))");
    WKSPoint top{-19e6, 9e6};
    PointProjection(Reference(3857).Get(), Reference(8857).Get()).Run({&top, 1});
    // The first sheet begins with the shared side, going up, and the second goes down it. The side
    // is therefore taken up to and including its top and reversed, and must then appear in the
    // other sheet as an unbroken run of equal vertices.
    std::vector<WKSPoint> side(whole.begin(), std::ranges::find(whole, top) + 1);
    std::ranges::reverse(side);
    EXPECT_GT(side.size(), 10u);
    EXPECT_FALSE(std::ranges::search(cut, side).empty());
}

// Beside the pole, the map stretches degrees of longitude a hundred times more than those of latitude: circles become flat.
TEST(ShapePreservingProject, CirclesBesideAPoleStayRound) {
    const struct {
        const char* name;
        WKSPoint center;
    } cases[] = {{"far wider than high", {23748.127827, 23854.182541}}, {"less than a metre high", {952.2, 2417.3}}};
    for (const auto& c : cases) {
        double areas[2];
        for (const bool isPreserving : {false, true}) {
            PolycurveData circle{.areas = true};
            circle.StartPart();
            circle.Add(c.center + WKSPoint{345.4, 0});
            circle.AddCurve(FullCircle(c.center, circle.points[0], false));
            bool isSimple = true;
            // The run without shape preservation gives the area by which the other is judged. Both
            // begin with the same curve.
            ProjectPolycurve(circle, isSimple, *Reference(3413), *Reference(8857), {}, {},
                             isPreserving ? std::optional(ShapePreservation{}) : std::nullopt);
            areas[isPreserving] = Area(circle.View());
        }
        EXPECT_NEAR(areas[true] / areas[false], 1, 2e-3) << c.name;
    }
}

// On this map, all meridians leave a pole in one direction. Beside the edge of the map, too, they get the same vertices.
TEST(ShapePreservingProject, ZonesFromPoleToPoleDoNotOverlap) {
    const auto globe = Reference(4326), map = WorldMap("Mollweide", "\"Central_Meridian\",0.0");
    const auto projector = CreateObject<IShapePreservingProject>(CLSID_ShapePreservingProject);
    ASSERT_EQ(projector->SetupSimple(globe.Get(), map.Get()), S_OK);
    const char* const zones[] = {"POLYGON ((-180 -90, -180 90, -165 90, -165 -90, -180 -90))",
                                 "POLYGON ((-165 -90, -165 90, -150 90, -150 -90, -165 -90))"};
    ComPtr<IGeometry> projected[2];
    for (const int i : {0, 1}) {
        // Each zone is projected by itself and knows nothing of the other. The common meridian at
        // -165 fits only if both divide it alike, although the first zone also has a side on the
        // edge of the map.
        ASSERT_EQ(projector->Project(FromText(zones[i], globe.Get()).Get(), projected[i].Receive()), S_OK);
    }
    VARIANT_BOOL overlap = VARIANT_TRUE;
    // The answer is read from the return value, where S_FALSE means that they do not overlap.
    EXPECT_EQ(Query<IRelationalOperator>(projected[0])->Overlaps(projected[1].Get(), &overlap), S_FALSE);
}

// Neighbours share their boundaries: a vertex comes to the same place in each of them, and a ring ends where it begins.
TEST(MapToMap, APointsPlaceDoesNotDependOnItsNeighbours) {
    const auto globe = Reference(4326), dutch = Reference(28992);
    const auto tripel = WorldMap("Winkel_Tripel", "\"Standard_Parallel_1\",50.467");
    for (const auto& [from, to] : {std::pair(globe, dutch), std::pair(dutch, globe), std::pair(tripel, globe)}) {
        PolycurveData data = Rings(std::vector<Circle>{{{150, 450}, from == tripel ? 5000. : 500.}});
        if (from == globe) {
            // Brings the circle from metres to degrees around the Netherlands: the centre at
            // 150000, 450000 becomes 5.5, 51.5, and the radius of 500000 becomes 5.
            for (WKSPoint& p : data.points) p = {p.x / 1e5 + 4, p.y / 1e5 + 47};
        }
        std::vector<WKSPoint> alone = data.points;
        for (WKSPoint& p : alone) PointProjection(from.Get(), to.Get()).Run({&p, 1});
        bool isSimple = true;
        ProjectPolycurve(data, isSimple, *from, *to, {});
        // Equality is exact and covers the number of vertices too, so none may be added or lost.
        // As the first and last go in alike, they also come out alike and the ring stays closed.
        EXPECT_EQ(data.points, alone);
    }
}

// Its edge is an ellipse with the poles at its ends. Areas are those on the sphere, or of the triangle below the pole.
TEST(MapToMap, WhatMeetsTheEdgeOfTheWorldFollowsIt) {
    const struct {
        const char* name;
        const char* polygon;
        size_t parts;
        double squareKilometers;
    } cases[] = {
        {"a cell across it gets no chord there",
         "POLYGON ((179 60, 179 60.25, 179 60.5, 179 60.75, 179 61, 181 61, 181 60.75, 181 60.5, 181 60.25, 181 60, "
         "179 60))",
         2, 12204.1},
        {"a cell that ends there up to rounding is not cut",
         "POLYGON ((179 60, 179 60.25, 179 60.5, 179 60.75, 179 61, 180.00000000000003 61, 180.00000000000003 60.75, "
         "180.00000000000003 60.5, 180.00000000000003 60.25, 180.00000000000003 60, 179 60))",
         1, 6102.05},
        {"a corner a metre beyond it leaves no spike",
         "POLYGON ((180.1 60.1, 180.1 60, 179.9 60, 179.99 60.2, 180.00002 60.1, 180.1 60.1))", 2, 126.8},
        {"vertices at a pole become one", "POLYGON ((10 80, 10 90, 12 90, 15 90, 20 90, 20 80, 10 80))", 1, 80450.1},
    };
    const auto map = WorldMap("Mollweide", "\"Central_Meridian\",0.0");
    for (const auto& c : cases) {
        const auto polygon = FromText(c.polygon, Reference(4326).Get());
        ASSERT_EQ(polygon->Project(map.Get()), S_OK) << c.name;
        EXPECT_EQ(ViewOf(*polygon).PartCount(), c.parts) << c.name;
        EXPECT_NEAR(Area(ViewOf(*polygon)) / 1e6 / c.squareKilometers, 1, 5e-3) << c.name;
        const auto topology = Query<ITopologicalOperator3>(polygon);
        // Withdraws what the geometry is known to be, so that IsSimpleEx examines the rings and
        // does not repeat a remembered answer.
        ASSERT_EQ(topology->PutIsKnownSimple(VARIANT_FALSE), S_OK) << c.name;
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        NonSimpleReason reason{};
        ASSERT_EQ(topology->IsSimpleEx(&reason, &isSimple), S_OK) << c.name;
        EXPECT_TRUE(isSimple) << c.name;
    }
}

}  // namespace ZEPH
