#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"

namespace ZEPH {

TEST(PolycurveRaster, TellsWhatLiesWhollyInsideOrOutside) {
    const struct {
        const char *geometry, *query;
        int32_t hit;
    } cases[] = {
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "POINT (5 5)", 1},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "POINT (15 5)", 0},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "POINT (0 5)", -1},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "POINT EMPTY", 0},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "LINESTRING (2 2, 7 7)", 1},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "LINESTRING (2 2, 12 7)", -1},
        {"POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0))", "LINESTRING (-5 20, 12 30)", 0},
        {"LINESTRING (0 0, 9 9)", "POINT (1 8)", 0},
        {"LINESTRING (0 0, 9 9)", "POINT (5 5)", -1},
        {"LINESTRING EMPTY", "POINT (5 5)", -1},
    };
    for (const auto& c : cases) {
        const auto polycurve = Query<IInternalGeometryMethods>(FromText(c.geometry));
        const auto query = FromText(c.query);
        int32_t hit = 7;
        EXPECT_EQ(polycurve->QueryRasterHit(query.Get(), &hit), S_OK);
        EXPECT_EQ(hit, -1) << "not asked for yet";
        polycurve->AttachRasterFilter();
        EXPECT_EQ(polycurve->QueryRasterHit(query.Get(), &hit), S_OK);
        EXPECT_EQ(hit, c.hit) << c.geometry << " " << c.query;
    }
    const auto polygon = Query<IInternalGeometryMethods>(FromText(cases[0].geometry));
    polygon->AttachRasterFilter();
    const auto region = Create<Envelope>(WKSEnvelope{2, 2, 22, 3});
    uint8_t cells[4] = {7, 7, 7, 7};
    EXPECT_EQ(polygon->QueryRasterRegion(region.Get(), 5, 1, cells, 3), E_INVALIDARG);
    EXPECT_EQ(polygon->QueryRasterRegion(region.Get(), 5, 1, cells, 4), S_OK);
    EXPECT_EQ(std::vector<int>(cells, cells + 4), (std::vector<int>{1, 255, 0, 0}));
}

}  // namespace ZEPH
