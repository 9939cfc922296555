/*
 * Checks envelopes through their COM methods: ranges of heights, set operations, corners, moves,
 * snapping, boxes in space, hit tests, and the shape, WKB and stream formats. Most tests walk a
 * table of named cases, and the name is attached to a failure so that the row can be found. Rows
 * usually start from a fresh envelope, but the steps for heights build on one another and must
 * keep their order. Methods that answer a question are checked by their result code, S_OK for yes
 * and S_FALSE for no. Box makes the envelopes with heights that many of the tests begin with.
 */
#include "geometry/points/Envelope.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <vector>

#include "geometry/segments/Line.h"
#include "geometry/points/Point.h"
#include "geometry/formats/TestBytes.h"
#include "platform/com/Holders.h"
#include "math/base/Numbers.h"
#include "geometry/primitives/Ray.h"
#include "transform/Vector3D.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/TestReferences.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

// With aware set to false the heights are still stored, which lets a test tell apart values that
// are missing and values that don't count. An empty rectangle with an empty range gives an aware
// envelope without heights.
static ComPtr<Envelope> Box(const WKSEnvelope& rectangle, ValueRange z, bool aware = true) {
    const auto envelope = Create<Envelope>(rectangle);
    envelope->PutZRange(z.min, z.max);
    envelope->PutZAware(ToVariantBool(aware));
    return envelope;
}

TEST(Envelope, RangesOfHeights) {
    const auto envelope = Create<Envelope>(WKSEnvelope{0, 0, 1, 1});
    double depth;
    // The height is accepted although the envelope isn't aware yet. GetDepth fails for want of
    // awareness, and after PutZAware the stored value is found again.
    EXPECT_EQ(envelope->PutZMin(5), S_OK);
    EXPECT_EQ(envelope->GetDepth(&depth), GEOMETRY_E_NOT_Z_AWARE);
    envelope->PutZAware(VARIANT_TRUE);
    EXPECT_EQ(envelope->GetDepth(&depth), S_OK);
    // The depth is 0 and not missing, because the absent high end followed the low one to 5.
    EXPECT_EQ(depth, 0);

    using Step = HRESULT (*)(Envelope&);
    // Each step starts from the range its predecessor left, beginning with 5 to 5. An added or
    // moved row therefore changes what the rows after it must expect.
    const struct {
        const char* name;
        Step step;
        double min, max;
    } steps[] = {
        {"an end put below the other takes it along", [](Envelope& e) { return e.PutZMax(3); }, 3, 3},
        {"any order", [](Envelope& e) { return e.PutZRange(10, 0); }, 0, 10},
        {"ratio", [](Envelope& e) { return e.ExpandZ(0.5, VARIANT_TRUE); }, 2.5, 7.5},
        {"distance", [](Envelope& e) { return e.ExpandZ(2.5, VARIANT_FALSE); }, 0, 10},
        {"offset", [](Envelope& e) { return e.OffsetZ(1); }, 1, 11},
        {"no less than nothing", [](Envelope& e) { return e.ExpandZ(-6, VARIANT_FALSE); }, 6, 6},
        {"depth", [](Envelope& e) { return e.PutDepth(4); }, 4, 8},
    };
    for (const auto& [name, step, min, max] : steps) {
        EXPECT_EQ(step(*envelope), S_OK) << name;
        EXPECT_EQ(envelope->Range(kVertexZ).min, min) << name;
        EXPECT_EQ(envelope->Range(kVertexZ).max, max) << name;
    }
    // Emptying takes the heights but not the awareness: GetDepth now complains of a missing Z,
    // where an unaware envelope would give the error seen at the start.
    envelope->SetEmpty();
    VARIANT_BOOL aware;
    EXPECT_EQ(envelope->GetZAware(&aware), S_OK);
    EXPECT_EQ(envelope->GetDepth(&depth), GEOMETRY_E_MISSING_Z);
}

