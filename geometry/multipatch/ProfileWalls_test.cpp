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
    double area = 0;
    for (const auto& wall : WallsBetween(ViewOf(*outline), ViewOf(*base), ViewOf(*top))) area += Area(wall);
    EXPECT_DOUBLE_EQ(area, 2 * 20);
}

}  // namespace ZEPH
