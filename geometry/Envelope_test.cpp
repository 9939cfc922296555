/*
 * Checks the envelope by working on small boxes whose results can be followed by hand: its ranges,
 * combinations, moves, snapping, measures in space, hits along a ray and its three stored forms.
 * Most tests are tables whose rows name themselves in a failure, and Box makes the envelopes with
 * heights. Some rows or calls build on what the ones before them left behind, so their order
 * matters. Failures are tested for what they leave unchanged as well as for their code. Sight and
 * Document stand in for a ray and a stored file.
 */
#include "geometry/Envelope.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <vector>

#include "geometry/Line.h"
#include "geometry/Point.h"
#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "platform/foundation/Numbers.h"
#include "transform/Vector3D.h"
#include "zeph/Rays.h"
#include "zeph/Streams.h"

namespace ZEPH {

// Stores the heights even when aware is false, which gives an envelope that has heights but must
// not use them.
static ComPtr<Envelope> Box(const WKSEnvelope& rectangle, ValueRange z, bool aware = true) {
    const auto envelope = Create<Envelope>(rectangle);
    envelope->PutZRange(z.min, z.max);
    envelope->PutZAware(ToVariantBool(aware));
    return envelope;
}

TEST(Envelope, RangesOfHeights) {
    const auto envelope = Create<Envelope>(WKSEnvelope{0, 0, 1, 1});
    double depth;
    // With no range yet, the first end put sets both, so this stores 5 to 5. The depth is still
    // refused until the envelope is aware.
    EXPECT_EQ(envelope->PutZMin(5), S_OK);
    EXPECT_EQ(envelope->GetDepth(&depth), GEOMETRY_E_NOT_Z_AWARE);
    envelope->PutZAware(VARIANT_TRUE);
    EXPECT_EQ(envelope->GetDepth(&depth), S_OK);
    // A depth of 0 shows that the highest height was set along with the lowest.
    EXPECT_EQ(depth, 0);

    using Step = HRESULT (*)(Envelope&);
    // The steps share one envelope, and each starts from the range the one before it left. A step
    // moved or taken out changes what the later ones must expect. The last three go from 0 to 10
    // by offset to 1 to 11, shrink to the centre 6, and open to 4 to 8.
    const struct { const char* name; Step step; double min, max; } steps[] = {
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
    // Emptying takes the heights but not the awareness, so the failure is now a missing height and
    // not a missing awareness.
    envelope->SetEmpty();
    VARIANT_BOOL aware;
    EXPECT_EQ(envelope->GetZAware(&aware), S_OK);
    EXPECT_EQ(envelope->GetDepth(&depth), GEOMETRY_E_MISSING_Z);
}

TEST(Envelope, UnionAndIntersection) {
    const WKSEnvelope left{0, 0, 4, 4}, right{3, 1, 9, 2};
    // Heights that only touch are united, but have nothing in common, so the empty braces expect
    // missing values. In the last row the second envelope has heights it is not aware of, and both
    // operations must leave the first one's range alone.
    const struct { const char* name; ValueRange a, b; bool aware; ValueRange united, common; } cases[] = {
        {"overlapping heights", {0, 5}, {3, 9}, true, {0, 9}, {3, 5}},
        {"heights that only touch", {0, 5}, {5, 9}, true, {0, 9}, {}},
        {"flat land", {7, 7}, {7, 7}, true, {7, 7}, {7, 7}},
        {"only one is aware of heights", {0, 5}, {3, 9}, false, {0, 5}, {0, 5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The copy for the intersection is made here because Union changes the envelope it is
        // called on.
        const auto a = Box(left, c.a), b = Box(right, c.b, c.aware), common = Create<Envelope>(*a);
        EXPECT_EQ(a->Union(b.Get()), S_OK);
        // The box lists its lowest x, y and z first and then the highest, so the heights stand
        // third and last.
        EXPECT_EQ(a->Box(), (WKSEnvelopeZ{0, 0, c.united.min, 9, 4, c.united.max}));
        EXPECT_EQ(common->Intersect(b.Get()), S_OK);
        EXPECT_EQ(common->Rectangle(), (WKSEnvelope{3, 1, 4, 2}));
        // A missing height does not equal itself under ==, so the comparison has to be one that
        // puts two missing values level.
        EXPECT_EQ(CompareWithNaNLast(common->Range(kVertexZ).min, c.common.min), 0);
        EXPECT_EQ(CompareWithNaNLast(common->Range(kVertexZ).max, c.common.max), 0);
    }
    const auto envelope = Create<Envelope>(), other = Create<Envelope>(right);
    // An empty envelope adds nothing to a union, but an intersection with one leaves nothing.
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
    // The answer is read from the result: S_OK for equal, S_FALSE for different.
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_OK);
    Own<Envelope>(copy)->PutZMax(5);
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_FALSE);
    Own<Envelope>(copy)->PutZAware(VARIANT_FALSE);
    // The copy still has its height of 5, but is no longer aware of it. Heights count only where
    // both envelopes are aware of them.
    EXPECT_EQ(envelope->IsEqual(copy.Get(), &equal), S_OK);
    // Assigning an envelope to itself must not lose its ranges on the way.
    EXPECT_EQ(envelope->Assign(envelope.Get()), S_OK);
    EXPECT_EQ(envelope->Box(), (WKSEnvelopeZ{0, 0, 1, 4, 4, 2}));

    const auto point = Create<Point>(WKSPoint{7, 8});
    // A point can be asked for its extent but not assigned, as the next lines show.
    EXPECT_EQ(envelope->Assign(point.Get()), GEOMETRY_E_WRONG_KIND);
    ComPtr<IEnvelope> extent;
    ASSERT_EQ(point->GetEnvelope(extent.Receive()), S_OK);
    EXPECT_EQ(RectOf(extent.Get()), (WKSEnvelope{7, 8, 7, 8}));
}

TEST(Envelope, CornersAndPoints) {
    const auto envelope = Create<Envelope>();
    envelope->PutUpperRight(Create<Point>(WKSPoint{5, 6}).Get());
    // The first corner put into an empty envelope sets all four sides, so it shrinks to that
    // point.
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{5, 6, 5, 6}));
    envelope->PutLowerLeft(Create<Point>(WKSPoint{1, 2}).Get());
    envelope->PutLowerRight(Create<Point>(WKSPoint{7, 0}).Get());
    // Each corner sets just its own two sides. The lower left gives 1, 2, 5, 6, then the lower
    // right moves the right side to 7 and the bottom to 0.
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{1, 0, 7, 6}));
    EXPECT_EQ(envelope->PutUpperLeft(Create<Point>().Get()), GEOMETRY_E_EMPTY);
    ComPtr<IPoint> corner;
    envelope->GetUpperLeft(corner.Receive());
    // The empty point was refused before it could change a side.
    EXPECT_EQ(PositionOf(corner.Get()), (WKSPoint{1, 6}));

    const ArrayHolder points(VT_UNKNOWN, 2), numbers(VT_R8, 4);
    // Detach gives up the reference, which passes to the array with the pointer.
    static_cast<IUnknown**>(points->data)[0] = static_cast<IPoint*>(Create<Point>(WKSPoint{3, 9}).Detach());
    static_cast<IUnknown**>(points->data)[1] = static_cast<IPoint*>(Create<Point>(WKSPoint{4, 8}).Detach());
    SAFEARRAY *array = points.Get(), *coordinates = numbers.Get();
    EXPECT_EQ(envelope->DefineFromPointArray(&array), S_OK);
    // The points are (3, 9) and (4, 8), so neither is a lower left corner. The sides are the least
    // and greatest of each coordinate.
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{3, 8, 4, 9}));
    // An array of numbers is no array of points, even though the next call accepts it as
    // coordinates.
    EXPECT_EQ(envelope->DefineFromPointArray(&coordinates), GEOMETRY_E_WRONG_KIND);
    EXPECT_EQ(envelope->DefineFromWKSPointArray(&coordinates), S_OK);
    // Four numbers make two points, both at zero, as nothing was written to the array.
    EXPECT_EQ(envelope->Rectangle(), (WKSEnvelope{0, 0, 0, 0}));
}

