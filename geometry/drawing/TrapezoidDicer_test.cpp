/*
 * Gives rings of integer corners to DiceIntoTrapezoids and compares the number and the summed area
 * of the trapezoids with a table. AreaOf measures each trapezoid by itself, so ground covered
 * twice raises the sum. The count must match exactly, the area only roughly.
 */
#include "geometry/drawing/TrapezoidDicer.h"

#include <gtest/gtest.h>

namespace ZEPH {

static double AreaOf(const std::vector<Trapezoid>& trapezoids) {
    double area = 0;
    for (const auto& [c] : trapezoids) {
        double twice = 0;
        for (int i = 0; i < 4; ++i) {
            const DevicePoint &a = c[i], &b = c[(i + 1) % 4];
            twice += double(a.x) * b.y - double(b.x) * a.y;
        }
        // The sign depends on the order of the corners, which the dicer chooses differently for
        // two flat sides than for others.
        area += std::abs(twice) / 2;
    }
    return area;
}

TEST(TrapezoidDicer, CoversAreasOnce) {
    using Ring = std::vector<DevicePoint>;
    // The repeated first corner makes a closing side without width, which the dicer drops.
    const Ring square{{0, 0}, {0, 9}, {9, 9}, {9, 0}, {0, 0}};
    // A square from low to high has sides of 2^32 - 1, so its area is 2^64 - 2^33 + 1. A double
    // near 2^64 cannot hold the last 1.
    const int32_t low = INT32_MIN, high = INT32_MAX;
    const struct {
        const char* name;
        std::vector<Ring> rings;
        size_t count;
        double area;
    } cases[] = {
        {"square", {square}, 1, 81},
        {"square with a hole", {square, {{3, 3}, {6, 3}, {6, 6}, {3, 6}}}, 4, 72},
        {"two squares side by side", {square, {{20, 0}, {20, 9}, {29, 9}, {29, 0}}}, 2, 162},
        {"bow tie", {{{0, 0}, {10, 10}, {10, 0}, {0, 10}}}, 2, 50},
        {"pentagram, whose middle lies outside", {{{0, 60}, {200, 60}, {40, 180}, {100, 0}, {160, 180}}}, 10, 8280},
        {"spike whose sides come within a unit long before its tip, beside others that end there",
         {{{0, 10}, {1000, 11}, {0, 13}}, {{800, 50}, {800, 60}, {810, 60}, {810, 50}}},
         2,
         1600},
        {"steep sides", {{{0, 0}, {1, 1000}, {2, 0}}}, 2, 1000},
        {"sides that lie on each other",
         {{{100000, 0},
           {100000, 500000},
           {400000, 0},
           {200000, 500000},
           {200000, 200000},
           {300000, 400000},
           {300000, 400000}}},
         8,
         48333333333.3},
        {"side so steep that others meet within a unit of it",
         {{{356400, 522600}, {355800, 335400}, {78600, 349200}, {531000, 561000}, {338400, 513600}, {473400, 254400}}},
         12,
         25541567875.88071},
        {"all that a device can address", {{{low, low}, {low, high}, {high, high}, {high, low}}}, 1, 0x1p64 - 0x1p33},
        {"line", {{{0, 0}, {9, 9}}}, 1, 0},
        {"nothing", {}, 0, 0},
    };
    for (const auto& c : cases) {
        std::vector<DevicePoint> points;
        std::vector<uint32_t> sizes;
        double boundary = 0;
        for (const Ring& ring : c.rings) {
            points.insert(points.end(), ring.begin(), ring.end());
            sizes.push_back(static_cast<uint32_t>(ring.size()));
            for (size_t i = 0; i < ring.size(); ++i) {
                const DevicePoint &a = ring[i], &b = ring[(i + 1) % ring.size()];
                boundary += std::hypot(double(a.x) - b.x, double(a.y) - b.y);
            }
        }
        const auto trapezoids = DiceIntoTrapezoids(points, sizes);
        EXPECT_EQ(trapezoids.size(), c.count) << c.name;
        // Rounded corners shift the area in proportion to the length of the sides. The square has
        // 36 units of boundary and may be off by 9; without rings the area must be exactly 0.
        EXPECT_NEAR(AreaOf(trapezoids), c.area, boundary / 4) << c.name;
    }
}

}  // namespace ZEPH