TEST(Envelope, UnionAndIntersection) {
    // The rectangles overlap in all cases, from 3, 1 to 4, 2, so the rows differ in nothing but
    // their heights.
    const WKSEnvelope left{0, 0, 4, 4}, right{3, 1, 9, 2};
    const struct {
        const char* name;
        ValueRange a, b;
        bool aware;
        ValueRange united, common;
    } cases[] = {
        {"overlapping heights", {0, 5}, {3, 9}, true, {0, 9}, {3, 5}},
        {"heights that only touch", {0, 5}, {5, 9}, true, {0, 9}, {}},
        {"flat land", {7, 7}, {7, 7}, true, {7, 7}, {7, 7}},
        {"only one is aware of heights", {0, 5}, {3, 9}, false, {0, 5}, {0, 5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The third envelope is a copy of the first, taken before Union changes that one, so that
        // both operations start from the same state.
        const auto a = Box(left, c.a), b = Box(right, c.b, c.aware), common = Create<Envelope>(*a);
        EXPECT_EQ(a->Union(b.Get()), S_OK);
        // A box lists its three low values before its three high ones, so zMin stands third and
        // zMax last.
        EXPECT_EQ(a->Box(), (WKSEnvelopeZ{0, 0, c.united.min, 9, 4, c.united.max}));
        EXPECT_EQ(common->Intersect(b.Get()), S_OK);
        EXPECT_EQ(common->Rectangle(), (WKSEnvelope{3, 1, 4, 2}));
        // A missing height is a NaN, which equals nothing, not even itself. The comparison used
        // here treats two of them as equal, as the row with touching heights needs.
        EXPECT_EQ(CompareWithNaNLast(common->Range(kVertexZ).min, c.common.min), 0);
        EXPECT_EQ(CompareWithNaNLast(common->Range(kVertexZ).max, c.common.max), 0);
    }
    // An empty envelope takes over the other's rectangle in a union, and an intersection with an
    // empty one leaves nothing.
    const auto envelope = Create<Envelope>(), other = Create<Envelope>(right);
    envelope->Union(other.Get());
    EXPECT_EQ(envelope->Rectangle(), right);
    envelope->Intersect(Create<Envelope>().Get());
    EXPECT_TRUE(IsEmpty(envelope->Rectangle()));
}

TEST(Envelope, CopiesAndEquality) {
    const auto envelope = Box({0, 0, 4, 4}, {1, 2});
    ComPtr<IClone> copy;
    ASSERT_EQ(envelope->Clone(copy.Receive()), S_OK);
    VARIANT_BOOL equal;
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_OK);
    // The copy now reaches from 1 to 5 and the original still from 1 to 2, so the change must not
    // show in the original.
    Own<Envelope>(copy)->PutZMax(5);
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_FALSE);
    // The heights still differ, but the copy is no longer aware of them, and then they don't count
    // in the comparison.
    Own<Envelope>(copy)->PutZAware(VARIANT_FALSE);
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_OK);
    // Assigning an envelope to itself must not lose its rectangle or heights, as would happen if
    // the target were cleared before the source is read.
    EXPECT_EQ(envelope->Assign(envelope.Get()), S_OK);
    EXPECT_EQ(envelope->Box(), (WKSEnvelopeZ{0, 0, 1, 4, 4, 2}));

    const auto point = Create<Point>(WKSPoint{7, 8});
    // A point is no source for an envelope. Its own extent, asked for next, is a rectangle without
    // width or height.
    EXPECT_EQ(envelope->Assign(point.Get()), GEOMETRY_E_WRONG_KIND);
    ComPtr<IEnvelope> extent;
    ASSERT_EQ(point->GetEnvelope(extent.Receive()), S_OK);
    EXPECT_EQ(RectOf(extent.Get()), (WKSEnvelope{7, 8, 7, 8}));
}

