#include <gtest/gtest.h>

#include "geometry/multipatch/TestSurfaces.h"

namespace ZEPH {

TEST(PolycurveDraping, OnlyWhatLiesOnTheSurfaceStays) {
    const auto slope = Query<ISurface>(SlopeOf(0, 1));
    const auto line = FromText("LINESTRING Z (2 0 nan, 6 0 nan, 200 0 nan)");
    EXPECT_EQ(Query<IZ>(line)->InterpolateZsFromSurface(slope.Get()), S_OK);
    EXPECT_EQ(ToText(line), "LINESTRING Z (2 0 2, 6 0 6, 100 0 100)");
    const auto track = FromText("LINESTRING Z (2 5 nan, 6 5 nan, 2 5 nan, -9 5 nan, 0 9 nan, 8 5 nan)");
    EXPECT_EQ(Query<IZ>(track)->InterpolateZsFromSurface(slope.Get()), S_OK);
    EXPECT_EQ(ToText(track), "MULTILINESTRING Z ((2 5 2, 6 5 6, 2 5 2, 0 5 0), (0 9 0, 8 5 8))") << "there and back";
    EXPECT_EQ(Query<IZ>(FromText("LINESTRING (2 0, 6 0)"))->InterpolateZsFromSurface(slope.Get()),
              GEOMETRY_E_NOT_Z_AWARE);

    // The end of a line that was cut at the edge of the surface lies a rounding beside it.
    const auto narrow = ComPtr<Slope>::Adopt(new Slope(0, 1));
    narrow->end = 100 - 1e-7;
    const auto cut = FromText("LINESTRING Z (2 0 0, 200 0 0)");
    EXPECT_EQ(Query<IZ>(cut)->InterpolateZsFromSurface(narrow.Get()), S_OK);
    EXPECT_NEAR(ViewOf(*cut).zs.back(), 100, 1e-4);
}

}  // namespace ZEPH
