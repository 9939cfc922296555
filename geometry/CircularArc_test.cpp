/*
 * Checks circular arcs through their public calls, mostly by comparing the core that results with
 * one built directly from angles, a chord or a point. Many tests are tables: a row gives the
 * input, the expected HRESULT and the expected core, and the loop makes a fresh arc for it, so
 * that no row depends on an earlier one. The remaining tests run a sequence on one arc, where the
 * order of the calls matters. Objects that come back as raw interface pointers are released or
 * adopted by the test that asked for them.
 */
#include "geometry/CircularArc.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "geometry/Line.h"
#include "platform/com/Holders.h"
#include "zeph/Transformations.h"

namespace ZEPH {

using std::numbers::pi;
using Form = CircularArcCore::Form;

// Used inline as At(x, y).Get(): the temporary holder lives until the end of the full expression,
// so the raw pointer is valid for the whole call but must not be kept after it.
static ComPtr<Point> At(double x, double y) { return Create<Point>(WKSPoint{x, y}); }

// Only the xy tolerance is tightened; the others keep their defaults. The name says which row of a
// table failed, since the loops run on after a mismatch.
static void ExpectArc(const CircularArc& arc, const CircularArcCore& expected, const char* name) {
    Tolerances tolerances;
    tolerances.xy = 1e-12;
    const CircularArcCore& core = arc.Core();
    EXPECT_TRUE(core.Equals(expected, tolerances)) << name << ": from " << core.from.x << ' ' << core.from.y << " to " << core.to.x << ' '
                                                   << core.to.y << ", sweep " << core.sweep << ", radius " << core.radius;
}

// The quarter of the circle about (0, 0) from (1, 0) to (0, 1).
static ComPtr<CircularArc> Quarter() { return Create<CircularArc>(ArcAbout({0, 0}, {1, 0}, {0, 1}, true, true)); }

TEST(CircularArc, PutCoordsOfArc) {
    // Both run from (1, 0) to (0, 1) on the unit circle: one turns a quarter to the left, the
    // other three quarters to the right. Their sweeps differ by exactly one full turn.
    const CircularArcCore quarter = ArcOfAngles({0, 0}, 1, 0, pi / 2), rest = ArcOfAngles({0, 0}, 1, 0, -3 * pi / 2);
    // The ends alone do not fix the arc, so the rows pin down the ties. Half a circle has no minor
    // side, and Minor then goes clockwise, with sweep -pi. Equal ends mean a full turn for
    // CounterClockwise, but no sweep for Minor at a point. An empty centre gives the straight line
    // between the ends.
    const struct { const char* name; WKSPoint center, from, to; ArcOrientation orientation; CircularArcCore expected; } cases[] = {
        {"minor", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::Minor, quarter},
        {"major", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::Major, rest},
        {"clockwise", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::Clockwise, rest},
        {"counter-clockwise", {0, 0}, {1, 0}, {0, 1}, ArcOrientation::CounterClockwise, quarter},
        {"half a circle", {0, 0}, {1, 0}, {-1, 0}, ArcOrientation::Minor, ArcOfAngles({0, 0}, 1, 0, -pi)},
        {"a full circle", {0, 0}, {1, 0}, {1, 0}, ArcOrientation::CounterClockwise, ArcOfAngles({0, 0}, 1, 0, 2 * pi)},
        {"a point with all directions", {3, 3}, {3, 3}, {3, 3}, ArcOrientation::CounterClockwise, PointArc({3, 3}, 0, 2 * pi)},
        {"a point", {3, 3}, {3, 3}, {3, 3}, ArcOrientation::Minor, PointArc({3, 3}, 0, 0)},
        {"a line", kEmptyPoint, {1, 0}, {0, 1}, ArcOrientation::Minor, StraightArc({1, 0}, {0, 1})},
    };
    for (const auto& c : cases) {
        const auto arc = Create<CircularArc>();
        EXPECT_EQ(arc->PutCoordsOfArc(Create<Point>(c.center).Get(), Create<Point>(c.from).Get(), Create<Point>(c.to).Get(), c.orientation), S_OK);
        ExpectArc(*arc, c.expected, c.name);
    }
}

TEST(CircularArc, Properties) {
    // Each row changes one property of the quarter arc. The direction survives new angles: moving
    // the end to -pi/2 gives a sweep of 3 pi/2, not -pi/2. A refused value, such as 7, which
    // exceeds 2 pi (about 6.28), must leave the arc as it was. For the chord height, the chord
    // from (1, 0) to (0, 1) is sqrt(2) long, so a height of half of that, sqrt(0.5), makes a
    // semicircle about its middle, (0.5, 0.5).
    const struct { const char* name; HRESULT (CircularArc::*put)(double); double value; HRESULT result; CircularArcCore expected; } cases[] = {
        {"radius", &CircularArc::PutRadius, 2, S_OK, ArcOfAngles({0, 0}, 2, 0, pi / 2)},
        {"no radius", &CircularArc::PutRadius, 0, S_OK, PointArc({0, 0}, 0, pi / 2)},
        {"from angle", &CircularArc::PutFromAngle, -pi / 2, S_OK, ArcOfAngles({0, 0}, 1, -pi / 2, pi)},
        {"to angle", &CircularArc::PutToAngle, -pi / 2, S_OK, ArcOfAngles({0, 0}, 1, 0, 3 * pi / 2)},
        {"endless angle", &CircularArc::PutToAngle, std::numeric_limits<double>::infinity(), GEOMETRY_E_INVALID_ANGLE,
         ArcOfAngles({0, 0}, 1, 0, pi / 2)},
        {"huge angle", &CircularArc::PutToAngle, 2e15 * pi, S_OK, ArcAbout({0, 0}, {1, 0}, {std::cos(2e15 * pi), std::sin(2e15 * pi)}, true, true)},
        {"central angle, whose sign does not count", &CircularArc::PutCentralAngle, -pi, S_OK, ArcOfAngles({0, 0}, 1, 0, pi)},
        {"a full turn", &CircularArc::PutCentralAngle, 2 * pi, S_OK, ArcOfAngles({0, 0}, 1, 0, 2 * pi)},
        {"more than a turn", &CircularArc::PutCentralAngle, 7, GEOMETRY_E_INVALID_ANGLE, ArcOfAngles({0, 0}, 1, 0, pi / 2)},
        {"chord height", &CircularArc::PutChordHeight, std::sqrt(0.5), S_OK, ArcOfAngles({0.5, 0.5}, std::sqrt(0.5), -pi / 4, pi)},
        {"to the other side", &CircularArc::PutChordHeight, -std::sqrt(0.5), S_OK, ArcOfAngles({0.5, 0.5}, std::sqrt(0.5), -pi / 4, -pi)},
        {"no height", &CircularArc::PutChordHeight, 0, S_OK, StraightArc({1, 0}, {0, 1})},
    };
    for (const auto& c : cases) {
        const auto arc = Quarter();
        // The member pointer lets one loop call different setters, which all share the signature
        // HRESULT (double).
        EXPECT_EQ(((*arc).*c.put)(c.value), c.result) << c.name;
        ExpectArc(*arc, c.expected, c.name);
    }

    const auto arc = Quarter();
    double angle, height;
    // The complement keeps the ends and goes the other way round: pi/2 - 2 pi = -3 pi/2. Its
    // height is measured from the chord across the centre to the far side, so it is the radius 1
    // plus the centre's distance sqrt(0.5) from the chord.
    arc->Complement();
    arc->GetCentralAngle(&angle);
    arc->GetChordHeight(&height);
    EXPECT_NEAR(angle, -3 * pi / 2, 1e-15);
    EXPECT_NEAR(height, 1 + std::sqrt(0.5), 1e-15);
    // Asking a clockwise arc to be counter-clockwise takes the other way between the same ends,
    // which brings back the original quarter.
    arc->PutIsCounterClockwise(VARIANT_TRUE);
    ExpectArc(*arc, Quarter()->Core(), "complemented twice");
}

TEST(CircularArc, WhatLinesAndEmptyArcsLack) {
    // The 7 is a marker: a getter that has no answer must leave the output untouched, which is
    // checked after all six calls.
    double number = 7;
    VARIANT_BOOL answer;
    const auto line = Create<CircularArc>(StraightArc({0, 0}, {3, 4})), empty = Create<CircularArc>(), point = Create<CircularArc>(PointArc({1, 1}, 0, 1));
    for (const auto get : {&CircularArc::GetRadius, &CircularArc::GetFromAngle, &CircularArc::GetCentralAngle}) {
        EXPECT_EQ(((*line).*get)(&number), GEOMETRY_S_UNDEFINED);
        EXPECT_EQ(((*empty).*get)(&number), GEOMETRY_E_EMPTY);
    }
    EXPECT_EQ(number, 7);
    EXPECT_EQ(line->Length(&number), S_OK);
    // The line from (0, 0) to (3, 4) has length 5, so unlike the getters above, Length does answer
    // for a straight arc.
    EXPECT_EQ(number, 5);
    EXPECT_EQ(line->Complement(), GEOMETRY_S_UNDEFINED);
    EXPECT_EQ(line->IsLine(&answer), S_OK);
    // The radius is half of the chord of 5, the smallest that can span it, so the line becomes a
    // semicircle.
    EXPECT_EQ(line->PutRadius(2.5), S_OK);                     // bends it
    EXPECT_EQ(line->GetCentralAngle(&number), S_OK);
    // The tolerance is loose on purpose. Near a semicircle the angle changes very steeply with the
    // ratio of chord to radius, so a rounding error near 1e-16 in the ratio can move the angle by
    // about 1e-8.
    EXPECT_NEAR(number, pi, 1e-7);
    EXPECT_EQ(point->QueryCurvature(0, VARIANT_TRUE, &number, nullptr), GEOMETRY_S_UNDEFINED);
    EXPECT_EQ(empty->PutFromPoint(At(1, 1).Get()), GEOMETRY_E_EMPTY);
    EXPECT_EQ(empty->Move(1, 1), GEOMETRY_E_EMPTY);
    // One new end is not enough for an empty arc, but two are. The checks that expect
    // GEOMETRY_E_EMPTY have to come before this call.
    EXPECT_EQ(empty->PutEndPoints(At(0, 0).Get(), At(1, 1).Get()), S_OK);
    EXPECT_EQ(empty->IsLine(&answer), S_OK);
    EXPECT_EQ(empty->PutCoordsByAngle(At(0, 0).Get(), 0, 1, -1), GEOMETRY_S_UNSUITABLE_RADIUS);
    EXPECT_EQ(empty->IsEmpty(&answer), S_OK);
}

TEST(CircularArc, Places) {
    const auto arc = Quarter(), full = Create<CircularArc>(ArcOfAngles({0, 0}, 1, 0, 2 * pi));
    const auto tangent = Create<Line>();
    // The arc starts at (1, 0) heading up, so a place one unit before the start is (1, -1). The
    // tangent there points down to (1, -2), against the direction of the arc.
    EXPECT_EQ(arc->QueryTangent(Extension::TangentAtStart, -1, VARIANT_FALSE, 1, tangent.Get()), S_OK);
    EXPECT_LE(Distance(tangent->Core().from, {1, -1}) + Distance(tangent->Core().to, {1, -2}), 1e-15);       // away from the arc
    // A tangent of length 0 has no direction and is reported as undefined.
    EXPECT_EQ(arc->QueryTangent(0, 0, VARIANT_TRUE, 0, tangent.Get()), GEOMETRY_S_UNDEFINED);
    double curvature;
    const auto normal = Create<Line>();
    // At the end (0, 1) of the unit circle the curvature is 1, and the normal of the same length
    // as the radius reaches the centre.
    EXPECT_EQ(arc->QueryCurvature(1, VARIANT_TRUE, &curvature, normal.Get()), S_OK);
    EXPECT_EQ(curvature, 1);
    EXPECT_LE(Distance(normal->Core().to, {0, 0}), 1e-15);

    // Both ends of a closed arc are found.
    for (const auto& [x, count] : {std::pair{2.0, 2}, {-2.0, 1}}) {
        // The full circle starts and ends at (1, 0). Seen from (2, 0), that is the nearest point
        // and counts twice, once for each end; from (-2, 0) the nearest is (-1, 0), inside the
        // arc, and counts once. The holder starts empty for each row, and the while loop tests it
        // before use.
        ComPtr<IEnumPointAndDistance> nearest;
        double distance;
        int found = 0;
        EXPECT_EQ(full->QueryPointsAndDistances(0, -1, At(x, 0).Get(), VARIANT_TRUE, &distance, nearest.Receive()), S_OK);
        ComPtr<IPoint> point;
        int32_t part, segment;
        while (nearest && nearest->Next(point.Receive(), &part, &segment) == S_OK) ++found;
        EXPECT_EQ(found, count);
    }
}

TEST(CircularArc, Pieces) {
    const auto arc = Create<CircularArc>(ArcOfAngles({0, 0}, 100, 0, 25 * pi / 180));
    ILine* lines[10];
    int32_t count;
    // The limit on the number of lines wins over the limit on the turn: 25 degrees need three
    // lines, but with at most two allowed, each turns by 12.5 degrees.
    for (const auto& [most, expected] : {std::pair{10, 3}, {2, 2}}) {           // no line turns by more than ten degrees
        EXPECT_EQ(arc->Densify(most, 1, &count, lines), S_OK);
        // A fatal assertion, because the loop below would otherwise release pointers that were
        // never filled in.
        ASSERT_EQ(count, expected);
        for (int32_t i = 0; i < count; ++i) lines[i]->Release();
    }
    // The count does not simply fall as the deviation grows: 1000, ten times the radius, gives 4
    // chords where 1 gives 3. Each row therefore states its exact count.
    for (const auto& [deviation, expected] : {std::pair{1.0, 3}, {0.001, 50}, {1000.0, 4}}) {
        EXPECT_EQ(arc->ChordCountForDeviation(deviation, &count), S_OK);
        EXPECT_EQ(count, expected) << deviation;
    }
    EXPECT_EQ(arc->ChordCountForDeviation(0, &count), E_INVALIDARG);
    // An arc this close to straight has an enormous radius, beside which the deviation vanishes in
    // rounding. Only success is asked for here, not a particular count.
    EXPECT_EQ(Create<CircularArc>(ArcOverChord({0, 0}, {1, 0}, 1e-17))->ChordCountForDeviation(1e-3, &count), S_OK);

    // Pieces share their ends bit for bit, and the last one ends where the arc does.
    ISegment* pieces[8];
    // Goes in as the room in the array and comes out as the number of pieces.
    count = 8;
    // The first cut is at a tenth of the arc and the next ones follow at every three tenths: 0.1,
    // 0.4, 0.7 and then the end. Rounding at that last place must not produce a fifth sliver.
    ASSERT_EQ(arc->SplitDivideByLength(0.1, 0.3, VARIANT_TRUE, &count, pieces), S_OK);
    ASSERT_EQ(count, 4);
    WKSPoint last = arc->Core().from;
    double length = 0;
    for (int32_t i = 0; i < count; ++i) {
        // Adopt takes over the reference that the call handed out, so each piece is released at
        // the end of its turn.
        const auto piece = ComPtr<ISegment>::Adopt(pieces[i]);
        const CircularArcCore& core = Own<CircularArc>(piece)->Core();
        EXPECT_EQ(core.from, last);
        last = core.to;
        length += core.Length();
    }
    EXPECT_EQ(last, arc->Core().to);
    EXPECT_NEAR(length, arc->Core().Length(), 1e-12);
}

TEST(CircularArc, RunsAlongAnother) {
    const auto part = [](double from, double to) { return Create<CircularArc>(ArcOfAngles({0, 0}, 5, from, to - from)); };
    // The cuts are the angles at which the pieces begin and end, so n cuts stand for n - 1 pieces.
    // For the arc from 1 to 2 within 0 to 3, they are 0 to 1, 1 to 2 and 2 to 3. Four cuts is the
    // longest list that the array of three pieces can serve.
    const struct { const char* name; double from, to, otherFrom, otherTo; int32_t overlapCase; std::vector<double> cuts; } cases[] = {
        {"the same", 0, 3, 0, 3, 1, {}},
        {"within the other", 1, 2, 0, 3, 4, {0, 1, 2, 3}},
        {"beyond the other", 1, 4, 0, 3, 6, {0, 1, 3, 4}},
        {"the end of the other", 1, 3, 0, 3, 5, {0, 1, 3}},
        {"the start of most of the circle", 0, 1, 0, 5.5, 2, {0, 1, 5.5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ISegment* pieces[3];
        int32_t overlapCase = 0;
        ASSERT_EQ(part(c.from, c.to)->MergeCollinear(part(c.otherFrom, c.otherTo).Get(), nullptr, pieces, &overlapCase), S_OK);
        EXPECT_EQ(overlapCase, c.overlapCase);
        // Starting at 1 pairs each cut with the one before it and also copes with an empty list,
        // for which no piece is looked at.
        for (size_t i = 1; i < c.cuts.size(); ++i) {
            const auto piece = ComPtr<ISegment>::Adopt(pieces[i - 1]);
            ExpectArc(*Own<CircularArc>(piece), part(c.cuts[i - 1], c.cuts[i])->Core(), c.name);
        }
    }
}

TEST(CircularArc, Constructions) {
    const auto p = At(0, 0), q = At(10, 0), center = At(0, 5);
    // Ends at p, heading along the x axis, so arcs that continue it start at the origin, and arcs
    // that lead up to it must end at (-5, 0).
    const auto line = Create<Line>(LineCore{{-5, 0}, {0, 0}});
    // Every row gets the same five arguments and uses those it needs; the lambdas capture nothing,
    // so they convert to plain function pointers. The failing rows sit just past a limit: p and q
    // are 10 apart, which a radius of 4.9 cannot span (2 * 4.9 = 9.8) and a length of 9 cannot
    // cover. Likewise a chord of 10.1 exceeds the diameter of 10.
    const struct { const char* name; HRESULT result; CircularArcCore expected; HRESULT (*construct)(CircularArc&, IPoint*, IPoint*, IPoint*, ISegment*); } cases[] = {
        {"ends and radius", S_OK, ArcOfAngles({5, 0}, 5, pi, pi),
         [](CircularArc& arc, IPoint* p, IPoint* q, IPoint*, ISegment*) { return arc.ConstructFromEndsAndRadius(p, q, VARIANT_TRUE, 5, VARIANT_TRUE); }},
        {"ends too far apart", GEOMETRY_E_UNSUITABLE_ARGUMENTS, {},
         [](CircularArc& arc, IPoint* p, IPoint* q, IPoint*, ISegment*) { return arc.ConstructFromEndsAndRadius(p, q, VARIANT_TRUE, 4.9, VARIANT_TRUE); }},
        {"ends and length", S_OK, ArcOfAngles({5, 0}, 5, pi, -pi),
         [](CircularArc& arc, IPoint* p, IPoint* q, IPoint*, ISegment*) { return arc.ConstructFromEndsAndLength(p, q, VARIANT_FALSE, 5 * pi); }},
        {"a length that the ends leave no room for", GEOMETRY_E_UNSUITABLE_ARGUMENTS, {},
         [](CircularArc& arc, IPoint* p, IPoint* q, IPoint*, ISegment*) { return arc.ConstructFromEndsAndLength(p, q, VARIANT_FALSE, 9); }},
        {"centre, start and chord", S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, pi),
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint* c, ISegment*) { return arc.ConstructFromCenterStartAndChord(c, p, VARIANT_TRUE, 10); }},
        {"too long a chord", GEOMETRY_E_UNSUITABLE_CHORD, {},
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint* c, ISegment*) { return arc.ConstructFromCenterStartAndChord(c, p, VARIANT_TRUE, 10.1); }},
        {"the longer way round", S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, -3 * pi / 2),
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint* c, ISegment*) {
             // With radius 5, a chord of sqrt(50) = 5 * sqrt(2) belongs to a quarter turn. Not
             // being the minor arc, it takes the other three quarters, clockwise: -3 pi/2.
             return arc.ConstructFromCenterStartChordMinor(c, p, VARIANT_FALSE, std::sqrt(50.0), VARIANT_FALSE); }},
        {"a full circle by its length", S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, 2 * pi),
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint* c, ISegment*) { return arc.ConstructFromCenterStartAndLength(c, p, VARIANT_TRUE, 10 * pi); }},
        {"on from a segment", S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, pi / 2),
         [](CircularArc& arc, IPoint*, IPoint*, IPoint*, ISegment* s) { return arc.ConstructTangentRadiusLength(s, VARIANT_FALSE, VARIANT_TRUE, 5, 5 * pi / 2); }},
        {"up to a segment", S_OK, ArcOfAngles({-5, -5}, 5, pi, -pi / 2),
         [](CircularArc& arc, IPoint*, IPoint*, IPoint*, ISegment* s) { return arc.ConstructTangentRadiusAngle(s, VARIANT_TRUE, VARIANT_FALSE, 5, pi / 2); }},
        {"straight up to a segment", S_OK, StraightArc({-8, 0}, {-5, 0}),
         [](CircularArc& arc, IPoint*, IPoint*, IPoint*, ISegment* s) { return arc.ConstructTangentChordLength(s, VARIANT_TRUE, VARIANT_TRUE, 3, 3); }},
        {"towards a direction", S_OK, ArcOfAngles({5, 0}, 5, pi, pi),
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint*, ISegment*) { return arc.ConstructChordDirectionChordLength(p, 0, VARIANT_TRUE, 10, 5 * pi); }},
        {"a full circle beside a direction", S_OK, ArcOfAngles({0, -5}, 5, pi / 2, 2 * pi),
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint*, ISegment*) { return arc.ConstructChordDirectionRadiusAngle(p, 0, VARIANT_TRUE, 5, 2 * pi); }},
        {"a full turn has no chord", GEOMETRY_E_INVALID_ANGLE, {},
         [](CircularArc& arc, IPoint* p, IPoint*, IPoint*, ISegment*) { return arc.ConstructChordDirectionAngleChord(p, 0, VARIANT_TRUE, 2 * pi, 5); }},
        {"three points", S_OK, ArcOfAngles({5, 0}, 5, pi, -pi),
         [](CircularArc& arc, IPoint* p, IPoint* q, IPoint*, ISegment*) { return arc.ConstructThroughThreePoints(p, At(5, 5).Get(), q, VARIANT_FALSE); }},
        {"a circle over two points", S_OK, ArcOfAngles({5, 0}, 5, pi, -2 * pi),
         [](CircularArc& arc, IPoint* p, IPoint* q, IPoint*, ISegment*) { return arc.ConstructThroughThreePoints(p, q, p, VARIANT_FALSE); }},
        {"on to a point", S_OK, ArcOfAngles({0, 5}, 5, -pi / 2, pi),
         [](CircularArc& arc, IPoint*, IPoint*, IPoint*, ISegment* s) { return arc.ConstructTangentThroughPoint(s, VARIANT_FALSE, At(0, 10).Get()); }},
        {"a fillet", S_OK, ArcOfAngles({-2, 2}, 2, -pi / 2, pi / 2),
         [](CircularArc& arc, IPoint*, IPoint*, IPoint*, ISegment* s) {
             // The two lines meet at a right angle in the origin. A circle of radius 2 about (-2,
             // 2) touches the first at (-2, 0) and the second at (0, 2), which become the ends of
             // the arc.
             return arc.ConstructFilletWithRadius(s, Create<Line>(LineCore{{0, 0}, {0, 9}}).Get(), 2, nullptr); }},
        {"no fillet between parallels", GEOMETRY_E_NO_FILLET, {},
         [](CircularArc& arc, IPoint*, IPoint*, IPoint*, ISegment* s) {
             // The lines are 4 apart, so a circle of radius 2 would fit between them anywhere;
             // nothing fixes its place, even with a point given.
             return arc.ConstructFilletWithRadius(s, Create<Line>(LineCore{{0, 4}, {9, 4}}).Get(), 2, At(0, 1).Get()); }},
    };
    for (const auto& c : cases) {
        const auto arc = Create<CircularArc>();
        EXPECT_EQ(c.construct(*arc, p.Get(), q.Get(), center.Get(), line.Get()), c.result) << c.name;
        // A construction that fails must leave the new arc empty. The expected core of such a row
        // is only a filler and is not compared.
        if (Failed(c.result)) EXPECT_TRUE(arc->Core().IsEmpty()) << c.name;
        else ExpectArc(*arc, c.expected, c.name);
    }
}

