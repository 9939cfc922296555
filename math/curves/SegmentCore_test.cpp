#include "math/curves/SegmentCore.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "math/curves/AnySegment.h"

namespace ZEPH {

// Vertices on a small grid, so that rays run through many of them and along edges. The point a little higher is level
// with none and lies in the same face, where counting edges the plain way will do.
TEST(CrossRay, RingsOfLinesContainTheirInside) {
    std::mt19937 random(7);
    std::uniform_int_distribution<int> grid(0, 6), size(3, 9);
    int inside = 0, on = 0;
    for (int i = 0; i < 20000; ++i) {
        std::vector<WKSPoint> ring(size(random));
        for (WKSPoint& p : ring) p = {1.0 * grid(random), 1.0 * grid(random)};
        const WKSPoint p{1.0 * grid(random), 1.0 * grid(random)}, higher{p.x, p.y + 1e-6};

        RayCrossings sum;
        bool expected = false;
        for (size_t k = 0; k < ring.size(); ++k) {
            const WKSPoint a = ring[k], b = ring[(k + 1) % ring.size()];
            const RayCrossings found = CrossRay(LineCore{a, b}, p, {});
            sum.count += found.count;
            sum.onSegment |= found.onSegment;
            if ((a.y > higher.y) != (b.y > higher.y))
                expected ^= a.x + (higher.y - a.y) / (b.y - a.y) * (b.x - a.x) > higher.x;
        }
        on += sum.onSegment;
        if (sum.onSegment) continue;
        EXPECT_EQ(sum.count % 2 == 1, expected) << i;
        inside += expected;
    }
    EXPECT_GT(inside, 1000);
    EXPECT_GT(on, 1000);
}

TEST(CrossRay, EndsOfLines) {
    const struct {
        LineCore line;
        int count;
        bool on;
    } cases[] = {
        {{{1, -1}, {1, 1}}, 1, false}, {{{1, 0}, {1, 1}}, 1, false}, {{{1, -1}, {1, 0}}, 0, false},
        {{{1, 0}, {2, 0}}, 0, false},  {{{-1, 0}, {1, 0}}, 0, true}, {{{-1, -1}, {-1, 1}}, 0, false},
    };
    for (const auto& c : cases) {
        const RayCrossings found = CrossRay(c.line, {0, 0}, {});
        EXPECT_EQ(found.count, c.count);
        EXPECT_EQ(found.onSegment, c.on);
    }
}

}  // namespace ZEPH