TEST(Envelope, Moves) {
    const auto line = Create<Line>();
    const WKSPoint from{1, 1}, to{4, 5};
    line->PutCoordsWKS(&from, &to);
    const auto origin = Create<Point>(WKSPoint{5, 5});
    // Each move starts from 0 to 10 both ways, with its centre at (5, 5). The line runs from (1,
    // 1) to (4, 5), a shift of 3 and 4. Scaling by -1 mirrors x onto itself, while 2 takes y from
    // -5 to 15. A distance counts at each side, so -1 leaves x from 1 to 9.
    const struct { const char* name; std::function<HRESULT(Envelope&)> move; WKSEnvelope result; } moves[] = {
        {"along a line", [&](Envelope& e) { return e.MoveVector(line.Get()); }, {3, 4, 13, 14}},
        {"mirrored and stretched", [&](Envelope& e) { return e.Scale(origin.Get(), -1, 2); }, {0, -5, 10, 15}},
        {"wider about the centre", [&](Envelope& e) { return e.PutWidth(20); }, {-5, 0, 15, 10}},
        {"by a ratio", [&](Envelope& e) { return e.Expand(0.5, 2, VARIANT_TRUE); }, {2.5, -5, 7.5, 15}},
        {"by a distance", [&](Envelope& e) { return e.Expand(-1, 1, VARIANT_FALSE); }, {1, -1, 9, 11}},
        {"to a centre", [&](Envelope& e) { return e.CenterAt(Create<Point>(from).Get()); }, {-4, -4, 6, 6}},
    };
    for (const auto& [name, move, result] : moves) {
        // A new envelope for each move, so these rows do not depend on their order.
        const auto envelope = Create<Envelope>(WKSEnvelope{0, 0, 10, 10});
        EXPECT_EQ(move(*envelope), S_OK) << name;
        EXPECT_EQ(envelope->Rectangle(), result) << name;
        // None of the moves has a meaning without a rectangle to start from.
        EXPECT_EQ(move(*Create<Envelope>()), GEOMETRY_E_EMPTY) << name;
    }
    // A negative ratio is refused, although a negative distance is not.
    EXPECT_EQ(Create<Envelope>(WKSEnvelope{0, 0, 1, 1})->Expand(-1, 2, VARIANT_TRUE), GEOMETRY_E_UNSUITABLE_ARGUMENTS);
}

