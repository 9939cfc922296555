/*
 * Holds the shortcut for two simple rings against the general arrangement on random rings. Star
 * draws the rings. The first test compares matrices and clipped shapes, the second only matrices
 * of rings with common corners. PlainPair may refuse a pair, so only its answers are compared. The
 * sources have fixed seeds, and a failure prints its run.
 */
#include "topology/operations/PlainPair.h"

#include <gtest/gtest.h>

#include <set>

#include "math/base/Rings.h"
#include "topology/testing/Oracle.h"

namespace ZEPH::topology {

static constexpr Frame kWhole{0, 0, 1, 10};

// Each corner keeps to the first half of its own sector, so the angles fall steadily and the ring
// turns clockwise round the centre. With three corners a gap is at most 1.5 / 3 of a turn.
static samples::Points Star(samples::Source& source, double radius) {
    const WKSPoint centre = source.Near(0, 0, radius);
    samples::Points ring(3 + source.Below(9));
    for (size_t i = 0; i < ring.size(); ++i) {
        const double angle = -2 * std::numbers::pi * (i + source.Between(0, 0.5)) / ring.size();
        const WKSPoint p = centre + Rotate({source.Between(0.3, 1) * radius, 0}, angle);
        ring[i] = {Round(p.x), Round(p.y)};
    }
    if (source.Below(8) == 0) std::swap(ring[0], ring[2]);  // crosses itself, or turns the other way
    // Closed after the swap, as first and last must be equal for PlainRing::IsSmall.
    ring.push_back(ring[0]);
    return ring;
}

// Stars of a few dozen to some thousand tolerances, so that many pairs are not plain.
TEST(PlainPair, AnswersAsAnArrangementOrNotAtAll) {
    oracle::Start();
    samples::Source source(1);
    int plain = 0, refused = 0;
    PlainPair pair;
    for (int run = 0; run < 2000; ++run) {
        const double radius = std::exp(source.Between(6, 10));
        const samples::Points first = Star(source, radius), second = Star(source, radius);
        const Path paths[] = {{first}, {second}};
        const Feature a{Kind::Area, {paths, 1}}, b{Kind::Area, {paths + 1, 1}};
        const Operation operation = run % 2 ? Operation::Intersection : Operation::Difference;
        const auto shape = pair.Clip(kWhole, operation, a, b);
        const Feature withNothing[] = {b, {Kind::Points, {}}};  // which takes an arrangement
        if (const auto matrix = pair.Relate(kWhole, a, b)) {
            ASSERT_EQ(matrix->Text(), Relate(kWhole, {&a, 1}, withNothing).Text()) << run;
        }
        ++(shape ? plain : refused);
        if (!shape) continue;
        const OverlayResult expected = Overlay(kWhole, operation, {&a, 1}, withNothing);
        ASSERT_EQ(oracle::Normal(oracle::FromResult({*shape, {}, {}}).get()),
                  oracle::Normal(oracle::FromResult(expected).get()))
            << run;
    }
    // Without these two bounds a pair that refused everything, or nothing, would pass unseen.
    EXPECT_GT(plain, 700);
    EXPECT_GT(refused, 100);
}

// The second ring is made of stretches of the first, either way round, and of corners of its own.
TEST(PlainPair, RelatesRingsWithCommonCornersAsAnArrangement) {
    samples::Source source(1);
    std::set<std::string> matrices;
    PlainPair pair;
    for (int run = 0; run < 4000; ++run) {
        const double radius = std::exp(source.Between(5, 9));
        const samples::Points first = Star(source, radius);
        samples::Points second;
        // The corner also moves on when a point of its own is taken, so a stretch can leave out
        // corners of the first. The modulus skips the closing point.
        for (size_t corner = source.Below(8), size = 3 + source.Below(4); second.size() < size; ++corner) {
            second.push_back(source.Below(3) ? first[corner % (first.size() - 1)] : source.Near(0, 0, 2 * radius));
        }
        second.push_back(second[0]);
        // Load refuses a ring whose area is not positive. Turning it makes common stretches run
        // against the first.
        if (RingArea(second) < 0) std::ranges::reverse(second);
        const Path paths[] = {{first}, {second}};
        const Feature a{Kind::Area, {paths + run % 2, 1}}, b{Kind::Area, {paths + 1 - run % 2, 1}};
        const Feature withNothing[] = {b, {Kind::Points, {}}};
        if (const auto matrix = pair.Relate(kWhole, a, b)) {
            ASSERT_EQ(matrix->Text(), Relate(kWhole, {&a, 1}, withNothing).Text()) << run;
            matrices.insert(matrix->Text());
        }
    }
    EXPECT_GE(matrices.size(), 10u);  // of the twelve that two such rings can have
}

}  // namespace ZEPH::topology
