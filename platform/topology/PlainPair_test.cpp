/*
 * Compares `PlainPair` with the full overlay and relation on 2000 pairs of random star rings, in
 * turn differences and intersections. Where it gives an answer, that must equal the arrangement's
 * after both are brought to a normal form; where it gives none, the run is only counted.
 */
#include "platform/topology/PlainPair.h"

#include <gtest/gtest.h>

#include "platform/topology/Oracle.h"

namespace ZEPH::topology {

// Stars of a few dozen to some thousand tolerances, so that many pairs are not plain.
TEST(PlainPair, AnswersAsAnArrangementOrNotAtAll) {
    constexpr Frame kWhole{0, 0, 1, 10};
    oracle::Start();
    samples::Source source(1);
    const auto star = [&](double radius) {
        const WKSPoint centre = source.Near(0, 0, radius);
        samples::Points ring(4 + source.Below(8));
        for (size_t i = 0; i < ring.size(); ++i) {
            // The minus makes the ring clockwise, and moving a corner by less than half a step
            // keeps the corners in order.
            const double angle = -2 * std::numbers::pi * (i + source.Between(0, 0.5)) / ring.size();
            const WKSPoint p = centre + Rotate({source.Between(0.3, 1) * radius, 0}, angle);
            ring[i] = {Round(p.x), Round(p.y)};
        }
        if (source.Below(8) == 0) std::swap(ring[0], ring[2]);      // crosses itself, or turns the other way
        ring.push_back(ring[0]);
        return ring;
    };
    int plain = 0, refused = 0;
    // One object serves all runs, so anything left over from an earlier pair would show.
    PlainPair pair;
    for (int run = 0; run < 2000; ++run) {
        const double radius = std::exp(source.Between(6, 10));
        const samples::Points first = star(radius), second = star(radius);
        const Path paths[] = {{first}, {second}};
        const Feature a{Kind::Area, {paths, 1}}, b{Kind::Area, {paths + 1, 1}};
        const Operation operation = run % 2 ? Operation::Intersection : Operation::Difference;
        const auto shape = pair.Clip(kWhole, operation, a, b);
        const Feature withNothing[] = {b, {Kind::Points, {}}};      // which takes an arrangement
        if (const auto matrix = pair.Relate(kWhole, a, b)) {
            ASSERT_EQ(matrix->Text(), Relate(kWhole, {&a, 1}, withNothing).Text()) << run;
        }
        ++(shape ? plain : refused);
        if (!shape) continue;
        const OverlayResult expected = Overlay(kWhole, operation, {&a, 1}, withNothing);
        ASSERT_EQ(oracle::Normal(oracle::FromResult({*shape, {}, {}}).get()),
                  oracle::Normal(oracle::FromResult(expected).get())) << run;
    }
    // Without these floors the test would also pass if everything were refused, or too little
    // were.
    EXPECT_GT(plain, 700);
    EXPECT_GT(refused, 100);
}

}  // namespace ZEPH::topology
