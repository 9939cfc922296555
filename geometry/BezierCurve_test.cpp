/*
 * Checks a Bezier curve through its public methods, mostly by comparing its four points with
 * values worked out by hand. Many tests start from the same symmetrical bow, and tables of cases
 * cover the variations. Besides results, they pin down the return codes, what an empty curve does,
 * and whether a refused call leaves the curve alone or empties it. The densifying test changes
 * settings shared by the thread and has to put them back.
 */
#include "geometry/BezierCurve.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <limits>
#include <vector>

#include "geometry/Line.h"
#include "runtime/ThreadSettings.h"

namespace ZEPH {

// Symmetrical about x = 5, with its top at (5, 3): the height halfway is (3 * 4 + 3 * 4) / 8 = 3.
// Later expectations rest on these numbers.
static constexpr BezierCore kBow{{0, 0}, {0, 4}, {10, 4}, {10, 0}};

static ComPtr<Point> At(double x, double y) { return Create<Point>(WKSPoint{x, y}); }

static BezierCore Curve(WKSPoint p0, WKSPoint p1, WKSPoint p2, WKSPoint p3) { return {p0, p1, p2, p3}; }

// Compares the four points within 1e-12 but not the tangent locks, which need checks of their own.
static void ExpectNear(const BezierCore& a, const BezierCore& b) {
    for (const auto& [p, q] :
         {std::pair{a.from, b.from}, {a.fromControl, b.fromControl}, {a.toControl, b.toControl}, {a.to, b.to}}) {
        EXPECT_LE(Distance(p, q), 1e-12) << p.x << ", " << p.y << " for " << q.x << ", " << q.y;
    }
}

TEST(BezierCurve, ControlPoints) {
    const std::vector<ComPtr<Point>> points{At(0, 0), At(3, 3), At(9, 3), At(12, 0)};
    IPoint* const plain[] = {points[0].Get(), points[1].Get(), points[2].Get(), points[3].Get()};
    // Only the last case reaches this point, so its Z shows that attributes come along with the
    // positions.
    points[3]->PutZ(7);
    // Those that are missing are spread evenly before the last one.
    const struct { int32_t count; BezierCore expected; } cases[] = {
        {1, Curve({0, 0}, {0, 0}, {0, 0}, {0, 0})}, {2, Curve({0, 0}, {1, 1}, {2, 2}, {3, 3})},
        {3, Curve({0, 0}, {3, 3}, {6, 3}, {9, 3})}, {7, Curve({0, 0}, {3, 3}, {9, 3}, {12, 0})},
    };
    const auto curve = Create<BezierCurve>();
    // All cases run on one curve, and the last one leaves the state that the checks below expect.
    // With three points the last is the end and the missing control goes halfway: (3, 3) and (9,
    // 3) give (6, 3). A count of 7 uses just the first four.
    for (const auto& c : cases) {
        EXPECT_EQ(curve->PutControlPoints(c.count, plain), S_OK);
        ExpectNear(curve->Core(), c.expected);
    }
    EXPECT_EQ(curve->Attributes().to.z, 7);
    const auto out = Create<Point>();
    EXPECT_EQ(curve->QueryControlPoint(2, out.Get()), S_OK);
    EXPECT_EQ(out->Position(), (WKSPoint{9, 3}));
    EXPECT_EQ(curve->QueryControlPoint(4, out.Get()), GEOMETRY_E_INDEX);

    // What cannot be used leaves the curve as it is; what is not finite empties it.
    const auto empty = Create<Point>(), infinite = At(std::numeric_limits<double>::infinity(), 0);
    IPoint* const withNone[] = {plain[0], nullptr}, *const withEmpty[] = {plain[1], empty.Get()};
    EXPECT_EQ(curve->PutControlPoints(2, withNone), E_POINTER);
    EXPECT_EQ(curve->PutControlPoints(2, withEmpty), GEOMETRY_E_EMPTY);
    // An empty point for a single control is passed over with S_FALSE, while in a list it is an
    // error.
    EXPECT_EQ(curve->PutControlPoint(1, empty.Get()), S_FALSE);
    EXPECT_EQ(curve->Core(), cases[3].expected);
    EXPECT_EQ(curve->PutControlPoint(1, infinite.Get()), E_INVALIDARG);
    EXPECT_TRUE(curve->Core().IsEmpty());
    // On an empty curve a single control has no neighbours to go with, so all four points land on
    // it.
    EXPECT_EQ(curve->PutControlPoint(0, plain[1]), S_OK);
    EXPECT_EQ(curve->Core(), Curve({3, 3}, {3, 3}, {3, 3}, {3, 3}));
}

TEST(BezierCurve, ArraysOfPoints) {
    const auto curve = Create<BezierCurve>(kBow);
    SAFEARRAY* array = SafeArrayCreateVector(VT_UNKNOWN, 0, 4);
    // The query fills points that the array already holds and does not create them, so an array of
    // nulls is refused.
    EXPECT_EQ(curve->QueryControlPoints(&array), E_POINTER);             // no points in it yet
    // Detach hands the reference over to the array, and SafeArrayDestroy releases it later.
    for (int i = 0; i < 4; ++i)
        static_cast<IUnknown**>(array->data)[i] = static_cast<IPoint*>(Create<Point>().Detach());
    EXPECT_EQ(curve->QueryControlPoints(&array), S_OK);
    const auto copy = Create<BezierCurve>();
    EXPECT_EQ(copy->PutControlPoints(&array), S_OK);
    EXPECT_EQ(copy->Core(), kBow);
    SafeArrayDestroy(array);
    // An array of plain numbers is refused because its elements are not objects.
    SAFEARRAY* numbers = SafeArrayCreateVector(VT_R8, 0, 4);
    EXPECT_EQ(copy->PutControlPoints(&numbers), E_INVALIDARG);
    SafeArrayDestroy(numbers);
}

TEST(BezierCurve, Tangents) {
    const auto curve = Create<BezierCurve>(Curve({0, 0}, {1, 1}, {2, 1}, {3, 0}));
    const auto tangent = At(1, 0);
    VARIANT_BOOL locked;
    // A tangent is the vector from an end to its control. Here (1, 0) puts the first control at
    // (0, 0) + (1, 0), and below (0, 2) puts the second at (3, 0) + (0, 2) = (3, 2).
    EXPECT_EQ(curve->PutFromTangent(tangent.Get(), VARIANT_TRUE), S_OK);
    EXPECT_EQ(curve->PutToTangent(At(0, 2).Get(), VARIANT_FALSE), S_OK);
    ExpectNear(curve->Core(), Curve({0, 0}, {1, 0}, {3, 2}, {3, 0}));
    EXPECT_EQ(curve->QueryToTangent(tangent.Get(), &locked), S_OK);
    EXPECT_EQ(tangent->Position(), (WKSPoint{0, 2}));
    EXPECT_EQ(locked, VARIANT_FALSE);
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
    curve->SplitAtDistance(0.5, VARIANT_TRUE, first.Receive(), second.Receive());
    // Assigning copies the curve but not the lock, unlike cloning.
    const auto assigned = Create<BezierCurve>();
    EXPECT_EQ(assigned->Assign(curve.Get()), S_OK);
    EXPECT_TRUE(isLocked(clone.Get()) && isLocked(first.Get()) && !isLocked(second.Get()) && !isLocked(assigned.Get()));
    // A null tangent takes the lock away, whatever the flag says, and answers S_FALSE.
    EXPECT_EQ(curve->PutFromTangent(nullptr, VARIANT_TRUE), S_FALSE);
    EXPECT_FALSE(isLocked(curve.Get()));

    // The curve starts where the first line starts and ends where the second ends. Each control
    // lies a third of its line's vector from its end: (0, 0) + (3, 0) / 3 = (1, 0) and (9, 3) -
    // (3, 0) / 3 = (8, 3).
    const auto leaving = Create<Line>(LineCore{{0, 0}, {3, 0}}), arriving = Create<Line>(LineCore{{6, 3}, {9, 3}});
    EXPECT_EQ(curve->ConstructFromTangents(leaving.Get(), arriving.Get()), S_OK);
    ExpectNear(curve->Core(), Curve({0, 0}, {1, 0}, {8, 3}, {9, 3}));
}

TEST(BezierCurve, FollowsItsEnds) {
    // Moving one end carries only its own control along. Moving both turns and scales the whole
    // curve: the chord from (0, 0) to (10, 0) becomes one of length 20 pointing up, so the control
    // (0, 4) doubles to (0, 8), turns to (-8, 0) and lands on (-7, 1). Where all points coincide
    // there is no shape to keep, and the controls go to the thirds of the new chord.
    const struct { const char* name; HRESULT (*change)(BezierCurve&); BezierCore before, after;
    } cases[] = {
        {"the control beside an end moves with it", [](BezierCurve& c) { return c.PutFromPoint(At(1, 2).Get()); }, kBow,
         Curve({1, 2}, {1, 6}, {10, 4}, {10, 0})},
        {"at the other end", [](BezierCurve& c) { return c.PutToPoint(At(12, 0).Get()); }, kBow,
         Curve({0, 0}, {0, 4}, {12, 4}, {12, 0})},
        {"a first point",
         [](BezierCurve& c) { return c.PutToPoint(At(1, 2).Get()); },
         {},
         Curve({1, 2}, {1, 2}, {1, 2}, {1, 2})},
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
    // Each case gets a fresh curve, so their order does not matter.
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
    // An empty curve has no length, yet its start can still be asked for and comes back as an
    // empty point.
    EXPECT_EQ(empty->Length(&length), GEOMETRY_E_EMPTY);
    EXPECT_EQ(empty->QueryFromPoint(point.Get()), S_OK);                 // an empty point
    EXPECT_TRUE(IsEmpty(point->Position()));
    EXPECT_EQ(empty->IsLineLike(&answer), GEOMETRY_E_EMPTY);
    EXPECT_EQ(curve->IsLineLike(&answer), S_FALSE);
    EXPECT_EQ(Create<BezierCurve>(BezierCore::Straight({0, 0}, {7, 3}))->IsLineLike(&answer), S_OK);
    EXPECT_EQ(curve->IsCounterClockwise(&answer), S_FALSE);

    // It runs on along its tangents, but not along itself.
    const struct { uint32_t extension; double distance; WKSPoint expected;
    } places[] = {
        {Extension::TangentAtStart, -5, {0, -5}},
        {Extension::CurveAtStart, -5, {0, 0}},
        {Extension::CurveAtEnd, 99, {10, 0}},
    };
    // The start tangent points up, so going 5 back along it reaches (0, -5). Extending along the
    // curve itself stops at the end that was passed.
    for (const auto& p : places) {
        EXPECT_EQ(curve->QueryPoint(p.extension, p.distance, VARIANT_FALSE, point.Get()), S_OK);
        EXPECT_LE(Distance(point->Position(), p.expected), 1e-12);
    }
    EXPECT_EQ(
        curve->QueryPointAndDistance(Extension::CurveAtEnd, point.Get(), VARIANT_TRUE, nullptr, &along, &from, nullptr),
        GEOMETRY_E_UNSUITABLE_ARGUMENTS);
    // The point nearest to (5, 5) is the top of the bow at (5, 3), so the distance is 2 and the
    // position along, given as a fraction, is 0.5.
    EXPECT_EQ(curve->QueryPointAndDistance(Extension::None, At(5, 5).Get(), VARIANT_TRUE, point.Get(), &along, &from,
                                           &answer),
              S_OK);
    EXPECT_NEAR(along, 0.5, 1e-14);
    EXPECT_NEAR(from, 2, 1e-14);

    // Having no inflection is not an error: the call succeeds and empties the point.
    EXPECT_EQ(curve->QueryInflectionPoint(point.Get()), S_OK);
    EXPECT_TRUE(IsEmpty(point->Position()));
    // This S shape is symmetrical about (5, 0), so its bend changes sides there.
    EXPECT_EQ(Create<BezierCurve>(Curve({0, 0}, {4, 6}, {6, -6}, {10, 0}))->QueryInflectionPoint(point.Get()), S_OK);
    EXPECT_LE(Distance(point->Position(), {5, 0}), 1e-14);
}

TEST(BezierCurve, FollowedByLines) {
    const auto curve = Create<BezierCurve>(kBow);
    // With a deviation of 0 the lines are limited only by their number, so exactly 4 are expected.
    // The bow turns through pi in all, so steps of 0.1 make about 31 lines, well above the least
    // of 25.
    const struct { int32_t most; double deviation; bool byAngle; int32_t least; } cases[] = {
        {4, 0, false, 4}, {1000, 0.001, false, 30}, {5, 0.001, false, 5}, {1000, 0.1, true, 25},
    };
    for (const auto& c : cases) {
        ThreadSettings::Current().densifyByAngle = c.byAngle;
        std::vector<ILine*> lines(c.most);
        int32_t count;
        EXPECT_EQ(curve->Densify(c.most, c.deviation, &count, lines.data()), S_OK);
        EXPECT_TRUE(count >= c.least && count <= c.most) << count;
        WKSPoint last = kBow.from;
        for (int32_t i = 0; i < count; ++i) {
            // Each line arrives with a reference that the caller owns. Adopt takes it over without
            // adding one.
            const auto line = ComPtr<ILine>::Adopt(lines[i]);
            // The lines must join exactly, without a tolerance, from one end of the curve to the
            // other.
            EXPECT_EQ(Own<Line>(line)->Core().from, last);
            last = Own<Line>(line)->Core().to;
        }
        EXPECT_EQ(last, kBow.to);
    }
    // A straight one turns nowhere, and still is one line.
    ILine* line;
    int32_t count;
    // The last case left densifying by angle switched on, which is the mode this check needs.
    EXPECT_EQ(Create<BezierCurve>(BezierCore::Straight({0, 0}, {9, 0}))->Densify(1, 0.1, &count, &line), S_OK);
    EXPECT_EQ(count, 1);
    line->Release();
    // The setting belongs to the thread and would otherwise carry over into later tests.
    ThreadSettings::Current().densifyByAngle = false;
}

TEST(BezierCurve, Records) {
    const auto curve = Create<BezierCurve>(kBow), copy = Create<BezierCurve>();
    uint8_t record[64];
    uint32_t size, kind = 1;
    EXPECT_EQ(curve->QueryCurveRecord(record, &size), S_OK);
    // Only the kind and the two controls are recorded: 4 + 2 * 16 bytes. The ends travel
    // separately, which is why reading takes them as arguments.
    EXPECT_EQ(size, 36u);
    EXPECT_EQ(copy->PutFromCurveRecord(&kBow.from, &kBow.to, nullptr, nullptr, nullptr, 0, record, &size), S_OK);
    EXPECT_EQ(copy->Core(), kBow);
    // Overwriting the leading kind must make the reader refuse the record.
    std::memcpy(record, &kind, sizeof kind);
    EXPECT_EQ(copy->PutFromCurveRecord(&kBow.from, &kBow.to, nullptr, nullptr, nullptr, 0, record, &size),
              GEOMETRY_E_WRONG_KIND);

    uint8_t* const buffer = record;
    uint8_t* given = buffer;
    EXPECT_EQ(curve->QueryWin32Shape(nullptr, nullptr, &size, &given, VARIANT_FALSE, nullptr), S_OK);
    // The kind, the number of points and then four pairs of coordinates, 40 bytes in all. Without
    // a display transformation the coordinates are just rounded.
    const std::array<int32_t, 10> expected{8, 4, 0, 0, 0, 4, 10, 4, 10, 0};
    EXPECT_TRUE(size == sizeof expected && std::memcmp(record, expected.data(), size) == 0);
    // All four points round to (0, 0), so nothing is written.
    EXPECT_EQ(Create<BezierCurve>(Curve({0, 0}, {0.1, 0.1}, {0.2, 0}, {0.3, 0}))
                  ->QueryWin32Shape(nullptr, nullptr, &size, &given, VARIANT_FALSE, nullptr),
              S_OK);
    EXPECT_EQ(size, 0u);
}

}  // namespace ZEPH
