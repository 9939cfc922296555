/*
 * Checks the four curves on WGS84 both ways, then input without an answer, densified lines,
 * geocentric coordinates and the convergence of the grid. In the first test the measured length
 * and azimuth are fed back to GeodeticDirect, so the two problems are checked against each other
 * as well as against reference values. Many angles are written in degrees and converted by
 * Radians; others are passed in radians directly.
 */
#include "projection/geodesy/Geodesics.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "projection/definitions/Convergence.h"
#include "projection/geodesy/Geocentric.h"

namespace ZEPH::projection {
namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr Ellipsoid kWGS84{6378137, 1 / 298.257223563};

WKSPoint Radians(double longitude, double latitude) { return {longitude * kDegree, latitude * kDegree}; }

// Geodesics as Karney prints them (Algorithms for geodesics, 2013), or reaching an antipode; the other
// curves integrated with 30 digits from their definitions.
TEST(Geodesics, BothProblems) {
    using enum CurveType;
    // The tolerance is for the length, in metres; the geodesics are given to six decimals, hence
    // 1e-6. On a rhumb line the azimuths differ by exactly half a turn: 103.5522743418 - 180 =
    // -76.4477256582.
    const struct {
        const char* name;
        CurveType type;
        WKSPoint from, to;
        double length, azimuth, backAzimuth, tolerance;  // degrees
        // clang-format off
    } cases[] = {
        {"a short geodesic", Geodesic, {0, -30.12345}, {0.00005, -30.12344},
         4.944208, 77.04353354237, -102.95649155087, 1e-6},
        {"nearly antipodal points", Geodesic, {0, -30}, {179.8, 29.9},
         19989832.827610, 161.89052473633, -161.90926275426, 1e-6},
        {"from pole to pole", Geodesic, {20, 90}, {20, -90}, 20003931.458625, 180, 0, 1e-6},
        {"a long rhumb line", RhumbLine, {-73.8, 40.6}, {104, 1.4},
         18526454.9661378, 103.5522743418, -76.4477256582, 2e-8},
        {"a short rhumb line", RhumbLine, {10, 50}, {11, 50.5},
         90444.062291481, 52.05302806569, -127.94697193431, 2e-8},
        {"a rhumb line over the 180th meridian", RhumbLine, {179, 0}, {-179, 0}, 222638.981586547, 90, -90, 2e-8},
        {"a long great ellipse", GreatEllipse, {-73.8, 40.6}, {104, 1.4},
         15347674.6175708, 3.297546669484, -2.511008190832, 2e-8},
        {"a short great ellipse", GreatEllipse, {10, 50}, {11, 50.5},
         90443.3837104349, 51.67079114746, -127.5624666485, 2e-8},
        {"a long normal section", NormalSection, {-73.8, 40.6}, {104, 1.4},
         15347674.1327207, 3.269257805568, -2.482679196967, 2e-8},
        {"a short normal section", NormalSection, {10, 50}, {11, 50.5},
         90443.3837053002, 51.66973750635, -127.5614130377, 2e-8},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const WKSPoint from = Radians(c.from.x, c.from.y), to = Radians(c.to.x, c.to.y);
        const GeodeticLine line = GeodeticInverse(kWGS84, from, to, c.type);
        EXPECT_NEAR(line.length, c.length, c.tolerance);
        // The remainder makes 180 and -180 the same direction.
        EXPECT_NEAR(std::remainder(line.azimuth / kDegree - c.azimuth, 360), 0, 1e-8);
        EXPECT_NEAR(std::remainder(line.backAzimuth / kDegree - c.backAzimuth, 360), 0, 1e-8);

        const WKSPoint reached = GeodeticDirect(kWGS84, from, line.length, line.azimuth, c.type);
        // 3e-15 radians are some 20 nanometres on the ground.
        EXPECT_NEAR(reached.y, to.y, 3e-15);
        // The cosine turns a difference of longitude into one along the parallel; at a pole it is
        // nearly 0, so any longitude will do there.
        EXPECT_NEAR(std::remainder(reached.x - to.x, 2 * std::numbers::pi) * std::cos(to.y), 0, 3e-15);
    }
}

TEST(Geodesics, WithoutAnAnswer) {
    using enum CurveType;
    for (const CurveType type : {Geodesic, RhumbLine, GreatEllipse, NormalSection}) {
        const GeodeticLine none = GeodeticInverse(kWGS84, {0.1, 0.2}, {0.1, 0.2}, type);
        EXPECT_EQ(none.length, 0);
        EXPECT_EQ(none.azimuth, 0);
        EXPECT_EQ(none.backAzimuth, 0);
        EXPECT_TRUE(std::isnan(GeodeticInverse(kWGS84, {0, kNaN}, {1, 1}, type).length));
        // A pole of a system in grads.
        EXPECT_NEAR(GeodeticInverse(kWGS84, {0, 0}, {0, 100 * 0.015707963267948967}, type).length, 10001965.729, 1e-3);
        EXPECT_TRUE(std::isnan(GeodeticInverse({0, 0}, {0, 0}, {1, 1}, type).length));
        EXPECT_TRUE(std::isnan(GeodeticDirect(kWGS84, {0, 0}, 1, kNaN, type).y));
        // A meridian of every type comes out on the other side of the pole.
        const WKSPoint beyond = GeodeticDirect(kWGS84, Radians(-10, 80), 2e6, 0, type);
        // The pole is some 1,117 km from 80 degrees north, so the other 883 km lead down the
        // meridian of -10 + 180 = 170.
        EXPECT_NEAR(beyond.x, 170 * kDegree, 1e-14);
    }
    // In an azimuth of 1 radian the way to the pole is about 1,117 km / cos(1) = 2,067 km, far
    // less than the 20,000 km asked for.
    EXPECT_TRUE(std::isnan(GeodeticDirect(kWGS84, Radians(0, 80), 2e7, 1, CurveType::RhumbLine).y));
}

TEST(Geodesics, Densify) {
    const WKSPoint from = Radians(0, 0), to = Radians(1, 0);  // 111,319.49 m
    std::array<WKSPoint, 16> points;
    // Room for five points makes four steps of a quarter degree.
    EXPECT_EQ(DensifyGeodetic(kWGS84, from, to, CurveType::Geodesic, 0, std::span(points).first(5)), 5u);
    EXPECT_NEAR(points[1].x, 0.25 * kDegree, 1e-15);
    EXPECT_EQ(points[4], to);
    EXPECT_EQ(DensifyGeodetic(kWGS84, from, to, CurveType::RhumbLine, 40000, points), 4u);
    EXPECT_EQ(points[3], to);
    // A spacing of 1 m would need 111,320 pieces, so the room for 16 points decides.
    EXPECT_EQ(DensifyGeodetic(kWGS84, from, to, CurveType::Geodesic, 1, points), 16u);
    // Of a line that was made by its length, this is measured again, with another last digit.
    const double length = GeodeticInverse(kWGS84, from, to, CurveType::Geodesic).length;
    // The quotient is about 5.0000000000005 and still counts as five pieces; plain rounding up
    // would make seven points.
    EXPECT_EQ(DensifyGeodetic(kWGS84, from, to, CurveType::Geodesic, length / 5 * (1 - 1e-13), points), 6u);
    EXPECT_EQ(DensifyGeodetic(kWGS84, {kNaN, 0}, to, CurveType::Geodesic, 1, points), 0u);
}

TEST(Geocentric, ThereAndBack) {
    const Geocentric geocentric(kWGS84);
    const WKSPoint position = Radians(2 + 7 / 60. + 46.38 / 3600, 53 + 48 / 60. + 33.82 / 3600);
    const WKSPointZ cartesian = geocentric.FromGeographic({position.x, position.y, 73});  // IOGP's guidance note 7-2
    // The expected values are rounded to a millimetre, so half of one and a little more is
    // allowed.
    EXPECT_NEAR(cartesian.x, 3771793.968, 6e-4);
    EXPECT_NEAR(cartesian.y, 140253.342, 6e-4);
    EXPECT_NEAR(cartesian.z, 5124304.349, 6e-4);

    // In radians and metres: an ordinary place, the pole, a point 20,000 km up, and one 6,200 km
    // down, near the centre.
    const WKSPointZ positions[] = {{2.1, 0.9, 73}, {0, std::numbers::pi / 2, 0}, {-3, -1.2, 2e7}, {1, 0.5, -6.2e6}};
    for (const WKSPointZ& p : positions) {
        const WKSPointZ back = geocentric.ToGeographic(geocentric.FromGeographic(p));
        EXPECT_NEAR(back.x, p.x, 1e-15);
        EXPECT_NEAR(back.y, p.y, 1e-13);
        EXPECT_NEAR(back.z, p.z, 1e-8);
    }
}

TEST(Convergence, OfTheGridNorth) {
    // UTM zone 33 north has its central meridian at 15 degrees. The points at 18 lie east of it,
    // so the angle has the sign of the latitude and is 0 on the equator.
    const auto utm = ByCode<ProjCS>(32633);
    for (const auto& [latitude, angle] : {std::pair{-60., -2.5986726938}, {0., 0.}, {50., 2.2990084351}}) {
        WKSPoint point{18, latitude};
        // Forward replaces the degrees by grid coordinates in place, and ConvergenceAngle is given
        // those.
        Forward(*utm, {&point, 1});
        EXPECT_NEAR(ConvergenceAngle(*utm, point) / kDegree, angle, 1e-9);  // from GeographicLib
    }
}

}  // namespace
}  // namespace ZEPH::projection
