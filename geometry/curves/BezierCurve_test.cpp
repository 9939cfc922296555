/*
 * Exercises a cubic Bezier curve through its interface: control points and tangents are put and
 * read back, ends are moved, lengths and nearest points are asked for, and the curve is cut into
 * monotone parts, lines and byte records. The tests share the sample kBow and a few helpers but no
 * changing state, so their order does not matter. Several run through a table that pairs a curve
 * with its expected result. Comparing cores with == demands the very same numbers, while
 * ExpectNear allows for the rounding of computed ones.
 */
#include "geometry/curves/BezierCurve.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <limits>
#include <vector>

#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "runtime/ThreadSettings.h"

namespace ZEPH {

// Symmetric about x = 5. At t = 1/2 it is at x = (3 * 10 + 10) / 8 = 5 and y = (3 * 4 + 3 * 4) / 8
// = 3, its highest point, and several expected values below are derived from that.
static constexpr BezierCore kBow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};

static ComPtr<Point> At(double x, double y) { return Create<Point>(WKSPoint{x, y}); }

static BezierCore Curve(WKSPoint p0, WKSPoint p1, WKSPoint p2, WKSPoint p3) { return {p0, p1, p2, p3}; }

// Each of the four points may be off by a distance of 1e-12, which leaves room for rounding but
// not for a point that has been snapped or moved.
static void ExpectNear(const BezierCore& a, const BezierCore& b) {
    for (const auto& [p, q] :
         {std::pair{a.from, b.from}, {a.fromControl, b.fromControl}, {a.toControl, b.toControl}, {a.to, b.to}}) {
        EXPECT_LE(Distance(p, q), 1e-12) << p.x << ", " << p.y << " for " << q.x << ", " << q.y;
    }
}

TEST(BezierCurve, ControlPoints) {
    const std::vector<ComPtr<Point>> points{At(0, 0), At(3, 3), At(9, 3), At(12, 0)};
    IPoint* const plain[] = {points[0].Get(), points[1].Get(), points[2].Get(), points[3].Get()};
    // The z belongs to the point that becomes the end of the curve in the last case, so it has to
    // arrive in the attributes of that end, which is checked after the loop.
    points[3]->PutZ(7);
    // Those that are missing are spread evenly before the last one.
    const struct {
        // With two points, the controls lie at thirds of the way from (0, 0) to (3, 3). With
        // three, the only missing one is halfway from (3, 3) to (9, 3), at (6, 3). A count of 7
        // uses the first four; the array holds no more, so reading on would leave it.
        int32_t count;
        BezierCore expected;
    } cases[] = {
        {1, Curve({0, 0}, {0, 0}, {0, 0}, {0, 0})},
        {2, Curve({0, 0}, {1, 1}, {2, 2}, {3, 3})},
        {3, Curve({0, 0}, {3, 3}, {6, 3}, {9, 3})},
        {7, Curve({0, 0}, {3, 3}, {9, 3}, {12, 0})},
    };
    const auto curve = Create<BezierCurve>();
    for (const auto& c : cases) {
        EXPECT_EQ(curve->PutControlPoints(c.count, plain), S_OK);
        ExpectNear(curve->Core(), c.expected);
    }
    EXPECT_EQ(curve->Attributes().to.z, 7);
    const auto out = Create<Point>();
    // Indices count from 0, so 2 is the control beside the end, and 4 is the first index out of
    // range.
    EXPECT_EQ(curve->QueryControlPoint(2, out.Get()), S_OK);
    EXPECT_EQ(out->Position(), (WKSPoint{9, 3}));
    EXPECT_EQ(curve->QueryControlPoint(4, out.Get()), GEOMETRY_E_INDEX);

    // However far out a control lies, the ends stay apart.
    const WKSPoint far[] = {{0, 0}, {1e12, 0}, {60, 40}, {100, 0}};
    // The control is 1e12 away while the ends are 100 apart. The exact comparison fails if a
    // tolerance that grows with the controls merges the ends.
    EXPECT_EQ(curve->PutCoords(far), S_OK);
    EXPECT_EQ(curve->Core(), Curve(far[0], far[1], far[2], far[3]));
    // Puts a known curve back, against which the failing calls below are compared.
    Check(curve->PutControlPoints(4, plain));

    // What cannot be used leaves the curve as it is; what is not finite empties it.
    const auto empty = Create<Point>(), infinite = At(std::numeric_limits<double>::infinity(), 0);
    IPoint *const withNone[] = {plain[0], nullptr}, *const withEmpty[] = {plain[1], empty.Get()};
    EXPECT_EQ(curve->PutControlPoints(2, withNone), E_POINTER);
    EXPECT_EQ(curve->PutControlPoints(2, withEmpty), GEOMETRY_E_EMPTY);
    // An empty point is no error for a single control, unlike for an array of them: the call
    // answers S_FALSE and changes nothing.
    EXPECT_EQ(curve->PutControlPoint(1, empty.Get()), S_FALSE);
    EXPECT_EQ(curve->Core(), cases[3].expected);
    EXPECT_EQ(curve->PutControlPoint(1, infinite.Get()), E_INVALIDARG);
    EXPECT_TRUE(curve->Core().IsEmpty());
    // The curve is empty at this point, so one control point given at any index has to supply all
    // four.
    EXPECT_EQ(curve->PutControlPoint(0, plain[1]), S_OK);
    EXPECT_EQ(curve->Core(), Curve({3, 3}, {3, 3}, {3, 3}, {3, 3}));

    // One after another, though the first three only lead out and back.
    curve->SetEmpty();
    // After the first call all four points are at (0, 0), and after the third the end is still
    // there. A curve whose ends coincide must therefore keep its controls instead of shrinking to
    // a point.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(curve->PutControlPoint(i, plain[i]), S_OK);
    EXPECT_EQ(curve->Core(), cases[3].expected);
}

