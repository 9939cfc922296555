/*
 * Builds a wavy surface of 800 triangles and puts 200 random questions to a TriangleTree, while a
 * loop over all the triangles works out the same answers. The two are compared with EXPECT_EQ and
 * no tolerance, so the tree has to arrive at the very same doubles as the plain distance and hit
 * functions.
 */
#include "math/surfaces/TriangleTree.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace ZEPH {

// Everything that the tree finds is what a look at every triangle finds.
TEST(TriangleTree, AgreesWithALookAtAllTriangles) {
    std::mt19937 random(7);
    std::uniform_real_distribution<> coordinate(-10, 30);
    const auto anywhere = [&] { return WKSPointZ{coordinate(random), coordinate(random), coordinate(random) / 4}; };
    std::vector<TriangleZ> triangles;
    for (int i = 0; i < 20; ++i) {
        for (int k = 0; k < 20; ++k) {
            const auto at = [](int x, int y) { return WKSPointZ{double(x), double(y), std::sin(x) * std::cos(y)}; };
            triangles.push_back({{at(i, k), at(i + 1, k), at(i + 1, k + 1)}});
            triangles.push_back({{at(i, k), at(i + 1, k + 1), at(i, k + 1)}});
        }
    }
    // The tree refers to `triangles` instead of owning them, so they have to be in their final
    // order before it is built.
    std::ranges::shuffle(triangles, random);
    const TriangleTree tree(triangles);
    for (int question = 0; question < 200; ++question) {
        const WKSPointZ from = anywhere(), way = Unit(anywhere() - from), ahead = from + (Length(from) + 1) * way;
        // `miss` starts at the limit that NearestEdge gets below, so a question without an edge
        // that near gives 0.3 on both sides.
        double nearest = INFINITY, nearestBelow = INFINITY, miss = 0.3;
        size_t hits = 0;
        for (const TriangleZ& triangle : triangles) {
            Triangle3D corners = CornersOf(triangle);
            nearest = std::min(nearest, DistancePointTriangle(from, corners).distance);
            hits += IntersectSegmentTriangle(from, ahead, corners, true, {}).has_value();
            for (size_t i = 0; i < 3; ++i) {
                const auto seen = HitTestSegment(corners[i], corners[(i + 1) % 3], from, ahead, {});
                if (seen) miss = std::min(miss, seen->miss);
            }
            // `corners` is a copy, flattened only after the measurements in space, which need its
            // heights.
            for (WKSPointZ& corner : corners) corner.z = 0;
            nearestBelow = std::min(nearestBelow, DistancePointTriangle({from.x, from.y, 0}, corners).distance);
        }
        EXPECT_EQ(NearestOn(tree, from)->distance, nearest);
        EXPECT_EQ(NearestBelow(tree, {from.x, from.y})->distance, nearestBelow);
        EXPECT_EQ(AllHits(tree, from, way, {}).size(), hits);
        const auto edge = NearestEdge(tree, from, way, 0.3, {});
        EXPECT_EQ(edge ? edge->miss : 0.3, miss);
    }
}

}  // namespace ZEPH
