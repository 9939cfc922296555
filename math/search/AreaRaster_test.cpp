/*
 * Checks that the raster agrees with Locate wherever it commits itself, on plain rings and on ones
 * with missing, infinite, collapsed or very large coordinates. Each ring is made an area, indexed
 * and rastered, and a grid of points is then asked of both.
 */
#include "math/search/AreaRaster.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

TEST(AreaRaster, TellsNothingElseThanTheSegments) {
    const struct {
        const char* name;
        std::vector<WKSPoint> ring;
        double tolerance = 0.001;
    } cases[] = {
        {"a square", {{0, 0}, {0, 9}, {9, 9}, {9, 0}, {0, 0}}},
        {"one vertex lacks a coordinate", {{0, 0}, {kNoValue, 9}, {9, 9}, {9, 0}, {0, 0}}},
        {"the first one lacks it", {{kNoValue, 0}, {0, 9}, {9, 9}, {9, 0}, {0, 0}}},
        {"shrunk to a place", {{5, 5}, {5, 5}, {5, 5}}},
        {"shrunk to a place, without a tolerance", {{5, 5}, {5, 5}, {5, 5}}, 0},
        {"far smaller than the tolerance", {{5, 5}, {5, 5 + 1e-9}, {5 + 1e-9, 5}, {5, 5}}},
        {"steps of coordinates as large as cells", {{1e17, 0}, {1e17, 64}, {1e17 + 64, 64}, {1e17 + 64, 0}, {1e17, 0}}},
        {"out to infinity", {{0, 0}, {0, 9}, {HUGE_VAL, 9}, {0, 0}}},
        {"wider than any number", {{-1e308, 0}, {0, 9}, {1e308, 0}, {-1e308, 0}}},
        {"long and thin", {{0, 0}, {0, 0.01}, {1e6, 0.01}, {1e6, 0}, {0, 0}}},
    };
    for (const auto& c : cases) {
        PolycurveData area{.areas = true};
        area.StartPart();
        for (const WKSPoint& p : c.ring) area.Add(p);
        const Tolerances tolerances{.xy = c.tolerance, .xyInForce = true};
        const PolycurveView view = area.View();
        const SegmentTree tree(view, tolerances);
        const IndexedShape shape(view, tree);
        const AreaRaster raster(shape, tolerances);
        // A cell takes one byte. The margin around the areas and the rounding up of rows and
        // columns add cells to the wanted number, so the bound leaves room for four times as many.
        EXPECT_LE(raster.BytesInUse(), 4 * AreaRaster::kMostCells) << c.name;
        // From -1 in steps of 0.37, with 33 values a side, the points pass by the sides at 0 and
        // 9; the nearest value is 8.99.
        for (double x = -1; x < 11; x += 0.37) {
            for (double y = -1; y < 11; y += 0.37) {
                // Near 1e17 doubles lie 16 apart, so steps of 0.37 would vanish there; whole steps
                // of 32 do not.
                const WKSPoint p{c.ring[2].x > 1e16 ? c.ring[2].x + 32 * std::floor(x) : x, y};
                const auto cell = raster.At(p, c.tolerance);
                if (cell == AreaRaster::Cell::Unknown) continue;
                const bool isInside = Locate(shape, p, tolerances) == Location::Interior;
                ASSERT_EQ(cell == AreaRaster::Cell::Interior, isInside) << c.name << ": " << p.x << " " << p.y;
            }
        }
    }
}

}  // namespace ZEPH
