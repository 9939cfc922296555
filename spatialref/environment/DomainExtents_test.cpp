#include "spatialref/environment/DomainExtents.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/points/Envelope.h"
#include "math/base/Envelopes.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

namespace {

SpatialReferenceEnvironment& Environment() { return SpatialReferenceEnvironment::OfThread(); }

ComPtr<ISpatialReference> Reference(int code, bool highPrecision) {
    ComPtr<ISpatialReference> reference;
    EXPECT_EQ(Environment().CreateSpatialReference(code, reference.Receive()), S_OK) << code;
    Query<IControlPrecision2>(reference)->PutHighPrecision(ToVariantBool(highPrecision));
    return reference;
}

}  // namespace

TEST(DomainExtents, Angles) {
    EXPECT_EQ(AngleAt({1, 0}, {0, 0}, {0, 1}), std::numbers::pi / 2);
    EXPECT_EQ(AngleAt({0, 1}, {0, 0}, {1, 0}), -std::numbers::pi / 2);
    EXPECT_EQ(AngleAt({1, 0}, {0, 0}, {-1, 0}), std::numbers::pi);
}

TEST(DomainExtents, RoomAboutAnExtent) {
    const auto lowMetres = Reference(32633, false);
    EXPECT_EQ(MetreIn(lowMetres.Get()), 1);
    EXPECT_NEAR(*MetreIn(Reference(2263, false).Get()), 3.280833, 1e-6);  // survey feet
    EXPECT_FALSE(MetreIn(nullptr));

    const WKSEnvelope small{500000, 5000000, 500010, 5000005};
    const WKSEnvelope full = DomainAround(small, lowMetres.Get(), 1000);
    EXPECT_NEAR(full.xMax - full.xMin, 2147483.645, 1e-6);  // all that 2^31 steps reach over
    const WKSEnvelope roomy = DomainAround(small, lowMetres.Get(), 0);
    EXPECT_NEAR(roomy.xMax - roomy.xMin, 75000, 1e-6);
    EXPECT_TRUE(Contains(roomy, small));

    const auto free = DomainOfValues(0, 5000, 0);
    ASSERT_TRUE(free);
    EXPECT_EQ(free->precision, 125000);  // halved until three times the range fit
    EXPECT_FALSE(DomainOfValues(0, 5000, 1e6));
    EXPECT_FALSE(DomainOfValues(5000, 0, 0));  // this and the next once ran for ever
    EXPECT_LT(DomainOfValues(5, std::nextafter(5, 6), 0)->min, 5);
    EXPECT_EQ(DomainOfValues(lowMetres.Get(), 0, 100, 0.5)->precision, 1000);
    EXPECT_FALSE(DomainOfValues(lowMetres.Get(), 0, 1e10, 0));  // steps above a unit
}

TEST(DomainExtents, CopiesOverFinerAndCoarserGrids) {
    const auto low = Reference(32633, false);
    low->PutXYOriginAndScale(0, 4000000, 1000);
    low->PutZOriginAndScale(-100, 1000);
    ComPtr<ISpatialReference> high, back;
    ASSERT_EQ(Environment().ConstructHighPrecisionSpatialReference(low.Get(), 3, 0, 0, high.Receive()), S_OK);
    const Grid before = PrecisionOf(low.Get()).grid, after = PrecisionOf(high.Get()).grid;
    EXPECT_TRUE(after.highPrecision);
    EXPECT_EQ(after.xyScale, 8000);
    EXPECT_TRUE(Contains(after.XYDomain(), before.XYDomain()));
    WKSPoint position{412345.678, 4712345.678}, snapped = position;
    Query<ISpatialReference2>(low)->SnapPoints(1, &position);
    snapped = position;
    Query<ISpatialReference2>(high)->SnapPoints(1, &snapped);
    EXPECT_NEAR(snapped.x, position.x, 1e-9);  // old coordinates stay where they are
    EXPECT_EQ(Environment().ConstructHighPrecisionSpatialReference(high.Get(), 1, 0, 0, back.Receive()), E_INVALIDARG);
    EXPECT_EQ(Environment().ConstructHighPrecisionSpatialReference(low.Get(), 40, 0, 0, back.Receive()),
              SPATIALREF_E_EXTENT_AT_HIGH_PRECISION);

    const auto extent = Create<Envelope>();
    extent->PutCoords(400000, 5000000, 500000, 5100000);
    const auto coarser = [&](VARIANT_BOOL keepsSteps) {
        return Environment().ConstructLowPrecisionSpatialReference(keepsSteps, high.Get(), extent.Get(),
                                                                   back.Receive());
    };
    ASSERT_EQ(coarser(VARIANT_TRUE), S_OK);
    EXPECT_EQ(PrecisionOf(back.Get()).grid.xyScale, 8000);
    EXPECT_TRUE(Contains(PrecisionOf(back.Get()).grid.XYDomain(), RectOf(extent.Get())));
    ASSERT_EQ(coarser(VARIANT_FALSE), S_OK);
    EXPECT_TRUE(Contains(PrecisionOf(back.Get()).grid.XYDomain(), RectOf(extent.Get())));
    EXPECT_GE(PrecisionOf(back.Get()).grid.z.scale, 100) << "steps of the heights, of which the extent has none";
    extent->PutCoords(0, 0, 1e6, 1e6);
    EXPECT_EQ(coarser(VARIANT_TRUE), SPATIALREF_E_EXTENT_AT_LOW_PRECISION);
    extent->PutCoords(after.x, after.y, after.x + 10, after.y + 10);  // the new grid stays within the old one
    ASSERT_EQ(coarser(VARIANT_TRUE), S_OK);
    EXPECT_EQ(PrecisionOf(back.Get()).grid.x, after.x);

    uint32_t best;
    double xy[5], z[5], m[5];
    EXPECT_EQ(Environment().ListHighPrecisionResolutions(low.Get(), 5, &best, xy, z, m), S_OK);
    EXPECT_EQ(xy[1], 0.0005);
    EXPECT_EQ(z[2], 0.00025);
    EXPECT_EQ(best, 4u);  // the first below the tenth of a millimetre
}

}  // namespace ZEPH
