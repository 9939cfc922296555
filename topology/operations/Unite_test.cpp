#include <gtest/gtest.h>

#include <algorithm>

#include "topology/testing/Oracle.h"

namespace ZEPH::topology {

// Clean coverages, overlapping areas, and both on top of each other, in whatever order.
TEST(Unite, MatchesTheOracle) {
    oracle::Start();
    const std::vector<samples::Polygon> parcels = samples::Parcels(20, 4), blobs = samples::Blobs(600, 40, 60),
                                        shifted = samples::Parcels(12, 2, 133);
    std::vector<samples::Polygon> mixed = parcels;
    mixed.insert(mixed.end(), blobs.begin(), blobs.end());
    mixed.insert(mixed.end(), shifted.begin(), shifted.end());
    for (const auto& polygons : {parcels, blobs, mixed}) {
        std::vector<oracle::Geometry> parts;
        for (const auto& polygon : polygons) parts.push_back(oracle::Polygon(polygon));
        const oracle::Geometry all = oracle::Collect(GEOS_MULTIPOLYGON, std::move(parts));
        const double expected = oracle::Area(oracle::Checked(GEOSUnaryUnion(all.get())).get());
        for (bool simple : {true, false}) {
            const samples::Features features(polygons, simple);
            const Shape shape = Unite(samples::kFrame, features.all);
            const oracle::Geometry result = oracle::FromAreas(shape);
            EXPECT_NEAR(oracle::Area(result.get()), expected, 1e-3 * oracle::Length(result.get()));
            EXPECT_EQ(GEOSisValid(result.get()), 1);
            EXPECT_EQ(Unite(samples::kFrame, features.all).points, shape.points);
        }
    }
}

// They are about a tolerance wide, and clustering turns one of them over.
TEST(Unite, SliversCutNoHoleIntoWhatCoversThem) {
    const std::vector<samples::Polygon> polygons{{{{-9, -9}, {-9, 9}, {9, 9}, {9, -9}}},
                                                 {{{0.02, 0.02}, {-0.02, -0.1}, {4.83, 0.09}}},
                                                 {{{0.14, -0.16}, {-0.11, -0.01}, {4.91, 0.04}}}};
    EXPECT_EQ(Unite({0, 0, 1e3, 0.1}, samples::Features(polygons, false).all).parts.size(), 1u);
}

// Heights lie in one plane and each ring is one curve, so that every point of the result can be checked, after
// however many levels of uniting.
TEST(Unite, KeepsSourcesThroughAllLevels) {
    const auto heightAt = [](const WKSPoint& p) { return p.x + 2 * p.y; };
    const std::vector<samples::Polygon> blobs = samples::Blobs(600, 40, 70);
    samples::Features features(blobs);
    std::vector<std::vector<double>> heights(blobs.size());
    std::vector<CurveRun> runs(blobs.size());
    for (size_t i = 0; i < blobs.size(); ++i) {
        for (const WKSPoint& p : blobs[i][0]) heights[i].push_back(heightAt(p));
        runs[i] = {0, 40, static_cast<int32_t>(i)};
        features.paths[i] = {.points = blobs[i][0], .z = heights[i], .curves = {&runs[i], 1}};
    }
    const Shape shape = Unite(samples::kFrame, features.all);
    for (size_t i = 0; i < shape.points.size(); ++i) ASSERT_NEAR(shape.z[i], heightAt(shape.points[i]), 0.01);

    const auto pointAt = [&](int32_t curve, double position) {
        const auto line = std::min(static_cast<size_t>(position * 40), size_t{39});
        const samples::Points& ring = blobs[curve][0];
        return ring[line] + (position * 40 - line) * (ring[line + 1] - ring[line]);
    };
    size_t lines = 0;
    for (const CurvePiece& piece : shape.curves) {
        ASSERT_LT(Distance(pointAt(piece.curve, piece.from), shape.points[piece.first]), 0.01);
        ASSERT_LT(Distance(pointAt(piece.curve, piece.to), shape.points[piece.first + piece.count]), 0.01);
        lines += piece.count;
    }
    EXPECT_EQ(lines + shape.parts.size(), shape.points.size());
}

TEST(Unite, KeepsInputPointsBitForBit) {
    const std::vector<samples::Polygon> parcels = samples::Parcels(20, 4);
    const samples::Features features(parcels);
    const Shape shape = Unite({0.1, 0.2, 333, 0.01}, features.all);  // a grid that none of them lies on
    ASSERT_EQ(shape.parts.size(), 1u);
    EXPECT_EQ(shape.points.size(), 4 * 20 * 5 + 1u);
    for (const WKSPoint& p : shape.points) {
        EXPECT_TRUE(std::any_of(parcels.begin(), parcels.end(), [&](const auto& parcel) {
            return std::find(parcel[0].begin(), parcel[0].end(), p) != parcel[0].end();
        }));
    }
}

}  // namespace ZEPH::topology