TEST(Envelope, CornersAndPoints) {
    const auto envelope = Create<Envelope>();
    // The first corner put into an empty envelope becomes all four, as there is no opposite side
    // to keep yet.
    envelope->PutUpperRight(Create<Point>(WKSPoint{5, 6}).Get());
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{5, 6, 5, 6}));
    envelope->PutLowerLeft(Create<Point>(WKSPoint{1, 2}).Get());
    // A corner moves the two sides that meet in it. After the lower left one the rectangle is 1,
    // 2, 5, 6. This one sets xMax to 7 and yMin to 0, and leaves the other two sides.
    envelope->PutLowerRight(Create<Point>(WKSPoint{7, 0}).Get());
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{1, 0, 7, 6}));
    // A point without a position is refused. The corner read next is still made of xMin 1 and yMax
    // 6.
    EXPECT_EQ(envelope->PutUpperLeft(Create<Point>().Get()), GEOMETRY_E_EMPTY);
    ComPtr<IPoint> corner;
    envelope->GetUpperLeft(corner.Receive());
    EXPECT_EQ(PositionOf(corner.Get()), (WKSPoint{1, 6}));

    const ArrayHolder points(VT_UNKNOWN, 2), numbers(VT_R8, 4);
    // Detach gives up the holder's reference without releasing it, so the array's element keeps
    // the point alive after the temporary is gone.
    static_cast<IUnknown**>(points->data)[0] = static_cast<IPoint*>(Create<Point>(WKSPoint{3, 9}).Detach());
    static_cast<IUnknown**>(points->data)[1] = static_cast<IPoint*>(Create<Point>(WKSPoint{4, 8}).Detach());
    SAFEARRAY *array = points.Get(), *coordinates = numbers.Get();
    EXPECT_EQ(envelope->DefineFromPointArray(&array), S_OK);
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{3, 8, 4, 9}));
    // The array of numbers is refused where points are expected, but accepted by the next call,
    // which reads two points from its four numbers. They are not set here, and the expected
    // rectangle shows them read as zeros.
    EXPECT_EQ(envelope->DefineFromPointArray(&coordinates), GEOMETRY_E_WRONG_KIND);
    EXPECT_EQ(envelope->DefineFromWKSPointArray(&coordinates), S_OK);
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{0, 0, 0, 0}));
}

TEST(Envelope, Moves) {
    const auto line = Create<Line>();
    const WKSPoint from{1, 1}, to{4, 5};
    line->PutCoordsWKS(&from, &to);
    const auto origin = Create<Point>(WKSPoint{5, 5});
    const struct {
        const char* name;
        // Some of the moves capture the line, the origin or the start point, so a plain function
        // pointer, as in the test of heights, wouldn't do.
        std::function<HRESULT(Envelope&)> move;
        // What becomes of the square from 0 to 10, whose centre is 5, 5. Expanding by the ratios
        // 0.5 and 2 turns its halves of 5 into 2.5 and 10. Expanding by -6 would leave a half of
        // -1, so x shrinks to the centre, while -1 leaves y from 1 to 9.
        WKSEnvelope result;
    } moves[] = {
        {"along a line", [&](Envelope& e) { return e.MoveVector(line.Get()); }, {3, 4, 13, 14}},
        {"mirrored and stretched", [&](Envelope& e) { return e.Scale(origin.Get(), -1, 2); }, {0, -5, 10, 15}},
        {"wider about the centre", [&](Envelope& e) { return e.PutWidth(20); }, {-5, 0, 15, 10}},
        {"by a ratio", [&](Envelope& e) { return e.Expand(0.5, 2, VARIANT_TRUE); }, {2.5, -5, 7.5, 15}},
        {"by a distance", [&](Envelope& e) { return e.Expand(-1, 1, VARIANT_FALSE); }, {1, -1, 9, 11}},
        {"to less than nothing", [&](Envelope& e) { return e.Expand(-6, -1, VARIANT_FALSE); }, {5, 1, 5, 9}},
        {"to a centre", [&](Envelope& e) { return e.CenterAt(Create<Point>(from).Get()); }, {-4, -4, 6, 6}},
    };
    for (const auto& [name, move, result] : moves) {
        const auto envelope = Create<Envelope>(WKSEnvelope{0, 0, 10, 10});
        EXPECT_EQ(move(*envelope), S_OK) << name;
        EXPECT_EQ(envelope->Rectangle(), result) << name;
        // The same move on an empty envelope must fail, for there is nothing to move or measure
        // from.
        EXPECT_EQ(move(*Create<Envelope>()), GEOMETRY_E_EMPTY) << name;
    }
    // A negative ratio is refused as an argument, whereas the negative distance in the table is
    // accepted and stops at the centre.
    EXPECT_EQ(Create<Envelope>(WKSEnvelope{0, 0, 1, 1})->Expand(-1, 2, VARIANT_TRUE), GEOMETRY_E_UNSUITABLE_ARGUMENTS);
}

