/*
 * Covers a square of side 4, or parts of it, with triangles and compares the rings that BoundaryOf
 * joins from them by number, order and signed area.
 */
#include "math/surfaces/SurfaceBoundary.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveMeasures.h"

namespace ZEPH {

TEST(SurfaceBoundary, OneRingForEachBoundary) {
    const WKSPoint a{0, 0}, b{0, 4}, c{4, 4}, d{4, 0}, middle{2, 2}, beside{2, 2 + 1e-9};
    // Neighbours lie 5.2e-7 apart, within the tolerance of 1e-6, but a and next lie 1.04e-6 apart,
    // beyond it.
    const WKSPoint near = a + 1.3e-7 * (b - a), next = a + 2.6e-7 * (b - a);
    const struct {
        const char* name;
        std::vector<std::array<WKSPoint, 3>> triangles;
        // Clockwise rings count as positive. The hole is the triangle of a, {1, 2} and middle,
        // which has area 1 and so gives -1.
        std::vector<double> rings;  // their areas; none where there is no answer
    } cases[] = {
        {"square, in whatever orientation", {{a, b, c}, {a, d, c}}, {16}},
        {"crack between triangles", {{a, b, middle}, {b, c, beside}, {c, d, middle}, {d, a, middle}}, {16}},
        {"neighbours share only a piece of a side", {{a, b, c}, {a, middle, d}, {middle, c, d}}, {16}},
        {"triangles with a common corner", {{a, b, middle}, {c, d, middle}}, {4, 4}},
        {"hole that touches the boundary",
         {{a, b, {1, 2}}, {b, middle, {1, 2}}, {b, c, middle}, {c, d, middle}, {d, a, middle}},
         {16, -1}},
        {"three corners, each within the tolerance of the next",
         {{a, near, middle}, {near, next, middle}, {next, b, middle}, {b, c, middle}, {c, d, middle}, {d, a, middle}},
         {16}},
        {"twofold", {{a, b, c}, {a, b, c}}, {}},
        {"nothing", {}, {}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        std::vector<TriangleZ> triangles;
        for (const auto& [p, q, r] : test.triangles)
            triangles.push_back({{{p.x, p.y, 0}, {q.x, q.y, 0}, {r.x, r.y, 0}}});
        const auto boundary = BoundaryOf(triangles, 1e-6);
        // Neither the twofold triangles nor the empty surface have rings, so the count below would
        // not tell no answer from an empty one.
        EXPECT_EQ(boundary.has_value(), std::string_view(test.name) != "twofold");
        const size_t count = boundary ? boundary->partStarts.size() : 0;
        // A wrong count has to stop the test, as the loop indexes both lists by it.
        ASSERT_EQ(count, test.rings.size());
        for (size_t i = 0; i < count; ++i) EXPECT_NEAR(AreaOfPart(boundary->View(), i), test.rings[i], 1e-6);
    }
}

}  // namespace ZEPH
