/*
 * Checks the area of the walls that WallsBetween builds, with lines whose vertices do not match
 * those of the outline or of each other. Both tests add up the triangles of all sides.
 */
#include "geometry/multipatch/ProfileWalls.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "math/surfaces/TriangleMeasures.h"

namespace ZEPH {

// Surfaces may simplify a boundary, or have more vertices on one side of an area than on the other.
TEST(ProfileWalls, LinesMayLackVerticesOfStraightSides) {
    const auto outline = FromText("POLYGON ((0 0, 0 9, 1 9, 1 5, 1 4, 1 0, 0 0))");
    const auto base = FromText("POLYGON Z ((0 0 0, 0 5 0, 0 9 0, 1 9 0, 1 0 0, 0 0 0))");
    const auto top = FromText("POLYGON Z ((0 0 2, 0 4 2, 0 9 2, 1 9 2, 1 0 2, 0 0 2))");
    // The outline is 1 by 9, thus 20 around, and the lines are 2 apart all the way.
    double area = 0;
    for (const auto& wall : WallsBetween(ViewOf(*outline), ViewOf(*base), ViewOf(*top))) area += Area(wall);
    EXPECT_DOUBLE_EQ(area, 2 * 20);
}

TEST(ProfileWalls, SectionsCountWhatLiesBetweenCrossingLayers) {
    const auto line = FromText("LINESTRING (0 0, 10 0)"), flat = FromText("LINESTRING Z (0 0 5, 5 0 5, 10 0 5)");
    // The base rises as x and meets the flat line at x = 5, so two triangles of 5 * 5 / 2 = 12.5
    // remain. Signed areas would cancel out to 0. The vertex at 3 lies on the same slope and must
    // not change the sum.
    for (const char* slope : {"LINESTRING Z (0 0 0, 10 0 10)", "LINESTRING Z (0 0 0, 3 0 3, 10 0 10)"}) {
        double area = 0;
        for (const auto& wall : WallsBetween(ViewOf(*line), ViewOf(*FromText(slope)), ViewOf(*flat)))
            area += Area(wall);
        EXPECT_DOUBLE_EQ(area, 25) << slope;
    }
}

}  // namespace ZEPH