TEST(BezierCurve, ArraysOfPoints) {
    const auto curve = Create<BezierCurve>(kBow);
    SAFEARRAY* array = SafeArrayCreateVector(VT_UNKNOWN, 0, 4);
    EXPECT_EQ(curve->QueryControlPoints(&array), E_POINTER);  // no points in it yet
    // The query writes into points that the caller supplies, so the array needs one in each place.
    // Detach hands the reference over to the array, and SafeArrayDestroy releases it.
    for (IUnknown*& element : std::span(static_cast<IUnknown**>(array->data), 4)) {
        element = static_cast<IPoint*>(Create<Point>().Detach());
    }
    EXPECT_EQ(curve->QueryControlPoints(&array), S_OK);
    const auto copy = Create<BezierCurve>();
    EXPECT_EQ(copy->PutControlPoints(&array), S_OK);
    EXPECT_EQ(copy->Core(), kBow);
    SafeArrayDestroy(array);
    // An array of the right length is still refused when its elements are numbers instead of
    // objects.
    SAFEARRAY* numbers = SafeArrayCreateVector(VT_R8, 0, 4);
    EXPECT_EQ(copy->PutControlPoints(&numbers), E_INVALIDARG);
    SafeArrayDestroy(numbers);
}

TEST(BezierCurve, Tangents) {
    const auto curve = Create<BezierCurve>(Curve({0, 0}, {1, 1}, {2, 1}, {3, 0}));
    // Tangents are offsets from an end to the control beside it. At the start, (0, 0) + (1, 0)
    // gives the control (1, 0); at the end, (3, 0) + (0, 2) gives (3, 2).
    const auto tangent = At(1, 0);
    VARIANT_BOOL locked;
    EXPECT_EQ(curve->PutFromTangent(tangent.Get(), VARIANT_TRUE), S_OK);
    EXPECT_EQ(curve->PutToTangent(At(0, 2).Get(), VARIANT_FALSE), S_OK);
    ExpectNear(curve->Core(), Curve({0, 0}, {1, 0}, {3, 2}, {3, 0}));
    EXPECT_EQ(curve->QueryToTangent(tangent.Get(), &locked), S_OK);
    EXPECT_EQ(tangent->Position(), (WKSPoint{0, 2}));
    EXPECT_EQ(locked, VARIANT_FALSE);
    // Either result can be left out, so a null tangent asks for the lock alone.
    curve->QueryFromTangent(nullptr, &locked);
    EXPECT_EQ(locked, VARIANT_TRUE);

    // A clone keeps the lock, and the piece that still has the end.
    const auto isLocked = [&](auto* other) {
        Query<IBezierCurve>(other)->QueryFromTangent(nullptr, &locked);
        return locked != VARIANT_FALSE;
    };
    ComPtr<IClone> clone;
    curve->Clone(clone.Receive());
    ComPtr<ISegment> first, second;
    // The ratio 0.5 cuts the curve in the middle. Only the first piece still begins at the locked
    // start, so the second must come out unlocked.
    curve->SplitAtDistance(0.5, VARIANT_TRUE, first.Receive(), second.Receive());
    // Assigning differs from cloning here: the lock is not carried over.
    const auto assigned = Create<BezierCurve>();
    EXPECT_EQ(assigned->Assign(curve.Get()), S_OK);
    EXPECT_TRUE(isLocked(clone.Get()) && isLocked(first.Get()) && !isLocked(second.Get()) && !isLocked(assigned.Get()));
    // Without a tangent there is nothing to hold, so the lock goes even though the call asks for
    // one.
    EXPECT_EQ(curve->PutFromTangent(nullptr, VARIANT_TRUE), S_FALSE);
    EXPECT_FALSE(isLocked(curve.Get()));

    // The curve runs from the start of the first line to the end of the second. Each control lies
    // a third of its line's length from the end: 3 / 3 = 1 leads to (1, 0) and to (8, 3).
    const auto leaving = Create<Line>(LineCore{{0, 0}, {3, 0}}), arriving = Create<Line>(LineCore{{6, 3}, {9, 3}});
    EXPECT_EQ(curve->ConstructFromTangents(leaving.Get(), arriving.Get()), S_OK);
    ExpectNear(curve->Core(), Curve({0, 0}, {1, 0}, {8, 3}, {9, 3}));
}

