/*
 * Checks the bytes a multipoint writes as shape buffers, well-known binary and stream records
 * against bytes laid out by hand, then reads them back. Most tests start from a multipoint that
 * already has points, so that it shows whether a failed read empties it or leaves it alone.
 * Damaged input is part of it: buffers cut at each length, counts larger than the data and kinds
 * that hold no points. The last test does the round trip with very many points and also counts the
 * live objects.
 */
#include <gtest/gtest.h>

#include "geometry/points/Multipoint.h"
#include "geometry/formats/TestBytes.h"
#include "runtime/LiveObjects.h"

namespace ZEPH {

static ComPtr<Multipoint> MultipointOf(std::vector<VertexRecord> vertices, uint32_t awareness = 0) {
    auto multipoint = Create<Multipoint>();
    multipoint->PutAttributeAwareness(awareness);
    multipoint->SetVertexRecords(static_cast<int32_t>(vertices.size()), vertices.data());
    return multipoint;
}

// Starting from 0 keeps an offset the query did not write apart from the -1 that stands for a
// missing section.
static int32_t OffsetOf(Multipoint& multipoint, ShapeModifier modifier) {
    int32_t offset = 0;
    multipoint.QueryModifierOffset(modifier, &offset);
    return offset;
}

TEST(MultipointFormats, ShapeBuffersComeBackAndSurviveAnyCut) {
    const std::vector<VertexRecord> vertices{{1, 5, 7, kNoValue, -3}, {3, 2, 9, 4, 8}};
    // Each case uses the same two vertices with all their attributes; awareness and export flags
    // alone decide what is written. The heights begin at 40 + 2 * 16 = 72. A section is a range of
    // 16 bytes and 8 for each point, so the measures follow at 104 and the IDs at 136. The missing
    // measure is written as kNoData and does not count in the range, which is 4 to 4.
    const struct {
        const char* name;
        uint32_t awareness, exportFlags;
        ByteList bytes;
        int32_t zs, ms, ids;
        // clang-format off
    } cases[] = {
        {"plain", 0, 0, Bytes(8, 1., 2., 3., 5., 2, 1., 5., 3., 2.), -1, -1, -1},
        {"heights", kVertexZ, 0, Bytes(20, 1., 2., 3., 5., 2, 1., 5., 3., 2., 7., 9., 7., 9.), 72, -1, -1},
        {"heights left out", kVertexZ, ShapeExportWithoutZs, Bytes(8, 1., 2., 3., 5., 2, 1., 5., 3., 2.), -1, -1, -1},
        {"a missing measure", kVertexM, 0, Bytes(28, 1., 2., 3., 5., 2, 1., 5., 3., 2., 4., 4., kNoData, 4.),
         -1, 72, -1},
        {"everything", kAllVertexAttributes, 0,
         Bytes(0xD0000035, 1., 2., 3., 5., 2, 1., 5., 3., 2., 7., 9., 7., 9., 4., 4., kNoData, 4., -3, 8),
         72, 104, 136},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto multipoint = MultipointOf(vertices, c.awareness);
        EXPECT_EQ(ShapeOf(*multipoint, c.exportFlags), c.bytes);
        // The offsets belong to the buffer just exported, so ShapeOf has to come first: with the
        // heights left out the answer is -1, although the multipoint is aware of them.
        EXPECT_EQ(OffsetOf(*multipoint, ShapeHasZs), c.zs);
        EXPECT_EQ(OffsetOf(*multipoint, ShapeHasMs), c.ms);
        EXPECT_EQ(OffsetOf(*multipoint, ShapeHasIDs), c.ids);

        const auto back = Create<Multipoint>();
        ASSERT_EQ(ReadShapeOf(*back, c.bytes), S_OK);
        EXPECT_EQ(ShapeOf(*back), c.bytes);
        // Cuts below 4 fail for want of a type word, the others because the reader runs short. The
        // first cut still finds the two points of the full read and has to clear them.
        for (size_t cut = 0; cut < c.bytes.size(); ++cut) {
            EXPECT_EQ(ReadShapeOf(*back, c.bytes, cut), E_INVALIDARG);
            EXPECT_EQ(back->Points().Count(), 0);
        }
    }
}

TEST(MultipointFormats, ReadsPointsAndRefusesWhatIsNone) {
    const struct {
        const char* name;
        ByteList bytes;
        HRESULT result;
        size_t count;
        WKSEnvelope extent;
    } cases[] = {
        {"a point with a height", Bytes(9, 1., 2., 3.), S_OK, 1, {1, 2, 1, 2}},
        {"an empty point", Bytes(1, kNoData, kNoData), S_OK, 0, kEmptyEnvelope},
        {"no shape", Bytes(0), S_OK, 0, kEmptyEnvelope},
        {"a negative count", Bytes(8, 0., 0., 1., 1., -1), E_INVALIDARG, 0, kEmptyEnvelope},
        {"a count beyond the bytes", Bytes(8, 0., 0., 1., 1., INT32_MAX), E_INVALIDARG, 0, kEmptyEnvelope},
        {"a polygon", Bytes(5, 0., 0., 1., 1., 0, 0), GEOMETRY_E_WRONG_KIND, 0, kEmptyEnvelope},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // One point and an awareness of M to begin with, so that a refused buffer has something to
        // remove.
        const auto multipoint = MultipointOf({{8, 8, 8, 8, 8}}, kVertexM);
        EXPECT_EQ(ReadShapeOf(*multipoint, c.bytes), c.result);
        EXPECT_EQ(multipoint->Points().Count(), c.count);
        WKSEnvelope extent;
        multipoint->QueryWKSEnvelope(&extent);
        EXPECT_TRUE(IsEmpty(c.extent) ? IsEmpty(extent) : extent == c.extent);
    }
}

TEST(MultipointFormats, EmptyPointsShowNoAttributes) {
    // One missing coordinate makes the whole point empty. It keeps its place in the count, but its
    // y of 5 is not in the extent, its height of 7 is written as kNoData and not in the range,
    // which is 9 to 9, and its ID becomes 0.
    const auto multipoint = MultipointOf({{kNoValue, 5, 7, 0, 3}, {1, 2, 9, 0, 4}}, kVertexZ | kVertexID);
    EXPECT_EQ(ShapeOf(*multipoint),
              Bytes(0x90000035, 1., 2., 1., 2., 2, kEmptyPoint, 1., 2., 7., 9., kNoData, 9., 0, 4));
}

TEST(MultipointFormats, WellKnownBinaryInBothByteOrders) {
    const uint8_t little = 1, big = 0;
    const ByteList first = Bytes(little, 1, 1., -2.), second = Bytes(little, 1, 2., 2.);
    const ByteList both = Bytes(little, 4, 2) + first + second, none = Bytes(little, 4, 0);
    // Whatever the byte order read, the writing is little-endian, and a single point comes back as
    // a list of one. The last case announces 100,000,000 points, but the second record begins with
    // 7, which is no byte order, so the reading has to stop there.
    const struct {
        const char* name;
        ByteList read;
        HRESULT result;
        ByteList written;
    } cases[] = {
        {"little-endian", both, S_OK, both},
        {"big-endian", BigEndian(big, 4, 2, big, 1, 1., -2., big, 1, 2., 2.), S_OK, both},
        {"each record in its own order", BigEndian(big, 4, 2) + first + BigEndian(big, 1, 2., 2.), S_OK, both},
        {"a single point", first, S_OK, Bytes(little, 4, 1) + first},
        {"a line", Bytes(little, 2, 0), E_INVALIDARG, none},
        {"no byte order", BigEndian(uint8_t{7}, 4, 0), E_INVALIDARG, none},
        {"a count that the records do not bear out", Bytes(little, 4, 100'000'000) + first + Bytes(little, 7),
         E_INVALIDARG, none},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto multipoint = MultipointOf({{8, 8, 8, 8, 8}});
        // Marked as simple beforehand, so that a successful read has to withdraw the mark. A
        // failed one leaves an empty multipoint, which still counts as known to be simple.
        multipoint->PutIsKnownSimple(VARIANT_TRUE);
        uint32_t size = 0;
        VARIANT_BOOL isKnownSimple;
        EXPECT_EQ(multipoint->ReadWkb(&size, c.read.data()), c.result);
        EXPECT_EQ(size, c.result == S_OK ? c.read.size() : 0);
        EXPECT_EQ(WkbOf(*multipoint), c.written);
        EXPECT_EQ(multipoint->IsKnownSimple(&isKnownSimple), c.result == S_OK ? S_FALSE : S_OK);
    }
}

TEST(MultipointFormats, Streams) {
    // One point makes 40 + 16 = 56 bytes, which stand before the shape.
    const ByteList shape = Bytes(56, 8, 1., 5., 1., 5., 1, 1., 5.);  // with its size
    EXPECT_EQ(RecordOf(*MultipointOf({{1, 5, 0, 0, 0}})), Bytes(int16_t{2}) + shape + kSavedNull);
    // The counts tell how far a load got: 2 means that the old points were not touched, 0 that
    // they were cleared before the load ended.
    const struct {
        const char* name;
        ByteList record;
        HRESULT result;
        size_t count;
    } cases[] = {
        {"as written", Bytes(int16_t{2}) + shape + kSavedNull, S_OK, 1},
        {"a newer one", Bytes(int16_t{3}) + shape, E_FAIL, 2},
        {"the clean end of the stream", {}, S_FALSE, 0},
        {"a negative size", Bytes(int16_t{2}, -1), E_OUTOFMEMORY, 2},
        {"no bytes", Bytes(int16_t{2}, 0) + kSavedNull, E_INVALIDARG, 0},
        {"more bytes than the stream has", Bytes(int16_t{2}, INT32_MAX, 8), E_INVALIDARG, 2},
    };
    for (const auto& c : cases) {
        const auto multipoint = MultipointOf({{8, 8, 8, 8, 8}, {9, 9, 9, 9, 9}});
        EXPECT_EQ(LoadRecord(*multipoint, c.record), c.result) << c.name;
        EXPECT_EQ(multipoint->Points().Count(), c.count) << c.name;
    }
}

// So many that the readers make room several times.
TEST(MultipointFormats, ManyPointsComeBackWithoutAnObjectForAny) {
    std::vector<VertexRecord> vertices(300'001);
    for (int32_t i = 0; VertexRecord & vertex : vertices) {
        ++i;
        // Each seventh height is missing. The last vertex, 300,001, is not a multiple of 7, so the
        // heights still range from 1 to 300,001, and the measures from 2 to 600,002.
        vertex = {i * 0.5, -i * 0.25, i % 7 ? i : kNoValue, i * 2.0, i};
    }
    const auto multipoint = MultipointOf(vertices, kAllVertexAttributes), back = Create<Multipoint>();
    // Taken when both multipoints exist, so the comparison at the end shows whether reading and
    // writing left any object behind.
    const int32_t objects = liveObjects;
    const ByteList record = RecordOf(*multipoint), wkb = WkbOf(*multipoint);
    ASSERT_EQ(LoadRecord(*back, record), S_OK);
    back->GeometriesChanged();
    EXPECT_TRUE(RecordOf(*back) == record);
    const auto [low, high] = back->Points().Summary().ranges;
    EXPECT_EQ((std::array{low.z, high.z, low.m, high.m}), (std::array{1., 300'001., 2., 600'002.}));
    uint32_t size;
    // Well-known binary holds only x and y here, so this second round trip compares positions
    // alone.
    ASSERT_EQ(back->ReadWkb(&size, wkb.data()), S_OK);
    EXPECT_TRUE(WkbOf(*back) == wkb);
    EXPECT_EQ(liveObjects, objects);
}

}  // namespace ZEPH
