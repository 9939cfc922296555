#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Point.h"
#include "math/base/Envelopes.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

TEST(NormalizeLongitude, KeepsHolesAndLeavesNoSlits) {
    const struct {
        const char *name, *geometry, *expected;
    } cases[] = {
        {"a hole that begins on the other side of the antimeridian",
         "POLYGON ((170 0, 170 9, -170 9, -170 0, 170 0), (-179 4, -179 5, 179 5, 179 4, -179 4))",
         "MULTIPOLYGON (((180 0, 170 0, 170 9, 180 9, 180 5, 179 5, 179 4, 180 4, 180 0)), "
         "((-180 9, -170 9, -170 0, -180 0, -180 4, -179 4, -179 5, -180 5, -180 9)))"},
        {"a hole on the other turn, which runs the same way as its shell",
         "POLYGON ((170 0, 170 9, 190 9, 190 0, 170 0), (-179 4, -179 5, -178 5, -178 4, -179 4))",
         "MULTIPOLYGON (((180 0, 170 0, 170 9, 180 9, 180 0)), ((-180 9, -170 9, -170 0, -180 0, -180 9), "
         "(-179 4, -178 4, -178 5, -179 5, -179 4)))"},
        {"a ring round a pole", "POLYGON ((90 60, 0 60, -90 60, 180 60, 90 60))",
         "POLYGON ((180 60, 90 60, 0 60, -90 60, -180 60, -180 90, 180 90, 180 60))"},
        {"a ring round a pole, which crosses the antimeridian three times",
         "POLYGON ((90 60, 0 60, -90 60, -170 60, 170 62, -170 64, 170 66, 90 60))",
         "MULTIPOLYGON (((180 61, 170 62, 180 63, 180 61)), ((-180 90, 180 90, 180 65, 170 66, 90 60, 0 60, -90 60, "
         "-170 60, -180 61, -180 63, -170 64, -180 65, -180 90)))"},
        {"a hole across the antimeridian, in a ring round a pole",
         "POLYGON ((90 60, 0 60, -90 60, 180 60, 90 60), (170 70, -170 70, -170 80, 170 80, 170 70))",
         "POLYGON ((180 60, 90 60, 0 60, -90 60, -180 60, -180 70, -170 70, -170 80, -180 80, -180 90, 180 90, 180 80, "
         "170 80, 170 70, 180 70, 180 60))"},
        {"a shell and a hole that a reader has turned by their areas in the plane",
         "POLYGON ((170 0, -170 0, -170 9, 170 9, 170 0), (-179 4, 179 4, 179 5, -179 5, -179 4))",
         "MULTIPOLYGON (((180 0, 170 0, 170 9, 180 9, 180 5, 179 5, 179 4, 180 4, 180 0)), ((-180 9, -170 9, -170 0, "
         "-180 0, -180 4, -179 4, -179 5, -180 5, -180 9)))"},
        {"a cap from 0 to 360", "POLYGON ((0 60, 0 90, 360 90, 360 60, 180 60, 0 60))",
         "POLYGON ((180 60, 0 60, -180 60, -180 90, 0 90, 180 90, 180 60))"},
        {"the day, a little larger than the night", "POLYGON ((0 2, 120 2, -120 2, 0 2))",
         "POLYGON ((-180 2, -120 2, 0 2, 120 2, 180 2, 180 -90, -180 -90, -180 2))"},
        {"a cap and a band round it, all turned the same way",
         "POLYGON ((0 60, 120 60, -120 60, 0 60), (0 70, 120 70, -120 70, 0 70), (0 80, 120 80, -120 80, 0 80))",
         "MULTIPOLYGON (((180 60, 120 60, 0 60, -120 60, -180 60, -180 70, -120 70, 0 70, 120 70, 180 70, 180 60)), "
         "((-180 80, -180 90, 180 90, 180 80, 120 80, 0 80, -120 80, -180 80)))"},
        {"a track with a last position from 0 to 360", "LINESTRING (-164 -10, -165 -10, 194.5 -10)",
         "LINESTRING (-164 -10, -165 -10, -165.5 -10)"},
        {"a track that starts on the antimeridian", "LINESTRING (180 10, -180 11, -179 12)",
         "LINESTRING (-180 10, -180 11, -179 12)"},
        {"one that ends there", "LINESTRING (179 10, 180 11, -180 12)", "LINESTRING (179 10, 180 11, 180 12)"},
        {"a frame of the world, without its western side", "LINESTRING (-180 -90, 180 -90, 180 90, -180 90)",
         "LINESTRING (-180 -90, 180 -90, 180 90, -180 90)"},
        {"turned round by a reader", "POLYGON ((90 60, 180 60, -90 60, 0 60, 90 60))",
         "POLYGON ((180 60, 90 60, 0 60, -90 60, -180 60, -180 90, 180 90, 180 60))"},
    };
    for (const auto& c : cases) {
        const auto geometry = FromText(c.geometry, Reference(4326).Get());
        EXPECT_EQ(geometry->NormalizeLongitude(), S_OK);
        EXPECT_EQ(ToText(geometry), c.expected) << c.name;
    }
}

TEST(NormalizeLongitude, KeepsToLongitudesThatCountFromZero) {
    const auto pacific = Reference(4326);
    Check(Query<IGeographicCoordinateSystem2>(pacific)->PutLeftLongitude(VARIANT_TRUE, 0));
    const auto ship = FromText("LINESTRING (-170 10, -160 10)", pacific.Get());
    EXPECT_EQ(ship->NormalizeLongitude(), S_OK);
    EXPECT_EQ(ToText(ship), "LINESTRING (190 10, 200 10)");
}

TEST(NormalizeLongitude, KeepsCurvesThatItDoesNotCut) {
    const struct {
        const char* name;
        double center, xMin, xMax;
        bool isCurved;
    } cases[] = {
        {"in its turn", 9, 8, 10, true},
        {"a turn aside", -351, 8, 10, true},
        {"across the antimeridian", 180, -180, 180, false},
    };
    for (const auto& c : cases) {
        const auto geometry = NewGeometry(CLSID_Polygon, Reference(4326).Get());
        Check(Query<ISegmentCollection>(geometry)->SetCircle(Create<Point>(WKSPoint{c.center, 48}).Get(), 1));
        ASSERT_EQ(geometry->NormalizeLongitude(), S_OK) << c.name;
        EXPECT_EQ(ViewOf(*geometry).HasCurves(), c.isCurved) << c.name;
        const WKSEnvelope extent = ExtentOf(geometry.Get());
        EXPECT_NEAR(extent.xMin, c.xMin, 1e-9) << c.name;
        EXPECT_NEAR(extent.xMax, c.xMax, 1e-9) << c.name;
    }
}

}  // namespace ZEPH
