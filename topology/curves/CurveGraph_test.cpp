#include "topology/curves/CurveGraph.h"

#include <gtest/gtest.h>

#include "math/polycurves/PolycurveMeasures.h"

namespace ZEPH::topology {
namespace {

using std::numbers::pi;

constexpr double kRadius = 5;
constexpr double kDisc = kRadius * kRadius * pi;

// What two discs have in common whose centres are so far apart.
double Lens(double distance) {
    return 2 * kRadius * kRadius * std::acos(distance / (2 * kRadius)) -
           distance / 2 * std::sqrt(4 * kRadius * kRadius - distance * distance);
}

void AddRing(PolycurveData& area, const std::vector<AnySegment>& segments) {
    area.StartPart();
    area.Add(std::visit([](const auto& core) { return core.from; }, segments[0]));
    for (const AnySegment& segment : segments) area.AddCurve(segment);
}

// Each is a ring that starts at the point given with it.
PolycurveData Discs(const std::vector<std::pair<WKSPoint, WKSPoint>>& discs) {
    PolycurveData area{.areas = true};
    for (const auto& [centre, start] : discs) AddRing(area, {FullCircle(centre, start, false)});
    return area;
}
PolycurveData Disc(double x, double y) { return Discs({{{x, y}, {x + kRadius, y}}}); }

PolycurveData Lot(const std::vector<WKSPoint>& corners) {
    PolycurveData lot{.areas = true};
    lot.StartPart();
    for (const WKSPoint& corner : corners) lot.Add(corner);
    return lot;
}

// One wide and ten high, between two arcs.
PolycurveData Brick(double x) {
    const CircularArcCore left = ArcThrough({x, 0}, {x - 0.5, 5}, {x, 10}),
                          right = ArcThrough({x + 1, 10}, {x + 0.5, 5}, {x + 1, 0});
    PolycurveData brick{.areas = true};
    AddRing(brick, {left, LineCore{left.to, right.from}, right, LineCore{right.to, left.from}});
    return brick;
}

TEST(CurveGraph, Unites) {
    const double aslant = std::hypot(5, 6);
    const WKSPoint crossing{4.95, std::sqrt(25 - 4.95 * 4.95)};
    const auto beginsThere = [&](double x) { return Discs({std::pair(WKSPoint{x, 0}, crossing)}); };
    const struct {
        const char* name;
        std::vector<PolycurveData> areas;
        size_t rings, segments;
        double area;
    } cases[] = {
        {"discs apart", {Disc(0, 0), Disc(11, 0)}, 2, 2, 2 * kDisc},
        {"discs that overlap", {Disc(0, 0), Disc(6, 0)}, 1, 2, 2 * kDisc - Lens(6)},
        {"discs that begin where they cross, and go the long way round from there",
         {beginsThere(0), beginsThere(9.9)},
         1,
         2,
         2 * kDisc - Lens(9.9)},
        {"the other one first", {beginsThere(9.9), beginsThere(0)}, 1, 2, 2 * kDisc - Lens(9.9)},
        {"discs round a hole", {Disc(0, 0), Disc(8, 0), Disc(8, 8), Disc(0, 8)}, 2, 8, 4 * (kDisc - Lens(8))},
        {"circles that all meet in a point",
         {Disc(0, 0), Disc(6, 0), Disc(6, 8), Disc(0, 8)},
         1,
         4,
         4 * kDisc - 2 * Lens(6) - 2 * Lens(8)},
        {"discs that touch", {Disc(0, 0), Disc(10, 0)}, 2, 2, 2 * kDisc},
        {"a disc that moved by three times the tolerance", {Disc(0, 0), Disc(0.003, 0)}, 1, 2, 2 * kDisc - Lens(0.003)},
        {"the same disc three times", {Disc(0, 0), Disc(0, 0), Disc(0, 0)}, 1, 1, kDisc},
        {"neighbours that share an arc", {Brick(0), Brick(1), Brick(2)}, 1, 8, 30},
        {"rings of one area that touch where the union has a hole",
         {Discs({{{0, 0}, {5, 0}}, {{10, 0}, {5, 0}}}), Disc(5, 6)},
         2,
         6,
         3 * kDisc - 2 * Lens(aslant)},
        {"a corner that only the grid brings within the tolerance of a crossing, which moves there",
         {Lot({{0, 0}, {0, 4}, {5, 4}, {5, 0}, {0, 0}}),
          Lot({{3, -1}, {3, 4.00104}, {3, 10}, {9, 10}, {9, -1}, {3, -1}})},
         1,
         8,
         20 + 66 - 8 + 3 * 0.00104 / 2},
    };
    for (const auto& [name, areas, rings, segments, area] : cases) {
        CurveGraph graph({.x0 = -1000, .y0 = -1000, .units = 1e4, .tolerance = 1e-3});
        for (const PolycurveData& one : areas) ASSERT_TRUE(graph.Add(one.View(), 0)) << name;
        ASSERT_TRUE(graph.Build()) << name;
        const std::optional<PolycurveData> united = graph.Outline([](const Cover& cover) { return cover[0] > 0; });
        ASSERT_TRUE(united) << name;
        EXPECT_EQ(united->partStarts.size(), rings) << name;
        EXPECT_EQ(united->View().SegmentCount(), segments) << name;
        EXPECT_NEAR(Area(united->View()), area, 1e-9) << name;
    }
}

// The jetty's corners lie a little beside the shore. The pond's far side has nothing to do with that.
TEST(CurveGraph, APondDoesNotSwingRoundItsJetty) {
    const WKSPoint left{5.0005, 0.05}, right{4.999, -0.05}, farRight{7, -0.05}, farLeft{7, 0.05};
    PolycurveData jetty{.areas = true};
    AddRing(jetty,
            {LineCore{left, farLeft}, LineCore{farLeft, farRight}, LineCore{farRight, right}, LineCore{right, left}});
    CurveGraph graph({.x0 = -1000, .y0 = -1000, .units = 1e4, .tolerance = 1e-3});
    ASSERT_TRUE(graph.Add(Disc(0, 0).View(), 0) && graph.Add(jetty.View(), 0) && graph.Build());
    const std::optional<PolycurveData> united = graph.Outline([](const Cover& cover) { return cover[0] > 0; });
    ASSERT_TRUE(united);
    const WKSEnvelope extent = EnvelopeOf(united->View());
    EXPECT_NEAR(extent.yMax, 5, 1e-3);
    EXPECT_NEAR(extent.yMin, -5, 1e-3);
}

// Between its sides nothing would be left of it, and it could turn all else inside out. Far away it does no harm.
TEST(CurveGraph, LeavesSliversToLines) {
    const WKSPoint start{0, 0}, end{10, 0};
    const CircularArcCore lower = ArcThrough(start, {5, 2}, end), upper = ArcThrough(start, {5, 2.002}, end);
    PolycurveData sliver{.areas = true}, below{.areas = true};
    AddRing(sliver, {upper, ArcThrough(end, {5, 2}, start)});
    AddRing(below, {lower, LineCore{end, start}});
    const std::pair<PolycurveData, bool> cases[] = {{below, false}, {Disc(100, 100), true}};
    for (const auto& [other, isBuilt] : cases) {
        CurveGraph graph({.x0 = -1000, .y0 = -1000, .units = 1e4, .tolerance = 1e-3});
        EXPECT_TRUE(graph.Add(other.View(), 0) && graph.Add(sliver.View(), 1));
        EXPECT_EQ(graph.Build(), isBuilt);
    }
}

}  // namespace
}  // namespace ZEPH::topology
