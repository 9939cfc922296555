/*
 * Checks the intersections of Bezier curves, arcs and lines, first against a slow search by fine
 * steps and then against answers worked out by hand. For random pairs, ExpectAllIntersections
 * tests each returned point on both segments, then asks Approaches for the places where the two
 * come close and LeadsTo whether a returned intersection accounts for each of them. The remaining
 * tests take single difficulties: a curve that stands still, one of vanishing size, stretches of
 * one curve, and a table of kinds. Seeds are fixed, so one more random draw anywhere changes the
 * cases that follow it.
 */
#include "math/curves/CurveIntersections.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "geometry/segments/SegmentPairs.h"

namespace ZEPH {

using Random = std::mt19937_64;
using std::numbers::pi;

static Tolerances InForce(double xy) { return {.xy = xy, .xyInForce = true}; }

static double Between(Random& random, double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
}

static WKSPoint PointAt(const AnySegment& any, double parameter) {
    return std::visit([&](const auto& curve) { return curve.PointAt(parameter); }, any);
}
static WKSPoint DirectionAt(const AnySegment& any, double parameter) {
    return std::visit([&](const auto& curve) { return curve.DirectionAt(parameter); }, any);
}
// No tolerance is passed, since with one a point near an end could be answered with that end, and
// the distance would come out too great.
static NearestPosition NearestOn(const AnySegment& any, const WKSPoint& p) {
    return std::visit([&](const auto& curve) { return curve.Nearest(p, ExtendNowhere, {}); }, any);
}
static AnySegment Mapped(AnySegment any, const Affine2& mapping) {
    std::visit([&](auto& curve) { curve.Map(mapping); }, any);
    return any;
}
// The start may be greater than the end, as where a stretch is taken from 1 down to 0.45 or less.
static AnySegment StretchOf(const AnySegment& any, double start, double end) {
    const SegmentPosition first{start, PointAt(any, start)}, last{end, PointAt(any, end)};
    return std::visit([&](const auto& curve) { return AnySegment(curve.Stretch(first, last)); }, any);
}

// The first five are Bezier curves and elliptic arcs.
static constexpr int kCurveKinds = 5, kAllKinds = 7;
// The kind is drawn from the first `kinds` cases, so kCurveKinds leaves out the last two. Both
// points, size, angle and sweep are drawn before the choice, whether or not the kind uses them.
static AnySegment SomeSegment(Random& random, int kinds) {
    const auto point = [&] { return WKSPoint{Between(random, 0, 10), Between(random, 0, 10)}; };
    // Only 0, 3, 6 and 9 occur as coordinates, so control points often coincide or lie in one
    // line.
    const auto corner = [&] { return WKSPoint{3.0 * (random() % 4), 3.0 * (random() % 4)}; };
    const WKSPoint from = point(), to = point();
    const double size = Between(random, 2, 6), angle = Between(random, 0, 7), sweep = Between(random, -2 * pi, 2 * pi);
    switch (random() % kinds) {
        case 0: return BezierCore{from, point(), point(), to};
        case 1: return BezierCore{from, from, point(), to};               // stands still at its start
        case 2: return BezierCore{{0, 1}, corner(), corner(), corner()};  // with cusps and straight stretches
        case 3: return ArcOfEllipse({from, size, Between(random, 0.1, 1), angle}, 1, sweep);
        // The power is drawn evenly, so 1e-6 to 1e-5 comes up as often as 0.01 to 0.1.
        case 4: return ArcOfEllipse({from, size, std::pow(10, Between(random, -6, -1)), angle}, 1, sweep);
        // 0.8 * 2 pi is about 5.03, which keeps the arc short of a full turn of 6.28.
        case 5: return ArcOverChord(from, to, 0.8 * sweep);
        default: return LineCore{from, to};
    }
}

// Turned and moved so that it runs along the other one at one point, that far beside it.
static AnySegment Beside(const AnySegment& other, double distance, Random& random) {
    const AnySegment curve = SomeSegment(random, kAllKinds);
    const double s = Between(random, 0, 1), t = Between(random, 0, 1);
    const WKSPoint direction = DirectionAt(other, s), from = PointAt(curve, t);
    // The distance is signed: above 0 it lies to the left of the other one's direction, below 0 to
    // the right.
    const WKSPoint to = PointAt(other, s) + distance * LeftNormal(direction);
    const Affine2 turn = Affine2::Rotate(Angle(direction) - Angle(DirectionAt(curve, t)));
    // The point at t goes to the origin first, so that the turn leaves it in place and the last
    // move brings it exactly to its goal.
    return Mapped(curve, Affine2::Move(-from.x, -from.y).Then(turn).Then(Affine2::Move(to.x, to.y)));
}

// Of either sign and mostly spread evenly over the magnitudes from 1e-10 to 0.1, so that gaps fall
// on both sides of the tolerances 1e-9 and 1e-3.
static double Tiny(Random& random) { return Between(random, -1, 1) * std::pow(10, Between(random, -10, -1)); }

// The parameters where the first segment comes nearest to the second, by fine steps that are then narrowed down.
static std::vector<double> Approaches(const AnySegment& a, const AnySegment& b) {
    constexpr int kSteps = 200;
    // Clamping repeats the end at the steps -1 and kSteps + 1, so an end counts as nearest when
    // its one real neighbour is no nearer.
    const auto distanceAt = [&](double s) { return NearestOn(b, PointAt(a, std::clamp(s, 0.0, 1.0))).distance; };
    std::vector<double> distances, found;
    for (int i = -1; i <= kSteps + 1; ++i) distances.push_back(distanceAt(1.0 * i / kSteps));
    for (int i = 0; i <= kSteps; ++i) {
        // The list starts at step -1, so distances[i + 1] belongs to the parameter i / kSteps, and
        // its neighbours are at i and i + 2. Equal distances pass, which may report one place from
        // two steps. Steps farther than 0.3 from the other segment are passed over.
        if (distances[i + 1] > std::min({distances[i], distances[i + 2], 0.3})) continue;
        double low = std::max(i - 1.0, 0.0) / kSteps, high = std::min(i + 1.0, 1.0 * kSteps) / kSteps;
        // Each round keeps 0.51 of the range. After 50 rounds some 2e-15 of it is left, and it was
        // at most 0.01 wide, so the two parameters can no longer be told apart.
        for (int k = 0; k < 50; ++k) {
            const double left = low + 0.49 * (high - low), right = low + 0.51 * (high - low);
            if (distanceAt(left) < distanceAt(right)) high = right;
            else low = left;
        }
        found.push_back(low);
    }
    return found;
}

// Whether the way along one of the two, from that point to the intersection, keeps near to the other.
static bool LeadsTo(const AnySegment& a, double s, const AnySegment& b, const SegmentIntersection& intersection,
                    double tolerance) {
    // Looks at the 19 points strictly between start and end, which may be in either order. The
    // ends themselves are not tested.
    const auto keepsNear = [&](const AnySegment& one, double start, double end, const AnySegment& other) {
        for (int k = 1; k < 20; ++k) {
            const WKSPoint between = PointAt(one, start + k / 20.0 * (end - start));
            if (NearestOn(other, between).distance > 1.5 * tolerance) return false;
        }
        return true;
    };
    const WKSPoint p = PointAt(a, s);
    // Segments that run side by side within the tolerance may have several nearest places but one
    // returned intersection. So it is enough that the place is close to the intersection, or that
    // the way to it along either segment stays within 1.5 tolerances of the other.
    return 3 * tolerance >= Distance(p, intersection.point) || keepsNear(a, s, intersection.parameterA, b) ||
           keepsNear(b, NearestOn(b, p).parameter, intersection.parameterB, a);
}

// Every returned point lies on both, none is returned twice, and none that fine steps find is missed.
static void ExpectAllIntersections(const AnySegment& a, const AnySegment& b, double tolerance, int& contacts) {
    const SegmentIntersections found = IntersectAny(a, ExtendNowhere, b, ExtendNowhere, InForce(tolerance));
    for (const SegmentIntersection& intersection : found.Found()) {
        // The factors 1.01 here and 0.99 below leave room for rounding at the very edge of the
        // tolerance.
        EXPECT_LE(Distance(intersection.point, PointAt(a, intersection.parameterA)), 1.01 * tolerance);
        EXPECT_LE(Distance(intersection.point, PointAt(b, intersection.parameterB)), 1.01 * tolerance);
        const auto isThere = [&](const auto& other) {
            return Distance(other.point, intersection.point) < 0.99 * tolerance;
        };
        // The intersection finds itself too, so a count of 1 means that no other one lies there.
        EXPECT_EQ(std::ranges::count_if(found.Found(), isThere), 1);
    }
    // An overlap is a whole stretch of contact, for which single nearest places say nothing about
    // what is missing.
    if (found.overlap) return;
    for (const double s : Approaches(a, b)) {
        // Places between 0.9 and 1 tolerance away may be judged either way, so they are not asked
        // for.
        if (NearestOn(b, PointAt(a, s)).distance > 0.9 * tolerance) continue;
        ++contacts;
        const auto isThatOne = [&](const auto& intersection) { return LeadsTo(a, s, b, intersection, tolerance); };
        EXPECT_TRUE(std::ranges::any_of(found.Found(), isThatOne)) << "at " << s;
    }
}

TEST(CurveIntersections, AgreeWithFineSteps) {
    const struct {
        const char* name;
        AnySegment (*make)(const AnySegment& other, Random& random);
        double tolerance;
    } families[] = {
        {"any two", [](const AnySegment&, Random& random) { return SomeSegment(random, kAllKinds); }, 1e-9},
        {"touching", [](const AnySegment& other, Random& random) { return Beside(other, 0, random); }, 1e-6},
        {"nearly touching", [](const AnySegment& other, Random& random) { return Beside(other, Tiny(random), random); },
         1e-9},
        {"nearly touching, coarsely seen",
         [](const AnySegment& other, Random& random) { return Beside(other, Tiny(random), random); }, 1e-3},
        {"almost the same",
         [](const AnySegment& other, Random& random) {
             // The point at 0.4 stays where it is, so the two share it while they part by at most
             // 0.1 radians.
             return Mapped(other, Affine2::About(PointAt(other, 0.4), Affine2::Rotate(Tiny(random))));
         },
         1e-9},
    };
    for (const auto& family : families) {
        // Each family starts from the same seed, so its cases do not depend on the families before
        // it.
        Random random(1);
        int contacts = 0;
        for (int round = 0; round < 400; ++round) {
            SCOPED_TRACE(testing::Message() << family.name << ", round " << round);
            // The second segment is never of the last two kinds, so no pair consists of these
            // alone.
            const AnySegment b = SomeSegment(random, kCurveKinds);
            ExpectAllIntersections(family.make(b, random), b, family.tolerance, contacts);
        }
        // Without enough contacts, the search for missed intersections would pass without having
        // tested anything.
        EXPECT_GT(contacts, 100) << family.name;
    }
}

// Where a curve stands still, it bends ever more sharply.
TEST(CurveIntersections, TouchesNearAStandstill) {
    // The first two control points coincide, so the velocity is 0 at the start. At t = 0.001 the
    // curve has come only about 1.8e-5 far.
    const BezierCore hook{{0, 0}, {0, 0}, {-5.4, -2.5}, {-3.4, -8}};
    for (const double t : {0.001, 0.003, 0.01, 0.03}) {
        const WKSPoint p = hook.PointAt(t), along = hook.DirectionAt(t);
        const SegmentIntersections found = Intersect(LineCore{p - along, p + along}, 0, hook, 0, InForce(1e-10));
        ASSERT_EQ(found.Count(), 1) << t;
        EXPECT_NEAR(found.Found()[0].parameterB, t, 1e-5);
    }
}

TEST(CurveIntersections, OfCurvesTooSmallToMeasure) {
    // Lengths near 3e-300 have squares that underflow to 0. The segment then has to be answered as
    // one point, not as a stretch with two ends.
    const AnySegment speck = Mapped(ArcOfEllipse({{1, 2}, 3, 0.2, 1}, 1, 5), Affine2::Scale(1e-300, 1e-300));
    EXPECT_EQ(IntersectAny(speck, ExtendNowhere, speck, ExtendNowhere, {}).Count(), 1);
}

TEST(CurveIntersections, StretchesOfOneCurveOverlap) {
    Random random(2);
    for (int round = 0; round < 1000; ++round) {
        // In turn near the origin, and where maps are.
        const AnySegment whole = Mapped(SomeSegment(random, kCurveKinds), Affine2::Move(0, round % 2 * 5.5e6));
        // This one covers at least 0.3 to 0.5 and the next, which runs backwards, at least 0.45 to
        // 1, so they share 0.45 to 0.5 or more.
        const AnySegment a = StretchOf(whole, Between(random, 0, 0.3), Between(random, 0.5, 0.8));
        const AnySegment b = StretchOf(whole, 1, Between(random, 0, 0.45));
        // Near 5.5e6 neighbouring doubles are about 1e-9 apart, which the tolerance of 1e-6 has to
        // absorb.
        EXPECT_TRUE(IntersectAny(a, ExtendNowhere, b, ExtendNowhere, InForce(1e-6)).overlap) << round;
    }
}

TEST(CurveIntersections, KindsOfIntersections) {
    // Its height is 12 t (1 - t), so the top is (5, 3) at t = 0.5. At its ends it runs straight up
    // and straight down.
    const BezierCore bow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};
    BezierCore back = bow, longer = bow;
    back.Reverse();
    longer = bow.Stretch({0.25, bow.PointAt(0.25)}, {1, bow.to});
    // From 12 t (1 - t) = 2 follows t = 0.5 -+ sqrt(1/4 - 1/6).
    const double left = 0.5 - std::sqrt(1 / 12.0);  // where the bow is 2 high
    const struct {
        const char* name;
        // Computed while the table is built, so the name of the case is traced only for the
        // comparisons below.
        SegmentIntersections found;
        // The points are left at {0, 0} because only parameters and `touches` are compared.
        // Parameters go on beyond 0 and 1 on extensions: the line from height 9 to 6 reaches the
        // top at (9 - 3) / 3 = 2.
        std::vector<SegmentIntersection> expected;
        bool overlap;
    } cases[] = {
        {"a line through both sides",
         Intersect(LineCore{{-1, 2}, {11, 2}}, ExtendNowhere, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, (bow.PointAt(left).x + 1) / 12, left, false},
          {{0, 0}, (11 - bow.PointAt(left).x) / 12, 1 - left, false}},
         false},
        {"a line that touches the top",
         Intersect(LineCore{{0, 3}, {10, 3}}, ExtendNowhere, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, 0.5, 0.5, true}},
         false},
        {"a line just over it",
         Intersect(LineCore{{0, 3.0005}, {10, 3.0005}}, ExtendNowhere, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, 0.5, 0.5, true}},
         false},
        {"a line that ends on it",
         Intersect(LineCore{{5, 9}, {5, 3}}, ExtendNowhere, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, 1, 0.5, false}},
         false},
        {"a line too short",
         Intersect(LineCore{{5, 9}, {5, 6}}, ExtendNowhere, bow, ExtendNowhere, InForce(0.001)),
         {},
         false},
        {"a line that runs on",
         Intersect(LineCore{{5, 9}, {5, 6}}, ExtendCurveAtEnd, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, 2, 0.5, false}},
         false},
        {"a line below, where its tangent runs",
         Intersect(LineCore{{-1, -2}, {1, -2}}, ExtendNowhere, bow, ExtendBothTangents, InForce(0.001)),
         {{{0, 0}, 0.5, -2 / bow.Length(), false}},
         false},
        {"a circle that runs on",
         Intersect(ArcOfAngles({5, 4}, 1, 0, -1), ExtendCurveAtEnd, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, std::numbers::pi / 2, 0.5, true}},
         false},
        {"itself",
         Intersect(bow, ExtendNowhere, bow, ExtendNowhere, InForce(0.001)),
         {{{0, 0}, 0, 0, true}, {{0, 0}, 1, 1, true}},
         true},
        {"itself, the other way round",
         Intersect(bow, ExtendNowhere, back, ExtendNowhere, {}),
         {{{0, 0}, 0, 1, true}, {{0, 0}, 1, 0, true}},
         true},
        {"a stretch of itself",
         Intersect(bow, ExtendNowhere, longer, ExtendNowhere, {}),
         {{{0, 0}, 0.25, 0, true}, {{0, 0}, 1, 1, true}},
         true},
        {"one after the other",
         Intersect(bow, ExtendNowhere, BezierCore{{10, 0}, {10, -4}, {15, -4}, {15, 0}}, ExtendNowhere, {}),
         {{{0, 0}, 1, 0, false}},
         false},
        {"a point on it",
         Intersect(BezierCore{{5, 3}, {5, 3}, {5, 3}, {5, 3}}, ExtendNowhere, bow, ExtendNowhere, {}),
         {{{0, 0}, 0, 0.5, true}},
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(c.found.overlap, c.overlap);
        // Ends the test on a wrong count, since the loop below indexes `expected` by what was
        // found. The order counts too: along the first segment.
        ASSERT_EQ(c.found.Count(), static_cast<int>(c.expected.size()));
        for (int i = 0; i < c.found.Count(); ++i) {
            const SegmentIntersection& intersection = c.found.Found()[i];
            EXPECT_NEAR(intersection.parameterA, c.expected[i].parameterA, 1e-7);
            EXPECT_NEAR(intersection.parameterB, c.expected[i].parameterB, 1e-7);
            EXPECT_EQ(intersection.touches, c.expected[i].touches);
        }
    }
}

}  // namespace ZEPH
