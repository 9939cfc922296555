/*
 * Checks clipping by the area and number of the resulting rings, by adding up the two sides of
 * many cuts, and by the exact vertices of cut lines. The cases centre on boundaries that run
 * through vertices, along sides or across holes.
 */
#include "math/polycurves/HalfPlaneClip.h"

#include <gtest/gtest.h>

#include <string>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"

namespace ZEPH {

namespace {

using Parts = std::vector<std::vector<WKSPoint>>;

PolycurveData DataOf(const Parts& parts, bool areas) {
    PolycurveData data{.areas = areas};
    for (const auto& part : parts) {
        data.StartPart();
        for (const WKSPoint& p : part) data.Add(p);
    }
    return data;
}

// Where a ring starts makes no difference.
double AreaOf(const PolycurveData& data) {
    // Areas are signed: clockwise rings count as positive and holes, which run the other way, are
    // subtracted.
    double sum = 0;
    for (size_t part = 0; part < data.partStarts.size(); ++part) sum += RingArea(data.View().Part(part));
    return sum;
}

const std::vector<WKSPoint> kSquare{{0, 0}, {0, 4}, {4, 4}, {4, 0}, {0, 0}};

}  // namespace

TEST(ClipToHalfPlane, Areas) {
    // For the bay, the upper half of 8 loses 2 by 1 of the hole, which leaves 6 in one ring. The
    // hole beyond the boundary only touches it, so it counts as outside. Each tooth of the comb is
    // 1 wide and rises 2 above the cut, together 4. In the last case the exit of the upper ring
    // and the entry of the lower one share the point (0, 2), so Connect has to swap them before
    // each ring closes on itself with an area of 2.
    const struct {
        const char* name;
        Parts rings;
        HalfPlane half;
        size_t parts;
        double area;
    } cases[] = {
        {"a square is halved", {kSquare}, {HalfPlane::RightOf, 2}, 1, 8},
        {"a boundary along a side leaves the whole", {kSquare}, {HalfPlane::RightOf, 0}, 1, 16},
        {"a boundary along a side leaves nothing", {kSquare}, {HalfPlane::LeftOf, 0}, 0, 0},
        {"a hole across the boundary becomes a bay",
         {kSquare, {{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}}},
         {HalfPlane::Above, 2},
         1,
         6},
        {"a hole beyond the boundary goes",
         {kSquare, {{1, 1}, {3, 1}, {3, 2}, {1, 2}, {1, 1}}},
         {HalfPlane::Above, 2},
         1,
         8},
        {"the teeth of a comb come apart",
         {{{0, 0}, {0, 4}, {1, 4}, {1, 1}, {2, 1}, {2, 4}, {3, 4}, {3, 0}, {0, 0}}},
         {HalfPlane::Above, 2},
         2,
         4},
        {"a ring that touches the boundary from within stays whole",
         {{{0, 0}, {-2, 2}, {-2, 4}, {0, 2}, {2, 4}, {2, 0}, {0, 0}}},
         {HalfPlane::LeftOf, 0},
         1,
         4},
        {"two rings meet the boundary in one place",
         {{{0, 2}, {-2, 4}, {2, 4}, {0, 2}}, {{0, 2}, {2, 0}, {-2, 0}, {0, 2}}},
         {HalfPlane::RightOf, 0},
         2,
         4},
    };
    for (const auto& c : cases) {
        const auto clipped = ClipToHalfPlane(DataOf(c.rings, true).View(), c.half);
        ASSERT_TRUE(clipped) << c.name;
        EXPECT_EQ(clipped->partStarts.size(), c.parts) << c.name;
        EXPECT_DOUBLE_EQ(AreaOf(*clipped), c.area) << c.name;
    }
}

// Both sides of a boundary together are the whole, for polygons as ragged as coasts.
TEST(ClipToHalfPlane, SidesMakeUpTheWhole) {
    std::vector<WKSPoint> star;
    // The angle falls by a 200th of a full turn at each step, so the ring runs clockwise as
    // clipping expects. Odd vertices lie at radius 10 and even ones between 2 and 8, so a cut
    // crosses many spikes and makes many stretches to join.
    for (int i = 0; i < 200; ++i) {
        const double angle = -i * 0.0314159265358979, radius = i % 2 ? 10 : 2 + i % 7;
        star.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    star.push_back(star.front());
    const PolycurveData whole = DataOf({star}, true);
    // The boundaries pass through the centre, a hair beside it and at some distance on either
    // side.
    for (const double at : {-6.5, -3., 0., 1e-9, 4.25}) {
        for (const auto& [one, other] :
             {std::pair(HalfPlane::RightOf, HalfPlane::LeftOf), std::pair(HalfPlane::Above, HalfPlane::Below)}) {
            const auto first = ClipToHalfPlane(whole.View(), {one, at}),
                       second = ClipToHalfPlane(whole.View(), {other, at});
            ASSERT_TRUE(first && second);
            // Crossings are rounded, so the sum may differ from the whole in its last digits.
            EXPECT_NEAR(AreaOf(*first) + AreaOf(*second), AreaOf(whole), 1e-10) << at;
        }
    }
}

TEST(ClipToHalfPlane, Lines) {
    // In the first case the depths are 2, -2, -2 and 2: the middle segment is dropped and the line
    // falls into two parts, which end and begin on the boundary. In the second they are 2, 0 and
    // 2, and the line stays in one piece.
    const struct {
        const char* name;
        std::vector<WKSPoint> line;
        HalfPlane half;
        Parts parts;
    } cases[] = {
        {"cut twice", {{0, 0}, {4, 0}, {4, 2}, {0, 2}}, {HalfPlane::LeftOf, 2}, {{{0, 0}, {2, 0}}, {{2, 2}, {0, 2}}}},
        {"a touching vertex does not cut",
         {{0, 0}, {2, 1}, {0, 2}},
         {HalfPlane::LeftOf, 2},
         {{{0, 0}, {2, 1}, {0, 2}}}},
        {"along the boundary, to the right", {{2, 0}, {2, 2}}, {HalfPlane::RightOf, 2}, {{{2, 0}, {2, 2}}}},
        {"and not to the left", {{2, 0}, {2, 2}}, {HalfPlane::LeftOf, 2}, {}},
    };
    for (const auto& c : cases) {
        const auto clipped = ClipToHalfPlane(DataOf({c.line}, false).View(), c.half);
        // A line that is cut away entirely still gives a result, one without parts. Nothing at all
        // is returned only for rings that cannot be joined.
        ASSERT_TRUE(clipped) << c.name;
        const PolycurveData expected = DataOf(c.parts, false);
        EXPECT_TRUE(clipped->points == expected.points && clipped->partStarts == expected.partStarts) << c.name;
    }
}

}  // namespace ZEPH
