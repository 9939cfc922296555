/*
 * Random points on whole coordinates go into a store at four densities. Each must lie within the
 * tolerance of its vertex, and vertices must be farther apart than that. Then the store is cut to
 * half and must come back to the same count from the same points.
 */
#include "topology/arrangement/VertexStore.h"

#include <gtest/gtest.h>

#include "topology/testing/Samples.h"

namespace ZEPH::topology {

TEST(VertexStore, KeepsVerticesApartAndPointsNear) {
    const double tolerance = 2.5;
    // At 20, 2000 points share 40 by 40 tolerances, so some of them have to merge.
    for (double field : {20.0, 200.0, 2000.0, 1e9}) {  // in tolerances: from one crowd to strangers
        samples::Source source(1);
        std::vector<GridPoint> points(2000);
        for (GridPoint& p : points) {
            p = {Round(source.Between(-field, field) * tolerance), Round(source.Between(-field, field) * tolerance)};
        }
        std::vector<uint32_t> vertices(points.size());
        VertexStore store;
        store.Reset(tolerance, 10);
        store.Add(points, vertices.data());
        for (size_t i = 0; i < points.size(); ++i) {
            ASSERT_LE(SquaredLength(points[i] - store[vertices[i]]), tolerance * tolerance) << field;
        }
        for (uint32_t a = 0; a < store.Size(); ++a)
            for (uint32_t b = 0; b < a; ++b) {
                ASSERT_GT(SquaredLength(store[a] - store[b]), tolerance * tolerance) << field;
            }

        const size_t size = store.Size();
        store.Shrink(size / 2);
        std::vector<uint32_t> again(points.size());
        store.Add(points, again.data());
        EXPECT_EQ(store.Size(), size) << field;
    }
}

}  // namespace ZEPH::topology