TEST(BezierCurve, FollowsItsEnds) {
    // Moving one end shifts the control beside it by the same offset and leaves the other control
    // alone. Putting both ends turns and scales the whole curve: the chord grows from 10 to 20 and
    // turns a quarter to the left, so the control offset (0, 4) becomes (-8, 0), and (1, 1) + (-8,
    // 0) = (-7, 1). Where there was no chord to scale, the controls are spread at thirds.
    const struct {
        const char* name;
        HRESULT (*change)(BezierCurve&);
        BezierCore before, after;
    } cases[] = {
        {"the control beside an end moves with it", [](BezierCurve& c) { return c.PutFromPoint(At(1, 2).Get()); }, kBow,
         Curve({1, 2}, {1, 6}, {10, 4}, {10, 0})},
        {"at the other end", [](BezierCurve& c) { return c.PutToPoint(At(12, 0).Get()); }, kBow,
         Curve({0, 0}, {0, 4}, {12, 4}, {12, 0})},
        {"a first point", [](BezierCurve& c) { return c.PutToPoint(At(1, 2).Get()); }, {}, BezierCore::AtPoint({1, 2})},
        {"a second point", [](BezierCurve& c) { return c.PutToPoint(At(4, 2).Get()); },
         Curve({1, 2}, {1, 2}, {1, 2}, {1, 2}), Curve({1, 2}, {2, 2}, {3, 2}, {4, 2})},
        {"turned and scaled", [](BezierCurve& c) { return c.PutEndPoints(At(1, 1).Get(), At(1, 21).Get()); }, kBow,
         Curve({1, 1}, {-7, 1}, {-7, 21}, {1, 21})},
        {"both ends of nothing",
         [](BezierCurve& c) { return c.PutEndPoints(At(0, 0).Get(), At(3, 3).Get()); },
         {},
         Curve({0, 0}, {1, 1}, {2, 2}, {3, 3})},
        {"reversed", [](BezierCurve& c) { return c.ReverseOrientation(); }, kBow,
         Curve({10, 0}, {10, 4}, {0, 4}, {0, 0})},
        {"scaled", [](BezierCurve& c) { return c.Scale(At(0, 0).Get(), 2, 2); }, kBow,
         Curve({0, 0}, {0, 8}, {20, 8}, {20, 0})},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto curve = Create<BezierCurve>(c.before);
        EXPECT_EQ(c.change(*curve), S_OK);
        ExpectNear(curve->Core(), c.after);
    }
}

