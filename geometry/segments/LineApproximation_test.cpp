/*
 * Checks how chains of segments are replaced by lines, through the one public function. A table
 * fixes the number of lines for chosen chains and options, a curve shared by two neighbours must
 * get identical corners from either side, and random pairs of arcs are sampled to see that they
 * stay within the deviation.
 */
#include "geometry/segments/LineApproximation.h"

#include <gtest/gtest.h>

#include <random>

#include "math/curves/EllipticArcFitting.h"

namespace ZEPH {

using std::numbers::pi;

TEST(LineApproximation, Cases) {
    const std::vector<AnySegment> straight{LineCore{{0, 0}, {1, 1}}, LineCore{{1, 1}, {3, 3}}};
    // Halving the quarter leaves bends of about 0.293, 0.076, 0.019 and 0.005 above the chords.
    // The last is the first below 0.01, hence eight lines; with room for seven there is no answer.
    const std::vector<AnySegment> quarter{ArcOfAngles({0, 0}, 1, 0, pi / 2)}, circle{ArcOfAngles({0, 0}, 1, 0, 2 * pi)};
    const std::vector<AnySegment> flat{ArcOverChord({0, 0}, {1, 0}, 0.01), ArcOverChord({1, 0}, {2, 0}, 0.01)};
    // The middle line is 0.003 long, below four tolerances of 0.001. When short lines are joined,
    // its start is dropped and two lines remain.
    const std::vector<AnySegment> step{LineCore{{0, 0}, {1, 0}}, LineCore{{1, 0}, {1, 0.003}},
                                       LineCore{{1, 0.003}, {2, 0.003}}};
    const std::vector<AnySegment> point{LineCore{{1, 1}, {1, 1}}};
    EllipticArcCore needle = EllipticArcOf(ArcOfAngles({0, 0}, 1, 2, -3));
    // The flattened arc is at most 0.01 high, well within 0.1, so what needs a second line is its
    // run past the end.
    needle.Map(Affine2::Scale(10, 0.01));
    // The peak lifts the joint 1 above the chord, more than the 0.9 allowed. The gap makes the
    // heights between NaN, so the plane alone decides.
    const double peak[] = {0, 1, 0}, gap[] = {0, kNoValue};
    constexpr int kTooMany = -1;
    const struct {
        const char* name;
        std::vector<AnySegment> chain;
        LineApproximation wanted;
        int lines;
    } cases[] = {
        {"lines in line are one", straight, {0, 9}, 1},
        {"a quarter", quarter, {0.01, 9}, 8},
        {"no room for them", quarter, {0.01, 7}, kTooMany},
        {"no number would do", quarter, {0, 1000000000}, kTooMany},
        {"a closed chain stays a ring", circle, {5, 9}, 3},
        {"unless it is a point", point, {5, 9}, 0},
        {"a thin ellipse that runs past its end and back", {needle}, {0.1, 9}, 2},
        {"only vertices", flat, {.maxDeviation = 1e-9, .mostLines = 9, .onlyVertices = true}, 2},
        {"flat in the plane", flat, {0.9, 9}, 1},
        {"but with a peak at the joint", flat, {.maxDeviation = 0.9, .mostLines = 9, .heights = peak}, 2},
        {"a missing height hides no bend", quarter, {.maxDeviation = 0.01, .mostLines = 9, .heights = gap}, 8},
        {"a step", step, {1e-6, 9}, 3},
        {"that is too short", step, {.maxDeviation = 1e-6, .mostLines = 9, .joinsShortLines = true}, 2},
    };
    for (const auto& c : cases) {
        const auto positions = ApproximateByLines(c.chain, c.wanted, {.xy = 0.001, .xyInForce = true});
        // N positions bound N - 1 lines. No positions count as 0, as the bare -1 would look like
        // kTooMany.
        EXPECT_EQ(positions ? std::max<int>(std::ssize(*positions) - 1, 0) : kTooMany, c.lines) << c.name;
    }
}

// Its bends lie equally far from the chord.
TEST(LineApproximation, AnSHasTheSameLinesForBothNeighbours) {
    const BezierCore there{{0, 0}, {30, 0}, {30, 9}, {60, 9}};
    BezierCore back = there;
    back.Reverse();
    // Both chains contain the same curve, walked in opposite directions.
    const AnySegment chains[][2] = {{there, LineCore{{60, 9}, {70, 0}}}, {LineCore{{70, 0}, {60, 9}}, back}};
    std::vector<WKSPoint> corners[2];
    for (int way : {0, 1}) {
        const std::vector<ChainPosition> positions = ApproximateByLines(chains[way], {0.5, 99}, {}).value();
        for (const ChainPosition& position : positions) {
            corners[way].push_back({position.point.x, position.point.y});
        }
    }
    std::ranges::reverse(corners[1]);
    EXPECT_EQ(corners[0], corners[1]);
}

TEST(LineApproximation, StaysWithinTheDeviation) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(-6, 6);
    for (int round = 0; round < 3000; ++round) {
        const WKSPoint a{any(random), any(random)}, b{any(random), any(random)}, c{any(random), any(random)};
        // Odd rounds return to their first point, so closed chains are covered too.
        const WKSPoint last = round % 2 ? a : c;
        const CircularArcCore arcs[] = {ArcOverChord(a, b, any(random)), ArcOverChord(b, last, any(random))};
        const AnySegment chain[] = {arcs[0], arcs[1]};
        // Deviations range from about 0.05 to 20.
        const double deviation = std::exp(any(random) / 2);
        const std::vector<ChainPosition> positions = ApproximateByLines(chain, {deviation, 1000}, {}).value();
        for (size_t i = 1; i < positions.size(); ++i) {
            const ChainPosition &from = positions[i - 1], &to = positions[i];
            const LineCore line{{from.point.x, from.point.y}, {to.point.x, to.point.y}};
            // Segment and parameter add up to one running number: 0.5 is halfway along the first
            // arc, 2 the end of the second.
            const double start = from.segment + from.parameter, end = to.segment + to.parameter;
            ASSERT_LT(start, end);
            for (double parameter = start; parameter < end && parameter < 2; parameter += (end - start) / 16) {
                const WKSPoint p = parameter < 1 ? arcs[0].PointAt(parameter) : arcs[1].PointAt(parameter - 1);
                ASSERT_LE(line.Nearest(p, ExtendNowhere, {}).distance, deviation) << round;
            }
        }
    }
}

}  // namespace ZEPH