TEST(Envelope, SnapsAllItHas) {
    const auto system = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    // A scale of 10 makes a grid of 0.1 in the plane, and a scale of 1 one of whole heights. So
    // 0.12 goes to 0.1, 0.16 to 0.2, 1.01 to 1, and the heights 1.2 and 3.9 to 1 and 4.
    system->PutXYOriginAndScale(0, 0, 10);
    system->PutZOriginAndScale(0, 1);
    const auto envelope = Box({0.12, 0.16, 1.01, 2}, {1.2, 3.9});
    envelope->PutSpatialReference(system.Get());
    EXPECT_EQ(envelope->SnapToSpatialReference(), S_OK);
    EXPECT_EQ(envelope->Box(), (WKSEnvelopeZ{0.1, 0.2, 1, 1, 2, 4}));
    envelope->ClearZs();   // a missing height snaps to a missing one
    EXPECT_EQ(envelope->SnapToSpatialReference(), S_OK);
    envelope->PutZRange(2, 4);
    // The grid starts at 0, so an x of -1 lies outside it.
    envelope->PutXMin(-1);
    const WKSEnvelopeZ before = envelope->Box();
    EXPECT_EQ(envelope->SnapToSpatialReference(), GEOMETRY_E_OUT_OF_BOUNDS);
    // A snap that fails must change nothing, not even the sides that would have fitted.
    EXPECT_EQ(envelope->Box(), before);
}