TEST(BezierCurve, Answers) {
    const auto curve = Create<BezierCurve>(kBow), empty = Create<BezierCurve>();
    const auto point = Create<Point>();
    VARIANT_BOOL answer;
    double length, along, from;
    // An empty curve has no length to report, yet asking for its start succeeds and empties the
    // given point.
    EXPECT_EQ(empty->Length(&length), GEOMETRY_E_EMPTY);
    EXPECT_EQ(empty->QueryFromPoint(point.Get()), S_OK);  // an empty point
    EXPECT_TRUE(IsEmpty(point->Position()));
    EXPECT_EQ(empty->IsLineLike(&answer), GEOMETRY_E_EMPTY);
    EXPECT_EQ(curve->IsLineLike(&answer), S_FALSE);
    EXPECT_EQ(Create<BezierCurve>(BezierCore::Straight({0, 0}, {7, 3}))->IsLineLike(&answer), S_OK);
    // Ends that coincide leave no chord along which the controls could lie in order, so a closed
    // curve is not like a line.
    EXPECT_EQ(Create<BezierCurve>(Curve({0, 0}, {5, 0}, {0, 5}, {0, 0}))->IsLineLike(&answer), S_FALSE);  // no chord
    EXPECT_EQ(curve->IsCounterClockwise(&answer), S_FALSE);

    // It runs on along its tangents, but not along itself.
    const struct {
        // The curve leaves its start straight up, so 5 before it on the tangent is (0, -5).
        // Extending the curve itself adds nothing: a distance beyond either end stops at that end.
        uint32_t extension;
        double distance;
        WKSPoint expected;
    } positions[] = {
        {ExtendTangentAtStart, -5, {0, -5}},
        {ExtendCurveAtStart, -5, {0, 0}},
        {ExtendCurveAtEnd, 99, {10, 0}},
    };
    for (const auto& p : positions) {
        EXPECT_EQ(curve->QueryPoint(p.extension, p.distance, VARIANT_FALSE, point.Get()), S_OK);
        EXPECT_LE(Distance(point->Position(), p.expected), 1e-12);
    }
    EXPECT_EQ(
        curve->QueryPointAndDistance(ExtendCurveAtEnd, point.Get(), VARIANT_TRUE, nullptr, &along, &from, nullptr),
        GEOMETRY_E_UNSUITABLE_ARGUMENTS);
    // The point nearest to (5, 5) is the top of the bow at (5, 3), which is 2 away and, by
    // symmetry, at half of the length.
    EXPECT_EQ(
        curve->QueryPointAndDistance(ExtendNowhere, At(5, 5).Get(), VARIANT_TRUE, point.Get(), &along, &from, &answer),
        S_OK);
    EXPECT_NEAR(along, 0.5, 1e-14);
    EXPECT_NEAR(from, 2, 1e-14);
    // At the very end, the ratio and the distance have to be exact, as they are compared without
    // any tolerance.
    EXPECT_EQ(curve->QueryPointAndDistance(0, At(10, 0).Get(), VARIANT_TRUE, nullptr, &along, &from, &answer), S_OK);
    EXPECT_TRUE(along == 1 && from == 0 && answer);
    // A curve shrunk to a point has no direction in which a tangent could be extended.
    EXPECT_EQ(
        Create<BezierCurve>(BezierCore::AtPoint({1, 1}))
            ->QueryPointAndDistance(ExtendTangentAtStart, point.Get(), VARIANT_TRUE, nullptr, &along, &from, nullptr),
        GEOMETRY_S_UNDEFINED);

    // Twice as many as half a circle needs, which is about as long, and one.
    int32_t lines, linesOfArc;
    // The height of the controls makes it rise to 3/4 * 20/3 = 5, just like the half circle of
    // radius 5 over the same chord.
    const auto round = Create<BezierCurve>(Curve({0, 0}, {0, 20 / 3.0}, {10, 20 / 3.0}, {10, 0}));
    EXPECT_EQ(round->ChordCountForDeviation(0.01, &lines), S_OK);
    Create<CircularArc>(ArcOverChord({0, 0}, {10, 0}, std::numbers::pi))->ChordCountForDeviation(0.01, &linesOfArc);
    EXPECT_NEAR(lines, 2 * linesOfArc + 1, 2);

    // A curve without an inflection is a success with an empty point, not a failure.
    EXPECT_EQ(curve->QueryInflectionPoint(point.Get()), S_OK);
    EXPECT_TRUE(IsEmpty(point->Position()));
    // Symmetric about (5, 0), so it changes its bend there, at t = 1/2.
    EXPECT_EQ(Create<BezierCurve>(Curve({0, 0}, {4, 6}, {6, -6}, {10, 0}))->QueryInflectionPoint(point.Get()), S_OK);
    EXPECT_LE(Distance(point->Position(), {5, 0}), 1e-14);
    // All four points are on y = 3x. Their cross products are zero except for rounding, and that
    // remainder must not be taken for a change of bend.
    EXPECT_EQ(Create<BezierCurve>(Curve({0, 0}, {0.1, 0.3}, {0.7, 2.1}, {1.1, 3.3}))->QueryInflectionPoint(point.Get()),
              S_OK);
    EXPECT_TRUE(IsEmpty(point->Position()));  // of a straight one, whatever the rounding
}

