#include "math/polycurves/PartsAtJumps.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

TEST(PartsAtJumps, PartsBeginWhereHeightsOrMeasuresJump) {
    struct Vertex {
        double x, value;
    };
    const struct {
        const char* name;
        uint32_t type;
        std::vector<Vertex> vertices;
        std::vector<int32_t> starts;
    } cases[] = {
        {"down a shaft", kVertexZ, {{0, 0}, {5, 0}, {5, -30}, {9, -30}}, {0, 2}},
        {"down a shaft that leans", kVertexZ, {{0, 0}, {5, 0}, {5.5, -30}, {9, -30}}, {0, 2}},
        {"a chainage that starts anew", kVertexM, {{0, 0}, {5, 5}, {5, 0}, {9, 4}}, {0, 2}},
        {"heights that shake by less than the tolerance", kVertexZ, {{0, 0}, {5, 0.4}, {5.2, -0.4}, {9, 0}}, {0}},
        {"measures that run faster than the way", kVertexM, {{0, 0}, {5, 15}, {5.5, 16.5}, {9, 27}}, {0}},
        {"two vertices nearly at one place on a slope", kVertexZ, {{0, 0}, {5, 4.5}, {5.04, 4.536}, {9, 8.1}}, {0}},
    };
    const Tolerances tolerances{.xy = 1, .z = 0.001, .m = 0.001};
    for (const auto& [name, type, vertices, starts] : cases) {
        PolycurveData line{.attributes = type};
        line.StartPart();
        for (const auto& [x, value] : vertices) line.Add({x, 0}, {.z = value, .m = value});
        EXPECT_EQ(PartStartsWithJumps(line.View(), type, tolerances), starts) << name;
    }
}

}  // namespace ZEPH
