#include "math/polycurves/KeptVertices.h"

#include <gtest/gtest.h>

namespace ZEPH {

TEST(KeptVertices, Cases) {
    const struct {
        const char* name;
        std::vector<WKSPoint> chain;
        double maxOffset;
        std::vector<uint32_t> kept;
    } cases[] = {
        {"a bend within the offset goes", {{0, 0}, {1, 0.1}, {2, 0}, {3, 5}, {4, 0}}, 0.2, {0, 2, 3, 4}},
        {"of a closed chain too",
         {{0, 0}, {1, 0.1}, {2, -0.1}, {3, 5}, {4, 6}, {5, 7.05}, {0, 0}},
         0.2,
         {0, 2, 3, 5, 6}},
        {"vertices on a line go", {{0, 0}, {1, 0}, {1, 0}, {3, 0}}, 0, {0, 3}},
        {"beyond an end the distance from it counts", {{0, 0}, {-3, 0}, {5, 0}}, 2, {0, 1, 2}},
        {"a ring keeps a triangle", {{0, 0}, {0, 9}, {9, 9}, {9, 0}, {0, 0}}, 100, {0, 2, 3, 4}},
        {"of a ring without extent nothing is left", {{1, 1}, {1, 1}, {1, 1}}, 0, {}},
        {"there and back stays so", {{0, 0}, {5, 0}, {0, 0}}, 1, {0, 1, 2}},
    };
    for (const auto& c : cases) EXPECT_EQ(KeptVertices(c.chain, c.maxOffset), c.kept) << c.name;
}

}  // namespace ZEPH