TEST(Envelope, BoxesInSpace) {
    const WKSEnvelope square{0, 0, 4, 4};
    const auto box = Box(square, {0, 5}), above = Box(square, {7, 9}), flat = Create<Envelope>(square);
    double size;
    EXPECT_EQ(box->GetVolume(&size), S_OK);
    // 4 * 4 * 5 is 80.
    EXPECT_EQ(size, 80);
    EXPECT_EQ(box->GetArea3D(&size), S_OK);
    EXPECT_EQ(size, 112);
    // The flat envelope is not aware of heights, so the box cannot take it in.
    EXPECT_EQ(box->Union3D(flat.Get()), GEOMETRY_E_NOT_Z_AWARE);

    // Empty, yet aware of heights: that is what a union in space needs to start from.
    const auto all = Box(kEmptyEnvelope, {});
    EXPECT_EQ(all->Union3D(box.Get()), S_OK);
    EXPECT_EQ(all->Union3D(above.Get()), S_OK);
    // Heights from 0 to 5 and from 7 to 9 become 0 to 9. The gap between them is covered too.
    EXPECT_EQ(all->Box(), (WKSEnvelopeZ{0, 0, 0, 4, 4, 9}));
    EXPECT_EQ(all->Intersect3D(above.Get()), S_OK);
    EXPECT_EQ(all->Box(), above->Box());
    EXPECT_EQ(all->Intersect3D(box.Get()), S_OK);
    // What is left spans 7 to 9 and the box ends at 5, so the rectangle goes as well, although the
    // two agree in the plane.
    EXPECT_TRUE(IsEmpty(all->Rectangle()));
}

// All that a hit test asks of a ray.
struct Sight final : PlainObject<Sight, IRay> {
    WKSPointZ origin, direction;

    // Makes a new point on each call, and the caller takes over its reference.
    HRESULT GetOrigin(IPoint** out) override {
        const auto point = Create<Point>(WKSPoint{origin.x, origin.y});
        point->PutZ(origin.z);
        *out = ComPtr<IPoint>(point).Detach();
        return S_OK;
    }
    HRESULT GetVector(IVector3D** out) override {
        const auto vector = Create<Vector3D>();
        vector->PutComponents(direction.x, direction.y, direction.z);
        *out = ComPtr<IVector3D>(vector).Detach();
        return S_OK;
    }

