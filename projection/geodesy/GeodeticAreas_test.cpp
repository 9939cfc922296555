#include "projection/geodesy/GeodeticAreas.h"

#include <gtest/gtest.h>

#include <GeographicLib/PolygonArea.hpp>
#include <cmath>
#include <numbers>
#include <vector>

#include "math/base/Points.h"

namespace ZEPH::projection {

// GeographicLib promises a tenth of a square metre for each side.
TEST(GeodeticAreas, AgreesWithGeographicLib) {
    constexpr Ellipsoid kWgs84{6378137, 1 / 298.257223563};
    constexpr double kDegree = std::numbers::pi / 180;
    const GeographicLib::PolygonArea empty(GeographicLib::Geodesic::WGS84());
    const struct {
        const char* name;
        std::vector<WKSPoint> ring;  // in degrees
        bool isRoundPole = false;
    } cases[] = {
        {"a field", {{13, 52}, {13, 52.001}, {13.002, 52.001}, {13.002, 52}}},
        {"a country", {{-5, 42}, {-4, 48}, {2, 51}, {8, 49}, {7, 43}, {3, 42}}},
        {"across the equator and the antimeridian", {{170, -20}, {175, 15}, {-160, 30}, {-165, -25}}},
        {"round the north pole", {{0, 70}, {120, 60}, {-120, 80}}, true},
        {"round the south pole, westwards", {{0, -70}, {-120, -60}, {120, -80}}, true},
        {"with a corner on the pole", {{0, 0}, {0, 90}, {90, 0}}},
        {"beyond the reach of the series", {{0, 1}, {90, 40}, {179.9, -1}, {-90, -40}}, true},
    };
    for (const auto& c : cases) {
        std::vector<WKSPoint> ring;
        GeographicLib::PolygonArea polygon = empty;
        for (const WKSPoint& p : c.ring) {
            ring.push_back({p.x * kDegree, p.y * kDegree});
            polygon.AddPoint(p.y, p.x);
        }
        double perimeter = 0, expected = 0;
        constexpr bool kClockwise = true, kSigned = true;
        polygon.Compute(kClockwise, kSigned, perimeter, expected);
        const double area =
            AreaBelow(kWgs84, ring, CurveType::Geodesic) + (c.isRoundPole ? SurfaceArea(kWgs84) / 2 : 0);
        EXPECT_NEAR(std::remainder(area - expected, SurfaceArea(kWgs84)), 0, 0.1 * static_cast<double>(ring.size()))
            << c.name;
    }
}

// Four sides of some ten kilometres run up to a centimetre beside the geodesics. Expected is a sum over the curves
// themselves with 34 digits.
TEST(GeodeticAreas, FollowsGreatEllipses) {
    std::vector<WKSPoint> ring{{-13, -45}, {-13, -44.9}, {-12.8, -44.92}, {-12.85, -45.02}};
    for (WKSPoint& p : ring) p = std::numbers::pi / 180 * p;
    const double area = AreaBelow({6378137, 1 / 298.257223563}, ring, CurveType::GreatEllipse);
    EXPECT_NEAR(std::abs(area), 157821077.3199, 1e-3);
}

// Half a field of 20 metres, at the latitude of Moscow, with ever more vertices on its slanted side.
TEST(GeodeticAreas, CloseVerticesChangeNothing) {
    constexpr double kLatitude = 0.97, kSide = 20 / 6.37e6;
    const auto areaWith = [&](int vertices) {
        std::vector<WKSPoint> ring{{0, kLatitude}};
        for (int i = 1; i <= vertices; ++i) {
            const double part = kSide * i / vertices;
            ring.push_back({part / std::cos(kLatitude), kLatitude + part});
        }
        ring.push_back({ring.back().x, kLatitude});
        return AreaBelow({6378137, 1 / 298.257223563}, ring, CurveType::Geodesic);
    };
    EXPECT_NEAR(areaWith(2000), areaWith(20), 1e-5);
}

}  // namespace ZEPH::projection
