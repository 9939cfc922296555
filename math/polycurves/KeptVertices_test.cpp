#include "math/polycurves/KeptVertices.h"

#include <gtest/gtest.h>

#include <algorithm>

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

TEST(KeptVertices, OfEqualNichesAreTheSameFromBothEnds) {
    const std::vector<WKSPoint> wall{{0, 0}, {0, 3}, {1, 3}, {1, 0}, {4, 0}, {4, 3}, {5, 3}, {5, 0}, {9, 0}};
    const std::vector<WKSPoint> turned(wall.rbegin(), wall.rend());
    std::vector<WKSPoint> kept, others;
    for (const uint32_t vertex : KeptVertices(wall, 2)) kept.push_back(wall[vertex]);
    for (const uint32_t vertex : KeptVertices(turned, 2)) others.push_back(turned[vertex]);
    std::ranges::reverse(others);
    EXPECT_EQ(kept, others);
}

// A comb, whose teeth get lower along a slope, sheds them one by one.
TEST(KeptVertices, OfACombAreItsHighTeeth) {
    constexpr uint32_t kTeeth = 20'000;
    std::vector<WKSPoint> comb;
    std::vector<uint32_t> high;
    for (uint32_t i = 0; i < kTeeth; ++i) {
        const double x = 2.0 * i, y = 0.75 * x, height = (kTeeth - i) * 1e-3;
        if (height >= 10) high.insert(high.end(), {2 * i, 2 * i + 1});
        comb.push_back({x, y});
        comb.push_back({x + 1 - 0.6 * height, y + 0.75 + 0.8 * height});
    }
    const std::vector<uint32_t> kept = KeptVertices(comb, 9.9);
    EXPECT_GE(kept.size(), high.size());
    EXPECT_TRUE(std::ranges::equal(std::span(kept).first(high.size()), high));
}

}  // namespace ZEPH
