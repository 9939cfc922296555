#include <gtest/gtest.h>

#include "geometry/multipatch/TestSurfaces.h"

namespace ZEPH {

TEST(PolycurveDraping, OnlyWhatLiesOnTheSurfaceStays) {
    const auto slope = Query<ISurface>(SlopeOf(0, 1));
    const auto line = FromText("LINESTRING Z (2 0 nan, 6 0 nan, 200 0 nan)");
    EXPECT_EQ(Query<IZ>(line)->InterpolateZsFromSurface(slope.Get()), S_OK);
    EXPECT_EQ(ToText(line), "LINESTRING Z (2 0 2, 6 0 6, 100 0 100)");
    EXPECT_EQ(Query<IZ>(FromText("LINESTRING (2 0, 6 0)"))->InterpolateZsFromSurface(slope.Get()),
              GEOMETRY_E_NOT_Z_AWARE);
}

}  // namespace ZEPH
