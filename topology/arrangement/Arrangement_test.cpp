#include <gtest/gtest.h>

#include "topology/arrangement/ArrangementState.h"
#include "topology/testing/Samples.h"

namespace ZEPH::topology {

// Distance of a node from an edge that it does not belong to, in tolerances.
static double Nearest(const Arrangement::State& state) {
    double nearest2 = HUGE_VAL;
    for (const Edge& edge : state.net.edges) {
        const GridPoint a = state.net.points[edge.from], along = state.net.points[edge.to] - a;
        for (uint32_t n = 0; n < state.net.points.size(); ++n) {
            if (n == edge.from || n == edge.to || state.graph.Star(n).empty()) continue;
            const GridPoint p = state.net.points[n] - a;
            const double t = std::clamp(Dot(p, along) / SquaredLength(along), 0.0, 1.0);
            nearest2 = std::min(nearest2, SquaredLength(p - t * along));
        }
    }
    return std::sqrt(nearest2) / state.store.Tolerance();
}

// Each edge separates faces whose covers differ by its own.
static bool CoversAddUp(const Arrangement::State& state) {
    for (uint32_t e = 0; e < state.net.edges.size(); ++e) {
        const Cover right = state.graph.CoverRightOf(2 * e), left = state.graph.CoverRightOf(2 * e + 1);
        if (right[0] - left[0] != state.net.edges[e].cover[0]) return false;
    }
    return true;
}

// Buffers use one after the other, and the curves of the first one are gone by the second.
TEST(Inputs, KnowTheirOwnCurvesAlone) {
    const samples::Points points{{0, 0}, {1, 1}, {2, 0}};
    Inputs inputs;
    VertexStore store;
    for (const bool hasCurve : {true, false}) {
        const CurveRun run{.first = 0, .count = 2, .curve = 0};
        Path path{points};
        if (hasCurve) path.curves = {&run, 1};
        inputs.Clear();
        inputs.Add(0, PathKind::Line, path, 0);
        inputs.Store({0, 0, 1, 0.001}, store, Watch());
        EXPECT_EQ(inputs.CurveOf(0).run != nullptr, hasCurve);
    }
}

// Triangles packed so closely that everything is nearly degenerate.
TEST(Arrangement, StaysSoundOnHostileInput) {
    // clang-format off
    const struct { double tolerance, width, height; uint32_t triangles, runs; } cases[] = {
        {10, 1e5, 1e5, 20, 40},
        {10, 3e3, 3e3, 20, 40},
        {10, 5e2, 5e2, 100, 20},
        {2, 2e2, 2e2, 100, 20},
        {10, 2e2, 2e2, 10000, 1},           // a crowd: a hundred million crossings in room for 300 vertices
        {2, 20, 20, 8, 400},
        {2, 0x1p40, 1e3, 20, 20},           // a strip as long as the globe
        {2, 0x1p52, 0x1p52, 20, 20},        // where products of coordinates lose whole units
        {2, 0x1p52, 20, 8, 50},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.tolerance << " in " << c.width << " by " << c.height);
        samples::Source source(1);
        for (uint32_t run = 0; run < c.runs; ++run) {
            std::vector<samples::Points> triangles(c.triangles);
            for (auto& t : triangles) {
                for (int i = 0; i < 3; ++i) {
                    t.push_back(
                        {std::nearbyint(source.Between(0, c.width)), std::nearbyint(source.Between(0, c.height))});
                }
            }
            Arrangement arrangement({0, 0, 1, c.tolerance});
            for (const auto& t : triangles) arrangement.AddRing(0, {t});
            ASSERT_NO_THROW(arrangement.Build());
            const Arrangement::State& state = arrangement.Inner();
            ASSERT_TRUE(CoversAddUp(state));
            if (run < 3) { ASSERT_GT(Nearest(state), Net::kSettledReach * 0.999); }
        }
    }
}

