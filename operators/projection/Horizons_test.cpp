#include "spatialref/systems/Horizons.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "spatialref/systems/TestReferences.h"

namespace ZEPH {

// An equal-area map of the whole globe, in a circle.
TEST(Horizons, ArcsFollowTheRim) {
    WKSEnvelope envelope;
    VARIANT_BOOL isIncluded = VARIANT_FALSE;
    ComPtr<IGeometry> horizon;
    ASSERT_EQ(Query<IProjectedCoordinateSystem5>(Reference(3571))
                  ->GetProjectedHorizon(&envelope, &isIncluded, horizon.Receive()),
              S_OK);
    const PolycurveView& rim = ViewOf(*horizon);
    EXPECT_EQ(rim.SegmentCount(), 2u);
    EXPECT_NEAR(Area(rim) / 510065621724088.44, 1, 1e-5);
}

TEST(Horizons, SeamsOfTornMaps) {
    const auto seamsOf = [](int code) {
        ComPtr<IGeometryCollection> seams;
        EXPECT_EQ(Query<IProjectedCoordinateSystemImpl>(Reference(code))->GetSeamLines(seams.Receive()), S_OK);
        return seams;
    };
    EXPECT_FALSE(seamsOf(3857));
    const auto seams = seamsOf(32600);  // sixty zones side by side
    ASSERT_TRUE(seams);
    int32_t count = 0;
    EXPECT_EQ(seams->GeometryCount(&count), S_OK);
    EXPECT_EQ(count, 59);
    ComPtr<IGeometry> first;
    ASSERT_EQ(seams->GetGeometry(0, first.Receive()), S_OK);
    EXPECT_NEAR(ExtentOf(first.Get()).xMax, -174, 1e-9);
}

}  // namespace ZEPH