TEST(Envelope, SnapsAllItHas) {
    const auto system = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    // A scale of 10 makes a grid of 0.1 in x and y, and the scale of 1 below makes whole heights.
    // So 0.12 goes to 0.1, 0.16 to 0.2 and 1.01 to 1, while the heights 1.2 and 3.9 go to 1 and 4.
    system->PutXYOriginAndScale(0, 0, 10);
    system->PutZOriginAndScale(0, 1);
    const auto envelope = Box({0.12, 0.16, 1.01, 2}, {1.2, 3.9});
    envelope->PutSpatialReference(system.Get());
    EXPECT_EQ(envelope->SnapToSpatialReference(), S_OK);
    EXPECT_EQ(envelope->Box(), (WKSEnvelopeZ{0.1, 0.2, 1, 1, 2, 4}));
    envelope->ClearZs();  // a missing height snaps to a missing one
    EXPECT_EQ(envelope->SnapToSpatialReference(), S_OK);
    envelope->PutZRange(2, 4);
    // Puts one side below the grid's origin of 0, where the reference has no coordinates.
    envelope->PutXMin(-1);
    const WKSEnvelopeZ before = envelope->Box();
    EXPECT_EQ(envelope->SnapToSpatialReference(), GEOMETRY_E_OUT_OF_BOUNDS);
    // A failed snap must leave everything as it was, including the sides and heights that would
    // have fitted.
    EXPECT_EQ(envelope->Box(), before);
}

TEST(Envelope, BoxesInSpace) {
    const WKSEnvelope square{0, 0, 4, 4};
    const auto box = Box(square, {0, 5}), above = Box(square, {7, 9}), flat = Create<Envelope>(square);
    double size;
    EXPECT_EQ(box->GetVolume(&size), S_OK);
    // The base of 16 times the depth of 5. The surface below is two faces of 16 and four of 20.
    EXPECT_EQ(size, 80);
    EXPECT_EQ(box->GetArea3D(&size), S_OK);
    EXPECT_EQ(size, 112);
    // The flat envelope isn't aware of heights, so it can't be joined in space although the
    // rectangles are the same.
    EXPECT_EQ(box->Union3D(flat.Get()), GEOMETRY_E_NOT_Z_AWARE);

    // Empty and without heights, yet aware, which is what an envelope needs to gather boxes. The
    // first union makes it equal to the box.
    const auto all = Box(kEmptyEnvelope, {});
    EXPECT_EQ(all->Union3D(box.Get()), S_OK);
    // The heights 0 to 5 and 7 to 9 don't meet, and the union covers the gap between them as well.
    EXPECT_EQ(all->Union3D(above.Get()), S_OK);
    EXPECT_EQ(all->Box(), (WKSEnvelopeZ{0, 0, 0, 4, 4, 9}));
    EXPECT_EQ(all->Intersect3D(above.Get()), S_OK);
    EXPECT_EQ(all->Box(), above->Box());
    // By now the heights are 7 to 9, which have nothing in common with 0 to 5. The rectangles
    // agree, but the whole envelope becomes empty.
    EXPECT_EQ(all->Intersect3D(box.Get()), S_OK);
    EXPECT_TRUE(IsEmpty(all->Rectangle()));
}