// Tested pair by pair, these would have a hundred million crossings.
TEST(Arrangement, ThinsCrowdsWhereverTheyLie) {
    const struct {
        const char* name;
        double width, height;
        std::vector<WKSPoint> positions;
    } cases[] = {
        {"two crowds far apart", 12, 12, {{0, 0}, {1e7, 3e6}}},
        {"a slanting strip", 400, 2, {{0, 0}}},
    };
    for (const auto& c : cases) {
        std::vector<samples::Points> triangles;
        for (const WKSPoint& position : c.positions) {
            for (const samples::Points& line : samples::Scratches(10'000, c.width, c.height, c.width)) {
                triangles.push_back({position + Rotate(line[0], 0.7), position + Rotate(line[1], 0.7), position});
            }
        }
        Arrangement arrangement({0, 0, 10, 1});
        for (const samples::Points& triangle : triangles) arrangement.AddRing(0, {triangle});
        arrangement.Build();
        EXPECT_TRUE(CoversAddUp(arrangement.Inner())) << c.name;
        EXPECT_GT(Nearest(arrangement.Inner()), Net::kSettledReach * 0.999) << c.name;
    }
}

// Pair by pair, these would have a million crossings.
TEST(Arrangement, DrawsLinesTogetherThatCrossWithinTheTolerance) {
    const struct {
        const char* name;
        std::vector<samples::Points> lines;
        uint32_t mostEdges;
    } cases[] = {
        {"through one spot", samples::Star(2001), 2 * 2001},
        {"a sheaf", samples::Sheaf(2000), 50'000},
    };
    for (const auto& c : cases) {
        Arrangement arrangement(samples::kFrame);
        for (const samples::Points& line : c.lines) arrangement.AddLine(0, {line});
        arrangement.Build();
        EXPECT_LE(arrangement.EdgeCount(), c.mostEdges) << c.name;
    }
}

// Bent to the nearer end first, the long line would be out of the other's reach.
TEST(Arrangement, ACrowdElsewhereCostsNoCrack) {
    const std::vector<samples::Points> lines{{{0, 0.2}, {0, 9}}, {{-50, 0}, {50, 0}}, {{2, -0.9}, {2, -9}}};
    std::vector<samples::Points> crowd = samples::Scratches(3000, 12, 12, 12);
    Arrangement arrangement({0, 0, 10, 1});
    for (const samples::Points& line : lines) arrangement.AddLine(0, {line});
    for (samples::Points& line : crowd) {
        for (WKSPoint& p : line) p.x += 1000;
        arrangement.AddLine(1, {line});
    }
    arrangement.Build();
    const Shape own = arrangement.Edges([](const EdgeView& edge) { return edge.line[0]; });
    EXPECT_EQ(own.parts.at(1).count, 4u);
}

// Each long side passes over so many other pieces that it is kept in order of height.
TEST(Arrangement, PlacesPiecesBetweenLongEdges) {
    constexpr int kRings = 150;
    std::vector<samples::Points> diamonds;
    for (double r = 1; r <= kRings; ++r) diamonds.push_back({{-r, 0}, {0, r}, {r, 0}, {0, -r}});
    Arrangement arrangement(samples::kFrame);
    for (const samples::Points& diamond : diamonds) arrangement.AddRing(0, {diamond});
    std::vector<samples::Points> specks;
    for (double y = 1; y <= kRings; ++y) specks.push_back({{0, y - 0.6}, {0, y - 0.4}, {0.1, y - 0.5}});
    for (const samples::Points& speck : specks) arrangement.AddRing(1, {speck});
    arrangement.Build();
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        const EdgeView view = arrangement.ViewEdge(edge);
        const double y = arrangement.NodePoint(arrangement.Origin(2 * edge)).y;
        if (view.right[1] == 0) continue;
        ASSERT_EQ(view.right[0], kRings - static_cast<int>(y)) << y;
    }
}

// Long lines are parted into bundles; here and there one ends beside its neighbour, and must still find it.
TEST(Arrangement, HatchesAndFansMissNoCrack) {
    for (std::vector<samples::Points> lines : {samples::Hatch(600), samples::Fan(600)}) {
        uint32_t cracks = 0;
        for (size_t i = 0; i + 1 < lines.size(); i += 7, ++cracks) {
            lines[i][1] = Midpoint(lines[i + 1][0], lines[i + 1][1]) + WKSPoint{0.0005, 0};
        }
        Arrangement arrangement(samples::kFrame);
        for (const samples::Points& line : lines) arrangement.AddLine(0, {line});
        arrangement.Build();
        EXPECT_GT(Nearest(arrangement.Inner()), Net::kSettledReach);
        const bool isFan = lines[0][0] == lines[1][0];  // where the two then run together
        EXPECT_EQ(arrangement.EdgeCount(), lines.size() + (isFan ? 0 : cracks));
    }
}

TEST(Arrangement, RefusesWhatHasNoPositionOnTheGrid) {
    const double nan = std::nan("");
    const struct {
        const char* name;
        Frame frame;
        samples::Points ring;
    } cases[] = {
        {"not a number", {0, 0, 1, 2}, {{0, 0}, {nan, 1}, {1, 0}}},
        {"infinite", {0, 0, 1, 2}, {{0, 0}, {0, -HUGE_VAL}, {1, 0}}},
        {"beyond the grid", {0, 0, 1, 2}, {{0, 0}, {0, 1e16}, {1, 0}}},
        {"a grid without size", {0, 0, 0, 2}, {{0, 0}, {0, 1}, {1, 0}}},
    };
    for (const auto& c : cases) {
        Arrangement arrangement(c.frame);
        arrangement.AddRing(0, {c.ring});
        try {
            arrangement.Build();
            ADD_FAILURE() << c.name;
        } catch (Status status) { EXPECT_EQ(status, kOutOfBounds) << c.name; }
    }
}

// The boxes of the hatch all overlap, so it is searched in bundles.
TEST(Arrangement, FindsEveryCrossingOfAHatch) {
    constexpr uint32_t kLines = 2000;
    std::vector<samples::Points> lines = samples::Hatch(kLines);
    lines.push_back({{0, kLines}, {3 * kLines, kLines}});
    Arrangement arrangement(samples::kFrame);
    for (const samples::Points& line : lines) arrangement.AddLine(0, {line});
    arrangement.Build();
    EXPECT_EQ(arrangement.EdgeCount(), 2 * kLines + kLines + 1);
}

// The crossing of two lines that follow each other with a small gap is none, whatever rounding says.
TEST(Arrangement, SettlesLongEdgesInOneLine) {
    const samples::Points line{{-1038961044, 1558441567}, {-6, 9}, {0, 0}, {1818181812, -2727272718}};
    Arrangement arrangement({0, 0, 1, 10});
    arrangement.AddLine(0, {line});
    arrangement.Build();
    EXPECT_EQ(arrangement.EdgeCount(), 3u);
}

}  // namespace ZEPH::topology
