#include "topology/operations/Relate.h"

#include <gtest/gtest.h>

#include "topology/testing/Oracle.h"

namespace ZEPH::topology {

// All pairs at once, each pair for itself, and the oracle agree.
TEST(Relate, MatchesTheOracle) {
    oracle::Start();
    constexpr Frame kFine{0, 0, 0x1p30, 0x1p-28};
    for (uint32_t field : {4, 6, 12}) {
        samples::Source source(field);
        std::vector<oracle::Geometry> geometries;
        std::vector<Feature> features;
        std::vector<oracle::Features> views;
        for (int i = 0; i < 80; ++i) geometries.push_back(oracle::Random(source, field));
        for (const auto& geometry : geometries) views.emplace_back(geometry.get());
        for (const auto& view : views) features.push_back(view.Whole());

        const std::span<const Feature> first = std::span(features).first(40), second = std::span(features).subspan(40);
        const std::vector<RelatedPair> pairs = RelateAll(kFine, first, second);
        size_t next = 0;
        for (uint32_t a = 0; a < first.size(); ++a) {
            for (uint32_t b = 0; b < second.size(); ++b) {
                const std::unique_ptr<char, decltype(&GEOSFree)> expected(
                    GEOSRelate(geometries[a].get(), geometries[40 + b].get()), GEOSFree);
                const Matrix matrix = Relate(kFine, first.subspan(a, 1), second.subspan(b, 1));
                ASSERT_EQ(matrix.Text(), expected.get())
                    << oracle::Normal(geometries[a].get()) << ' ' << oracle::Normal(geometries[40 + b].get());
                if (matrix.Matches("FF*FF****")) continue;
                ASSERT_LT(next, pairs.size());
                ASSERT_EQ(std::pair(pairs[next].first, pairs[next].second), std::pair(a, b));
                ASSERT_EQ(pairs[next++].matrix.Text(), matrix.Text()) << a << ' ' << b;
            }
        }
        EXPECT_EQ(next, pairs.size());
    }
}

TEST(Relate, WhatIsSmallerThanTheToleranceIsAPoint) {
    const samples::Points square{{0, 0}, {0, 10}, {10, 10}, {10, 0}}, speck{{5, 5}, {5, 5.0004}, {5.0004, 5}};
    const samples::Points beyond{{20, 0}, {20, 5}, {25, 0}, {20, 0}};
    const Path paths[] = {{speck}, {beyond}}, around[] = {{square}};
    const Feature second{Kind::Area, around};
    const struct {
        Kind kind;
        size_t paths;
        const char* matrix;
    } cases[] = {{Kind::Lines, 1, "0FFFFF212"},
                 {Kind::Area, 1, "0FFFFF212"},
                 {Kind::Lines, 2, "0F1FFF212"},
                 {Kind::Area, 2, "0F2FF1212"}};
    for (const auto& [kind, count, matrix] : cases) {
        const Feature first{kind, {paths, count}};
        EXPECT_EQ(Relate(samples::kFrame, {&first, 1}, {&second, 1}).Text(), matrix);
        EXPECT_EQ(RelateAll(samples::kFrame, {&first, 1}, {&second, 1}).at(0).matrix.Text(), matrix);
    }
}

TEST(Relate, LinesThatMeetBesideSeveralVerticesShareNoStretch) {
    const struct {
        const char* name;
        samples::Points recorded, other;
        const char* matrix;
        size_t points = 1;
    } cases[] = {
        {"across", {{0, 5}, {4.9995, 5}, {5.0006, 5}, {10, 5}}, {{5, 0}, {5, 10}}, "0F1FF0102"},
        {"up to it, at an angle", {{0, 5}, {4.9988, 5}, {10, 5}}, {{0, 0}, {5, 5}}, "F01FF0102"},
        {"through a gate and back",
         {{0, 5}, {60, 5}},
         {{4.7, 14.3}, {5.4, -7.41}, {10.8, 1.4}, {-1.2, 8.85}},
         "0F1FF0102"},
        {"at a flat angle, near to where the other one crosses itself",
         {{0, 0}, {99, 0}},
         {{0, 1}, {98, -1}, {49.02, -50}, {49.02, 50}},
         "0F1FF0102",
         2},
    };
    for (const auto& [name, recorded, other, matrix, points] : cases) {
        SCOPED_TRACE(name);
        const Path paths[] = {{recorded}, {other}};
        const Feature first{Kind::Lines, {paths, 1}}, second{Kind::Lines, {paths + 1, 1}};
        EXPECT_EQ(Relate(samples::kFrame, {&first, 1}, {&second, 1}).Text(), matrix);
        EXPECT_EQ(RelateAll(samples::kFrame, {&first, 1}, {&second, 1}).at(0).matrix.Text(), matrix);
        EXPECT_EQ(IntersectionPoints(samples::kFrame, {&first, 1}, {&second, 1}).points.size(), points);
        EXPECT_TRUE(Overlay(samples::kFrame, Operation::Intersection, {&first, 1}, {&second, 1}).lines.points.empty());
    }
}

TEST(Relate, AnAreaThinnerThanTheToleranceIsALine) {
    const samples::Points square{{0, 0}, {0, 10}, {10, 10}, {10, 0}}, sliver{{2, 5}, {2, 5.0004}, {8, 5.0004}, {8, 5}};
    const Path paths[] = {{sliver}, {square}};
    const Feature first{Kind::Area, {paths, 1}}, second{Kind::Area, {paths + 1, 1}};
    EXPECT_TRUE(Relate(samples::kFrame, {&first, 1}, {&second, 1}).Matches("1FF*FF212"));
    EXPECT_TRUE(RelateAll(samples::kFrame, {&first, 1}, {&second, 1}).at(0).matrix.Matches("1FF*FF212"));
}

TEST(Relate, ASpurOfAnAreaIsNoArea) {
    const samples::Points square{{0, 0}, {0, 10}, {10, 10}, {10, 0}},
        house{{2, 2}, {2, 8}, {8, 8}, {8, 5}, {20, 5}, {8, 5}, {8, 2}};
    const Path paths[] = {{house}, {square}};
    const Feature first{Kind::Area, {paths, 1}}, second{Kind::Area, {paths + 1, 1}};
    EXPECT_EQ(Relate(samples::kFrame, {&first, 1}, {&second, 1}).Text(), "2FF1FF212");
}

// Too many points for one tile. Each parcel meets itself and the eight round it.
TEST(Relate, NoPairIsLostOrDoubledBetweenTiles) {
    constexpr uint32_t kSide = 40;
    const std::vector<samples::Polygon> points = samples::Parcels(kSide, 2);
    const samples::Features parcels(points);
    const std::vector<RelatedPair> pairs = RelateAll(samples::kFrame, parcels.all, parcels.all);
    EXPECT_EQ(pairs.size(), (3 * kSide - 2) * (3 * kSide - 2));
    for (const auto& [a, b, matrix] : pairs) ASSERT_TRUE(matrix.Matches(a == b ? "2FFF1FFF2" : "FF2FT1212")) << a;
}

// So many run along each other that one arrangement of all is given up.
TEST(Relate, NoPairOfAHeapIsLostOrDoubled) {
    std::vector<samples::Polygon> points;
    for (const samples::Points& line : samples::Scratches(100, 1000, 0, 1000)) points.push_back({line});
    samples::Features lines(points);
    for (Feature& line : lines.all) line.kind = Kind::Lines;
    const std::vector<RelatedPair> pairs = RelateAll(samples::kFrame, lines.all, lines.all);
    size_t next = 0;
    for (uint32_t a = 0; a < points.size(); ++a) {
        for (uint32_t b = 0; b < points.size(); ++b) {
            const Matrix matrix = Relate(samples::kFrame, {&lines.all[a], 1}, {&lines.all[b], 1});
            if (matrix.Matches("FF*FF****")) continue;
            const RelatedPair& pair = pairs.at(next++);
            ASSERT_TRUE(pair.first == a && pair.second == b && pair.matrix == matrix) << a << ' ' << b;
        }
    }
    EXPECT_EQ(next, pairs.size());
}

TEST(Relate, WhatCollapsesIsStillSomewhere) {
    const char* const crowded = "POLYGON((7 4,8 13,28 19,7 4),(27 13,4 21,34 39,27 13))";
    const struct {
        const char *name, *first, *second, *pattern;
    } cases[] = {
        {"both ends of a line go to the other's point", "POINT(8 0)", "LINESTRING(0 0,16 0)", "0FFFFFFF2"},
        {"two lines turn back where they meet", "LINESTRING(0 0,50 0,0 0)", "LINESTRING(99 0,50 0,99 0)", "0F1FFF1F2"},
        {"equal points go to the same vertex", crowded, crowded, "T*F**FFF*"},
    };
    constexpr Frame kCoarse{0, 0, 1, 10};
    oracle::Start();
    for (const auto& c : cases) {
        const oracle::Features first(oracle::FromText(c.first).get()), second(oracle::FromText(c.second).get());
        const Matrix matrix = Relate(kCoarse, first.All(), second.All());
        EXPECT_TRUE(matrix.Matches(c.pattern)) << c.name << ": " << matrix.Text();
        const std::vector<RelatedPair> pairs = RelateAll(kCoarse, first.All(), second.All());
        EXPECT_TRUE(pairs.size() == 1 && pairs[0].matrix == matrix) << c.name;
    }
}

TEST(Relate, RelationsAndPatterns) {
    using enum Relation;
    const auto holding = [](const char* text, Kind first, Kind second) {
        Matrix matrix;
        for (size_t i = 0; i < 9; ++i) matrix.dimensions[i] = text[i] == 'F' ? -1 : static_cast<int8_t>(text[i] - '0');
        EXPECT_TRUE(matrix.Matches(text));
        EXPECT_FALSE(matrix.Matches("FFFFFFFFF"));
        std::vector<Relation> relations;
        for (Relation relation : {Disjoint, Intersects, InteriorsMeet, Touches, TouchesAtPoints, TouchesAlongLines, In,
                                  Within, Overlaps, Crosses, SharesLine}) {
            if (Holds(relation, matrix, first, second)) relations.push_back(relation);
        }
        return relations;
    };
    // clang-format off
    const struct { const char *name, *matrix; Kind first, second; std::vector<Relation> relations; } cases[] = {
        {"areas apart", "FF2FF1212", Kind::Area, Kind::Area, {Disjoint}},
        {"areas with a common corner", "FF2F01212", Kind::Area, Kind::Area, {Intersects, Touches, TouchesAtPoints}},
        {"areas with a common side", "FF2F11212", Kind::Area, Kind::Area, {Intersects, Touches, TouchesAlongLines,
         SharesLine}},
        {"areas that overlap", "212101212", Kind::Area, Kind::Area, {Intersects, InteriorsMeet, Overlaps}},
        {"an area inside another", "2FF1FF212", Kind::Area, Kind::Area, {Intersects, InteriorsMeet, In, Within}},
        {"a line across an area", "101FF0212", Kind::Lines, Kind::Area, {Intersects, InteriorsMeet, Crosses}},
        {"an area that a line crosses", "1F20F1102", Kind::Area, Kind::Lines, {Intersects, InteriorsMeet, Crosses}},
        {"a line on an area's boundary", "F1FF0F212", Kind::Lines, Kind::Area, {Intersects, Touches, TouchesAlongLines,
         Within, SharesLine}},
        {"lines that cross", "0F1FF0102", Kind::Lines, Kind::Lines, {Intersects, InteriorsMeet, Crosses}},
        {"lines with a common stretch", "1010F0102", Kind::Lines, Kind::Lines, {Intersects, InteriorsMeet, Overlaps,
         SharesLine}},
        {"a point in an area", "0FFFFF212", Kind::Points, Kind::Area, {Intersects, InteriorsMeet, In, Within}},
    };
    // clang-format on
    for (const auto& c : cases) EXPECT_EQ(holding(c.matrix, c.first, c.second), c.relations) << c.name;
    for (const char* pattern : {"", "FF*FF***", "FF*FF****0", "FF*FF***X", "ff*ff****"}) {
        EXPECT_THROW(Matrix{}.Matches(pattern), Status) << pattern;
    }
}

}  // namespace ZEPH::topology