    // The remaining methods fail, so a hit test that came to need one of them would not get a
    // false answer from here.
    HRESULT GeometryType(GeometryTypeCode*) override { return E_NOTIMPL; }
    HRESULT Dimension(GeometryDimension*) override { return E_NOTIMPL; }
    HRESULT GetSpatialReference(ISpatialReference**) override { return E_NOTIMPL; }
    HRESULT PutSpatialReference(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT IsEmpty(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SetEmpty() override { return E_NOTIMPL; }
    HRESULT QueryEnvelope(IEnvelope*) override { return E_NOTIMPL; }
    HRESULT GetEnvelope(IEnvelope**) override { return E_NOTIMPL; }
    HRESULT Project(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT SnapToSpatialReference() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }
    HRESULT QueryOrigin(IPoint*) override { return E_NOTIMPL; }
    HRESULT PutOrigin(IPoint*) override { return E_NOTIMPL; }
    HRESULT QueryVector(IVector3D*) override { return E_NOTIMPL; }
    HRESULT PutVector(IVector3D*) override { return E_NOTIMPL; }
    HRESULT QueryPointByDistance(double, IPoint*) override { return E_NOTIMPL; }
    HRESULT GetPointByDistance(double, IPoint**) override { return E_NOTIMPL; }
    HRESULT Intersects(IGeometry*, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT QueryFirstIntersection(IGeometry*, IPoint*) override { return E_NOTIMPL; }
    HRESULT Intersect(IGeometry*, IPointCollection*) override { return E_NOTIMPL; }
};

TEST(Envelope, HitsAlongALineOfSight) {
    // The eye is at (1, 1, 9), above a box of 4 by 4 by 5. Looking down, both corners at x and y
    // of 0 lie sqrt(2) aside. The upper one is 4 away in height, an angle of about 0.34, which is
    // over 0.3. The lower one is 9 away, about 0.16, and is the hit. An angle of 0.1 leaves out
    // both.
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
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto ray = ComPtr<Sight>::Adopt(new Sight);
        ray->origin = {1, 1, 9};
        ray->direction = c.direction;
        const auto hit = Create<Point>();
        // Starts at 0, the distance the rows for a miss expect, so they also show that a miss
        // writes nothing.
        double distance = 0;
        const HRESULT result =
            box->HitTestRay(ray.Get(), c.angle, c.part, hit.Get(), &distance, nullptr, nullptr, nullptr);
        EXPECT_EQ(result, IsEmpty(c.hit) ? S_FALSE : S_OK);
        EXPECT_EQ(distance, c.distance);
        // The point is written only on a hit, so it is compared only then.
        if (result == S_OK) {
            EXPECT_EQ(hit->PositionZ(), c.hit);
        }
    }
}

// One envelope to write: what it is aware of, what the flags leave out, and the type, offsets and
// size that must come of it. An offset of -1 means that the buffer has no such values.
struct ShapeCase {
    const char* name;
    bool empty;
    uint32_t awareness, exportFlags;
    uint32_t type;
    int32_t zOffset, mOffset;
    int64_t size;
};

// Heights add 56 bytes: two limits and one height for each of the ring's five points, 8 bytes
// each. Measures add the same again, from 128 to 184 to 240. With the heights left out the
// measures move up to 128. An empty shape has no points, so heights add just the 16 bytes of
// limits.
static const ShapeCase kShapeCases[] = {
    {"plain", false, 0, 0, 5, -1, -1, 128},
    {"Z", false, kVertexZ, 0, 19, 128, -1, 184},
    {"Z and M", false, kVertexZ | kVertexM, 0, 15, 128, 184, 240},
    {"Z left out", false, kVertexZ | kVertexM, ShapeExportWithoutZs, 25, -1, 128, 184},
    {"empty", true, 0, 0, 5, -1, -1, 44},
    {"empty with Z", true, kVertexZ, 0, 19, 44, -1, 60},
};

TEST(Envelope, ShapeBuffersComeBackAndSurviveAnyCut) {
    for (const ShapeCase& c : kShapeCases) {
        SCOPED_TRACE(c.name);
        const auto envelope = Create<Envelope>(c.empty ? kEmptyEnvelope : WKSEnvelope{1, 2, 3, 4});
        // Each case gets heights, also those that are not aware of them, so the plain sizes show
        // that unaware heights are not written.
        envelope->PutZRange(7, 8);
        envelope->PutAttributeAwareness(c.awareness);
        std::vector<uint8_t> bytes(240);
        int64_t size, read;
        // Without a buffer the call only tells the size.
        ASSERT_EQ(envelope->WriteShapeEx(c.exportFlags, 0, nullptr, &size), S_OK);
        EXPECT_EQ(size, c.size);
        ASSERT_EQ(envelope->WriteShapeEx(c.exportFlags, 240, bytes.data(), &size), S_OK);
        uint32_t type, modifiers;
        int32_t offset;
        envelope->QueryShapeType(&type, &modifiers);
        EXPECT_EQ(type, c.type);
        // The type comes first with its lowest byte in front, and every type here fits into that
        // byte.
        EXPECT_EQ(bytes[0], c.type);
        envelope->QueryModifierOffset(ShapeHasZs, &offset);
        EXPECT_EQ(offset, c.zOffset);
        envelope->QueryModifierOffset(ShapeHasMs, &offset);
        EXPECT_EQ(offset, c.mOffset);

        const auto back = Create<Envelope>();
        ASSERT_EQ(back->ReadShapeEx(0, size, bytes.data(), &read), S_OK);
        EXPECT_EQ(read, size);
        EXPECT_EQ(IsEmpty(back->Rectangle()), c.empty);
        if (!c.empty) {
            EXPECT_EQ(back->Rectangle(), envelope->Rectangle());
        }
        EXPECT_EQ(back->Ranges().low.presence != 0, c.awareness != 0);
        // Heights must come back exactly where the buffer had a place for them.
        EXPECT_EQ(HasValue(back->Range(kVertexZ).max), c.zOffset >= 0);
        for (int64_t cut = 0; cut < size; ++cut) {
            // The copy is exactly as long as the cut, so a read past its end leaves the vector and
            // can be noticed by memory checks. For a cut of 0 one byte is kept, so that the
            // pointer is not null.
            const std::vector<uint8_t> exact(bytes.begin(), bytes.begin() + cut + !cut);
            EXPECT_EQ(back->ReadShapeEx(0, cut, exact.data(), &read), E_INVALIDARG);
            // A failed read leaves the envelope empty and not half filled. Each round therefore
            // starts from an empty one after the first.
            EXPECT_TRUE(IsEmpty(back->Rectangle()));
        }
    }
}

TEST(Envelope, WellKnownBinaryIsARing) {
    const auto envelope = Create<Envelope>(WKSEnvelope{1, 2, 3, 4}), back = Create<Envelope>();
    uint8_t bytes[93];
    uint32_t size;
    ASSERT_EQ(envelope->WriteWkb(&size, bytes), S_OK);
    // 13 bytes come before the points, and five points of 16 bytes make 80 more.
    EXPECT_EQ(size, 93u);
    // The byte order, the type 3 for a polygon, one ring and five points. The fifth closes the
    // ring by repeating the first.
    EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 13), (std::vector<uint8_t>{1, 3, 0, 0, 0, 1, 0, 0, 0, 5, 0, 0, 0}));
    ASSERT_EQ(back->ReadWkb(&size, bytes), S_OK);
    EXPECT_EQ(back->Rectangle(), envelope->Rectangle());
    // Byte 9 is the lowest of the point count. Six points would need 109 bytes, and the buffer has
    // 93.
    bytes[9] = 6;   // one more point than the buffer is sure to hold
    EXPECT_EQ(back->ReadWkb(&size, bytes), GEOMETRY_E_WRONG_KIND);
}

