/*
 * Holds fillets against geometry worked out by hand, and against what holds for all of them: they
 * touch both segments. Tables of named corners check centre, radius and range of radii to 1e-12,
 * with the hint choosing among the corners that two segments form. Random lines and arcs check
 * tangency alone, against the endless line or the whole circle, since a fillet may touch where a
 * segment would merely run on.
 */
#include "geometry/segments/CircularArcFillets.h"

#include <gtest/gtest.h>

#include <random>

namespace ZEPH {

using std::numbers::pi;

TEST(CircularArcFillets, CornersOfEachKind) {
    // The end of upright is the start of level, so an empty hint finds their shared corner at (0,
    // 0).
    const LineCore level{{0, 0}, {10, 0}}, upright{{0, 10}, {0, 0}};
    const CircularArcCore circle = ArcOfAngles({0, 0}, 5, 0, 2 * pi), other = ArcOfAngles({6, 0}, 5, 0, 2 * pi);
    const struct {
        const char* name;
        LineOrArc first, second;
        double radius;
        // A fillet outside a circle of radius 5 has its centre 5 + r from that circle's, one
        // inside it 5 - r. With r = 4 on the line, x is the root of 9² - 4² = 65; in the cusp,
        // whose arc is about (0, 5), it is the root of 6.25² - 3.75² = 25.
        WKSPoint hint, center;
    } cases[] = {
        {"where two lines would meet", upright, level, 2, kEmptyPoint, {2, 2}},
        {"in the opposite corner", level, upright, 2, {-1, -1}, {-2, -2}},
        {"outside a circle, on a line", level, circle, 4, {7, 1}, {std::sqrt(65.0), 4}},
        {"inside it", circle, level, 1, {4, 0.1}, {std::sqrt(15.0), 1}},
        {"in a cusp", level, ArcLeavingAlong({1, 0}, {0, 0}, {5, 5}), 1.25, kEmptyPoint, {5, 1.25}},
        {"in one that is open by rounding",
         level,
         ArcLeavingAlong({1, 0}, {0, 1e-16}, {5, 5}),
         1.25,
         kEmptyPoint,
         {5, 1.25}},
        {"between two circles", circle, other, 1, {3, 7}, {3, std::sqrt(27.0)}},
        {"within both", circle, other, 1, {3, 1}, {3, std::sqrt(7.0)}},
        {"within one only", circle, other, 1, {0, 2}, {(16.0 - 36 + 36) / 12, std::sqrt(16 - 16.0 / 9)}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto fillet = FilletOfRadius(c.first, c.second, c.radius, c.hint, {});
        ASSERT_TRUE(fillet);
        EXPECT_NEAR(fillet->radius, c.radius, 1e-12);
        EXPECT_LE(Distance(fillet->center, c.center), 1e-12) << fillet->center.x << ' ' << fillet->center.y;
        EXPECT_TRUE(fillet->IsMinor());
    }
    // Between parallels that are one apart only a radius of 0.5 fits, so 1 finds nothing.
    EXPECT_FALSE(FilletOfRadius(level, LineCore{{0, 1}, {10, 1}}, 1, {5, 0.5}, {}));
    EXPECT_FALSE(FilletOfRadius(level, LineCore{{5, -5}, {5, 5}}, 1, kEmptyPoint, {}));  // which of four corners?
}

// It leaves the nearer segment along its own way, whatever the corner.
TEST(CircularArcFillets, TouchBothSegments) {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> position(-1, 1);
    const auto point = [&] { return WKSPoint{position(random), position(random)}; };
    const auto segment = [&]() -> LineOrArc {
        if (random() % 2) return LineCore{point(), point()};
        return ArcOverChord(point(), point(), 6 * position(random));
    };
    int found = 0;
    for (int i = 0; i < 20000; ++i) {
        const LineOrArc first = segment(), second = segment();
        const WKSPoint hint = point(), p = point();
        for (const auto& fillet : {FilletThrough(first, second, p, hint, {}),
                                   FilletOfRadius(first, second, std::abs(position(random)), hint, {})}) {
            // Many random pairs have no such fillet, which is no failure. The bounds below are
            // absolute, so they are asked only of radii up to 10.
            if (!fillet || fillet->radius > 10) continue;
            ++found;
            for (const LineOrArc& touched : {first, second}) {
                std::visit(
                    [&](const auto& core) {
                        // Along the endless line or the whole circle, one end lies on it and runs its way.
                        double off = 1, aslant = 1;
                        // Which end touches which segment is left open: the nearer one counts. If
                        // neither comes closer than 1, both values stay at 1 and both checks fail.
                        for (const double end : {0.0, 1.0}) {
                            const WKSPoint& q = end == 0 ? fillet->from : fillet->to;
                            const NearestPosition nearest = core.Nearest(q, ExtendBothCurves, {});
                            if (nearest.distance >= off) continue;
                            off = nearest.distance;
                            aslant = std::abs(Cross(core.DirectionAt(nearest.parameter), fillet->DirectionAt(end)));
                        }
                        EXPECT_LE(off, 1e-8) << i;
                        // Looser than the distance, because an end that is off by d turns the
                        // direction by d / radius: 1e-9 at a radius of 1e-4 is already 1e-5.
                        EXPECT_LE(aslant, 1e-5) << i << ' ' << fillet->radius;
                    },
                    touched);
            }
        }
    }
    // Keeps the loop from passing because nothing was found: of 40000 tries, more than a quarter
    // must get as far as the checks.
    EXPECT_GT(found, 10000);
}

TEST(CircularArcFillets, RangeOfRadii) {
    const LineCore level{{0, 0}, {1, 0}}, upright{{0, 0}, {0, 1}}, apart{{0, 0.25}, {0, 1}};
    const CircularArcCore upper = ArcOfAngles({0, 0}, 5, 0, pi);
    const struct {
        const char* name;
        LineOrArc first, second;
        WKSPoint hint;
        // A corner's fillet of radius r touches both lines at r from it, so their extents 0.25 to
        // 1 are the range. Under the line at height 9 the gap above the arc is 4, which gives 2;
        // the largest touches the line's end at x = 9, where 81 + (9 - r)² = (5 + r)² gives 137 /
        // 28.
        double smallest, largest;
    } cases[] = {
        {"a corner", level, upright, kEmptyPoint, 0, 1},
        {"lines that stop short of their corner", level, apart, kEmptyPoint, 0.25, 1},
        {"below a line, above an arc", LineCore{{-9, 9}, {9, 9}}, upper, {0, 7}, 2, 137.0 / 28},
        {"between circles about one centre", upper, ArcOfAngles({0, 0}, 8, 0, pi), {0, 6}, 1.5, 1.5},
        {"above two hills, without end", upper, ArcOfAngles({12, 0}, 5, 0, pi), {6, 1}, 1, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto radii = FilletRadii(c.first, c.second, c.hint, {});
        ASSERT_TRUE(radii);
        EXPECT_NEAR(radii->smallest, c.smallest, 1e-12);
        EXPECT_NEAR(radii->largest, c.largest, 1e-12);
    }
    // No range at all is expected here, not one whose values are -1.
    EXPECT_FALSE(FilletRadii(level, LineCore{{0, 1}, {1, 1}}, {0.5, 0.5}, {}));    // parallels
    EXPECT_FALSE(FilletRadii(upper, ArcOfAngles({12, 0}, 5, 0, pi), {0, 1}, {}));  // the other lies outside
}

}  // namespace ZEPH
