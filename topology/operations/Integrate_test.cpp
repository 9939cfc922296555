#include <gtest/gtest.h>

#include "topology/testing/Oracle.h"

namespace ZEPH::topology {

static std::vector<std::pair<uint32_t, Shape>> ChangedOf(std::span<const Feature> features) {
    std::vector<std::pair<uint32_t, Shape>> changed;
    Integrate({-1e6, -1e6, 1e3, 0.1}, features,
              [&](uint32_t feature, Shape&& shape) { changed.emplace_back(feature, std::move(shape)); });
    return changed;
}

// A square, a line that crosses it, a square that lies just beside the first, and one far away. Each
// keeps its own Zs at the points that they now share.
TEST(Integrate, ChangesWhatMeetsAndNothingElse) {
    const samples::Points rings[] = {
        {{0, 0}, {0, 10}, {10, 10}, {10, 0}, {0, 0}},
        {{-5, 5}, {5, 5}},
        {{10.05, 2}, {10.05, 8}, {20, 8}, {20, 2}, {10.05, 2}},
        {{50, 0}, {50, 10}, {60, 10}, {50, 0}},
    };
    const std::vector<double> z[] = {
        std::vector<double>(5, 1), {2, 2}, std::vector<double>(5, 3), std::vector<double>(4, 4)};
    const Path paths[] = {{rings[0], z[0]}, {rings[1], z[1]}, {rings[2], z[2]}, {rings[3], z[3]}};
    const Feature features[] = {{Kind::Area, {&paths[0], 1}},
                                {Kind::Lines, {&paths[1], 1}},
                                {Kind::Area, {&paths[2], 1}},
                                {Kind::Area, {&paths[3], 1}}};
    const auto changed = ChangedOf(features);

    const samples::Points square{{0, 0}, {0, 5}, {0, 10}, {10, 10}, {10.05, 8}, {10.05, 2}, {10, 0}, {0, 0}},
        line{{-5, 5}, {0, 5}, {5, 5}};
    ASSERT_EQ(changed.size(), 2u);
    EXPECT_EQ(changed[0].first, 0u);
    EXPECT_EQ(changed[0].second.points, square);
    EXPECT_EQ(changed[0].second.z, std::vector<double>(8, 1));
    EXPECT_EQ(changed[1].first, 1u);
    EXPECT_EQ(changed[1].second.points, line);
    EXPECT_EQ(changed[1].second.z, std::vector<double>(3, 2));
}

// Two squares whose common corners differ by a tenth of a grid unit.
TEST(Integrate, NeighboursGetEqualCoordinates) {
    const samples::Points left{{0, 0}, {0, 10}, {10, 10}, {10, 0}, {0, 0}},
        right{{10.0001, 0}, {10.0001, 10}, {20, 10}, {20, 0}, {10.0001, 0}};
    const Path paths[] = {{left}, {right}};
    const Feature features[] = {{Kind::Area, {&paths[0], 1}}, {Kind::Area, {&paths[1], 1}}};
    const auto changed = ChangedOf(features);
    ASSERT_EQ(changed.size(), 1u);
    EXPECT_EQ(changed[0].first, 1u);
    EXPECT_EQ(changed[0].second.points, (samples::Points{{10, 0}, {10, 10}, {20, 10}, {20, 0}, {10, 0}}));
}

}  // namespace ZEPH::topology
