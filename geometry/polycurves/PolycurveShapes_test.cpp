#include <gtest/gtest.h>

#include "geometry/formats/TestGeometries.h"

namespace ZEPH {

TEST(GeometryText, ComesBackAsItWas) {
    for (const char* text :
         {"POINT (1 2)", "POINT EMPTY", "POINT Z (1 2 3)", "MULTIPOINT M (1 2 3, 4 5 nan)", "LINESTRING (0 0, 1 1)",
          "MULTILINESTRING ZM ((0 0 1 2, 1 1 3 4), (5 5 5 5, 6 6 6 6.5))", "LINESTRING Z EMPTY",
          "POLYGON ((0 0, 0 9, 9 9, 9 0, 0 0), (1 1, 2 1, 2 2, 1 1))",
          "MULTIPOLYGON (((0 0, 0 9, 9 9, 0 0), (1 2, 2 3, 1 3, 1 2)), ((20 0, 20 1, 21 1, 20 0)))", "POLYGON EMPTY"}) {
        EXPECT_EQ(ToText(FromText(text)), text);
    }
}

}  // namespace ZEPH