struct Document {
    ComPtr<IStream> stream;

    Document() { CreateMemoryStream(stream.Receive()); }
    // Writes the bytes of the values one after another, in the order given and with no gaps. The
    // type of each argument decides how many bytes it takes, so the calls below spell out widths
    // such as int16_t.
    template <class... Values>
    explicit Document(Values... values) : Document() { (stream->Write(&values, sizeof values, nullptr), ...); }
    // A seek by nothing from the current place tells where the stream stands, which after a save
    // is the number of bytes written.
    uint64_t Position() {
        uint64_t position;
        stream->Seek(0, SeekOrigin::Current, &position);
        return position;
    }
    HRESULT LoadInto(Envelope& envelope) {
        // Writing left the stream at its end, so loading has to begin with a rewind.
        stream->Seek(0, SeekOrigin::Begin, nullptr);
        return envelope.Load(stream.Get());
    }
};

TEST(Envelope, Streams) {
    const auto envelope = Box({1, 2, 3, 4}, {5, 6}), back = Create<Envelope>();
    Document saved;
    ASSERT_EQ(envelope->Save(saved.stream.Get(), false), S_OK);
    EXPECT_EQ(saved.Position(), 2 + 32 + 4 + 16 + 20);   // version, rectangle, awareness, heights, no spatial reference
    ASSERT_EQ(saved.LoadInto(*back), S_OK);
    EXPECT_EQ(back->Box(), envelope->Box());
    EXPECT_EQ(back->Ranges().high.presence, kVertexZ);

    // A version it does not know is refused before anything else is read.
    EXPECT_EQ(Document(int16_t{4}).LoadInto(*back), E_FAIL);
    // The stream promises measures but ends after the first of the two numbers.
    EXPECT_TRUE(Failed(Document(int16_t{2}, WKSEnvelope{0, 0, 9, 9}, uint32_t{kVertexM}, 1.0).LoadInto(*back)));
    // The broken stream had a complete rectangle, yet none of it was taken over: a load changes
    // the envelope only when it has everything.
    EXPECT_EQ(back->Box(), envelope->Box());
    // The same stream with both measures loads. It ends there, so this version needs no spatial
    // reference after them.
    EXPECT_EQ(Document(int16_t{2}, WKSEnvelope{0, 0, 9, 9}, uint32_t{kVertexM}, 1.0, 2.0).LoadInto(*back), S_OK);
    EXPECT_EQ(back->Range(kVertexM).max, 2);
    EXPECT_EQ(Document(int16_t{1}, WKSEnvelope{0, 0, 8, 8}).LoadInto(*back), S_OK);
    EXPECT_EQ(back->Rectangle(), (WKSEnvelope{0, 0, 8, 8}));
    // The oldest version has a rectangle and nothing more. The measures from the load before must
    // go, not stay with the new rectangle.
    EXPECT_FALSE(HasValue(back->Range(kVertexM).max));
}

}  // namespace ZEPH
