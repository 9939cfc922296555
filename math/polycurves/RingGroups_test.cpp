#include "math/polycurves/RingGroups.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Squares about one centre, clockwise for a positive half width.
static PolycurveData Squares(std::initializer_list<std::pair<WKSPoint, double>> squares) {
    PolycurveData data{.areas = true};
    for (const auto& [center, half] : squares) {
        data.StartPart();
        const double r = std::abs(half);
        for (const WKSPoint& p : {WKSPoint{-r, -r}, {-half, half}, {r, r}, {half, -half}}) data.Add(center + p);
        data.ClosePart();
    }
    return data;
}

TEST(RingGroups, HolesFollowTheSmallestRingAroundThem) {
    using Order = std::vector<uint32_t>;
    const WKSPoint here{0, 0}, there{100, 0};
    const struct {
        const char* name;
        PolycurveData data;
        Order order;
    } cases[] = {
        {"a hole before its ring", Squares({{here, -1}, {here, 5}}), {1, 0}},
        {"an island in a lake, with a lake", Squares({{here, 9}, {here, 3}, {here, -6}, {here, -1}}), {0, 2, 1, 3}},
        {"the other ring lies elsewhere", Squares({{there, 5}, {here, 5}, {there, -1}, {here, -1}}), {0, 2, 1, 3}},
        {"a hole that touches its ring at a corner", Squares({{there, 9}, {here, 2}, {{1, 1}, -1}}), {0, 1, 2}},
        {"nothing around a hole", Squares({{there, 5}, {there, 3}, {here, -1}}), {}},
    };
    for (const auto& c : cases) EXPECT_EQ(GroupRings(c.data.View(), {}).Order(), c.order) << c.name;
}

}  // namespace ZEPH
