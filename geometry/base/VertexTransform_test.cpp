#include "geometry/base/VertexTransform.h"

#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"
#include "transform/AffineTransformation3D.h"

namespace ZEPH {

// Lines and areas without heights go as though these were 0; points and those with some heights missing are refused.
TEST(TransformPositions, OfSpaceWithoutHeights) {
    const struct {
        const char *before, *after;
        HRESULT result = S_OK;
    } cases[] = {
        {"LINESTRING (1 2, 3 4)", "LINESTRING (2 6, 6 12)"},
        {"POLYGON ((0 0, 0 1, 1 0, 0 0))", "POLYGON ((0 0, 0 3, 2 0, 0 0))"},
        {"LINESTRING Z (1 2 0, 3 4 nan)", "LINESTRING Z (1 2 0, 3 4 nan)", GEOMETRY_E_MISSING_Z},
        {"POINT (1 2)", "POINT (1 2)", GEOMETRY_E_MISSING_Z},
    };
    const auto scale = Create<AffineTransformation3D>();
    Check(scale->Scale3D(2, 3, 4));
    for (const auto& c : cases) {
        const auto geometry = FromText(c.before);
        EXPECT_EQ(RequiredInterface<ITransform2D>(geometry)->Transform(TransformDirection::Forward, scale.Get()),
                  c.result);
        EXPECT_EQ(ToText(geometry), c.after);
    }
}

}  // namespace ZEPH
