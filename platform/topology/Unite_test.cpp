/*
 * Holds the union of areas against GEOS, which gives the expected answer, and checks that exact
 * coordinates survive. The first test sends three sets of polygons through both and compares area,
 * validity and a repeated run. The second needs no GEOS, because its parcels already hold every
 * point that the result may have.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/topology/Oracle.h"

namespace ZEPH::topology {

// Clean coverages, overlapping areas, and both on top of each other, in whatever order.
TEST(Unite, MatchesTheOracle) {
    oracle::Start();
    const std::vector<samples::Polygon> parcels = samples::Parcels(20, 4), blobs = samples::Blobs(600, 40, 60), shifted = samples::Parcels(12, 2, 133);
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
            // A border that shifts by d changes the area by about d times its length, so the
            // tolerance grows with the outline: 5000 units of border allow a difference of 5.
            EXPECT_NEAR(oracle::Area(result.get()), expected, 1e-3 * oracle::Length(result.get()));
            EXPECT_EQ(GEOSisValid(result.get()), 1);
            // No tolerance here: the same input has to give the same points in the same order.
            EXPECT_EQ(Unite(samples::kFrame, features.all).points, shape.points);
        }
    }
}

TEST(Unite, KeepsInputPointsBitForBit) {
    const std::vector<samples::Polygon> parcels = samples::Parcels(10, 4);
    const samples::Features features(parcels);
    const Shape shape = Unite(samples::kFrame, features.all);
    ASSERT_EQ(shape.parts.size(), 1u);
    for (const WKSPoint& p : shape.points) {
        EXPECT_TRUE(std::any_of(parcels.begin(), parcels.end(), [&](const auto& parcel) { return std::find(parcel[0].begin(), parcel[0].end(), p) != parcel[0].end(); }));
    }
}

}  // namespace ZEPH::topology
