#include "geometry/base/PolycurveProjection.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ranges>

#include "geometry/formats/TestGeometries.h"
#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/NewReference.h"

namespace ZEPH {

namespace {

ComPtr<ISpatialReference> Reference(int code) {
    return Query<ISpatialReference>(NewReference({projection::ByCode<projection::CoordSys>(code), nullptr}));
}

struct Projected {
    PolycurveData data;
    ProjectionReport report;
};

Projected Project(const char* text, int from, int to, const std::optional<ShapePreservation>& preservation = {}) {
    Projected result{CopyOf(ViewOf(*FromText(text))), {}};
    bool isKnownSimple = true;
    result.report =
        ProjectPolycurve(result.data, isKnownSimple, *Reference(from), *Reference(to), {}, {}, preservation);
    return result;
}

}  // namespace

// What must hold wherever a polygon meets the edge of a map: it stays in the parts where it belongs. A smeared one is
// as wide as the map.
TEST(ProjectPolycurve, CutsAtSeamsAndHorizons) {
    const struct {
        const char* name;
        const char* geometry;
        int from, to;
        size_t parts;
        double widest;  // of a part
    } cases[] = {
        {"across the antimeridian, to the globe", "POLYGON ((170 0, 170 10, 190 10, 190 0, 170 0))", 4326, 4269, 2,
         10.01},
        {"a line alike", "LINESTRING (170 0, 190 0)", 4326, 4269, 2, 10.01},
        {"a whole turn away", "POLYGON ((370 0, 370 10, 380 10, 380 0, 370 0))", 4326, 4269, 1, 10.01},
        {"across the far meridian of a cone", "POLYGON ((70 20, 70 30, 100 30, 100 20, 70 20))", 4326, 5070, 2, 4e6},
        {"beyond the reach of a band", "POLYGON ((-170 0, -170 10, -160 10, -160 0, -170 0))", 4326, 32633, 0, 0},
        {"round the pole, from a map of it",
         "POLYGON ((-1000000 -1000000, -1000000 1000000, 1000000 1000000, 1000000 -1000000, -1000000 -1000000))", 3031,
         4326, 1, 360.01},
    };
    for (const auto& c : cases) {
        const PolycurveData data = Project(c.geometry, c.from, c.to).data;
        EXPECT_EQ(data.partStarts.size(), c.parts) << c.name;
        for (size_t part = 0; part < data.partStarts.size(); ++part) {
            EXPECT_LE(Width(EnvelopeOf(data.View().Part(part))), c.widest) << c.name;
        }
    }
}

// Equal-area maps keep areas, also of what is cut at their edges or lies round a pole.
TEST(ProjectPolycurve, KeepsAreas) {
    const struct {
        const char* name;
        const char* geometry;
        int to;
        double squareKilometers;  // on WGS 84's ellipsoid
    } cases[] = {
        // Of a quadrangle between parallels: b^2 times the difference of the authalic terms, as authalic latitudes
        // give them.
        {"on the far meridian of Albers' map", "POLYGON ((70 20, 70 30, 100 30, 100 20, 70 20))", 5070, 3350536.6},
        {"the cap round a pole", "POLYGON ((-180 -90, -180 -70, 180 -70, 180 -90, -180 -90))", 6932, 15506340.7},
        {"the same on a cylinder", "POLYGON ((-180 -90, -180 -70, 180 -70, 180 -90, -180 -90))", 6933, 15506340.7},
    };
    for (const auto& c : cases) {
        const PolycurveData data = Project(c.geometry, 4326, c.to, ShapePreservation{0, 10}).data;
        EXPECT_NEAR(Area(data.View()) / 1e6 / c.squareKilometers, 1, 1e-4) << c.name;
    }
}

// The longest distance of a place on the true image from the lines that stand for it.
TEST(ProjectPolycurve, StaysNearTheTrueImage) {
    const auto from = Reference(4326), to = Reference(3035);
    const double deviation = 100;
    const PolycurveData data = Project("LINESTRING (-20 40, 40 70)", 4326, 3035, ShapePreservation{0, deviation}).data;
    ASSERT_GT(data.points.size(), 10u);
    EXPECT_LT(data.points.size(), 200u);
    const PolycurveData back = Project("LINESTRING (40 70, -20 40)", 4326, 3035, ShapePreservation{0, deviation}).data;
    EXPECT_TRUE(std::ranges::equal(data.points, back.points | std::views::reverse));

    std::vector<WKSPoint> places;
    for (int i = 0; i <= 5000; ++i) places.push_back({-20 + 60 * i / 5000., 40 + 30 * i / 5000.});
    ASSERT_EQ(PointProjection(from.Get(), to.Get()).Run(places), places.size());
    for (const WKSPoint& p : places) {
        double nearest = HUGE_VAL;
        for (size_t i = 1; i < data.points.size(); ++i) {
            const WKSPoint a = data.points[i - 1], chord = data.points[i] - a;
            const double ratio = std::clamp(Dot(p - a, chord) / SquaredLength(chord), 0., 1.);
            nearest = std::min(nearest, Distance(p, a + ratio * chord));
        }
        ASSERT_LE(nearest, deviation);
    }
}

TEST(ProjectPolycurve, RefusesAbsurdCoordinates) {
    EXPECT_THROW(Project("POLYGON ((0 0, 0 1, 1e17 1, 1e17 0, 0 0))", 4326, 5070), FailedCall);
    EXPECT_THROW(Project("LINESTRING (0 0, 1e300 1)", 4326, 32633), FailedCall);
}

}  // namespace ZEPH
