// Segments of all kinds together: rings that mix them, and every kind against every other.

#include "geometry/segments/SegmentPairs.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "math/curves/EllipticArcFitting.h"
#include "geometry/segments/Line.h"
#include "geometry/segments/SegmentsOfOthers.h"
#include "runtime/AllocationFaults.h"

namespace ZEPH {

using Random = std::mt19937;

// The distribution is built anew for each draw, so the generator is the only state carried on.
// With the fixed seeds below, a round that fails comes again in the next run, as long as the order
// of the draws before it stays as it is.
static double Between(Random& random, double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
}

// Some way from a to b for each kind.
using AnyWay = AnySegment (*)(WKSPoint a, WKSPoint b, Random& random);
// Lambdas without captures turn into plain function pointers, so the table is a constant. SomeWay
// picks from it by index, and a further kind takes part in the tests once it has an entry here.
static constexpr AnyWay kWays[] = {
    [](WKSPoint a, WKSPoint b, Random&) -> AnySegment {
        return LineCore{a, b};
    },
    [](WKSPoint a, WKSPoint b, Random& random) -> AnySegment { return ArcOverChord(a, b, Between(random, -6, 6)); },
    [](WKSPoint a, WKSPoint b, Random& random) -> AnySegment {
        // Braces evaluate from left to right, so x is drawn before y and the first control point
        // before the second. With parentheses the order would be left to the compiler, and one
        // seed could give different curves.
        const auto control = [&] { return WKSPoint{Between(random, 0, 7), Between(random, 0, 7)}; };
        return BezierCore{a, control(), control(), b};
    },
    [](WKSPoint a, WKSPoint b, Random& random) -> AnySegment {
        const double angle = Between(random, 0, 3), ratio = Between(random, 0.05, 1);
        // Takes the wanted ellipse back to a circle: turned by -angle, then stretched across by 1
        // / ratio. With angle 0 and ratio 0.5, an end at (2, 1) goes to (2, 2); a circular arc is
        // laid there, and the inverse map below returns that end to (2, 1).
        const Affine2 back = Affine2::Rotate(-angle).Then(Affine2::Scale(1, 1 / ratio));
        EllipticArcCore arc = EllipticArcOf(ArcOverChord(back.Map(a), back.Map(b), Between(random, -6, 6)));
        arc.Map(Affine2::Scale(1, ratio).Then(Affine2::Rotate(angle)));
        // Mapping there and back rounds, so the ends are put exactly on a and b again. Without
        // this a ring made of such arcs would have tiny gaps at its corners.
        arc.PutEnds(a, b);
        return arc;
    },
};
static AnySegment SomeWay(WKSPoint a, WKSPoint b, Random& random) {
    return kWays[random() % std::size(kWays)](a, b, random);
}

// The ends are real numbers from a square of 10 by 10, so they practically never coincide. Closed
// segments come only from the ring test, which makes full circles itself.
static AnySegment SomeSegment(Random& random) {
    const WKSPoint a{Between(random, 0, 10), Between(random, 0, 10)}, b{Between(random, 0, 10), Between(random, 0, 10)};
    return SomeWay(a, b, random);
}

static WKSPoint PointAt(const AnySegment& any, double parameter) {
    return std::visit([&](const auto& segment) { return segment.PointAt(parameter); }, any);
}
static WKSPoint DirectionAt(const AnySegment& any, double parameter) {
    return std::visit([&](const auto& segment) { return segment.DirectionAt(parameter); }, any);
}
// Measures to the segment itself and not to its extension, so a point beyond an end gets its
// distance from that end. It serves as a check on intersections that does not go through
// IntersectAny.
static NearestPosition NearestOn(const AnySegment& any, const WKSPoint& p) {
    return std::visit([&](const auto& segment) { return segment.Nearest(p, ExtendNowhere, {}); }, any);
}

// Gaps and allowed errors in the tests below are multiples of this xy tolerance, so changing it
// moves them along.
static constexpr Tolerances kFine{.xy = 1e-6, .xyInForce = true};

// Wherever they are said to meet, they do.
static SegmentIntersections CheckedIntersections(const AnySegment& a, const AnySegment& b) {
    const SegmentIntersections found = IntersectAny(a, ExtendNowhere, b, ExtendNowhere, kFine);
    for (const SegmentIntersection& intersection : found.Found()) {
        for (const auto& [segment, parameter] : {std::pair{a, intersection.parameterA}, {b, intersection.parameterB}}) {
            // The point must lie within the tolerance of both segments, while the place that its
            // parameter names on each may be off by twice as much. No parameter may leave 0 to 1,
            // as neither segment is extended; NaN fails that condition too.
            EXPECT_LE(NearestOn(segment, intersection.point).distance, kFine.xy);
            EXPECT_LE(Distance(PointAt(segment, parameter), intersection.point), 2 * kFine.xy);
            EXPECT_TRUE(parameter >= 0 && parameter <= 1);
        }
    }
    return found;
}

// Gives lines + 1 points: with 4 lines these are from, the points at 0.25, 0.5 and 0.75, and to.
// The ends are copied instead of evaluated, so neighbours in a ring share exactly the same point.
static std::vector<WKSPoint> FineLine(const AnySegment& any, int lines) {
    return std::visit(
        [&](const auto& segment) {
            std::vector<WKSPoint> points{segment.from};
            for (int i = 1; i < lines; ++i) points.push_back(segment.PointAt(1.0 * i / lines));
            points.push_back(segment.to);
            return points;
        },
        any);
}

// Rays run through vertices and, what is harder, through the tops and bottoms of curves.
TEST(MixedRings, ContainTheirInside) {
    Random random(11);
    int inside = 0;
    for (int round = 0; round < 5000; ++round) {
        std::vector<WKSPoint> corners(2 + random() % 5);
        // Whole numbers from 0 to 6 make corners often share a height, or even coincide. A ray at
        // the height of one corner then runs exactly through others.
        for (WKSPoint& p : corners) p = {1.0 * (random() % 7), 1.0 * (random() % 7)};
        std::vector<AnySegment> ring;
        std::vector<WKSPoint> outline;
        std::vector<double> heights;
        for (size_t i = 0; i < corners.size(); ++i) {
            const WKSPoint a = corners[i], b = corners[(i + 1) % corners.size()];
            const WKSPoint center = a + WKSPoint{random() % 3 - 1.0, random() % 3 - 1.0};  // a point, if need be
            // Where two corners in a row coincide there is no chord to span, so a full circle
            // through that corner takes the place, in either direction. It starts and ends there,
            // which keeps the ring closed.
            ring.push_back(a != b ? SomeWay(a, b, random) : FullCircle(center, a, random() % 2));
            const auto fine = FineLine(ring.back(), 300);
            // The last point is left out because the next segment begins with it; kept, it would
            // add an edge of no length.
            outline.insert(outline.end(), fine.begin(), fine.end() - 1);
            heights.push_back(a.y);
            const SegmentTurns turns = std::visit([](const auto& s) { return s.Turns(Axis::Y); }, ring.back());
            for (int k = 0; k < turns.count; ++k) heights.push_back(turns.positions[k].point.y);
        }
        for (const double y : heights) {
            const WKSPoint p{Between(random, -1, 8), y};
            bool expected = false;
            double nearest = INFINITY;
            for (size_t i = 0; i < outline.size(); ++i) {
                const LineCore edge{outline[i], outline[(i + 1) % outline.size()]};
                // Even-odd rule on the fine outline: each edge that the ray crosses flips the
                // answer. Only straight edges are asked here, so the curved cases of CrossRay are
                // measured against its simplest one.
                expected ^= CrossRay(edge, p, {}).count == 1;
                nearest = std::min(nearest, edge.Nearest(p, ExtendNowhere, {}).distance);
            }
            // So close to the outline, the fine lines and the true curve may have the point on
            // different sides. On a circle of radius 1, 300 chords stray by 1 - cos(pi / 300),
            // about 0.00005, which leaves 0.01 ample room.
            if (nearest < 0.01) continue;
            int crossings = 0;
            for (const AnySegment& any : ring) {
                // Only the parity of the sum counts. At a shared corner the two neighbours must
                // divide the crossing between them so that a ray passing through adds an odd
                // number and one merely touching adds an even one.
                crossings += std::visit([&](const auto& s) { return CrossRay(s, p, {}).count; }, any);
            }
            ASSERT_EQ(crossings % 2 == 1, expected) << "round " << round << " at " << p.x << ", " << p.y;
            inside += expected;
        }
    }
    // Keeps the test from passing idly, with nearly all points outside or skipped. The other
    // random tests count their real cases for the same reason.
    EXPECT_GT(inside, 1000);
}

// Where fine lines along both cross at a clear angle, the segments meet.
TEST(SegmentPairs, MeetWhereTheyCross) {
    Random random(12);
    int crossings = 0;
    for (int round = 0; round < 4000; ++round) {
        SCOPED_TRACE(round);
        const AnySegment a = SomeSegment(random), b = SomeSegment(random);
        const SegmentIntersections found = CheckedIntersections(a, b);
        const auto lineA = FineLine(a, 64), lineB = FineLine(b, 64);
        for (size_t i = 1; i < lineA.size(); ++i) {
            for (size_t k = 1; k < lineB.size(); ++k) {
                const WKSPoint u = lineA[i] - lineA[i - 1], v = lineB[k] - lineB[k - 1],
                               way = lineB[k - 1] - lineA[i - 1];
                // Solves lineA[i - 1] + s * u = lineB[k - 1] + t * v. For u = (2, 0), v = (0, 2)
                // and way = (1, -1), cross is 4 and both s and t become 0.5. Parallel pieces
                // divide by zero and yield infinity or NaN, which the next line turns away.
                const double cross = Cross(u, v), s = Cross(way, v) / cross, t = Cross(way, u) / cross;
                // The range is tested in negated form so that NaN is skipped as well. The second
                // condition demands a sine of at least 0.2 between the pieces, about 11.5 degrees,
                // since at flatter angles the chords may cross where the curves do not.
                if (!(s >= 0 && s <= 1 && t >= 0 && t <= 1) || std::abs(cross) < 0.2 * Length(u) * Length(v)) continue;
                const WKSPoint p = lineA[i - 1] + s * u;
                // Near an end the chords may cross although the curve stops just short, so these
                // places prove nothing.
                if (std::min({Distance(p, lineA.front()), Distance(p, lineA.back()), Distance(p, lineB.front()),
                              Distance(p, lineB.back())}) < 0.2)
                    continue;
                double nearest = INFINITY;
                for (const SegmentIntersection& intersection : found.Found()) {
                    nearest = std::min(nearest, Distance(p, intersection.point));
                }
                ASSERT_LT(nearest, 0.1) << "kinds " << a.index() << " and " << b.index();
                ++crossings;
            }
        }
    }
    EXPECT_GT(crossings, 500);
}

// One is turned and moved until it passes the other along its tangent, from far within the tolerance to well beyond.
TEST(SegmentPairs, MeetWhereTheyNearlyTouch) {
    Random random(14);
    int crossings = 0;
    for (int round = 0; round < 4000; ++round) {
        SCOPED_TRACE(round);
        const AnySegment a = SomeSegment(random);
        AnySegment b = SomeSegment(random);
        const double s = Between(random, 0.1, 0.9), t = Between(random, 0.1, 0.9);
        // The side changes with each round, and the size runs from a thousandth of the tolerance
        // to a thousand times it: 1e-9 to 1e-3. A positive gap puts b to the left of a.
        const double gap = (round % 2 ? 1 : -1) * kFine.xy * std::pow(10, Between(random, -3, 3));
        std::visit(
            [&](auto& moved) {
                // Turning comes first, because it also shifts the point at t. Only afterwards is
                // the way measured that brings this point to its gap beside the point of a at s,
                // with both tangents in line.
                moved.Map(Affine2::Rotate(Angle(DirectionAt(a, s)) - Angle(moved.DirectionAt(t))));
                const WKSPoint way = PointAt(a, s) + gap * LeftNormal(DirectionAt(a, s)) - moved.PointAt(t);
                moved.Move(way.x, way.y);
            },
            b);
        const SegmentIntersections found = CheckedIntersections(a, b);
        // From 0.9 to 2 tolerances nothing is demanded, as rounding could decide either way there.
        // Below that they must meet in a point or overlap.
        if (std::abs(gap) < 0.9 * kFine.xy) { EXPECT_TRUE(found.Count() > 0 || found.overlap); }
        if (std::abs(gap) < 2 * kFine.xy) continue;
        // Where it is on the other side a little further on, it has crossed on the way.
        for (const double further : {t - 0.01, t + 0.01}) {
            const NearestPosition there = NearestOn(a, PointAt(b, further));
            // Only a clear distance tells the side reliably, and the nearest place must be close
            // to s. Otherwise another part of a that happens to pass by could be taken for the
            // touched one.
            const bool isBeside = there.distance > 2 * kFine.xy && std::abs(there.parameter - s) < 0.05;
            // Goes on only if b has changed sides: a positive gap starts on the left, so the place
            // further on must be on the right, and the other way round.
            if (!isBeside || there.right != (gap > 0)) continue;
            ++crossings;
            EXPECT_TRUE(std::ranges::any_of(found.Found(), [&](const SegmentIntersection& intersection) {
                // The product is not positive exactly when the parameter lies from t to further.
                // For t = 0.5 and further = 0.51, a meeting at 0.503 gives 0.003 * -0.007, which
                // is below zero.
                return (intersection.parameterB - t) * (intersection.parameterB - further) <= 0;
            }));
        }
    }
    EXPECT_GT(crossings, 500);
}

TEST(SegmentPairs, StretchesOfOneCurveOverlap) {
    Random random(15);
    for (int round = 0; round < 1000; ++round) {
        SCOPED_TRACE(round);
        std::visit(
            [&](const auto& whole) {
                const auto stretch = [&](double start, double end) {
                    return whole.Stretch({start, whole.PointAt(start)}, {end, whole.PointAt(end)});
                };
                // The ranges keep early below late by at least 0.1. So the first pair shares the
                // stretch between them, the second runs in opposite directions along it, and the
                // third has only the end at early in common.
                const double early = Between(random, 0.1, 0.45), late = Between(random, 0.55, 0.9);
                EXPECT_TRUE(CheckedIntersections(stretch(0, late), stretch(early, 1)).overlap);
                EXPECT_TRUE(CheckedIntersections(stretch(0, 1), stretch(late, early)).overlap);
                EXPECT_FALSE(CheckedIntersections(stretch(0, early), stretch(early, 1)).overlap);
            },
            SomeSegment(random));
    }
}

TEST(SegmentPairs, Turns) {
    const LineCore line{{-1, 0}, {0, 0}};
    // Leaves the origin along the x axis, forwards or backwards, and ends at (way, y). The side in
    // the code is seen from the first segment: leaving(-1, -1) bends to its own left, yet gets 8,
    // the right of a line heading for positive x.
    const auto leaving = [](double way, double y) { return ArcLeavingAlong({way, 0}, {0, 0}, {way, y}); };
    // Runs from (-1, 1) through a quarter circle to (0, 0) and arrives there heading for positive
    // x. A straight line going on from it therefore falls off to the right of the curve and gets 1
    // | 8.
    const CircularArcCore left = ArcOfAngles({0, 1}, 1, -M_PI, M_PI / 2);  // arrives as the line does
    constexpr uint32_t kNone = 0;
    const struct {
        const char* name;
        AnySegment first, next;
        HRESULT result;
        uint32_t code;
    } cases[] = {
        {"on, bending left", line, leaving(1, 1), S_OK, 1 | 4},
        {"back, bending to its own left", line, leaving(-1, -1), S_OK, 2 | 8},
        {"on along the tangent of a left turn", left, LineCore{left.to, {1, 0}}, S_OK, 1 | 8},
        {"on along the circle", left, ArcOfAngles({0, 1}, 1, -M_PI / 2, 1), S_OK, 1},
        {"across a gap", line, LineCore{{1, 1}, {1, 2}}, S_OK, 4},
        {"lines that never meet", line, LineCore{{0, 1}, {1, 1}}, 0x203, kNone},
        {"another kind", line, BezierCore{{0, 0}, {1, 0}, {2, 1}, {2, 2}}, E_NOTIMPL, kNone},
        {"an empty one", LineCore{}, line, GEOMETRY_E_EMPTY, kNone},
    };
    for (const auto& c : cases) {
        // Starts without bits, so a call that fails may leave the code alone or clear it, but may
        // not set anything.
        uint32_t code = kNone;
        EXPECT_EQ(NewSegment(c.first, nullptr)->QueryTurnCode(NewSegment(c.next, nullptr).Get(), &code), c.result)
            << c.name;
        EXPECT_EQ(code, c.code) << c.name;
    }
}

TEST(SegmentPairs, FillThePointsOfTheCaller) {
    // The second line points down at the first but stops one unit above it. Extended at its end it
    // arrives at (4, 0): 0.4 of the first line, and 2 of its own length, since a ratio past 1 lies
    // on the extension.
    const auto a = Create<Line>(LineCore{{0, 0}, {10, 0}}), b = Create<Line>(LineCore{{4, 2}, {4, 1}});
    const auto point = Create<Point>();
    IPoint* const points[] = {point.Get()};
    uint16_t count;
    double ratioA, ratioB;
    uint32_t touches;
    EXPECT_EQ(operators::IntersectSegments(a.Get(), 0, b.Get(), 0, 1, &count, points, &ratioA, &ratioB, &touches),
              S_FALSE);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(operators::IntersectSegments(a.Get(), 0, b.Get(), ExtendTangentAtEnd, 1, &count, points, &ratioA, &ratioB,
                                           &touches),
              S_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(point->Position(), (WKSPoint{4, 0}));
    EXPECT_EQ(ratioA, 0.4);
    EXPECT_EQ(ratioB, 2);
    // An empty segment yields S_OK with a count of 0, unlike two segments that miss one another,
    // which yield S_FALSE. Callers have to look at the count and not only at the result.
    const auto empty = Create<Line>();
    EXPECT_EQ(operators::IntersectSegments(a.Get(), 0, empty.Get(), 0, 1, &count, points, nullptr, nullptr, nullptr),
              S_OK);
    EXPECT_EQ(count, 0);
}

TEST(SegmentPairs, TheEndsOfACommonStretchAreNoPoints) {
    const auto arc = [](double fromAngle, double sweep) { return ArcOfAngles({0, 0}, 5, fromAngle, sweep); };
    const BezierCore bow{{0, 0}, {2, 4}, {6, 4}, {10, 0}};
    // In the third case the arcs cover the angles 0 to 4 and 3 to 2 pi. They share 3 to 4, whose
    // ends do not count, and meet again at angle 0, which is the single point expected.
    const struct {
        const char* name;
        AnySegment a, b;
        bool overlap;
        int points;
    } cases[] = {
        {"arcs that overlap", arc(0, 2), arc(1, 2), true, 0},
        {"arcs end to end", arc(0, 1), arc(1, 1), false, 1},
        {"arcs that overlap here and join there", arc(0, 4), arc(3, 2 * std::numbers::pi - 3), true, 1},
        {"ellipses that overlap", EllipticArcOf(arc(0, 2)), EllipticArcOf(arc(1, 2)), true, 0},
        {"a Bezier curve and itself", bow, bow, true, 0},
    };
    for (const auto& c : cases) {
        // Both outputs start with wrong values, so one that is never written shows up. With a
        // capacity of 0 no points are passed, and the call must still tell the true count.
        uint16_t count = 9;
        bool overlap = !c.overlap;
        Check(operators::IntersectSegments(NewSegment(c.a, nullptr).Get(), 0, NewSegment(c.b, nullptr).Get(), 0, 0,
                                           &count, nullptr, nullptr, nullptr, nullptr, &overlap));
        EXPECT_EQ(count, c.points) << c.name;
        EXPECT_EQ(overlap, c.overlap) << c.name;
    }
}

TEST(Segments, AreReadThroughThePublicInterfaceOfTheirKind) {
    Random random(1);
    for (int round = 0; round < 200; ++round) {
        const AnySegment shape = SomeSegment(random);
        std::visit(
            [&]<class Core>(const Core& core) {
                Core read;
                SegmentAttributeBlock attributes;
                ASSERT_TRUE(ReadForeignSegment(NewSegment(core, nullptr).Get(), read, attributes));
                // Compares a place between the ends, because the ends alone could not tell a curve
                // from its chord.
                EXPECT_LT(Distance(read.PointAt(0.3), core.PointAt(0.3)), 1e-6) << round;
            },
            shape);
    }
}

// However a segment is cut, each piece starts where and as the one before it ends, and nothing is lost.
TEST(Segments, PiecesJoinAndKeepTheirValues) {
    constexpr int32_t kRoom = 8;
    using Pieces = std::vector<ComPtr<ISegment>>;
    // clang-format off
    const struct { const char* name; bool keepsLength; Pieces (*cut)(ISegment*, double ratio); } ways[] = {
        {"split", true, [](ISegment* whole, double ratio) {
             Pieces pieces(2);
             Check(whole->SplitAtDistance(ratio, VARIANT_TRUE, pieces[0].Receive(), pieces[1].Receive()));
             return pieces;
         }},
        {"subcurves", true, [](ISegment* whole, double ratio) {
             ComPtr<ICurve> first, second;
             Check(whole->GetSubcurve(0, ratio, VARIANT_TRUE, first.Receive()));
             Check(whole->GetSubcurve(ratio, 1, VARIANT_TRUE, second.Receive()));
             return Pieces{Query<ISegment>(first), Query<ISegment>(second)};
         }},
        {"divided", true, [](ISegment* whole, double ratio) {
             ISegment* made[kRoom];
             // The count goes in as the room in the array and comes out as the number of pieces
             // made. The references in it belong to the caller, so each is adopted and released
             // with its ComPtr.
             int32_t count = kRoom;
             Check(whole->SplitDivideByLength(ratio, 0.2, VARIANT_TRUE, &count, made));
             Pieces pieces;
             for (ISegment* piece : std::span(made, count)) pieces.push_back(ComPtr<ISegment>::Adopt(piece));
             return pieces;
         }},
        {"densified", false, [](ISegment* whole, double deviation) {
             // Here the random number serves as the deviation, and the count is output only, with
             // the room passed first. Chords are shorter than their curve, so neither the length
             // nor the measures in proportion to it are checked for this way.
             ILine* made[kRoom];
             int32_t count;
             Check(whole->Densify(kRoom, deviation, &count, made));
             Pieces pieces;
             for (ILine* line : std::span(made, count)) pieces.push_back(Query<ISegment>(ComPtr<ILine>::Adopt(line)));
             return pieces;
         }},
    };
    // clang-format on
    constexpr uint8_t kAll = kVertexZ | kVertexM | kVertexID;
    const SegmentAttributeBlock values{{.z = 1, .m = 30, .id = 5, .presence = kAll},
                                       {.z = 2, .m = 40, .id = 6, .presence = kAll}};
    Random random(16);
    for (int round = 0; round < 2000; ++round) {
        const auto& way = ways[round % std::size(ways)];
        SCOPED_TRACE(testing::Message() << way.name << ' ' << round);
        const AnySegment shape = SomeSegment(random);
        const auto whole = NewSegment(shape, nullptr, values);
        // These two carry the end of the last piece to the start of the next. They begin at the
        // start of the whole and must arrive at its end, so a gap, a missing piece or a wrong
        // order is noticed.
        WKSPoint reached = PointAt(shape, 0);
        VertexAttributeRecord there = values.from;
        double wholeLength, sum = 0;
        Check(whole->Length(&wholeLength));
        for (const ComPtr<ISegment>& piece : way.cut(whole.Get(), Between(random, 0.01, 0.99))) {
            const AnySegment core = ReadSegment(piece.Get()).value();
            // Compared exactly and without tolerance: neighbouring pieces have to share the same
            // coordinates to the last bit.
            EXPECT_EQ(PointAt(core, 0), reached);
            EXPECT_TRUE(EqualsExact(AttributesOf(piece.Get()).from, there));
            reached = PointAt(core, 1);
            there = AttributesOf(piece.Get()).to;
            sum += std::visit([](const auto& s) { return s.Length(); }, core);
            // The measure runs from 30 to 40 in proportion to the length, so after a quarter of it
            // 32.5 is expected.
            if (way.keepsLength) { EXPECT_NEAR(there.m, 30 + 10 * sum / wholeLength, 1e-9); }
        }
        EXPECT_EQ(reached, PointAt(shape, 1));
        EXPECT_TRUE(EqualsExact(there, values.to));
        if (way.keepsLength) { EXPECT_NEAR(sum / wholeLength, 1, 1e-12); }
    }
}

TEST(Segments, AnswerWithoutAllocating) {
    const auto line = NewSegment(LineCore{{0, 0}, {4, 4}}, nullptr);
    const auto arc = NewSegment(ArcOverChord({0, 3}, {3, 0}, 1), nullptr);
    const auto point = Create<Point>(WKSPoint{1, 2});
    IPoint* const points[] = {point.Get()};
    // Called before the fault is set, so that anything the settings of this thread need at first
    // use is not counted against the calls below.
    ThreadSettings::Current();

    const AllocationFault fault(0);
    for (ISegment* segment : {line.Get(), arc.Get()}) {
        const WKSPoint p{-1, 1};
        double length;
        WKSEnvelope extent;
        int32_t crossings;
        segment->Length(&length);
        segment->QueryWKSEnvelope(&extent);
        segment->QueryRayCrossing(&p, nullptr, &crossings);
        // The same point is input and output, so its position has to be read before the result is
        // written into it.
        segment->QueryPointAndDistance(0, point.Get(), VARIANT_FALSE, point.Get(), nullptr, nullptr, nullptr);
    }
    operators::IntersectSegments(line.Get(), 0, arc.Get(), 0, 1, nullptr, points, nullptr, nullptr, nullptr);
    EXPECT_FALSE(fault.Happened());
}

TEST(Segments, TellWhenValuesFindNoMemory) {
    const auto line = NewSegment(LineCore{{0, 0}, {4, 4}}, nullptr, {{.z = 1, .presence = kVertexZ}, {.z = 3}});
    const auto point = Create<Point>();
    FailEachAllocationInTurn([&] {
        const HRESULT result = line->QueryPoint(0, 0.5, VARIANT_TRUE, point.Get());
        // Only two outcomes will do: the failure is reported, or the point is complete, with z
        // halfway between 1 and 3. Success with a missing z would hide the failed allocation.
        EXPECT_TRUE(result == E_OUTOFMEMORY || point->PositionZ() == (WKSPointZ{2, 2, 2}));
    });
}

// No number, however wild, leads to an endless loop, an overrun or more output than there is room for.
TEST(Segments, SurviveAnyNumbers) {
    // Besides the infinite values, 1e300 overflows to infinity when squared and 1e-300 vanishes to
    // zero, which upsets lengths and divisions in ways that ordinary numbers do not.
    constexpr double kWild[] = {0, 1, -1, 1e-300, 1e300, INFINITY, -INFINITY, kNoValue};
    Random random(13);
    const auto wild = [&] { return kWild[random() % std::size(kWild)]; };
    const auto somewhere = [&] { return WKSPoint{wild(), wild()}; };
    for (int round = 0; round < 20000; ++round) {
        const AnySegment shape = SomeWay(somewhere(), somewhere(), random);
        const auto segment = NewSegment(shape, nullptr);
        const auto other = NewSegment(SomeWay(somewhere(), somewhere(), random), nullptr);
        segment->PutAttributeAware(kVertexZ, VARIANT_TRUE);
        segment->PutAttributeValues(kVertexZ, wild(), wild());
        const auto point = Create<Point>(somewhere());
        const VARIANT_BOOL asRatio = ToVariantBool(round & 1);
        const uint32_t extension = random() % 16;

        ISegment* pieces[5] = {};
        ILine* lines[5] = {};
        int32_t count = 5;
        OverlapCase overlapCase;
        double along, from;
        ComPtr<ICurve> part;
        // From here on no result is checked; what counts is that the calls return and stay within
        // their room. The point is overwritten as it goes, so later calls start from whatever the
        // earlier ones left in it.
        segment->QueryPointAndDistance(extension, point.Get(), asRatio, point.Get(), &along, &from, nullptr);
        segment->QueryPoint(extension, wild(), asRatio, point.Get());
        segment->QueryNormal(extension, wild(), asRatio, wild(), Create<Line>().Get());
        segment->GetSubcurve(wild(), wild(), asRatio, part.Receive());
        segment->SplitDivideByLength(wild(), wild(), asRatio, &count, pieces);
        // The loop trusts the count even after a failure. A call that makes nothing must set it to
        // 0, as otherwise the loop would run into empty entries.
        for (int32_t i = 0; i < count; ++i) pieces[i]->Release();
        segment->Densify(5, wild(), &count, lines);
        for (int32_t i = 0; i < count; ++i) lines[i]->Release();
        // These entries may still hold pointers released above. If the next call left them alone,
        // the loop after it would release them a second time.
        pieces[0] = pieces[1] = pieces[2] = nullptr;
        Query<ITopologicalSegment>(segment)->MergeCollinear(other.Get(), nullptr, pieces, &overlapCase);
        for (int i = 0; i < 3; ++i) {
            if (pieces[i]) pieces[i]->Release();
        }
        const WKSEnvelope window{wild(), wild(), wild(), wild()};
        std::visit([&](const auto& core) { core.CrossBoundary(window, round & 2, CurrentTolerances()); }, shape);
        operators::IntersectSegments(segment.Get(), extension, other.Get(), extension, 0, nullptr, nullptr, nullptr,
                                     nullptr, nullptr);
    }
}

}  // namespace ZEPH
