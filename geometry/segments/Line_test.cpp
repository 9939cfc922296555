/*
 * Exercises the line through its public interfaces, mostly with tables of cases along the x axis,
 * where expected values can be worked out by hand. Small helpers build a line from two points and
 * read the ends back from whatever interface a call returned. Many comparisons are exact, and
 * several tests use one object as both input and output. Some tests change a line step by step, so
 * the order of their statements matters.
 */
#include "geometry/segments/Line.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "spatialref/precision/DefaultReferences.h"
#include "zeph/Collections.h"

namespace ZEPH {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

static ComPtr<Line> MakeLine(WKSPoint from, WKSPoint to) { return Create<Line>(LineCore{from, to}); }

// Takes any interface, so that results typed as curves or segments can be compared as plain ends.
// A failed read is recorded and yields a default core; the test goes on.
static LineCore CoreOf(IUnknown* line) {
    LineCore core;
    const auto segment = Query<ISegment>(line);
    EXPECT_TRUE(segment && ReadSegment(segment.Get(), core));
    return core;
}

// Coordinates are compared exactly, without a tolerance.
static bool operator==(const LineCore& a, const LineCore& b) { return a.from == b.from && a.to == b.to; }

// Positions count as ratios or distances by asRatio: 1.5 as a ratio of length 10 is x = 15, just
// like distance 15. An extension opens its own end alone, so ExtendCurveAtEnd still holds -1 back
// at the start.
TEST(Line, Positions) {
    const struct {
        const char* name;
        WKSPoint to;
        uint32_t extension;
        double position;
        bool asRatio;
        WKSPoint expected;
    } cases[] = {
        {"held back at the end", {10, 0}, ExtendNowhere, 1.5, true, {10, 0}},
        {"on past the end", {10, 0}, ExtendCurveAtEnd, 1.5, true, {15, 0}},
        {"along the tangent", {10, 0}, ExtendTangentAtEnd, 15, false, {15, 0}},
        {"held back at the start", {10, 0}, ExtendCurveAtEnd, -1, false, {0, 0}},
        {"before the start", {10, 0}, ExtendCurveAtStart, -1, false, {-1, 0}},
        {"the start of a line without length", {0, 0}, ExtendNowhere, 0, false, {0, 0}},
    };
    for (const auto& c : cases) {
        const auto point = Create<Point>();
        EXPECT_EQ(MakeLine({0, 0}, c.to)->QueryPoint(c.extension, c.position, ToVariantBool(c.asRatio), point.Get()),
                  S_OK)
            << c.name;
        EXPECT_EQ(point->Position(), c.expected) << c.name;
    }
    const auto point = Create<Point>();
    // A line without length has a start but no direction to measure 3 along. The call still
    // succeeds, and the point comes back empty.
    EXPECT_EQ(MakeLine({0, 0}, {0, 0})->QueryPoint(0, 3, VARIANT_FALSE, point.Get()), S_OK);
    EXPECT_TRUE(IsEmpty(point->Position()));

    // The line runs east, so the query below it lies on the right.
    for (const auto& [query, right] : {std::pair{WKSPoint{5, 1}, VARIANT_FALSE}, {WKSPoint{5, -1}, VARIANT_TRUE}}) {
        double along, from;
        VARIANT_BOOL rightSide;
        const auto line = MakeLine({0, 0}, {10, 0});
        EXPECT_EQ(line->QueryPointAndDistance(0, Create<Point>(query).Get(), VARIANT_FALSE, point.Get(), &along, &from,
                                              &rightSide),
                  S_OK);
        EXPECT_EQ(point->Position(), (WKSPoint{5, 0}));
        EXPECT_EQ(along, 5);
        EXPECT_EQ(from, 1);
        EXPECT_EQ(rightSide, right);
    }
}

TEST(Line, TangentsNormalsAndSubcurves) {
    const auto line = MakeLine({0, 0}, {10, 0}), out = Create<Line>();
    const struct {
        // Both methods share this signature, so one table can call either through a member
        // pointer.
        HRESULT (Line::*query)(uint32_t, double, VARIANT_BOOL, double, ILine*);
        double ratio, length;
        LineCore expected;
    } cases[] = {
        {&Line::QueryTangent, 0.5, 2, {{5, 0}, {7, 0}}},
        {&Line::QueryTangent, 0.5, -2, {{5, 0}, {3, 0}}},
        {&Line::QueryNormal, 0, 1, {{0, 0}, {0, -1}}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(((*line).*c.query)(0, c.ratio, VARIANT_TRUE, c.length, out.Get()), S_OK);
        EXPECT_EQ(out->Core(), c.expected);
    }
    // A line whose ends coincide and a line that is empty fail with different codes.
    EXPECT_EQ(MakeLine({1, 1}, {1, 1})->QueryNormal(0, 0, VARIANT_TRUE, 1, out.Get()), GEOMETRY_E_DEGENERATE);
    EXPECT_EQ(Create<Line>()->QueryTangent(0, 0, VARIANT_TRUE, 1, out.Get()), GEOMETRY_E_EMPTY);

    ComPtr<ICurve> part;
    // The larger distance comes first, so the part runs backwards, from 8 to 2.
    EXPECT_EQ(line->GetSubcurve(8, 2, VARIANT_FALSE, part.Receive()), S_OK);
    EXPECT_EQ(CoreOf(part.Get()), (LineCore{{8, 0}, {2, 0}}));

    // The outputs may be the line itself.
    EXPECT_EQ(line->QueryTangent(0, 0.5, VARIANT_TRUE, 2, line.Get()), S_OK);
    EXPECT_EQ(line->Core(), (LineCore{{5, 0}, {7, 0}}));
}

TEST(Line, CutsJoinAndCarryAttributes) {
    const auto line = MakeLine({0, 0}, {10, 0});
    line->PutAttributeAwareness(kVertexZ | kVertexID);
    // Heights rise by 10 for each unit of x, which the checks on the pieces rely on.
    line->PutZs(100, 200);
    line->PutIDs(7, 8);

    const struct {
        double first, step;
        bool asRatio;
        // A first cut at 2 and steps of 3 give 2, 5 and 8, with a shorter rest up to 10. Cuts that
        // fall on an end, such as 0 or 10, must not leave pieces without length.
        std::vector<double> cuts;
    } cases[] = {
        {2, 3, false, {0, 2, 5, 8, 10}},
        {0, 0.5, true, {0, 5, 10}},
        {10, 1, false, {0, 10}},
        {4, 6, false, {0, 4, 10}},
    };
    for (const auto& c : cases) {
        ISegment* pieces[8];
        // The count goes in as the room in the array and comes out as the number of pieces, so it
        // is set anew for each case.
        int32_t count = 8;
        ASSERT_EQ(line->SplitDivideByLength(c.first, c.step, ToVariantBool(c.asRatio), &count, pieces), S_OK);
        ASSERT_EQ(count, static_cast<int32_t>(c.cuts.size()) - 1);
        for (int32_t i = 0; i < count; ++i) {
            // Adopt takes over the reference that the call handed out, so each piece is released
            // at the end of its turn.
            const auto piece = ComPtr<ISegment>::Adopt(pieces[i]);
            EXPECT_EQ(CoreOf(piece.Get()), (LineCore{{c.cuts[i], 0}, {c.cuts[i + 1], 0}}));
            const SegmentAttributeBlock& attributes = Own<Line>(piece)->Attributes();
            EXPECT_NEAR(attributes.from.z, 100 + 10 * c.cuts[i], 1e-12);
            // IDs are not interpolated: an end made by a cut gets 0, and the original 8 stays with
            // the last piece.
            EXPECT_EQ(attributes.to.id, i == count - 1 ? 8 : 0);
            EXPECT_EQ(attributes.to.presence, kVertexZ | kVertexID);
        }
    }
    ISegment* pieces[1];
    int32_t count = 1;
    // Neither a first cut nor a step leaves nothing to divide by, and that is refused.
    EXPECT_EQ(line->SplitDivideByLength(0, 0, VARIANT_FALSE, &count, pieces), GEOMETRY_E_UNSUITABLE_ARGUMENTS);
    count = 1;  // no room for ten
    EXPECT_EQ(line->SplitDivideByLength(1, 1, VARIANT_FALSE, &count, pieces), GEOMETRY_E_UNSUITABLE_ARGUMENTS);

    ComPtr<ISegment> from, to;
    ASSERT_EQ(line->SplitAtDistance(0.5, VARIANT_TRUE, from.Receive(), to.Receive()), S_OK);
    EXPECT_EQ(Own<Line>(from)->Attributes().to.z, 150);
    EXPECT_EQ(Own<Line>(to)->Attributes().from.z, 150);
    // 125 is a quarter of the way from 100 to 200, so the cut falls at x = 2.5.
    ASSERT_EQ(line->SplitAtAttribute(kVertexZ, 125, from.Receive(), to.Receive()), S_OK);
    EXPECT_EQ(CoreOf(to.Get()), (LineCore{{2.5, 0}, {10, 0}}));
    // 201 lies beyond both heights. That is no error, but both outputs must be null, although they
    // held pieces from the call before.
    EXPECT_EQ(line->SplitAtAttribute(kVertexZ, 201, from.Receive(), to.Receive()), S_OK);
    EXPECT_FALSE(from || to);
}

TEST(Line, Attributes) {
    const auto line = MakeLine({0, 0}, {10, 0});
    uint32_t mask;
    uint64_t bytes;
    EXPECT_EQ(line->GetAttributeAwareness(&mask), S_FALSE);
    EXPECT_EQ(line->PutAttributeAwareness(0x100), E_INVALIDARG);
    line->EstimateMemory(VARIANT_TRUE, 0, &bytes);
    EXPECT_EQ(bytes, 208u);
    line->PutZs(kNaN, kNaN);
    // IDs are whole numbers, and fractions are cut off towards zero: 2.7 becomes 2 and -3.9
    // becomes -3, not -4.
    line->PutAttributeValues(kVertexID, 2.7, -3.9);
    int32_t fromId, toId;
    line->QueryIDs(&fromId, &toId);
    EXPECT_EQ(fromId, 2);
    EXPECT_EQ(toId, -3);
    line->EstimateMemory(VARIANT_TRUE, 0, &bytes);
    EXPECT_EQ(bytes, 272u);

    // A value between the ends occurs once, at its ratio; one outside them never, with NaN for the
    // distance. Equal ends that hold the value count twice and give infinity. With NaN at the
    // start, the value at the other end is not counted, yet its distance is found at ratio 1.
    const struct {
        double from, to, value;
        int32_t count;
        double ratio;
    } cases[] = {
        {0, 10, 2.5, 1, 0.25}, {0, 10, 20, 0, kNaN}, {4, 4, 4, 2, kInfinity}, {10, 0, 10, 1, 0}, {kNaN, 5, 5, 0, 1},
    };
    for (const auto& c : cases) {
        line->PutMs(c.from, c.to);
        int32_t count;
        double ratio;
        line->CountAttributeOccurrences(kVertexM, c.value, &count);
        line->QueryDistanceOfAttribute(kVertexM, c.value, VARIANT_TRUE, &ratio);
        EXPECT_EQ(count, c.count);
        // NaN differs from itself, so an expected NaN needs its own test.
        EXPECT_TRUE(ratio == c.ratio || (ratio != ratio && c.ratio != c.ratio)) << ratio;
    }

    // To the right of both ends.
    ComPtr<IPointCollection> points;
    ComPtr<IPoint> last;
    line->PutMs(3, 3);
    // The value is the same at both ends, so there is a point for each. The second is the end (10,
    // 0), moved 2 to the right of an eastward line.
    ASSERT_EQ(line->GetPointsAtAttribute(kVertexM, 3, 2, points.Receive()), S_OK);
    ASSERT_EQ(points->GetPoint(1, last.Receive()), S_OK);
    EXPECT_EQ(PositionOf(last.Get()), (WKSPoint{10, -2}));

    // What only one of two joined ends has, the other gets.
    const auto next = MakeLine({10, 0}, {20, 0});
    // This leaves the line with heights but no measures, while the next one has measures but no
    // heights. At the joint the next line gains z = 5 and keeps its own m = 6.
    line->PutAttributeAwareness(kVertexZ);
    line->PutZs(1, 5);
    next->PutMs(6, 7);
    line->ReconcileJoinAttributes(next.Get());
    EXPECT_EQ(next->Attributes().from.z, 5);
    EXPECT_EQ(next->Attributes().from.m, 6);
}

// Along the x axis: from and to of both lines, and where the pieces end.
TEST(Line, MergesWithWhatLiesOnIt) {
    const struct {
        const char* name;
        double from, to, otherFrom, otherTo;
        OverlapCase overlapCase;
        std::vector<double> cuts;
    } cases[] = {
        {"the same", 0, 10, 0, 10, OverlapCase::SameExtent, {}},
        {"the start of the other", 0, 4, 0, 10, OverlapCase::CommonStartOtherLonger, {0, 4, 10}},
        {"the other is its start", 0, 10, 0, 4, OverlapCase::CommonStartLonger, {0, 4, 10}},
        {"inside the other", 2, 5, 0, 10, OverlapCase::WithinOther, {0, 2, 5, 10}},
        {"the end of the other", 2, 10, 0, 10, OverlapCase::CommonEnd, {0, 2, 10}},
        {"beyond the other", 2, 10, 0, 6, OverlapCase::BeyondOther, {0, 2, 6, 10}},
        {"against the other", 2, 5, 10, 0, OverlapCase::WithinOther, {0, 2, 5, 10}},
    };
    ISegment* pieces[3];
    OverlapCase overlapCase{};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto line = MakeLine({c.from, 0}, {c.to, 0}), other = MakeLine({c.otherFrom, 0}, {c.otherTo, 0});
        ASSERT_EQ(line->MergeCollinear(other.Get(), nullptr, pieces, &overlapCase), S_OK);
        EXPECT_EQ(overlapCase, c.overlapCase);
        // Written as i + 1 because the size is unsigned: for empty cuts, size() - 1 would wrap
        // round to a huge number.
        for (size_t i = 0; i + 1 < c.cuts.size(); ++i) {
            EXPECT_EQ(CoreOf(ComPtr<ISegment>::Adopt(pieces[i]).Get()), (LineCore{{c.cuts[i], 0}, {c.cuts[i + 1], 0}}));
        }
        // The other line must come out as it went in, even where it runs the opposite way.
        EXPECT_EQ(other->Core(), (LineCore{{c.otherFrom, 0}, {c.otherTo, 0}}));
    }
    // An end with an unknown coordinate cannot be placed on the other line, so the merge fails.
    const auto unknown = MakeLine({0, 0}, {1, kNaN}), line = MakeLine({0, 0}, {1, 0});
    EXPECT_EQ(unknown->MergeCollinear(line.Get(), nullptr, pieces, &overlapCase), E_FAIL);
}

TEST(Line, InSpace) {
    const auto line = MakeLine({0, 0}, {3, 0});
    double length;
    EXPECT_EQ(line->Length3D(&length), GEOMETRY_E_NOT_Z_AWARE);
    line->PutAttributeAwareness(kVertexZ | kVertexM);
    // With 3 along x and 4 in height, the length in space is 5.
    line->PutZs(0, 4);
    line->PutMs(0, 10);
    EXPECT_EQ(line->Length3D(&length), S_OK);
    EXPECT_EQ(length, 5);
    const auto point = Create<Point>();
    // Distance 2.5 is half of 5, so x, z and m are all halfway: 1.5, 2 and 5. Measured in the
    // plane it would have been five sixths of the way.
    EXPECT_EQ(line->QueryPoint3D(0, 2.5, VARIANT_FALSE, point.Get()), S_OK);
    EXPECT_EQ(point->PositionZ(), (WKSPointZ{1.5, 0, 2}));
    EXPECT_EQ(point->Attributes().m, 5);
    double along, from;
    point->PutCoords(0, 5);
    point->PutZ(0);
    // The point is both query and result. From (0, 5, 0) the foot is the start of the line, so the
    // ratio is 0 and the distance 5.
    EXPECT_EQ(line->QueryPointAndDistance3D(0, point.Get(), VARIANT_TRUE, point.Get(), &along, &from), S_OK);
    EXPECT_EQ(from, 5);
    EXPECT_EQ(along, 0);
    // This query has no height, and none is assumed for it.
    EXPECT_EQ(line->QueryNearestPoint3D(Create<Point>(WKSPoint{1, 1}).Get(), 0, point.Get()), GEOMETRY_E_MISSING_Z);
    ComPtr<ICurve3D> part;
    EXPECT_EQ(line->GetSubcurve3D(5, 2.5, VARIANT_FALSE, part.Receive()), S_OK);
    EXPECT_EQ(CoreOf(part.Get()), (LineCore{{3, 0}, {1.5, 0}}));
}

TEST(Line, RunsOnToTheEdgeOfItsDomain) {
    const auto reference = DefaultSpatialReference({0, 0, 1, 1});
    WKSEnvelope domain;
    reference->GetXYDomain(&domain.xMin, &domain.xMax, &domain.yMin, &domain.yMax);
    const auto line = MakeLine({0, 5}, {1, 5});
    // Without a spatial reference there is no domain to run on to.
    EXPECT_EQ(Create<Line>()->ConstructExtendedToDomain(line.Get(), 0), GEOMETRY_E_NO_SPATIAL_REFERENCE);
    line->PutSpatialReference(reference.Get());
    line->PutZs(0, 2);
    EXPECT_EQ(line->ConstructExtendedToDomain(line.Get(), ExtendCurveAtEnd), S_OK);
    EXPECT_EQ(line->Core(), (LineCore{{0, 5}, {domain.xMax, 5}}));
    // The height climbs by 2 for each unit of x from x = 0, and the extension carries that slope
    // on to the edge.
    EXPECT_DOUBLE_EQ(line->Attributes().to.z, 2 * domain.xMax);
}

// With a half period of 180, ends move by 360: -170 becomes 190. From 170 to -170 just the second
// end moves, which gives the short way across the seam. The result can be true without a change,
// as for 170 to 175, while 10 to -10 is left alone with false.
TEST(Line, MovesEastAcrossTheSeam) {
    const struct {
        double from, to;
        bool moves;
        double movedFrom, movedTo;
    } cases[] = {
        {-170, -160, true, 190, 200},
        {170, -170, true, 170, 190},
        {170, 175, true, 170, 175},
        {10, -10, false, 10, -10},
    };
    for (const auto& c : cases) {
        WKSPoint ends[] = {{c.from, 0}, {c.to, 0}};
        EXPECT_EQ(ShiftAcrossPeriod(ends, 0, 180), c.moves);
        EXPECT_EQ(ends[0].x, c.movedFrom);
        EXPECT_EQ(ends[1].x, c.movedTo);
    }
    EXPECT_EQ(MakeLine({0, 0}, {1, 0})->ShiftAcrossPeriod(0), GEOMETRY_E_NO_SPATIAL_REFERENCE);
}

TEST(Line, OddsAndEnds) {
    const auto line = MakeLine({10, 0}, {0, 0});
    int32_t count;
    ISegment* part;
    VARIANT_BOOL reversed, answer;
    EXPECT_EQ(line->QueryMonotoneParts(&count, &part, &reversed), S_OK);
    // The single part is the line itself, turned round in place so that it runs towards greater x.
    // It comes with a reference of its own, which has to be released. The turn codes below rely on
    // the new direction.
    EXPECT_TRUE(count == 1 && reversed == VARIANT_TRUE && part == static_cast<ISegment*>(line.Get()));
    part->Release();
    EXPECT_EQ(line->Core(), (LineCore{{0, 0}, {10, 0}}));
    EXPECT_EQ(MakeLine({0, 0}, {0, 0})->IsDegenerate(&answer), S_OK);
    // Coincidence is exact here: even a length of 1e-12 is not degenerate. S_OK means yes and
    // S_FALSE no.
    EXPECT_EQ(MakeLine({0, 0}, {1e-12, 0})->IsDegenerate(&answer), S_FALSE);

    uint32_t turn;
    // The line arrives at (10, 0) heading east. The next one goes straight on for 1, doubles back
    // for 2, bears left for 4 and right for 8.
    for (const auto& [end, code] :
         {std::pair{WKSPoint{20, 0}, 1u}, {WKSPoint{5, 0}, 2u}, {WKSPoint{20, 1}, 4u}, {WKSPoint{20, -1}, 8u}}) {
        EXPECT_EQ(line->QueryTurnCode(MakeLine({10, 0}, end).Get(), &turn), S_OK);
        EXPECT_EQ(turn, code);
    }

    // An empty line takes both ends from the first point.
    const auto fresh = Create<Line>();
    fresh->PutToPoint(Create<Point>(WKSPoint{1, 2}).Get());
    EXPECT_EQ(fresh->Core(), (LineCore{{1, 2}, {1, 2}}));
    // An empty point at one end empties the whole line.
    fresh->PutFromPoint(Create<Point>().Get());
    EXPECT_EQ(fresh->IsEmpty(&answer), S_OK);

    EXPECT_EQ(line->Rotate(Create<Point>(WKSPoint{10, 0}).Get(), 0), S_OK);
    // The vector from (5, 5) to (6, 7) shifts the line by (1, 2). Doubling x about its new start
    // then takes the end from 11 to 21.
    EXPECT_EQ(line->MoveVector(MakeLine({5, 5}, {6, 7}).Get()), S_OK);
    EXPECT_EQ(line->Scale(Create<Point>(WKSPoint{1, 2}).Get(), 2, 1), S_OK);
    EXPECT_EQ(line->Core(), (LineCore{{1, 2}, {21, 2}}));

    ComPtr<IClone> twin;
    line->Clone(twin.Receive());
    EXPECT_EQ(line->IsEqual(twin.Get(), &answer), S_OK);
    // A clone is equal in value but is another object.
    EXPECT_EQ(line->IsIdentical(twin.Get(), &answer), S_FALSE);
    EXPECT_EQ(line->IsEqual(Create<Point>().Get(), &answer), S_FALSE);
    EXPECT_EQ(line->Assign(Create<Point>().Get()), GEOMETRY_E_WRONG_KIND);
    // Assigning a line to itself must leave its ends intact.
    EXPECT_EQ(line->Assign(line.Get()), S_OK);
    EXPECT_EQ(line->Core(), (LineCore{{1, 2}, {21, 2}}));
}

}  // namespace ZEPH