TEST(CircularArc, ValuesFollowTheirPoints) {
    const auto from = At(0, 0), to = At(10, 0);
    from->PutZ(1);
    to->PutZ(2);
    const auto arc = Create<CircularArc>();
    arc->PutAttributeAwareness(kVertexZ);
    arc->ConstructFromEndsAndRadius(from.Get(), to.Get(), VARIANT_TRUE, 5, VARIANT_TRUE);
    // The arc runs from (0, 0) through (5, -5) to (10, 0). Ending it at angle -pi/2 cuts it at (5,
    // -5), halfway along, so the new end gets the z halfway between 1 and 2.
    arc->PutToAngle(-pi / 2);
    double fromZ, toZ;
    arc->QueryZs(&fromZ, &toZ);
    EXPECT_EQ(fromZ, 1);
    EXPECT_NEAR(toZ, 1.5, 1e-12);
    // Each z stays with its point, so the 1 of the old start is now found at the end.
    arc->ReverseOrientation();
    arc->QueryZs(&fromZ, &toZ);
    EXPECT_EQ(toZ, 1);
}

TEST(CircularArc, Drawing) {
    // In the arc's record, the centre (50, 50) and radius 20 show as the box 30, 70, 70, 30,
    // followed by the start (70, 50) and the end (50, 70). Coordinates are rounded with halves
    // going away from zero, 0.5 to 1 and -3.5 to -4, and those out of range are clamped, 1e20 to
    // INT32_MAX.
    const struct { const char* name; CircularArcCore arc; std::vector<int32_t> record; } cases[] = {
        {"an arc", ArcOfAngles({50, 50}, 20, 0, pi / 2), {7, 30, 70, 70, 30, 70, 50, 50, 70}},
        {"a full circle", ArcOfAngles({50, 50}, 0.4, 0, -2 * pi), {6, 50, 50, 50, 50, 50, 50, 50, 50}},
        {"nothing to see", ArcOfAngles({50, 50}, 0.3, 0, 1), {}},
        {"so flat that it is a line", ArcOverChord({0, 0}, {5, 0}, 0.2), {2, 2, 0, 0, 5, 0}},
        {"a line", StraightArc({0.5, 0}, {-3.5, 1e20}), {2, 2, 1, 0, -4, INT32_MAX}},
        {"a point", PointArc({1, 1}, 0, 1), {}},
    };
    for (const auto& c : cases) {
        // Nine numbers hold the longest record in the table.
        int32_t record[9] = {};
        auto* buffer = reinterpret_cast<uint8_t*>(record);
        // In bytes: the room on the way in, the bytes used on the way out. It must come back as 0
        // for the rows with an empty record.
        uint32_t size = sizeof record;
        EXPECT_EQ(Create<CircularArc>(c.arc)->QueryWin32Shape(nullptr, nullptr, &size, &buffer, VARIANT_FALSE, nullptr), S_OK);
        // Reads the local array rather than the buffer pointer, so the call has to write into the
        // caller's memory and not hand back its own.
        EXPECT_EQ(std::vector<int32_t>(record, record + size / 4), c.record) << c.name;
    }
}

}  // namespace ZEPH
