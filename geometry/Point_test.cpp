/*
 * Checks what callers of a point can rely on: when it is empty, how attribute values differ from
 * awareness of them, and how points compare. Three tests write a point to a shape buffer,
 * well-known binary or a stream and read it into a second point, then look at what arrived or how
 * a bad read failed. Each test builds its own points, so their order does not matter. Many checks
 * read the HRESULT itself, where S_OK means yes and S_FALSE no.
 */
#include "geometry/Point.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "zeph/Streams.h"

namespace ZEPH {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(Point, EmptinessFollowsTheCoordinates) {
    const auto point = Create<Point>();
    double x, y;
    EXPECT_EQ(point->QueryCoords(&x, &y), GEOMETRY_E_EMPTY);
    EXPECT_TRUE(x != x && y != y);
    point->PutX(5);
    EXPECT_EQ(point->QueryCoords(&x, &y), S_OK);
    EXPECT_EQ(x, 5);
    EXPECT_EQ(y, 0);
    // One NaN empties the point, yet x is kept: giving y afterwards brings back (1, 2).
    point->PutCoords(1, kNaN);
    VARIANT_BOOL empty;
    EXPECT_EQ(point->IsEmpty(&empty), S_OK);
    point->PutY(2);
    EXPECT_EQ(point->IsEmpty(&empty), S_FALSE);
    EXPECT_EQ(point->Position(), (WKSPoint{1, 2}));
}

TEST(Point, ValuesAndAwarenessAreIndependent) {
    const auto point = Create<Point>(WKSPoint{0, 0});
    VARIANT_BOOL aware;
    double z;
    EXPECT_EQ(point->PutZ(5), S_OK);
    EXPECT_EQ(point->GetZAware(&aware), S_FALSE);
    // ClearZs needs awareness, which PutZ did not grant; the refused call leaves the 5 in place.
    EXPECT_EQ(point->ClearZs(), GEOMETRY_E_NOT_Z_AWARE);
    point->GetZ(&z);
    EXPECT_EQ(z, 5);
    point->PutZAware(VARIANT_TRUE);
    point->SetEmpty();
    EXPECT_EQ(point->GetZAware(&aware), S_OK);
    EXPECT_FALSE(HasValue(point->Attributes().z));
    EXPECT_EQ(point->PutAttributeAwareness(0x1FF), E_INVALIDARG);

    int32_t id;
    point->PutCoords(0, 0);
    // Fractions are cut towards zero, not rounded down, so -2.9 gives -2. A value too large for
    // int32_t gives INT32_MIN.
    const std::pair<double, int32_t> ids[] = {{2.9, 2}, {-2.9, -2}, {1e300, INT32_MIN}};
    for (const auto& [value, expected] : ids) {
        point->PutVertexAttribute(kVertexID, value);
        point->GetID(&id);
        EXPECT_EQ(id, expected);
    }
}

struct ShapeCase {
    const char* name;
    uint32_t awareness;
    uint32_t exportFlags;
    std::vector<uint8_t> type;
    size_t size;
};

// Sizes add up from 4 bytes of type and 16 for x and y, plus 8 each for Z and M and 4 for an ID:
// with the three, 4 + 16 + 8 + 8 + 4 = 40.
static const ShapeCase kShapeCases[] = {
    {"plain", 0, 0, {1, 0, 0, 0}, 20},
    {"Z", kVertexZ, 0, {9, 0, 0, 0}, 28},
    {"Z and M", kVertexZ | kVertexM, 0, {11, 0, 0, 0}, 36},
    {"M", kVertexM, 0, {21, 0, 0, 0}, 28},
    {"ID alone", kVertexID, 0, {52, 0, 0, 0x10}, 24},
    {"all", kVertexZ | kVertexM | kVertexID, 0, {52, 0, 0, 0xD0}, 40},
    {"Z left out", kVertexZ | kVertexM, ShapeExportWithoutZs, {21, 0, 0, 0}, 28},
};

TEST(Point, ShapeBuffersComeBackAndSurviveAnyCut) {
    for (const ShapeCase& c : kShapeCases) {
        SCOPED_TRACE(c.name);
        const auto point = Create<Point>(WKSPoint{1.5, -2});
        point->PutZ(7);
        point->PutM(kNaN);
        point->PutID(-3);
        point->PutAttributeAwareness(c.awareness);

        uint8_t bytes[40];
        int64_t size;
        ASSERT_EQ(point->WriteShapeEx(c.exportFlags, 0, nullptr, &size), S_OK);
        EXPECT_EQ(size, c.size);
        ASSERT_EQ(point->WriteShapeEx(c.exportFlags, sizeof bytes, bytes, &size), S_OK);
        EXPECT_EQ(std::vector<uint8_t>(bytes, bytes + 4), c.type);

        const auto back = Create<Point>();
        int64_t read;
        ASSERT_EQ(back->ReadShapeEx(0, size, bytes, &read), S_OK);
        EXPECT_EQ(read, size);
        EXPECT_EQ(back->Position(), (WKSPoint{1.5, -2}));
        const uint32_t written = c.exportFlags ? c.awareness & ~kVertexZ : c.awareness;
        EXPECT_EQ(back->Attributes().presence, written);
        EXPECT_EQ(HasValue(back->Attributes().z), (written & kVertexZ) != 0);
        EXPECT_FALSE(HasValue(back->Attributes().m));
        EXPECT_EQ(back->Attributes().id, written & kVertexID ? -3 : 0);

        for (int64_t cut = 0; cut < size; ++cut) {
            const std::vector<uint8_t> exact(bytes, bytes + cut);   // a buffer of its own: reading on would be noticed
            // An empty vector may give a null data(), so at cut 0 bytes stands in, with a length
            // of 0. Each failed read must also leave back empty, though it held a point before the
            // first cut.
            EXPECT_EQ(back->ReadShapeEx(0, cut, exact.data() ? exact.data() : bytes, &read), E_INVALIDARG);
            VARIANT_BOOL empty;
            EXPECT_EQ(back->IsEmpty(&empty), S_OK);
        }
    }
}

TEST(Point, WellKnownBinaryInBothByteOrders) {
    // The 21 bytes are one for the byte order, four for the type and eight for each coordinate.
    // Both arrays must read as (1, -2), and writing must give the little-endian one.
    const uint8_t little[21] = {1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xF0, 0x3F, 0, 0, 0, 0, 0, 0, 0, 0xC0};
    const uint8_t big[21] = {0, 0, 0, 0, 1, 0x3F, 0xF0, 0, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0};
    const auto point = Create<Point>();
    uint32_t size;
    for (const uint8_t* bytes : {little, big}) {
        EXPECT_EQ(point->ReadWkb(&size, bytes), S_OK);
        EXPECT_EQ(point->Position(), (WKSPoint{1, -2}));
    }
    uint8_t written[21];
    point->WriteWkb(&size, written);
    EXPECT_TRUE(std::equal(written, written + 21, little));

    point->SetEmpty();   // stays empty, whatever coordinates it hides
    point->WriteWkb(&size, written);
    const auto back = Create<Point>();
    back->ReadWkb(&size, written);
    VARIANT_BOOL empty;
    EXPECT_EQ(back->IsEmpty(&empty), S_OK);
}

TEST(Point, StreamsOfNewerVersionsAreRefused) {
    const auto point = Create<Point>(WKSPoint{3, 4});
    ComPtr<IStream> stream;
    CreateMemoryStream(stream.Receive());
    ASSERT_EQ(point->Save(stream.Get(), false), S_OK);
    uint64_t size;
    stream->Seek(0, SeekOrigin::Current, &size);
    EXPECT_EQ(size, 2 + 4 + 20 + 20);   // version, count, shape, no spatial reference

    const auto back = Create<Point>();
    EXPECT_EQ(back->Load(stream.Get()), S_FALSE);   // the clean end of a stream is an empty point
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    EXPECT_EQ(back->Load(stream.Get()), S_OK);
    EXPECT_EQ(back->Position(), (WKSPoint{3, 4}));

    stream->Seek(0, SeekOrigin::Begin, nullptr);
    // Overwrites the first byte of the two-byte version. The refused load must leave back as it
    // was.
    stream->Write("\3", 1, nullptr);
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    EXPECT_EQ(back->Load(stream.Get()), E_FAIL);
    EXPECT_EQ(back->Position(), (WKSPoint{3, 4}));
}

TEST(Point, EqualityComparesWhatBothKnow) {
    const auto flat = Create<Point>(WKSPoint{1, 1}), high = Create<Point>(*flat), higher = Create<Point>(*flat);
    high->PutZAware(VARIANT_TRUE);
    high->PutZ(5);
    higher->PutZAware(VARIANT_TRUE);
    higher->PutZ(7);
    VARIANT_BOOL equal;
    // IsEqual looks at Z when both points are aware of it, so flat equals high while high differs
    // from higher. Equals works in the plane and ignores 5 against 7.
    EXPECT_EQ(flat->IsEqual(high.Get(), &equal), S_OK);
    EXPECT_EQ(high->IsEqual(flat.Get(), &equal), S_OK);
    EXPECT_EQ(high->IsEqual(higher.Get(), &equal), S_FALSE);
    EXPECT_EQ(high->Equals(static_cast<IPoint*>(higher.Get()), &equal), S_OK);
    EXPECT_EQ(equal, VARIANT_TRUE);
}

TEST(Point, ComparesExactlyWithoutAGrid) {
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    const auto point = Create<Point>(WKSPoint{1, 1}, reference.Get()), next = Create<Point>(WKSPoint{1.25, 1});
    int32_t order;
    EXPECT_EQ(point->Compare(next.Get(), &order), S_OK);
    EXPECT_EQ(order, -1);
    // next has no reference, so the grid comes from point. At scale 2 a cell is 0.5 wide and the
    // gap of 0.25 is lost. The change takes effect because point holds this same reference object.
    reference->PutXYOriginAndScale(0, 0, 2);
    point->Compare(next.Get(), &order);
    EXPECT_EQ(order, 0);
}

}  // namespace ZEPH