TEST(Envelope, HitsOfItsParts) {
    const WKSEnvelope square{0, 0, 4, 4};
    // Put into the indices beforehand, so that an index still holding it shows that the call left
    // it alone.
    constexpr int32_t kUntold = -7;
    // The query at 3.5, 3 is 0.5 from the right side. The midpoint 4, 2 and the corner 4, 4 are
    // equally far, about 1.12, so that row shows which kind goes first. The centre is about 1.8
    // away, within the radius of 2. A miss on a whole rectangle still tells part 0, while half a
    // rectangle counts as empty and tells nothing.
    const struct {
        const char* name;
        WKSEnvelope rectangle;
        double radius;
        uint32_t parts;
        WKSPoint hit;
        int32_t part, segment;
    } cases[] = {
        {"the boundary before all else", square, -1, HitBoundary | HitVertex, {4, 3}, 0, 3},
        {"midpoints before corners", square, -1, HitMidpoint | HitVertex, {4, 2}, 0, 3},
        {"a corner", square, 2, HitVertex, {4, 4}, 0, 2},
        {"the centre has no index", square, 2, HitCentroid, {2, 2}, 0, kUntold},
        {"just at the radius is too far", square, 0.5, HitBoundary, kEmptyPoint, 0, kUntold},
        {"the corner of half a rectangle", {0, 0, kNoValue, 4}, -1, HitVertex, kEmptyPoint, kUntold, kUntold},
    };
    const auto query = Create<Point>(WKSPoint{3.5, 3});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto found = Create<Point>();
        int32_t part = kUntold, segment = kUntold;
        const HRESULT result =
            Create<Envelope>(c.rectangle)
                ->HitTest(query.Get(), c.radius, c.parts, found.Get(), nullptr, &part, &segment, nullptr, nullptr);
        EXPECT_EQ(result, IsEmpty(c.hit) ? S_FALSE : S_OK);
        // An empty point can't be compared with ==, as its coordinates are NaN, so a row without a
        // hit asks for emptiness instead.
        EXPECT_TRUE(IsEmpty(c.hit) ? IsEmpty(found->Position()) : found->Position() == c.hit);
        EXPECT_EQ(part, c.part);
        EXPECT_EQ(segment, c.segment);
    }

    // The clicked point comes from another map, and takes the answer too.
    const auto window = Create<Envelope>(WKSEnvelope{565000, 5934000, 565090, 5934090});
    Check(window->PutSpatialReference(Reference(25832).Get()));
    const auto click = Create<Point>(WKSPoint{9.98, 53.55}, Reference(4258).Get());
    // The same point is query and answer, so its position must be read before the answer is
    // written into it.
    EXPECT_EQ(window->HitTest(click.Get(), -1, HitBoundary, click.Get(), nullptr, nullptr, nullptr, nullptr, nullptr),
              S_OK);
    // With the answer, the point has gone over from its own reference to the window's.
    EXPECT_TRUE(SpatialReferencesEqual(SpatialReferenceOf(*click->This()).Get(), Reference(25832).Get()));
}

