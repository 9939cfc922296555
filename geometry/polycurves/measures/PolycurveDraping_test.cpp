#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "platform/com/PlainObject.h"
#include "zeph/Surfaces.h"

namespace ZEPH {

namespace {

// As high as it is far to the east, up to 10.
struct Slope final : PlainObject<Slope, ISurface, ISurfaceZQuery> {
    HRESULT GetDomain(IGeometry** domain) override {
        *domain = FromText("POLYGON ((0 -9, 0 9, 10 9, 10 -9, 0 -9))").Detach();
        return S_OK;
    }
    HRESULT QueryZs(int32_t count, WKSPointZ* points) override {
        for (WKSPointZ& p : std::span(points, static_cast<size_t>(count))) p.z = p.x;
        return S_OK;
    }
    HRESULT GetSurfaceSpatialReference(ISpatialReference** reference) override {
        *reference = nullptr;
        return S_OK;
    }
};

}  // namespace

TEST(PolycurveDraping, OnlyWhatLiesOnTheSurfaceStays) {
    const auto slope = ComPtr<Slope>::Adopt(new Slope);
    const auto line = FromText("LINESTRING Z (2 0 nan, 6 0 nan, 20 0 nan)");
    EXPECT_EQ(Query<IZ>(line)->InterpolateZsFromSurface(slope.Get()), S_OK);
    EXPECT_EQ(ToText(line), "LINESTRING Z (2 0 2, 6 0 6, 10 0 10)");
    EXPECT_EQ(Query<IZ>(FromText("LINESTRING (2 0, 6 0)"))->InterpolateZsFromSurface(slope.Get()),
              GEOMETRY_E_NOT_Z_AWARE);
}

}  // namespace ZEPH
