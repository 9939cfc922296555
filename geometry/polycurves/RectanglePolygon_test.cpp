#include "geometry/polycurves/RectanglePolygon.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"

namespace ZEPH {

TEST(PolygonAround, SharesVerticesOutByLength) {
    const struct {
        WKSEnvelope extent;
        int32_t vertexCount;
        double maxStep;
        const char* text;
    } cases[] = {
        {{0, 0, 2, 1}, 0, 0, "POLYGON ((0 0, 0 1, 2 1, 2 0, 0 0))"},
        {{0, 0, 3, 1}, 0, 1.5, "POLYGON ((0 0, 0 1, 1.5 1, 3 1, 3 0, 1.5 0, 0 0))"},
        {{0, 0, 6, 3}, 6, 0, "POLYGON ((0 0, 0 1.5, 0 3, 2 3, 4 3, 6 3, 6 1.5, 6 0, 4 0, 2 0, 0 0))"},
        {kEmptyEnvelope, 6, 1, "POLYGON EMPTY"},
    };
    for (const auto& c : cases) {
        const auto envelope = Create<Envelope>(WithHeights(c.extent, kNoValue, kNoValue), nullptr);
        EXPECT_EQ(ToText(PolygonAround(*envelope, c.vertexCount, c.maxStep)), c.text);
    }
}

}  // namespace ZEPH