TEST(Envelope, HitsAlongALineOfSight) {
    // The eye is at 1, 1, 9, above a box that is 5 high. Looking down, the lower corner 0, 0, 0 is
    // the square root of 2 aside at a depth of 9, an angle of about 0.16, which lies between the
    // two limits of 0.3 and 0.1. The upper corner 0, 0, 5 is equally far aside at a depth of 4,
    // about 0.34, and so falls outside both.
    const struct {
        const char* name;
        WKSPointZ direction;
        HitPart part;
        double angle;
        WKSPointZ hit;
        double distance;
    } cases[] = {
        {"the box", {0, 0, -3}, HitSurface, 0, {1, 1, 5}, 0},
        {"beside the box", {0, 1, 0}, HitSurface, 0, kEmptyPointZ, 0},
        {"a corner, whatever the vector's length", {0, 0, -3}, HitVertex, 0.3, {0, 0, 0}, std::sqrt(2.0)},
        {"no corner within the angle", {0, 0, -3}, HitVertex, 0.1, kEmptyPointZ, 0},
        {"corners behind the eye", {0, 0, 1}, HitVertex, 0.3, kEmptyPointZ, 0},
    };
    const auto box = Box({0, 0, 4, 4}, {0, 5});
    const auto eye = Create<Point>(WKSPoint{1, 1}, VertexAttributeRecord{.z = 9, .presence = kVertexZ}, nullptr);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto ray = Create<Ray>();
        const auto direction = Create<Vector3D>();
        direction->PutComponents(c.direction.x, c.direction.y, c.direction.z);
        ray->PutOrigin(eye.Get());
        ray->PutVector(direction.Get());
        const auto hit = Create<Point>();
        // Starts at 0 because a miss leaves it alone, and the rows without a hit expect 0.
        double distance = 0;
        const HRESULT result =
            box->HitTestRay(ray.Get(), c.angle, c.part, hit.Get(), &distance, nullptr, nullptr, nullptr);
        EXPECT_EQ(result, IsEmpty(c.hit) ? S_FALSE : S_OK);
        EXPECT_EQ(distance, c.distance);
        // The position is compared after a hit alone. An empty one holds NaN and would equal
        // nothing.
        if (result == S_OK) { EXPECT_EQ(hit->PositionZ(), c.hit); }
    }
}

// Five points, since a ring repeats its first one at the end. It goes from the lower left corner
// up and then around clockwise.
static const ByteList kRing = Bytes(1., 2., 1., 4., 3., 4., 3., 2., 1., 2.);  // of the rectangle 1, 2, 3, 4