TEST(BezierCurve, PositionsAsNearAsItsStart) {
    const struct {
        const char* name;
        BezierCore curve;
        // From (5, -4) both ends are equally far, sqrt(41) or about 6.4, and the top is 7 away. A
        // closed curve lists its one position twice, as it is there at the start and at the end.
        // In the last case the distances are 1 - 1e-12 and 1 + 1e-12, close enough to count as
        // equal.
        WKSPoint query;
        std::vector<WKSPoint> positions;
    } cases[] = {
        {"none", kBow, {-1, -1}, {{0, 0}}},
        {"its end", kBow, {5, -4}, {{0, 0}, {10, 0}}},
        {"its end, where it started", Curve({0, 0}, {4, 4}, {-4, 4}, {0, 0}), {0, -1}, {{0, 0}, {0, 0}}},
        // At t = 1/2 it runs straight down through (2, 0).
        {"on its way", Curve({0, 0}, {0, 20}, {8, -4}, {-8, -48}), {1 - 1e-12, 0}, {{0, 0}, {2, 0}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ComPtr<IEnumPointAndDistance> found;
        ASSERT_EQ(Create<BezierCurve>(c.curve)->QueryPointsAndDistances(0, 100, Create<Point>(c.query).Get(),
                                                                        VARIANT_TRUE, nullptr, found.Receive()),
                  S_OK);
        ComPtr<IPoint> point;
        int32_t part, segment;
        for (const WKSPoint& position : c.positions) {
            ASSERT_EQ(found->Next(point.Receive(), &part, &segment), S_OK);
            // Around a nearest point the distance hardly changes: a shift of 1e-7 along the curve
            // alters it by about 1e-14. The position is therefore held to a looser bound than
            // elsewhere.
            EXPECT_LE(Distance(PositionOf(point.Get()), position), 1e-7);
        }
        EXPECT_EQ(found->Next(point.Receive(), &part, &segment), S_FALSE);
    }
}

TEST(BezierCurve, Curvature) {
    const struct {
        const char* name;
        BezierCore curve;
        // At t = 1/2 the first derivative of the bow is (15, 0) and the second (0, -24), so the
        // curvature is 15 * -24 / 15^3 = -8/75, negative for a right turn. The normal has length 1
        // and points to the inner side, from (5, 3) to (5, 2). Where the bend drowns in rounding,
        // the curvature is 0 and the normal points to the left.
        double curvature;
        WKSPoint towards;
    } cases[] = {
        {"a right turn", kBow, -8 / 75.0, {5, 2}},
        {"too slight to tell: to the left", Curve({0, 0}, {3, 1e-11}, {6, 1e-11}, {9, 0}), 0, {4.5, 1}},
    };
    for (const auto& c : cases) {
        const auto normal = Create<Line>();
        double curvature;
        EXPECT_EQ(Create<BezierCurve>(c.curve)->QueryCurvature(0.5, VARIANT_TRUE, &curvature, normal.Get()), S_OK);
        EXPECT_DOUBLE_EQ(curvature, c.curvature) << c.name;
        EXPECT_LE(Distance(normal->Core().to, c.towards), 1e-10) << c.name;
    }
}

TEST(BezierCurve, MonotoneParts) {
    const struct {
        const char* name;
        BezierCore curve;
        // The loop is cut at its two turns and at both passes through its crossing, which makes
        // five parts. In the last case x grows at the rate 2.1 * (1 - 2t)^2, which touches zero at
        // t = 1/2 without changing sign, so there is nothing to cut.
        int32_t count;
    } cases[] = {
        {"from right to left", Curve({10, 0}, {10, 4}, {0, 4}, {0, 0}), 1},
        {"an S that turns back", Curve({0, 0}, {20, 3}, {-10, 6}, {10, 9}), 3},
        {"a loop, also where it crosses itself", Curve({0, 0}, {15, 8}, {-5, 8}, {10, 0}), 5},
        {"no sliver where it starts a hair backwards", Curve({0, 0}, {-1e-12, 4}, {10, 4}, {10, 0}), 1},
        {"upright at its inflection", Curve({0, 0}, {0.7, 1}, {0, 2}, {0.7 - 1e-16, 3}), 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ISegment* parts[5];
        VARIANT_BOOL reversed[5];
        int32_t count;
        ASSERT_EQ(Create<BezierCurve>(c.curve)->QueryMonotoneParts(&count, parts, reversed), S_OK);
        EXPECT_EQ(count, c.count);
        // Strings the parts together in the direction of the curve. Each part ascends in x, so a
        // reversed one is entered at its `to`. Joints are compared exactly, since neighbours must
        // share the same point without a gap.
        std::vector<WKSPoint> joints{c.curve.from};
        for (int32_t i = 0; i < count; ++i) {
            const BezierCore part = Own<BezierCurve>(ComPtr<ISegment>::Adopt(parts[i]))->Core();
            EXPECT_LT(part.from.x, part.to.x);
            EXPECT_EQ(reversed[i] ? part.to : part.from, joints.back());
            joints.push_back(reversed[i] ? part.from : part.to);
        }
        EXPECT_EQ(joints.back(), c.curve.to);
        // Joints 1 and 4 are the two passes through the crossing, and they have to be the same
        // point to the last bit.
        EXPECT_TRUE(count < 5 || joints[1] == joints[4]);
    }
}

// A parabola, whose area under 200 lines falls short by a share of 1 / 200^2.
TEST(BezierCurve, AreaOfLinesAlongIt) {
    const auto curve = Create<BezierCurve>(Curve({6, 6}, {7, 7}, {8, 7}, {9, 6}));
    double x, y, area;
    EXPECT_EQ(curve->ChordAreaMoments(&x, &y, &area), S_OK);
    EXPECT_NEAR(area, 1.5 * (1 - 1 / 4e4), 1e-14);
    // The height over the chord is 3t(1 - t), which puts the centroid at x = 7.5 and 0.3 above y =
    // 6. Running from left to right over its chord, the curve is clockwise, and that counts as a
    // positive area.
    EXPECT_NEAR(x / area, 7.5, 1e-13);
    EXPECT_NEAR(y / area, 6.3, 1e-4);
}

TEST(BezierCurve, FollowedByLines) {
    const struct {
        const char* name;
        BezierCore curve;
        int32_t room;
        double deviation;
        // Without a deviation, all the room is filled with lines of one length. If the deviation
        // needs more lines than there is room for, fewer and coarser lines still follow the whole
        // curve.
        int32_t least, most;
    } cases[] = {
        {"of one length", kBow, 4, 0, 4, 4},
        {"within a deviation", kBow, 1000, 0.001, 60, 128},
        {"for which there is no room", kBow, 20, 0.001, 8, 19},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<ILine*> lines(c.room);
        int32_t count;
        EXPECT_EQ(Create<BezierCurve>(c.curve)->Densify(c.room, c.deviation, &count, lines.data()), S_OK);
        EXPECT_TRUE(count >= c.least && count <= c.most) << count;
        WKSPoint last = c.curve.from;
        for (int32_t i = 0; i < count; ++i) {
            const LineCore line = Own<Line>(ComPtr<ILine>::Adopt(lines[i]))->Core();
            EXPECT_EQ(line.from, last);
            // The assignment inside the call moves `last` on to the end of this line, where the
            // next line has to start. That end must lie on the curve itself.
            EXPECT_LE(c.curve.Nearest(last = line.to, ExtendNowhere, {}).distance, 1e-12);
        }
        EXPECT_EQ(last, c.curve.to);
    }

    // No deviation makes one line of a loop.
    ILine* line = nullptr;
    int32_t count;
    // Its ends coincide, so a single line between them would have no length.
    const auto loop = Create<BezierCurve>(Curve({0, 0}, {4, 4}, {-4, 4}, {0, 0}));
    EXPECT_EQ(loop->Densify(1, 0.001, &count, &line), GEOMETRY_E_INTERNAL);
}

TEST(BezierCurve, Records) {
    const auto curve = Create<BezierCurve>(kBow), copy = Create<BezierCurve>();
    uint8_t record[64];
    uint32_t size, kind = 1;
    EXPECT_EQ(curve->QueryCurveRecord(record, &size), S_OK);
    // Four bytes for the kind and 16 for each of the two controls. The ends are not in the record
    // and have to be passed beside it when it is read.
    EXPECT_EQ(size, 36u);
    EXPECT_EQ(copy->PutFromCurveRecord(&kBow.from, &kBow.to, nullptr, nullptr, nullptr, 0, record, &size), S_OK);
    EXPECT_EQ(copy->Core(), kBow);
    // Overwrites the leading four bytes, which hold the kind, so that the record claims to be of
    // another one.
    std::memcpy(record, &kind, sizeof kind);
    EXPECT_EQ(copy->PutFromCurveRecord(&kBow.from, &kBow.to, nullptr, nullptr, nullptr, 0, record, &size),
              GEOMETRY_E_WRONG_KIND);

    uint8_t* const buffer = record;
    uint8_t* given = buffer;
    EXPECT_EQ(curve->QueryWin32Shape(nullptr, nullptr, &size, &given, VARIANT_FALSE, nullptr), S_OK);
    // Two leading integers and then four points as pairs of 32-bit integers, 40 bytes in all. The
    // transformation is left out, so the coordinates arrive as they are.
    const std::array<int32_t, 10> expected{8, 4, 0, 0, 0, 4, 10, 4, 10, 0};
    EXPECT_TRUE(size == sizeof expected && std::memcmp(record, expected.data(), size) == 0);
    // All of its points round to (0, 0), which leaves nothing to draw, and the size comes back as
    // 0.
    EXPECT_EQ(Create<BezierCurve>(Curve({0, 0}, {0.1, 0.1}, {0.2, 0}, {0.3, 0}))
                  ->QueryWin32Shape(nullptr, nullptr, &size, &given, VARIANT_FALSE, nullptr),
              S_OK);
    EXPECT_EQ(size, 0u);
}

}  // namespace ZEPH
