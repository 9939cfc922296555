// Real polygons: shared boundaries, enclaves, islands, and rings that touch or cross themselves.

#include <gtest/gtest.h>

#include <deque>
#include <fstream>

#include "topology/buffer/Buffer.h"
#include "topology/testing/Oracle.h"
#include "topology/operations/Relate.h"
#include "topology/base/ShapePaths.h"

namespace ZEPH::topology {

class Counties : public testing::Test {
protected:
    // A billion grid steps to the degree, and a tolerance of nine of them: 9e-9 * 1e9 = 9.
    static constexpr Frame kDegrees{-400, -400, 1e9, 9e-9};

    // Each county that is read adds one element to every member vector, so index i means the same
    // county in features_, repaired_ and valid_.
    void SetUp() override {
        oracle::Start();
        std::ifstream file("topology/operations/Counties.txt");
        for (std::string line; std::getline(file, line);) {
            if (line.starts_with('#')) continue;
            const oracle::Geometry county = oracle::FromText(line);
            features_.push_back(storage_.emplace_back(county.get()).Whole());
            valid_.push_back(GEOSisValid(county.get()) == 1);
            repaired_.push_back(oracle::Repaired(county.get()));
        }
        ASSERT_GT(std::ranges::count(valid_, false), 0) << "run from the project's folder";
    }

    static void ExpectAlike(const Shape& shape, GEOSGeometry* expected, double tolerance = kDegrees.tolerance) {
        EXPECT_EQ(Validate(kDegrees, ShapePaths(shape).AsArea()), Validity::Simple);
        EXPECT_LE(oracle::Gap(oracle::FromAreas(shape).get(), oracle::Checked(expected).get()), tolerance);
    }

    // A deque leaves its elements where they are as it grows. The features hold spans, which a
    // vector that moves its elements could leave dangling.
    std::deque<oracle::Features> storage_;
    std::vector<Feature> features_;
    std::vector<oracle::Geometry> repaired_;  // the oracle needs that, the core does not
    std::vector<bool> valid_;
};

TEST_F(Counties, Unite) {
    // Moving empties repaired_, which is harmless as gtest makes a new fixture for each test.
    const oracle::Geometry all = oracle::Collect(GEOS_GEOMETRYCOLLECTION, std::move(repaired_));
    ExpectAlike(Unite(kDegrees, features_), GEOSUnaryUnion(all.get()));
}

TEST_F(Counties, RelateToEachOther) {
    // With the same list on both sides, pairs are ordered and include each county with itself. Two
    // neighbours alone would give four: aa, ab, ba, bb. The loops below count in the same way.
    const std::vector<RelatedPair> pairs = RelateAll(kDegrees, features_, features_);
    size_t intersection = 0;
    for (const oracle::Geometry& a : repaired_) {
        for (const oracle::Geometry& b : repaired_) intersection += GEOSIntersects(a.get(), b.get());
    }
    EXPECT_EQ(pairs.size(), intersection);
    for (const auto& [a, b, matrix] : pairs) {
        if (!valid_[a] || !valid_[b]) continue;  // repairing has moved their boundaries by a last place
        EXPECT_EQ(GEOSRelatePattern(repaired_[a].get(), repaired_[b].get(), matrix.Text().c_str()), 1) << a << ' ' << b;
    }
}

TEST_F(Counties, ShrinkGrowAndClipTheRest) {
    for (size_t i = 0; i < features_.size(); ++i) {
        SCOPED_TRACE(i);
        Buffers buffers(kDegrees);
        // The wider tolerance leaves room for arcs drawn as chords. With 32 to a quarter circle,
        // GEOS is off by up to 0.03 % of the radius, 6e-5 for the 0.2 below.
        ExpectAlike(buffers.Make(features_[i], -0.01).shape, GEOSBuffer(repaired_[i].get(), -0.01, 32), 1e-4);
        const Shape grown = buffers.Make(features_[i], 0.2).shape;
        ExpectAlike(grown, GEOSBuffer(repaired_[i].get(), 0.2, 32), 1e-3);

        const ShapePaths paths(grown);
        const Feature zone = paths.AsArea();
        // The last county is clipped by the zone of the first.
        const size_t other = (i + 1) % features_.size();
        ExpectAlike(Overlay(kDegrees, Operation::Difference, {&features_[other], 1}, {&zone, 1}).areas,
                    GEOSDifference(repaired_[other].get(), oracle::FromAreas(grown).get()));
    }
}

}  // namespace ZEPH::topology