TEST(Envelope, ShapeBuffersComeBackAndSurviveAnyCut) {
    const WKSEnvelope rectangle{1, 2, 3, 4};
    // After the rectangle come the number of parts, the number of points and the index at which
    // the first part starts. An empty polygon has both counts at 0 and no start index.
    const ByteList polygon = Bytes(rectangle, 1, 5, 0) + kRing, none = Bytes(kEmptyEnvelope, 0, 0);
    // The range 7 to 8, then one height for each of the five points. The corners take the low and
    // the high end in turn, so a reader finds the whole range among the points too.
    const ByteList zs = Bytes(7., 8., 7., 8., 7., 8., 7.);
    // The envelopes are aware of measures here but have none, so the range and all five points are
    // written as no data.
    const ByteList ms = Bytes(kNoData, kNoData, kNoData, kNoData, kNoData, kNoData, kNoData);
    const struct {
        const char* name;
        WKSEnvelope rectangle;
        uint32_t awareness, exportFlags;
        ByteList bytes;
        // Offsets count from the start of the buffer, and -1 means that the block isn't there. The
        // type, rectangle, two counts and start index take 4 + 32 + 8 + 4 = 48 bytes and the
        // points 80, so the first block begins at 128. A block is 2 + 5 doubles, 56 bytes, which
        // puts a second one at 184. An empty shape has neither start index nor points, hence 44.
        int32_t zOffset, mOffset;
    } cases[] = {
        {"plain", rectangle, 0, 0, Bytes(5) + polygon, -1, -1},
        {"Z", rectangle, kVertexZ, 0, Bytes(19) + polygon + zs, 128, -1},
        {"Z and M", rectangle, kVertexZ | kVertexM, 0, Bytes(15) + polygon + zs + ms, 128, 184},
        {"Z left out", rectangle, kVertexZ | kVertexM, ShapeExportWithoutZs, Bytes(25) + polygon + ms, -1, 128},
        {"empty", kEmptyEnvelope, 0, 0, Bytes(5) + none, -1, -1},
        {"empty with Z", kEmptyEnvelope, kVertexZ, 0, Bytes(19) + none + Bytes(7., 8.), 44, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto envelope = Box(c.rectangle, {7, 8}), back = Create<Envelope>();
        // All rows have the heights 7 to 8. The awareness set here decides whether they are
        // written, so the plain row shows heights that are kept but left out.
        envelope->PutAttributeAwareness(c.awareness);
        EXPECT_EQ(ShapeOf(*envelope, c.exportFlags), c.bytes);
        uint32_t type, modifiers;
        int32_t offset;
        envelope->QueryShapeType(&type, &modifiers);
        // The type is the first number of the buffer in little-endian order and is below 256, so
        // its first byte is enough.
        EXPECT_EQ(type, c.bytes[0]);
        envelope->QueryModifierOffset(ShapeHasZs, &offset);
        EXPECT_EQ(offset, c.zOffset);
        envelope->QueryModifierOffset(ShapeHasMs, &offset);
        EXPECT_EQ(offset, c.mOffset);
        uint32_t size = 0;
        // The size is asked for first, so that the buffer has room for exactly what the next call
        // says it needs.
        envelope->QueryShapeSizeForType(5, &size);
        std::vector<uint8_t> buffer(size);
        EXPECT_EQ(envelope->WriteShapeForType(5, VARIANT_TRUE, &size, buffer.data()), S_OK);

        ASSERT_EQ(ReadShapeOf(*back, c.bytes), S_OK);
        // Measures written as no data must come back as missing ones, not as numbers. The line
        // after it checks that writing the result gives the same bytes again.
        EXPECT_FALSE(HasValue(back->Range(kVertexM).min));
        EXPECT_EQ(ShapeOf(*back), c.bytes);
        // Goes through all shorter lengths, from none to one byte less than the whole. Each must
        // be refused and leave the envelope empty, so no half-read rectangle remains from a cut
        // within the points or heights.
        for (size_t cut = 0; cut < c.bytes.size(); ++cut) {
            EXPECT_EQ(ReadShapeOf(*back, c.bytes, cut), E_INVALIDARG);
            EXPECT_TRUE(IsEmpty(back->Rectangle()));
        }
    }
    // 2^30 parts of 4 bytes and 2^28 points of 16 bytes each wrap to 0 in 32 bits. A size computed
    // that way would seem to fit the short buffer.
    const ByteList overflowing = Bytes(5, rectangle, 1 << 30, 1 << 28);  // both counts come to 2^32 bytes
    EXPECT_EQ(ReadShapeOf(*Create<Envelope>(), overflowing), E_INVALIDARG);
}

TEST(Envelope, WellKnownBinaryIsARing) {
    // The byte order 1, the type 3 for a polygon, one ring and its five points.
    const ByteList little = Bytes(uint8_t{1}, 3, 1, 5) + kRing;
    const struct {
        const char* name;
        ByteList bytes;
        HRESULT result;
    } cases[] = {
        {"little-endian", little, S_OK},
        {"big-endian", BigEndian(uint8_t{0}, 3, 1, 5, 1., 2., 1., 4., 3., 4., 3., 2., 1., 2.), S_OK},
        {"no byte order", Bytes(uint8_t{2}, 3, 1, 5) + kRing, GEOMETRY_E_WRONG_KIND},
        {"a point", Bytes(uint8_t{1}, 1, 1., 2.), GEOMETRY_E_WRONG_KIND},
        {"fewer points than would be read", Bytes(uint8_t{1}, 3, 1, 4), GEOMETRY_E_WRONG_KIND},
    };
    // ReadWkb gets no length, so it has to judge by the header. The last row ends after its count
    // of 4, and must be refused before a coordinate is read.
    for (const auto& c : cases) {
        const auto envelope = Create<Envelope>();
        uint32_t size;
        EXPECT_EQ(envelope->ReadWkb(&size, c.bytes.data()), c.result) << c.name;
        // What was read is written back little-endian whatever the order of the input, so both
        // good rows must give the same bytes. After a refusal the envelope must not hold the ring.
        EXPECT_EQ(WkbOf(*envelope) == little, c.result == S_OK) << c.name;
    }
}

TEST(Envelope, Streams) {
    const WKSEnvelope old{1, 2, 3, 4}, read{0, 0, 9, 9};
    // The record as it is written now: version 3, the rectangle, the ranges with their mask in
    // front, and a null in place of the spatial reference. Versions 1 and 2 are spelled out in the
    // rows that load them.
    const auto record = [](const WKSEnvelope& rectangle, const ByteList& ranges) {
        return Bytes(int16_t{3}, rectangle) + ranges + kSavedNull;
    };
    const ByteList heights = Bytes(0x80, 5., 6.), both = Bytes(0xC0, 1., 2., 7., 8.);  // measures come first
    const struct {
        const char* name;
        ByteList loaded;
        HRESULT result;
        ByteList saved;
    } cases[] = {
        {"as written", record(read, both), S_OK, record(read, both)},
        {"without a spatial reference", Bytes(int16_t{2}, read) + both, S_OK, record(read, both)},
        {"no awareness leaves the ranges", Bytes(int16_t{2}, read, 0), S_OK, record(read, heights)},
        {"the oldest drops them", Bytes(int16_t{1}, read), S_OK, record(read, Bytes(0))},
        {"a newer one", Bytes(int16_t{4}), E_FAIL, record(old, heights)},
        {"cut within a range", Bytes(int16_t{2}, read, 0x40, 1.), E_FAIL, record(old, heights)},
    };
    // The envelope already has a rectangle and heights before it loads, so the rows also show what
    // becomes of old values. A mask of 0 leaves the heights, version 1 clears them, and a failed
    // load keeps everything. In the last row the new rectangle is complete and one measure is
    // missing, so nothing may be taken over before the record has been read to its end.
    for (const auto& c : cases) {
        const auto envelope = Box(old, {5, 6});
        EXPECT_EQ(LoadRecord(*envelope, c.loaded), c.result) << c.name;
        EXPECT_EQ(RecordOf(*envelope), c.saved) << c.name;
    }
}

TEST(Envelope, OnlyWhatStandsAcrossTheCutIsNormalized) {
    ComPtr<ISpatialReference> degrees;
    CreateObject<ISpatialReferenceFactory3>(CLSID_SpatialReferenceEnvironment)
        ->CreateSpatialReference(4326, degrees.Receive());
    // From -180, the rectangle from 10 to 20 doesn't reach the cut and stays. From 180, the side
    // at -170 becomes 190, which is 360 more, and 160 stays, so the former right side is now the
    // left one. An infinite angle is refused and the rectangle remains as it was.
    const struct {
        WKSEnvelope rectangle;
        double from;
        HRESULT result;
        WKSEnvelope normalized;
    } cases[] = {
        {{10, 0, 20, 5}, -180, S_OK, {10, 0, 20, 5}},
        {{-170, 0, 160, 5}, 180, S_OK, {160, 0, 190, 5}},
        {{10, 0, 20, 5}, INFINITY, GEOMETRY_E_INVALID_ANGLE, {10, 0, 20, 5}},
    };
    for (const auto& c : cases) {
        const auto envelope = Create<Envelope>(c.rectangle, degrees.Get());
        EXPECT_EQ(envelope->NormalizeLongitudeFrom(c.from), c.result) << c.from;
        EXPECT_EQ(envelope->Rectangle(), c.normalized) << c.from;
    }
}

}  // namespace ZEPH
