/*
 * Drives circular arc objects through their interface methods and compares the core that results
 * with one built directly from centre, radius and angles. Most tests are tables whose rows each
 * get a fresh arc, so that no row depends on another and a failed call can be seen to leave its
 * arc as it was. The forms that are no real arc, namely a line, a point and an empty one, run
 * through nearly all of them, because the methods treat each differently. One test feeds in
 * extreme numbers and asks only for a usable state afterwards.
 */
#include "geometry/segments/CircularArc.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <random>
#include <vector>

#include "geometry/segments/Line.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Program.h"
#include "zeph/Transformations.h"

namespace ZEPH {

using std::numbers::pi;

// The pointer owns the point, so At(x, y).Get() as an argument lives until the call is over, but
// must not be kept beyond it.
static ComPtr<Point> At(double x, double y) { return Create<Point>(WKSPoint{x, y}); }

// Compares whole cores, so a wrong sweep shows even where both ends are right. The name tells
// which row of a table failed.
static void ExpectArc(const CircularArc& arc, const CircularArcCore& expected, const char* name) {
    Tolerances tolerances;
    tolerances.xy = 1e-12;
    const CircularArcCore& core = arc.Core();
    EXPECT_TRUE(core.Equals(expected, tolerances))
        << name << ": from " << core.from.x << ' ' << core.from.y << " to " << core.to.x << ' ' << core.to.y
        << ", sweep " << core.sweep << ", radius " << core.radius;
}

// The quarter of the circle about (0, 0) from (1, 0) to (0, 1).
static ComPtr<CircularArc> Quarter() { return Create<CircularArc>(ArcAbout({0, 0}, {1, 0}, {0, 1}, true, true)); }

TEST(CircularArc, PutCoordsOfArc) {
    // Both join the same two points about the same centre, so only the orientation decides between
    // them.
    const CircularArcCore quarter = ArcOfAngles({0, 0}, 1, 0, pi / 2), rest = ArcOfAngles({0, 0}, 1, 0, -3 * pi / 2);
    const struct {
        const char* name;
        WKSPoint center, from, to;
        // With half a circle neither way is shorter, and Minor is expected to run clockwise. Where
        // all three points coincide, the orientation still matters: CounterClockwise sweeps all
        // directions, Minor none. Without a centre, the ends are joined by a line.
        ArcOrientation orientation;
        CircularArcCore expected;
    } cases[] = {
        {"minor", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::Minor, quarter},
        {"major", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::Major, rest},
        {"clockwise", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::Clockwise, rest},
        {"counter-clockwise", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::CounterClockwise, quarter},
        {"half a circle", {0, 0}, {1, 0}, {-1, 0}, ArcOrientation::Minor, ArcOfAngles({0, 0}, 1, 0, -pi)},
        {"a centre close to the chord stays",
         {0, 0.001},
         {1, 0},
         {-1, 0},
         ArcOrientation::CounterClockwise,
         ArcOfAngles({0, 0.001}, std::hypot(1, 0.001), -std::atan(0.001), pi + 2 * std::atan(0.001))},
        {"a full circle", {0, 0}, {1, 0}, {1, 0}, ArcOrientation::CounterClockwise, ArcOfAngles({0, 0}, 1, 0, 2 * pi)},
        {"all directions", {3, 3}, {3, 3}, {3, 3}, ArcOrientation::CounterClockwise, PointArc({3, 3}, 0, 2 * pi)},
        {"a point", {3, 3}, {3, 3}, {3, 3}, ArcOrientation::Minor, PointArc({3, 3}, 0, 0)},
        {"a line", kEmptyPoint, {1, 0}, {0, 1}, ArcOrientation::Minor, StraightArc({1, 0}, {0, 1})},
    };
    for (const auto& c : cases) {
        const auto arc = Create<CircularArc>();
        EXPECT_EQ(arc->PutCoordsOfArc(Create<Point>(c.center).Get(), Create<Point>(c.from).Get(),
                                      Create<Point>(c.to).Get(), c.orientation),
                  S_OK);
        ExpectArc(*arc, c.expected, c.name);
    }
}

TEST(CircularArc, Properties) {
    const struct {
        const char* name;
        // A pointer to the setter lets one table cover them all, as they share a signature.
        HRESULT (CircularArc::*put)(double);
        double value;
        HRESULT result;
        // The end that is not set stays: moving the start to -pi/2 leaves the end at pi/2, a sweep
        // of pi. The direction stays too, so an end at -pi/2 is reached counter-clockwise, at 3
        // pi/2. The chord from (1, 0) to (0, 1) is sqrt(2) long, so a height of half that,
        // sqrt(0.5), makes half a circle about (0.5, 0.5). Where the result is an error, such as
        // for 7, which exceeds 2 pi, the quarter is expected unchanged.
        CircularArcCore expected;
    } cases[] = {
        {"radius", &CircularArc::PutRadius, 2, S_OK, ArcOfAngles({0, 0}, 2, 0, pi / 2)},
        {"no radius", &CircularArc::PutRadius, 0, S_OK, PointArc({0, 0}, 0, pi / 2)},
        {"from angle", &CircularArc::PutFromAngle, -pi / 2, S_OK, ArcOfAngles({0, 0}, 1, -pi / 2, pi)},
        {"to angle", &CircularArc::PutToAngle, -pi / 2, S_OK, ArcOfAngles({0, 0}, 1, 0, 3 * pi / 2)},
        {"endless angle", &CircularArc::PutToAngle, std::numeric_limits<double>::infinity(), GEOMETRY_E_INVALID_ANGLE,
         ArcOfAngles({0, 0}, 1, 0, pi / 2)},
        {"huge angle", &CircularArc::PutToAngle, 2e15 * pi, S_OK,
         ArcAbout({0, 0}, {1, 0}, {std::cos(2e15 * pi), std::sin(2e15 * pi)}, true, true)},
        {"central angle, whose sign does not count", &CircularArc::PutCentralAngle, -pi, S_OK,
         ArcOfAngles({0, 0}, 1, 0, pi)},
        {"a full turn", &CircularArc::PutCentralAngle, 2 * pi, S_OK, ArcOfAngles({0, 0}, 1, 0, 2 * pi)},
        {"more than a turn", &CircularArc::PutCentralAngle, 7, GEOMETRY_E_INVALID_ANGLE,
         ArcOfAngles({0, 0}, 1, 0, pi / 2)},
        {"chord height", &CircularArc::PutChordHeight, std::sqrt(0.5), S_OK,
         ArcOfAngles({0.5, 0.5}, std::sqrt(0.5), -pi / 4, pi)},
        {"to the other side", &CircularArc::PutChordHeight, -std::sqrt(0.5), S_OK,
         ArcOfAngles({0.5, 0.5}, std::sqrt(0.5), -pi / 4, -pi)},
        {"no height", &CircularArc::PutChordHeight, 0, S_OK, StraightArc({1, 0}, {0, 1})},
    };
    for (const auto& c : cases) {
        const auto arc = Quarter();
        EXPECT_EQ(((*arc).*c.put)(c.value), c.result) << c.name;
        ExpectArc(*arc, c.expected, c.name);
    }

    const auto arc = Quarter();
    double angle, height;
    arc->Complement();
    arc->GetCentralAngle(&angle);
    arc->GetChordHeight(&height);
    EXPECT_NEAR(angle, -3 * pi / 2, 1e-15);
    // The longer part reaches past the centre: the radius 1 plus the distance sqrt(0.5) from the
    // centre to the chord.
    EXPECT_NEAR(height, 1 + std::sqrt(0.5), 1e-15);
    // The complement runs clockwise between the same ends, so turning its direction gives the
    // quarter back.
    arc->PutIsCounterClockwise(VARIANT_TRUE);
    ExpectArc(*arc, Quarter()->Core(), "complemented twice");
}

TEST(CircularArc, WhatLinesAndEmptyArcsLack) {
    // A value that no getter would produce here, to show below that those without an answer leave
    // the number alone.
    double number = 7;
    VARIANT_BOOL answer;
    const auto line = Create<CircularArc>(StraightArc({0, 0}, {3, 4})), empty = Create<CircularArc>(),
               point = Create<CircularArc>(PointArc({1, 1}, 0, 1));
    // A line answers that the value is undefined, an empty arc that it is empty; callers can tell
    // these two apart.
    for (const auto get : {&CircularArc::GetRadius, &CircularArc::GetFromAngle, &CircularArc::GetCentralAngle}) {
        EXPECT_EQ(((*line).*get)(&number), GEOMETRY_S_UNDEFINED);
        EXPECT_EQ(((*empty).*get)(&number), GEOMETRY_E_EMPTY);
    }
    EXPECT_EQ(number, 7);
    EXPECT_EQ(line->Length(&number), S_OK);
    EXPECT_EQ(number, 5);
    EXPECT_EQ(line->Complement(), GEOMETRY_S_UNDEFINED);
    EXPECT_EQ(line->IsLine(&answer), S_OK);
    // The chord is 5 long, so 2.5 is the least radius that spans it, and the result is half a
    // circle.
    EXPECT_EQ(line->PutRadius(2.5), S_OK);  // bends it
    EXPECT_EQ(line->GetCentralAngle(&number), S_OK);
    // Near half a circle the angle changes with the square root of an error in the radius, so
    // rounding of 1e-16 may cost about 1e-8.
    EXPECT_NEAR(number, pi, 1e-7);
    EXPECT_EQ(point->QueryCurvature(0, VARIANT_TRUE, &number, nullptr), GEOMETRY_S_UNDEFINED);
    EXPECT_EQ(empty->PutFromPoint(At(1, 1).Get()), GEOMETRY_E_EMPTY);
    EXPECT_EQ(empty->Move(1, 1), GEOMETRY_E_EMPTY);
    // Both ends together are enough to fill an empty arc, whereas the single end above is refused.
    EXPECT_EQ(empty->PutEndPoints(At(0, 0).Get(), At(1, 1).Get()), S_OK);
    EXPECT_EQ(empty->IsLine(&answer), S_OK);
    EXPECT_EQ(empty->PutCoordsByAngle(At(0, 0).Get(), 0, 1, -1), GEOMETRY_S_UNSUITABLE_RADIUS);
    EXPECT_EQ(empty->IsEmpty(&answer), S_OK);
}

TEST(CircularArc, Positions) {
    const auto arc = Quarter(), full = Create<CircularArc>(ArcOfAngles({0, 0}, 1, 0, 2 * pi));
    const auto tangent = Create<Line>();
    // The quarter starts at (1, 0) heading up, so a distance of -1 along its extended tangent is
    // (1, -1). The tangent given there points on away from the arc, to (1, -2).
    EXPECT_EQ(arc->QueryTangent(ExtendTangentAtStart, -1, VARIANT_FALSE, 1, tangent.Get()), S_OK);
    const LineCore away = tangent->Core();
    EXPECT_LE(Distance(away.from, {1, -1}) + Distance(away.to, {1, -2}), 1e-15);
    EXPECT_EQ(arc->QueryNormal(ExtendTangentAtStart, -1, VARIANT_FALSE, 1, tangent.Get()), S_OK);
    EXPECT_LE(Distance(tangent->Core().to, {2, -1}), 1e-15);  // to the right of the way to the arc
    // A tangent of no length has no direction to show.
    EXPECT_EQ(arc->QueryTangent(0, 0, VARIANT_TRUE, 0, tangent.Get()), GEOMETRY_S_UNDEFINED);
    double curvature;
    const auto normal = Create<Line>();
    EXPECT_EQ(arc->QueryCurvature(1, VARIANT_TRUE, &curvature, normal.Get()), S_OK);
    EXPECT_EQ(curvature, 1);
    // The arc ends at (0, 1), and from there the normal reaches the centre: its length is the
    // radius.
    EXPECT_LE(Distance(normal->Core().to, {0, 0}), 1e-15);

    // An arc that is a point still has its tangents.
    const auto point = Create<Point>();
    // At angle 0 a counter-clockwise point arc heads up, so -2 along its tangent is (0, -2).
    // Without an extension the distance is held at the point itself.
    for (const auto& [extension, y] : {std::pair{ExtendNowhere, 0.0}, {ExtendTangentAtStart, -2.0}}) {
        EXPECT_EQ(Create<CircularArc>(PointArc({0, 0}, 0, 1))->QueryPoint(extension, -2, VARIANT_FALSE, point.Get()),
                  S_OK);
        EXPECT_LE(Distance(point->Position(), {0, y}), 1e-15);
    }

    // Both ends of a closed arc are found; from its centre, all between them is as near.
    const struct {
        double x;
        // The circle begins and ends at (1, 0). From (2, 0) that place is nearest and is found
        // twice, once for each end, while from (-2, 0) the single position (-1, 0) is nearest.
        int count;
        HRESULT isMarked;
    } cases[] = {{2, 2, S_FALSE}, {-2, 1, S_FALSE}, {0, 2, S_OK}};
    for (const auto& c : cases) {
        ComPtr<IEnumPointAndDistance> nearest;
        double distance;
        ASSERT_EQ(full->QueryPointsAndDistances(0, 1, At(c.x, 0).Get(), VARIANT_TRUE, &distance, nearest.Receive()),
                  S_OK);
        ComPtr<IPoint> position;
        int32_t part, segment;
        VARIANT_BOOL marked;
        int found = 0;
        while (nearest->Next(position.Receive(), &part, &segment) == S_OK) {
            const HRESULT isMarked = nearest->IsMarked(&marked);
            // The answer is taken from the return code, and only the first position may be marked.
            EXPECT_EQ(isMarked, found == 0 ? c.isMarked : S_FALSE) << c.x;
            ++found;
        }
        EXPECT_EQ(found, c.count);
    }
}

TEST(CircularArc, Densified) {
    constexpr double kDegree = pi / 180;
    const struct {
        const char* name;
        double sweep, deviation, tolerance;
        // At radius 100 a deviation of 1 allows turns of about 16.2 degrees, so 25 degrees would
        // take two lines, but the limit of ten degrees asks for three. A deviation of 0.001 gives
        // 48.8, rounded up to 49. With a tolerance of 1, each line must turn by at least 2
        // asin(sqrt(2) / 100), about 1.62 degrees, and only 15 of those fit.
        int32_t room, lines;
    } cases[] = {
        {"no line turns by more than ten degrees", 25 * kDegree, 1, kNoValue, 10, 3},
        {"no more than there is room for", 25 * kDegree, 1, kNoValue, 2, 2},
        {"a full circle, whose tolerance is tiny", 2 * pi, 0.1, kNoValue, 99, 71},
        {"finer than the tolerance", 25 * kDegree, 0.001, 0.01, 99, 49},
        {"but its ends keep apart", 25 * kDegree, 0.001, 1, 99, 15},
        {"a deviation beyond the radius", 5 * kDegree, 101, kNoValue, 99, 2},
    };
    for (const auto& c : cases) {
        // Has to be in force before Densify runs, which reads the tolerance from its scope; it
        // ends with the row.
        const ToleranceScope tolerances(c.tolerance);
        ILine* lines[99];
        int32_t count;
        const auto arc = Create<CircularArc>(ArcOfAngles({0, 0}, 100, 0, c.sweep));
        EXPECT_EQ(arc->Densify(c.room, c.deviation, &count, lines), S_OK);
        EXPECT_EQ(count, c.lines) << c.name;
        // Each line comes with a reference that belongs to the caller.
        for (int32_t i = 0; i < count; ++i) lines[i]->Release();
    }
}

TEST(CircularArc, Pieces) {
    const auto arc = Create<CircularArc>(ArcOfAngles({0, 0}, 100, 0, 25 * pi / 180));
    int32_t count;
    // These are vertices of lines that are equal parts of a full circle, so they differ from the
    // counts of Densify. For 1, the turn of 16.2 degrees becomes 360 / 22 = 16.4, which fits once
    // into 25, and two more make 3. Beyond the radius, the limit of ten degrees alone decides: it
    // fits twice, which gives 4.
    for (const auto& [deviation, expected] : {std::pair{1.0, 3}, {0.001, 50}, {1000.0, 4}}) {
        EXPECT_EQ(arc->ChordCountForDeviation(deviation, &count), S_OK);
        EXPECT_EQ(count, expected) << deviation;
    }
    EXPECT_EQ(arc->ChordCountForDeviation(0, &count), E_INVALIDARG);
    // An arc that hardly leaves its chord must still get an answer; only the return code matters
    // here.
    EXPECT_EQ(Create<CircularArc>(ArcOverChord({0, 0}, {1, 0}, 1e-17))->ChordCountForDeviation(1e-3, &count), S_OK);

    // From the top of a circle to the left: the pieces at its ends, then the lower half.
    ISegment* pieces[3];
    VARIANT_BOOL reversed[3];
    const auto circle = Create<CircularArc>(FullCircle({0, 0}, {0, 1}, true));
    ASSERT_EQ(circle->QueryMonotoneParts(&count, pieces, reversed), S_OK);
    ASSERT_EQ(count, 3);
    // All three run from left to right. The quarters at the top run from right to left along the
    // circle, so they come back turned round and marked as reversed; the lower half already runs
    // the right way. The middle piece is last because QueryMonotonePartsEx swaps the last two of
    // three.
    const CircularArcCore expected[] = {ArcOfAngles({0, 0}, 1, pi, -pi / 2), ArcOfAngles({0, 0}, 1, pi / 2, -pi / 2),
                                        ArcOfAngles({0, 0}, 1, pi, pi)};
    for (int i = 0; i < 3; ++i) {
        // Adopt takes over the reference that the call handed out, so the piece is released here.
        ExpectArc(*Own<CircularArc>(ComPtr<ISegment>::Adopt(pieces[i])), expected[i], "monotone");
        EXPECT_EQ(reversed[i], ToVariantBool(i < 2));
    }

    const auto straight = Create<CircularArc>(StraightArc({0, 0}, {2, 0}));
    ASSERT_EQ(straight->SplitDivideByLength(1, 1, VARIANT_FALSE, &count, pieces), S_OK);
    ASSERT_EQ(count, 2);
    // The pieces of a straight arc are lines, not arcs that happen to be straight.
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(Own<Line>(ComPtr<ISegment>::Adopt(pieces[i])));

    // A point shares out its angles, whatever the tolerance.
    const ToleranceScope tolerances(0.001);
    // The sweep of 2 is all that can be divided. A distance of 1 finds no position in a length of
    // zero and is refused, while the ratio 0.25 cuts at angle 0.5 and leaves 1.5.
    const auto point = Create<CircularArc>(PointArc({1, 1}, 0, 2));
    ComPtr<ISegment> first, second;
    EXPECT_EQ(point->SplitAtDistance(1, VARIANT_FALSE, first.Receive(), second.Receive()),
              GEOMETRY_E_UNSUITABLE_ARGUMENTS);
    ASSERT_EQ(point->SplitAtDistance(0.25, VARIANT_TRUE, first.Receive(), second.Receive()), S_OK);
    ExpectArc(*Own<CircularArc>(second), PointArc({1, 1}, 0.5, 1.5), "the rest of a point");
}

TEST(CircularArc, RunsAlongAnother) {
    // Takes the two end angles, whereas ArcOfAngles wants the first one and the sweep.
    const auto part = [](double from, double to) {
        return Create<CircularArc>(ArcOfAngles({0, 0}, 5, from, to - from));
    };
    const struct {
        const char* name;
        double from, to, otherFrom, otherTo;
        OverlapCase overlapCase;
        // The angles at which the two arcs together are cut, in order, so n of them stand for n -
        // 1 pieces. An arc from 1 to 4 and another from 0 to 3 give 0, 1, 3, 4: the other alone,
        // both, the first alone. Arcs of the same extent list none, and the loop below then
        // expects no piece.
        std::vector<double> cuts;
    } cases[] = {
        {"the same", 0, 3, 0, 3, OverlapCase::SameExtent, {}},
        {"within the other", 1, 2, 0, 3, OverlapCase::WithinOther, {0, 1, 2, 3}},
        {"beyond the other", 1, 4, 0, 3, OverlapCase::BeyondOther, {0, 1, 3, 4}},
        {"the end of the other", 1, 3, 0, 3, OverlapCase::CommonEnd, {0, 1, 3}},
        {"the start of most of the circle", 0, 1, 0, 5.5, OverlapCase::CommonStartOtherLonger, {0, 1, 5.5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ISegment* pieces[3];
        OverlapCase overlapCase{};
        ASSERT_EQ(part(c.from, c.to)->MergeCollinear(part(c.otherFrom, c.otherTo).Get(), nullptr, pieces, &overlapCase),
                  S_OK);
        EXPECT_EQ(overlapCase, c.overlapCase);
        for (size_t i = 1; i < c.cuts.size(); ++i) {
            const auto piece = ComPtr<ISegment>::Adopt(pieces[i - 1]);
            ExpectArc(*Own<CircularArc>(piece), part(c.cuts[i - 1], c.cuts[i])->Core(), c.name);
        }
    }
}

TEST(CircularArc, Constructions) {
    // These own what the raw pointers below refer to, and the rows capture those by reference, so
    // all of them must outlive the table.
    const auto start = At(0, 0), end = At(10, 0), above = At(0, 5), top = At(5, 5), far = At(0, 10);
    // The level line ends at (0, 0) heading right, where the upright one starts. An arc that runs
    // on from it to the left therefore has its centre straight above, at (0, radius).
    const auto level = Create<Line>(LineCore{{-5, 0}, {0, 0}}), parallel = Create<Line>(LineCore{{0, 4}, {9, 4}}),
               upright = Create<Line>(LineCore{{0, 0}, {0, 9}});
    IPoint *const p = start.Get(), *const q = end.Get(), *const c = above.Get();
    ISegment* const s = level.Get();
    constexpr VARIANT_BOOL yes = VARIANT_TRUE, no = VARIANT_FALSE;
    constexpr HRESULT kDoNotFit = GEOMETRY_E_UNSUITABLE_ARGUMENTS;
    using Arc = CircularArc;
    const struct {
        const char* name;
        // Each construction takes other arguments, so a row holds the whole call and is handed
        // only the arc.
        std::function<HRESULT(Arc&)> construct;
        HRESULT result;
        // Stays empty where the call fails. Many rows rest on a chord of 10 being the diameter at
        // radius 5: half the circle is 5 pi long, a radius of 4 cannot span the chord, and a
        // length of 9 is shorter than it.
        CircularArcCore expected;
        // clang-format off
    } cases[] = {
        {"ends and radius", [&](Arc& a) { return a.ConstructFromEndsAndRadius(p, q, yes, 5, yes); }, S_OK,
         ArcOfAngles({5, 0}, 5, pi, pi)},
        {"half a circle whose ends were rounded",
         [&](Arc& a) {
             // Half the chord is 1, so this radius is too small by 3e-9. Near 1e6 neighbouring
             // doubles are about 1.2e-10 apart, and ends that were rounded may well miss by that
             // much, so it counts as half a circle. The radius of 4 in the next row does not.
             return a.ConstructFromEndsAndRadius(At(1e6, 0).Get(), At(1e6 + 2, 0).Get(), yes, 1 - 3e-9, yes);
         },
         S_OK, ArcOfAngles({1e6 + 1, 0}, 1, pi, pi)},
        {"too small a radius", [&](Arc& a) { return a.ConstructFromEndsAndRadius(p, q, yes, 4, yes); }, kDoNotFit, {}},
        {"ends and length", [&](Arc& a) { return a.ConstructFromEndsAndLength(p, q, no, 5 * pi); }, S_OK,
         ArcOfAngles({5, 0}, 5, pi, -pi)},
        {"too short a length", [&](Arc& a) { return a.ConstructFromEndsAndLength(p, q, no, 9); }, kDoNotFit, {}},
        {"ends and height", [&](Arc& a) { return a.ConstructFromEndsAndChordHeight(p, q, no, 5); }, S_OK,
         ArcOfAngles({5, 0}, 5, pi, -pi)},

        {"no length between no ends", [&](Arc& a) { return a.ConstructFromEndsAndLength(p, p, no, 0); }, S_OK,
         StraightArc({0, 0}, {0, 0})},

        {"centre and chord", [&](Arc& a) { return a.ConstructFromCenterStartAndChord(c, p, yes, 10); }, S_OK,
         ArcOfAngles({0, 5}, 5, -pi / 2, pi)},
        {"almost a diameter", [&](Arc& a) { return a.ConstructFromCenterStartAndChord(c, p, yes, 10 - 1e-12); },
         S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, pi)},
        {"too long a chord", [&](Arc& a) { return a.ConstructFromCenterStartAndChord(c, p, yes, 10.1); },
         GEOMETRY_E_UNSUITABLE_CHORD, {}},
        {"the longer way", [&](Arc& a) { return a.ConstructFromCenterStartChordMinor(c, p, no, std::sqrt(50.0), no); },
         S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, -3 * pi / 2)},
        {"all the way", [&](Arc& a) { return a.ConstructFromCenterStartAndLength(c, p, yes, 10 * pi); }, S_OK,
         ArcOfAngles({0, 5}, 5, -pi / 2, 2 * pi)},
        {"all the way, where a radius has few digits",
         [&](Arc& a) {
             // The radius is 1e-5, found as the difference of numbers near 100, which leaves it
             // about nine digits. The length then makes a turn slightly off 2 pi, and must still
             // close the circle rather than fail or leave a gap.
             return a.ConstructFromCenterStartAndLength(At(100, 0).Get(), At(100.00001, 0).Get(), yes, 2e-5 * pi);
         },
         S_OK, FullCircle({100, 0}, {100.00001, 0}, true)},

        {"on from a line", [&](Arc& a) { return a.ConstructTangentRadiusLength(s, no, yes, 5, 5 * pi / 2); }, S_OK,
         ArcOfAngles({0, 5}, 5, -pi / 2, pi / 2)},
        {"up to a line", [&](Arc& a) { return a.ConstructTangentRadiusAngle(s, yes, no, 5, pi / 2); }, S_OK,
         ArcOfAngles({-5, -5}, 5, pi, -pi / 2)},
        {"straight up to a line", [&](Arc& a) { return a.ConstructTangentChordLength(s, yes, yes, 3, 3); }, S_OK,
         StraightArc({-8, 0}, {-5, 0})},
        {"on to a point", [&](Arc& a) { return a.ConstructTangentThroughPoint(s, no, far.Get()); }, S_OK,
         ArcOfAngles({0, 5}, 5, -pi / 2, pi)},

        {"in a direction", [&](Arc& a) { return a.ConstructChordDirectionChordLength(p, 0, yes, 10, 5 * pi); }, S_OK,
         ArcOfAngles({5, 0}, 5, pi, pi)},
        {"a full circle", [&](Arc& a) { return a.ConstructChordDirectionRadiusAngle(p, 0, yes, 5, 2 * pi); }, S_OK,
         ArcOfAngles({0, -5}, 5, pi / 2, 2 * pi)},
        {"no radius", [&](Arc& a) { return a.ConstructChordDirectionRadiusAngle(p, 0, yes, 0, 1); }, S_OK,
         PointArc({0, 0}, 0, 2 * pi)},
        {"that has no chord", [&](Arc& a) { return a.ConstructChordDirectionAngleChord(p, 0, yes, 2 * pi, 5); },
         GEOMETRY_E_INVALID_ANGLE, {}},

        {"three points", [&](Arc& a) { return a.ConstructThroughThreePoints(p, top.Get(), q, no); }, S_OK,
         ArcOfAngles({5, 0}, 5, pi, -pi)},
        {"two points", [&](Arc& a) { return a.ConstructThroughThreePoints(p, q, p, no); }, S_OK,
         ArcOfAngles({5, 0}, 5, pi, -2 * pi)},
        {"a fillet", [&](Arc& a) { return a.ConstructFilletWithRadius(s, upright.Get(), 2, nullptr); }, S_OK,
         ArcOfAngles({-2, 2}, 2, -pi / 2, pi / 2)},
        {"none between parallels", [&](Arc& a) { return a.ConstructFilletWithRadius(s, parallel.Get(), 2, c); },
         GEOMETRY_E_NO_FILLET, {}},
    };
    // clang-format on
    for (const auto& row : cases) {
        const auto arc = Create<CircularArc>();
        EXPECT_EQ(row.construct(*arc), row.result) << row.name;
        if (Succeeded(row.result)) {
            ExpectArc(*arc, row.expected, row.name);
            continue;
        }
        // A failed construction must not leave half an arc behind.
        EXPECT_TRUE(arc->Core().IsEmpty()) << row.name;
        // A text with this beginning counts as having no words of its own, so each error that a
        // row provokes needs a message that says more.
        EXPECT_FALSE(WhatFailed(row.result).starts_with("The call failed")) << row.name << " fails without words";
    }
}

TEST(CircularArc, ValuesFollowTheirPoints) {
    const auto from = At(0, 0), to = At(10, 0);
    from->PutZ(1);
    to->PutZ(2);
    const auto arc = Create<CircularArc>();
    // Set before the construction, so that the arc carries Z when it takes its ends from the two
    // points.
    arc->PutAttributeAwareness(kVertexZ);
    arc->ConstructFromEndsAndRadius(from.Get(), to.Get(), VARIANT_TRUE, 5, VARIANT_TRUE);
    // Cuts the half circle to a quarter, so the new end lies midway between Z 1 and 2.
    arc->PutToAngle(-pi / 2);
    double fromZ, toZ;
    arc->QueryZs(&fromZ, &toZ);
    EXPECT_EQ(fromZ, 1);
    EXPECT_NEAR(toZ, 1.5, 1e-12);
    // Turning the arc round swaps the values along with the ends, so 1 is now at its end.
    arc->ReverseOrientation();
    arc->QueryZs(&fromZ, &toZ);
    EXPECT_EQ(toZ, 1);

    // A fillet takes them from where it touches, also beyond the end of a line.
    const auto level = Create<Line>(LineCore{{10, 0}, {5, 0}}), upright = Create<Line>(LineCore{{0, 0}, {0, 10}});
    // Z equals x along the level line, and 20 + y along the upright one. The fillet of radius 2
    // touches at (2, 0), which is 3 beyond the end of the level line, and at (0, 2), so 2 and 22
    // show that values run on past an end.
    level->PutZs(10, 5);
    upright->PutZs(20, 30);
    upright->PutAttributeAwareness(kVertexZ);
    ASSERT_EQ(arc->ConstructFilletWithRadius(level.Get(), upright.Get(), 2, nullptr), S_OK);
    arc->QueryZs(&fromZ, &toZ);
    EXPECT_NEAR(fromZ, 2, 1e-12);
    EXPECT_NEAR(toZ, 22, 1e-12);
}

// Far out, a tangent of unit length would tell its direction to nine digits only.
TEST(CircularArc, RunsOnFromASegmentFarOut) {
    const WKSPoint end{4.5e6, 5.5e6};
    // A 3-4-5 triangle gives the direction (0.6, 0.8). Half a turn to the left at radius 5000 ends
    // 10000 away at right angles to it, which is (-8000, 6000).
    const auto line = Create<Line>(LineCore{end - WKSPoint{3000, 4000}, end});
    const auto arc = Create<CircularArc>();
    ASSERT_EQ(arc->ConstructTangentRadiusAngle(line.Get(), VARIANT_FALSE, VARIANT_TRUE, 5000, pi), S_OK);
    // A direction good to nine digits only would put the far end off by about 1e-5, a thousand
    // times this bound.
    EXPECT_LE(Distance(arc->Core().to, end + WKSPoint{-8000, 6000}), 1e-8);
}

TEST(CircularArc, Transformed) {
    // A mirror turns the direction round: the quarter from 0 to pi/2 becomes one from pi back to
    // pi/2. The closed circle must reverse as well, though its ends alone cannot tell. A point
    // moves, but keeps its angles.
    const CircularArcCore cases[][2] = {
        {ArcOfAngles({0, 0}, 1, 0, pi / 2), ArcOfAngles({0, 0}, 1, pi, -pi / 2)},
        {ArcOfAngles({3, 0}, 1, 0, 2 * pi), ArcOfAngles({-3, 0}, 1, pi, -2 * pi)},
        {StraightArc({1, 2}, {3, 4}), StraightArc({-1, 2}, {-3, 4})},
        {PointArc({1, 2}, 0, 1), PointArc({-1, 2}, 0, 1)},
    };
    for (const auto& [before, after] : cases) {
        const auto mirror = CreateObject<IAffineTransformation2D>(CLSID_AffineTransformation2D);
        mirror->Scale(-1, 1);
        const auto arc = Create<CircularArc>(before);
        EXPECT_EQ(arc->Transform(TransformDirection::Forward, mirror.Get()), S_OK);
        ExpectArc(*arc, after, "transformed");
    }
}

// Whatever the numbers, an arc ends up empty or somewhere.
TEST(CircularArc, SurvivesAnyNumbers) {
    constexpr double kWild[] = {0, 1, -1, 1e-300, 1e9, 1e300, INFINITY, -INFINITY, kNoValue};
    // A fixed seed repeats the same rounds, so a failure can be found again.
    std::mt19937 random(1);
    const auto wild = [&] { return kWild[random() % std::size(kWild)]; };
    for (int round = 0; round < 20000; ++round) {
        const auto arc = random() % 2 ? Quarter() : Create<CircularArc>(StraightArc({0, 0}, {1, 1}));
        const auto line = Create<Line>(LineCore{{wild(), wild()}, {wild(), wild()}});
        const auto p = At(wild(), wild()), q = At(wild(), wild()), r = At(wild(), wild());
        const VARIANT_BOOL left = ToVariantBool(random() % 2), minor = ToVariantBool(random() % 2);
        // The second measure comes after the first, so the two always differ: i is 0 to 3 and k is
        // i + 1 to 4. With i = 3, only 4 is left for k.
        const int i = random() % 4, k = i + 1 + random() % (4 - i);
        const Measured first{CurveMeasure(i), wild()}, second{CurveMeasure(k), wild()};
        // The return codes are ignored on purpose, as most of these numbers deserve an error. What
        // counts is the state of the arc afterwards.
        switch (round % 12) {
            case 0: arc->PositionBetween(p.Get(), q.Get(), left, first, minor); break;
            case 1: arc->PositionAbout(p.Get(), q.Get(), left, second, minor); break;
            case 2: arc->PositionAlong(line.Get(), minor, left, first, second, VARIANT_TRUE); break;
            case 3: arc->PositionTowards(p.Get(), wild(), left, first, second, VARIANT_TRUE); break;
            case 4: arc->PutCoordsOfArc(p.Get(), q.Get(), r.Get(), ArcOrientation(random() % 5)); break;
            case 5: arc->PutCoordsByAngle(p.Get(), wild(), wild(), wild()); break;
            case 6:
                arc->PutFromAngle(wild());
                arc->PutCentralAngle(wild());
                break;
            case 7:
                arc->PutRadius(wild());
                arc->PutChordHeight(wild());
                break;
            case 8:
                arc->PutFromPoint(p.Get());
                arc->PutEndPoints(q.Get(), p.Get());
                break;
            case 9: arc->ConstructThroughThreePoints(p.Get(), q.Get(), r.Get(), left); break;
            case 10: arc->ConstructTangentThroughPoint(line.Get(), left, p.Get()); break;
            case 11: arc->ConstructFilletWithRadius(line.Get(), Quarter().Get(), wild(), p.Get()); break;
        }
        const CircularArcCore& core = arc->Core();
        // The sum is finite only if both coordinates are, for infinities of opposite sign add up
        // to no number. The message names the case of the switch.
        EXPECT_TRUE(core.IsEmpty() || std::isfinite(core.PointAt(0.3).x + core.PointAt(0.3).y)) << round % 12;
        int32_t count = 5;
        // Room for as many lines as the call to Densify below may give.
        ILine* lines[5];
        arc->ChordCountForDeviation(wild(), &count);
        arc->Densify(5, wild(), &count, lines);
        for (int32_t n = 0; n < count; ++n) lines[n]->Release();
    }
}

TEST(CircularArc, Drawing) {
    const struct {
        const char* name;
        CircularArcCore arc;
        // The first number is the kind of record: 7 for a counter-clockwise pie, 6 for a clockwise
        // one. A pie goes on with two corners of the square about the circle, then the start and
        // the end: about (50, 50) at radius 20 these are (30, 70), (70, 30), (70, 50), (50, 70).
        // The circle of radius 0.4 shrinks to one pixel but is still drawn, as it is not minor. In
        // the line, halves round away from zero and 1e20 is held at the largest integer.
        std::vector<int32_t> record;
    } cases[] = {
        {"an arc", ArcOfAngles({50, 50}, 20, 0, pi / 2), {7, 30, 70, 70, 30, 70, 50, 50, 70}},
        {"a full circle", ArcOfAngles({50, 50}, 0.4, 0, -2 * pi), {6, 50, 50, 50, 50, 50, 50, 50, 50}},
        {"nothing to see", ArcOfAngles({50, 50}, 0.3, 0, 1), {}},
        {"so flat that it is a line", ArcOverChord({0, 0}, {5, 0}, 0.2), {2, 2, 0, 0, 5, 0}},
        {"a line", StraightArc({0.5, 0}, {-3.5, 1e20}), {2, 2, 1, 0, -4, INT32_MAX}},
        {"a point", PointArc({1, 1}, 0, 1), {}},
    };
    for (const auto& c : cases) {
        // Nine numbers hold the longest record, a pie: its kind and four points.
        int32_t record[9] = {};
        auto* buffer = reinterpret_cast<uint8_t*>(record);
        uint32_t size = sizeof record;
        EXPECT_EQ(Create<CircularArc>(c.arc)->QueryWin32Shape(nullptr, nullptr, &size, &buffer, VARIANT_FALSE, nullptr),
                  S_OK);
        // The size comes back in bytes, and as 0 where nothing is drawn, which makes an empty
        // list.
        EXPECT_EQ(std::vector<int32_t>(record, record + size / 4), c.record) << c.name;
    }
}

}  // namespace ZEPH
