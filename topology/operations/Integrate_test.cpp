#include <gtest/gtest.h>

#include "topology/testing/Oracle.h"

namespace ZEPH::topology {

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
    const std::vector<ChangedFeature> changed = Integrate({-1e6, -1e6, 1e3, 0.1}, features);

    const samples::Points square{{0, 0}, {0, 5}, {0, 10}, {10, 10}, {10.05, 8}, {10.05, 2}, {10, 0}, {0, 0}},
        line{{-5, 5}, {0, 5}, {5, 5}};
    ASSERT_EQ(changed.size(), 2u);
    EXPECT_EQ(changed[0].feature, 0u);
    EXPECT_EQ(changed[0].shape.points, square);
    EXPECT_EQ(changed[0].shape.z, std::vector<double>(8, 1));
    EXPECT_EQ(changed[1].feature, 1u);
    EXPECT_EQ(changed[1].shape.points, line);
    EXPECT_EQ(changed[1].shape.z, std::vector<double>(3, 2));
}

// Two squares whose common corners differ by a tenth of a grid unit.
TEST(Integrate, NeighboursGetEqualCoordinates) {
    const samples::Points left{{0, 0}, {0, 10}, {10, 10}, {10, 0}, {0, 0}},
        right{{10.0001, 0}, {10.0001, 10}, {20, 10}, {20, 0}, {10.0001, 0}};
    const Path paths[] = {{left}, {right}};
    const Feature features[] = {{Kind::Area, {&paths[0], 1}}, {Kind::Area, {&paths[1], 1}}};
    const std::vector<ChangedFeature> changed = Integrate({-1e6, -1e6, 1e3, 0.1}, features);
    ASSERT_EQ(changed.size(), 1u);
    EXPECT_EQ(changed[0].feature, 1u);
    EXPECT_EQ(changed[0].shape.points, (samples::Points{{10, 0}, {10, 10}, {20, 10}, {20, 0}, {10, 0}}));
}

}  // namespace ZEPH::topology
