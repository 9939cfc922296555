/*
 * Tests the shapes that ShapeOf derives for a projector: the geographic and projected horizons,
 * the extent and the flags. Two tests walk the registered systems, the other two build azimuthal
 * maps from DefaultsOf and a latitude of their own. Each builds the projector first and hands it
 * to ShapeOf together with the same method, parameters and ellipsoid. Forward and Inverse
 * overwrite the points they are given and return how many have an image, so a count below the size
 * of the list means that some point fell off the map.
 */
#include "projection/maps/MapShape.h"

#include <gtest/gtest.h>

#include <cmath>

#include "math/base/Rings.h"
#include "projection/maps/RegisteredSystems.h"

namespace ZEPH::projection {

namespace {

// Projectors and horizons work in radians, while the test data and the systems' areas of use are
// in degrees.
constexpr double kDegree = std::numbers::pi / 180;

// Twice the area of a quadrangle of longitudes and latitudes on the map, its sides in steps of a tenth of a degree.
double AreaOnMap(const Projector& projector, double west, double south, double east, double north) {
    // Holds 4 sides of 200 points and the closing one, 801 in all. Sides that are straight in
    // longitude and latitude may be curves on the map, so the corners alone would give a wrong
    // area.
    std::vector<WKSPoint> ring;
    // The first corner is repeated at the end so that corners[side + 1] also exists for the last
    // side.
    const WKSPoint corners[] = {{west, south}, {west, north}, {east, north}, {east, south}, {west, south}};
    for (int side = 0; side < 4; ++side) {
        for (int i = 0; i < 200; ++i) {
            ring.push_back({corners[side].x + (corners[side + 1].x - corners[side].x) * i / 200,
                            corners[side].y + (corners[side + 1].y - corners[side].y) * i / 200});
        }
    }
    // The sum below takes pairs of neighbours, so the ring must be closed explicitly.
    ring.push_back(corners[0]);
    // From here on the ring holds map coordinates. A point without an image would spoil the sum,
    // so it is reported here.
    EXPECT_EQ(projector.Forward(ring), ring.size());
    double sum = 0;
    for (size_t i = 1; i < ring.size(); ++i) {
        // Trapezoids between the ring and the height of its first point. Over a closed ring the
        // differences in x add up to zero, so taking off that height leaves the result as it is
        // but keeps large northings from eating up the digits.
        sum += (ring[i].x - ring[i - 1].x) * (ring[i].y + ring[i - 1].y - 2 * ring[0].y);
    }
    // The sign depends on the sense of the ring, which a map with reversed axes turns round.
    return std::abs(sum);
}

}  // namespace

// A polygon across the antimeridian must neither be smeared over the map nor lose a part.
TEST(MapShape, AreaAcrossTheFarMeridian) {
    // One system for each method is enough here. A method counts as seen from its first system on,
    // even if the conditions below pass over that one.
    std::set<int> seen;
    for (const auto& [code, system] : RegisteredSystems()) {
        if (!seen.insert(system.method).second) continue;
        const auto projector = MakeProjector(system.method, system.ellipsoid, system.parameters);
        const MapShape shape = ShapeOf(system.method, system.parameters, system.ellipsoid, *projector).value();
        const HorizonRecord& rim = shape.geographic.records[0];
        // Points 0 and 1 are the lower and upper corner of a rectangle. Only maps that go round
        // practically the whole globe have a far meridian to cross.
        if (rim.kind != HorizonKind::Rectangle || rim.points[1].x - rim.points[0].x < 359 * kDegree) continue;
        if (system.method == 9824) continue;                    // torn in 60 places
        if (system.method == methods::kWinkelTripel) continue;  // areas grow with the distance from its centre
        SCOPED_TRACE(system.name);
        const double centre = shape.centralLongitude, west = rim.points[0].x, east = rim.points[1].x;
        const double turn = 360 * kDegree;
        // A band 20 degrees high that the map surely shows: 50 to 30 degrees south if the
        // rectangle reaches beyond 61 degrees south, otherwise 10 to 30 degrees north.
        const double south = (rim.points[0].y < -61 * kDegree ? -50 : 10) * kDegree, north = south + 20 * kDegree;
        // The yardstick: 20 degrees of longitude about the centre, where nothing is cut. On the
        // maps left here a quadrangle of the same latitudes and width should have the same area
        // anywhere.
        const double whole = AreaOnMap(*projector, centre - 10 * kDegree, south, centre + 10 * kDegree, north);
        // A rectangle narrower than a full turn leaves a sliver at the far meridian, so the
        // quadrangle is measured in two parts. With the centre at 0 and edges at 179.99999 degrees
        // either way, they run from 170 to 179.99999 and from 180.00001 to 190; the missing
        // 0.00002 of 20 degrees changes the ratio by 1e-6, within the tolerance.
        const double across = east - west < turn
                                  ? AreaOnMap(*projector, centre + 170 * kDegree, south, east, north) +
                                        AreaOnMap(*projector, west + turn, south, centre + 190 * kDegree, north)
                                  : AreaOnMap(*projector, centre + 170 * kDegree, south, centre + 190 * kDegree, north);
        EXPECT_NEAR(across / whole, 1, 1e-5);
    }
}

// A horizon holds the system's area of use. Callers cut with one horizon and project with the other, so
// neither may hold a point without an image.
TEST(MapShape, HorizonsHoldWhatIsMappedAndNothingElse) {
    for (const auto& [code, system] : RegisteredSystems()) {
        if (system.deprecated) continue;
        SCOPED_TRACE(std::to_string(code) + " " + system.name);
        const auto projector = MakeProjector(system.method, system.ellipsoid, system.parameters);
        const std::optional<MapShape> shape = ShapeOf(system.method, system.parameters, system.ellipsoid, *projector);
        ASSERT_TRUE(shape);
        const HorizonRecord& region = shape->geographic.records[0];
        if (region.kind == HorizonKind::Rectangle) {
            // Measured from the central longitude to the eastern edge, with a little room for
            // rounding.
            const double halfWidth = region.points[1].x - shape->centralLongitude + 1e-6;
            for (const double longitude : {system.west, system.east, (system.west + system.east) / 2}) {
                // Longitudes of the area are first counted from the system's own prime meridian,
                // then from the centre of the map. The remainder below removes whole turns: 179
                // degrees against a centre at -177 gives 356, which is 4 degrees to the west.
                const double off = (longitude - system.primeMeridian) * kDegree - shape->centralLongitude;
                EXPECT_LE(std::abs(std::remainder(off, 360 * kDegree)), halfWidth);
            }
            EXPECT_GE(system.south * kDegree, region.points[0].y);
            EXPECT_LE(system.north * kDegree, region.points[1].y);
        }
        // The geographic horizon must pass through Forward whole, the projected one through
        // Inverse.
        for (const bool geographic : {true, false}) {
            const HorizonRecord& rim = (geographic ? shape->geographic : shape->projected).records[0];
            std::vector<WKSPoint> points = rim.points;
            // A rectangle is stored as two corners only, so a grid of 17 by 17 points is added to
            // test its edges and its inside. Other kinds are tested at the points of their rim.
            if (rim.kind == HorizonKind::Rectangle) {
                for (int i = 0; i <= 16; ++i) {
                    for (int k = 0; k <= 16; ++k) {
                        // At 0 and 1 std::lerp returns the ends exactly, so no point slips over
                        // the edge by rounding.
                        points.push_back({std::lerp(rim.points[0].x, rim.points[1].x, i / 16.),
                                          std::lerp(rim.points[0].y, rim.points[1].y, k / 16.)});
                    }
                }
            }
            const size_t converted =
                geographic ? projector->Forward(points) : projector->Inverse(points, shape->centralLongitude);
            EXPECT_EQ(converted, points.size()) << geographic;
            // After Forward the points are map coordinates and can be held against the extent;
            // after Inverse they are longitudes and latitudes.
            if (!geographic) continue;
            for (const WKSPoint& point : points) {
                ASSERT_TRUE(point.x >= shape->extent.xMin && point.x <= shape->extent.xMax &&
                            point.y >= shape->extent.yMin && point.y <= shape->extent.yMax);
            }
        }
    }
}

// Sevilla on the map of a radio amateur in Auckland: only what the flattening takes is left out about the place opposite.
TEST(MapShape, AzimuthalMapsShowFarPlaces) {
    ParameterValues parameters = DefaultsOf(methods::kAzimuthalEquidistant);
    // The central meridian keeps its default of 0, so longitudes count from the centre of the map.
    parameters[kLatitudeOfOrigin] = -36.85 * kDegree;
    const Ellipsoid earth{6378137, 1 / 298.257223563};
    const auto projector = MakeProjector(methods::kAzimuthalEquidistant, earth, parameters);
    const MapShape shape = ShapeOf(methods::kAzimuthalEquidistant, parameters, earth, *projector).value();
    const std::vector<WKSPoint>& rim = shape.geographic.records[0].points;
    // Comes to 179.25 degrees east of the centre and 37.39 north, less than a degree from the
    // opposite point at 180 and 36.85.
    const WKSPoint sevilla{(-5.99 - 174.76 + 360) * kDegree, 37.39 * kDegree};
    // A rim that surrounds the map has the shown places inside it; otherwise it encloses what is
    // left out, and a shown place lies outside.
    EXPECT_EQ(LocateInRing(sevilla, rim), shape.geographic.surrounds ? RingSide::Inside : RingSide::Outside);
}

// Carries the rim to the map and back for a sphere and for a strongly flattened body. Every point
// of it must return to its place, which shows that the rim stays where the projection can be
// inverted.
TEST(MapShape, AzimuthalMapsOfOtherBodies) {
    const struct {
        const char* name;
        int method;
        Ellipsoid body;
        double latitude;
    } cases[] = {
        {"a landing site near the pole of the Moon", methods::kDoubleStereographic, {1737400, 0}, 89 * kDegree},
        {"Jupiter, where the shortest lines end far before the far side",
         methods::kAzimuthalEquidistant,
         {71492000, 1 / 15.41},
         30 * kDegree},
    };
    for (const auto& c : cases) {
        ParameterValues parameters = DefaultsOf(c.method);
        parameters[kLatitudeOfOrigin] = c.latitude;
        const auto projector = MakeProjector(c.method, c.body, parameters);
        const MapShape shape = ShapeOf(c.method, parameters, c.body, *projector).value();
        EXPECT_TRUE(shape.flags & kPoleInside) << c.name;
        const std::vector<WKSPoint>& rim = shape.geographic.records[0].points;
        // A copy, since both conversions work in place and the rim is needed for comparison.
        std::vector<WKSPoint> points = rim;
        projector->Forward(points);
        // The 0 is the central longitude, which the default parameters also have.
        projector->Inverse(points, 0);
        for (size_t i = 0; i < rim.size(); ++i) {
            if (std::abs(rim[i].y) > 89 * kDegree) continue;  // where longitudes mean little
            // Longitudes a whole turn apart are the same place: 180 and -180 degrees must compare
            // equal.
            EXPECT_NEAR(std::remainder(points[i].x - rim[i].x, 360 * kDegree), 0, 1e-6) << c.name;
            EXPECT_NEAR(points[i].y, rim[i].y, 1e-6) << c.name;
        }
    }
}

}  // namespace ZEPH::projection
