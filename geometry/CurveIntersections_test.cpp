/*
 * Tests Intersect in two ways. The first test draws pairs of Bézier curves from seeded random
 * numbers, walks along one of them, finds by bisection where it changes over to the other side of
 * its partner, and asks for a returned point that accounts for each such place. The helpers before
 * it shape these pairs, from unrelated curves to ones that just touch. The second test compares a
 * table of hand-made meetings with parameters worked out from the geometry.
 */
#include "geometry/CurveIntersections.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "geometry/BezierCore.h"

namespace ZEPH {

using Random = std::mt19937_64;

// Value and flag are set together; cases that pass {} instead leave both at their defaults.
static Tolerances InForce(double xy) {
    Tolerances tolerances;
    tolerances.xy = xy;
    tolerances.xyInForce = true;
    return tolerances;
}

static double Between(Random& random, double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
}

// Braced lists are evaluated from left to right, so the draws go x, y, point by point; parentheses
// would leave that order open.
static BezierCore SomeCurve(Random& random) {
    const auto point = [&] { return WKSPoint{Between(random, 0, 10), Between(random, 0, 10)}; };
    return {point(), point(), point(), point()};
}

// Turned and moved so that it runs along the other one at one place, that far beside it.
static BezierCore Beside(const BezierCore& other, double distance, Random& random) {
    BezierCore curve = SomeCurve(random);
    const double s = Between(random, 0, 1), t = Between(random, 0, 1);
    const WKSPoint direction = other.DirectionAt(s);
    // Turning about the curve's own point at t leaves that point in place, so only the direction
    // there changes, to that of the other curve at s.
    curve.Map(Affine2::About(curve.PointAt(t), Affine2::Rotate(Angle(direction) - Angle(curve.DirectionAt(t)))));
    // The gap is measured after the turn. A negative distance puts the curve on the right of the
    // other one, zero makes the two touch.
    const WKSPoint way = other.PointAt(s) + distance * LeftNormal(direction) - curve.PointAt(t);
    curve.Move(way.x, way.y);
    return curve;
}

// The exponent is drawn evenly, so tiny sizes come up as often as larger ones: 0.5 and -4 give
// 0.00005. The size stays within 0.1.
static double Tiny(Random& random) { return Between(random, -1, 1) * std::pow(10, Between(random, -10, -1)); }

// Every returned point lies on both; and wherever the one changes over to the other side, there is a point, or at least
// one that the way from there does not lead out of the tolerance.
TEST(CurveIntersections, MeetWhereTheyChangeSides) {
    // The makers are plain function pointers, so their lambdas must not capture anything; curve
    // and generator come in as arguments.
    const struct {
        const char* name;
        BezierCore (*make)(const BezierCore& other, Random& random);
        double tolerance;
    } families[] = {
        {"any two", [](const BezierCore&, Random& random) { return SomeCurve(random); }, 1e-9},
        {"touching", [](const BezierCore& other, Random& random) { return Beside(other, 0, random); }, 1e-6},
        {"nearly touching", [](const BezierCore& other, Random& random) { return Beside(other, Tiny(random), random); },
         1e-9},
        {"nearly touching, coarsely seen",
         [](const BezierCore& other, Random& random) { return Beside(other, Tiny(random), random); }, 1e-3},
        {"almost the same",
         [](const BezierCore& other, Random& random) {
             // Only the control points are shifted, each by at most 0.1 in x and y. The ends stay
             // shared.
             const auto near = [&](const WKSPoint& p) { return p + WKSPoint{Tiny(random), Tiny(random)}; };
             return BezierCore{other.from, near(other.fromControl), near(other.toControl), other.to};
         },
         1e-6},
        {"from corners of a grid",
         [](const BezierCore&, Random& random) {
             // Coordinates are 0, 3, 6 or 9, so points often coincide or line up, which the evenly
             // drawn curves hardly ever do.
             const auto corner = [&] { return WKSPoint{3.0 * (random() % 4), 3.0 * (random() % 4)}; };
             return BezierCore{corner(), corner(), corner(), corner()};
         },
         1e-6},
    };
    constexpr int kSteps = 400;
    for (const auto& family : families) {
        // Each family starts from the same seed, so adding or reordering families leaves the
        // curves of the others as they were.
        Random random(1);
        int crossings = 0;
        for (int round = 0; round < 300; ++round) {
            SCOPED_TRACE(testing::Message() << family.name << ", round " << round);
            const BezierCore b = SomeCurve(random), a = family.make(b, random);
            const Tolerances tolerances = InForce(family.tolerance);
            const SegmentIntersections found = Intersect(a, Extension::None, b, Extension::None, tolerances);
            for (const SegmentIntersection& meeting : found.Found()) {
                ASSERT_LE(Distance(meeting.point, a.PointAt(meeting.parameterA)), 1.0001 * family.tolerance);
                ASSERT_LE(Distance(meeting.point, b.PointAt(meeting.parameterB)), 1.0001 * family.tolerance);
            }
            // Along a common stretch a change of side belongs to no single point, so only the
            // check above applies to such pairs.
            if (found.overlap) continue;
            const auto nearestTo = [&](double s) { return b.Nearest(a.PointAt(s), Extension::None, {}); };
            NearestPlace last = nearestTo(0);
            for (int i = 1; i <= kSteps; ++i) {
                double start = (i - 1.0) / kSteps, end = 1.0 * i / kSteps;
                const NearestPlace before = last;
                last = nearestTo(end);
                // Two changes within one step of 1/400 cancel out here and are not looked at.
                if (before.right == last.right) continue;
                // The start keeps the side of the previous sample and the end the other one. 45
                // halvings shrink 0.0025 to about 7e-17, below what a double resolves near 1.
                for (int k = 0; k < 45; ++k) {
                    const double middle = (start + end) / 2;
                    (nearestTo(middle).right == before.right ? start : end) = middle;
                }
                const NearestPlace crossing = nearestTo(start);
                // Its end or another branch may have come nearer.
                if (crossing.distance > 1e-12 || crossing.parameter == 0 || crossing.parameter == 1) continue;
                ++crossings;
                // A point accounts for the crossing if it is within twice the tolerance of it, or
                // if the 19 places between them on curve a all stay near b. One point may thus
                // stand for several crossings of curves that run close together.
                const bool isKnown = std::ranges::any_of(found.Found(), [&](const SegmentIntersection& meeting) {
                    const double way = start - meeting.parameterA;
                    bool staysNear = true;
                    for (int k = 1; k < 20; ++k) {
                        staysNear &= 1.01 * family.tolerance >= nearestTo(meeting.parameterA + k / 20.0 * way).distance;
                    }
                    return staysNear || 2 * family.tolerance >= Distance(meeting.point, crossing.point);
                });
                ASSERT_TRUE(isKnown) << "at " << start;
            }
        }
        // Without this a family that hardly ever crosses would pass without testing much.
        EXPECT_GT(crossings, 100) << family.name;
    }
}

TEST(CurveIntersections, KindsOfMeetings) {
    // Its height is 12t(1 - t), so the top is at (5, 3) for t = 0.5. The expected values below
    // rest on this.
    const BezierCore bow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};
    BezierCore back = bow, longer = bow;
    back.Reverse();
    longer = bow.Stretch({0.25, bow.PointAt(0.25)}, {1, bow.to});
    // 12t(1 - t) = 2 gives t = 0.5 ± sqrt(1/12), about 0.211 and 0.789.
    const double left = 0.5 - std::sqrt(1 / 12.0);               // where the bow is 2 high
    using namespace Extension;
    // Expected points are all {0, 0} because only parameters and the touch flag are compared.
    // Parameters beyond 1 count in lengths of the curve: the line from y = 9 to 6 reaches 3 at 2,
    // and the arc of one radian reaches its lowest point at pi / 2.
    const struct {
        const char* name;
        SegmentIntersections found;
        std::vector<SegmentIntersection> expected;
        bool overlap;
    } cases[] = {
        {"a line through both sides",
         Intersect(LineCore{{-1, 2}, {11, 2}}, None, bow, None, InForce(0.001)),
         {{{0, 0}, (bow.PointAt(left).x + 1) / 12, left, false},
          {{0, 0}, (11 - bow.PointAt(left).x) / 12, 1 - left, false}},
         false},
        {"a line that touches the top",
         Intersect(LineCore{{0, 3}, {10, 3}}, None, bow, None, InForce(0.001)),
         {{{0, 0}, 0.5, 0.5, true}},
         false},
        {"a line just over it",
         Intersect(LineCore{{0, 3.0005}, {10, 3.0005}}, None, bow, None, InForce(0.001)),
         {{{0, 0}, 0.5, 0.5, true}},
         false},
        {"a line that ends on it",
         Intersect(LineCore{{5, 9}, {5, 3}}, None, bow, None, InForce(0.001)),
         {{{0, 0}, 1, 0.5, false}},
         false},
        {"a line too short", Intersect(LineCore{{5, 9}, {5, 6}}, None, bow, None, InForce(0.001)), {}, false},
        {"a line that runs on",
         Intersect(LineCore{{5, 9}, {5, 6}}, CurveAtEnd, bow, None, InForce(0.001)),
         {{{0, 0}, 2, 0.5, false}},
         false},
        {"a line below, where its tangent runs",
         Intersect(LineCore{{-1, -2}, {1, -2}}, None, bow, BothTangents, InForce(0.001)),
         {{{0, 0}, 0.5, -2 / bow.Length(), false}},
         false},
        {"a circle that runs on",
         Intersect(ArcOfAngles({5, 4}, 1, 0, -1), CurveAtEnd, bow, None, InForce(0.001)),
         {{{0, 0}, std::numbers::pi / 2, 0.5, true}},
         false},
        {"itself", Intersect(bow, None, bow, None, InForce(0.001)), {{{0, 0}, 0, 0, true}, {{0, 0}, 1, 1, true}}, true},
        {"itself, the other way round",
         Intersect(bow, None, back, None, {}),
         {{{0, 0}, 0, 1, true}, {{0, 0}, 1, 0, true}},
         true},
        {"a stretch of itself",
         Intersect(bow, None, longer, None, {}),
         {{{0, 0}, 0.25, 0, true}, {{0, 0}, 1, 1, true}},
         true},
        {"one after the other",
         Intersect(bow, None, BezierCore{{10, 0}, {10, -4}, {15, -4}, {15, 0}}, None, {}),
         {{{0, 0}, 1, 0, false}},
         false},
        {"a point on it",
         Intersect(BezierCore{{5, 3}, {5, 3}, {5, 3}, {5, 3}}, None, bow, None, {}),
         {{{0, 0}, 0, 0.5, true}},
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(c.found.overlap, c.overlap);
        // This has to stop the test, as the loop below indexes the expected list by the found
        // count.
        ASSERT_EQ(c.found.Count(), static_cast<int>(c.expected.size()));
        for (int i = 0; i < c.found.Count(); ++i) {
            const SegmentIntersection& meeting = c.found.Found()[i];
            // Meetings are compared by position, so their order matters too: the expected ones go
            // by growing parameterA.
            EXPECT_NEAR(meeting.parameterA, c.expected[i].parameterA, 1e-7);
            EXPECT_NEAR(meeting.parameterB, c.expected[i].parameterB, 1e-7);
            EXPECT_EQ(meeting.touches, c.expected[i].touches);
        }
    }
}

}  // namespace ZEPH
