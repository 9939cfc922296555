/*
 * Checks that points come back unchanged from shape buffers, well-known binary and streams, and
 * that damaged or foreign input is refused. Bytes writes the expected buffers value by value,
 * MultipointOf builds the multipoint under test, and OffsetOf asks where a section of the last
 * written buffer begins. The tests also hold to what a refusal leaves behind: ReadShapeEx and
 * ReadWkb leave an empty multipoint, while Load keeps the old points when the version is too new.
 */
#include <gtest/gtest.h>

#include "geometry/Multipoint.h"
#include "geometry/ShapeBytes.h"
#include "zeph/Streams.h"

namespace ZEPH {

// The type of each argument sets its width: 8 takes four bytes and 1. takes eight, so a missing
// dot changes the layout. At least one value is needed, as a fold over + has no result for none.
template <class... T>
static std::vector<uint8_t> Bytes(T... values) {
    std::vector<uint8_t> bytes((sizeof values + ...));
    ByteWriter writer(bytes.data());
    (writer.Put(values), ...);
    return bytes;
}

static ComPtr<Multipoint> MultipointOf(std::vector<VertexRecord> vertices, uint32_t awareness = 0) {
    auto multipoint = Create<Multipoint>();
    multipoint->PutAttributeAwareness(awareness);
    multipoint->SetVertexRecords(static_cast<int32_t>(vertices.size()), vertices.data());
    return multipoint;
}

static int32_t OffsetOf(Multipoint& multipoint, ShapeModifier modifier) {
    // 0 is no offset a case expects, so one that was not filled in would fail the comparison.
    int32_t offset = 0;
    multipoint.QueryModifierOffset(modifier, &offset);
    return offset;
}

TEST(MultipointForms, ShapeBuffersComeBackAndSurviveAnyCut) {
    // The smallest x and the smallest y belong to different vertices, so the extent cannot pass by
    // copying one of them. The first vertex has no measure, which the range of measures has to
    // skip.
    const std::vector<VertexRecord> vertices{{1, 5, 7, kNoValue, -3}, {3, 2, 9, 4, 8}};
    const struct {
        const char* name;
        uint32_t awareness, exportFlags;
        std::vector<uint8_t> bytes;
        // -1 stands for a section that is not written. With everything on, heights begin at 40 + 2
        // * 16 = 72. Heights and measures each take 16 bytes for the range and 2 * 8 for the
        // values, which leads to 104 and 136.
        int32_t zs, ms, ids;
    } cases[] = {
        {"plain", 0, 0, Bytes(8, 1., 2., 3., 5., 2, 1., 5., 3., 2.), -1, -1, -1},
        {"heights", kVertexZ, 0, Bytes(20, 1., 2., 3., 5., 2, 1., 5., 3., 2., 7., 9., 7., 9.), 72, -1, -1},
        {"heights left out", kVertexZ, ShapeExportWithoutZs, Bytes(8, 1., 2., 3., 5., 2, 1., 5., 3., 2.), -1, -1, -1},
        {"a missing measure", kVertexM, 0, Bytes(28, 1., 2., 3., 5., 2, 1., 5., 3., 2., 4., 4., kNoData, 4.), -1, 72, -1},
        {"everything", kAllVertexAttributes, 0,
         Bytes(0xD0000035, 1., 2., 3., 5., 2, 1., 5., 3., 2., 7., 9., 7., 9., 4., 4., kNoData, 4., -3, 8), 72, 104, 136},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto multipoint = MultipointOf(vertices, c.awareness);
        int64_t size;
        // No buffer and a length of 0 ask for the size alone.
        ASSERT_EQ(multipoint->WriteShapeEx(c.exportFlags, 0, nullptr, &size), S_OK);
        std::vector<uint8_t> bytes(static_cast<size_t>(size));
        ASSERT_EQ(multipoint->WriteShapeEx(c.exportFlags, size, bytes.data(), &size), S_OK);
        EXPECT_EQ(bytes, c.bytes);
        EXPECT_EQ(OffsetOf(*multipoint, ShapeHasZs), c.zs);
        EXPECT_EQ(OffsetOf(*multipoint, ShapeHasMs), c.ms);
        EXPECT_EQ(OffsetOf(*multipoint, ShapeHasIDs), c.ids);

        const auto back = Create<Multipoint>();
        int64_t read;
        ASSERT_EQ(back->ReadShapeEx(0, size, bytes.data(), &read), S_OK);
        EXPECT_EQ(read, size);
        std::vector<uint8_t> again(bytes.size());
        // Flags of 0 will do even where heights were left out, since back has not learnt of them.
        ASSERT_EQ(back->WriteShapeEx(0, size, again.data(), &size), S_OK);
        EXPECT_EQ(again, bytes);

        for (int64_t cut = 0; cut < size; ++cut) {
            const std::vector<uint8_t> exact(bytes.begin(), bytes.begin() + cut);   // reading on would be noticed
            // The data() of an empty vector may be null, which would give E_POINTER; a cut of 0
            // therefore passes the full buffer with length 0.
            EXPECT_EQ(back->ReadShapeEx(0, cut, cut ? exact.data() : bytes.data(), &read), E_INVALIDARG);
            EXPECT_EQ(back->Points().Count(), 0);
        }
    }
}

TEST(MultipointForms, ReadsPointsAndRefusesWhatIsNone) {
    const struct {
        const char* name;
        std::vector<uint8_t> bytes;
        HRESULT result;
        size_t count;
        WKSEnvelope extent;
    } cases[] = {
        {"a point with a height", Bytes(9, 1., 2., 3.), S_OK, 1, {1, 2, 1, 2}},
        {"an empty point", Bytes(1, kNoData, kNoData), S_OK, 0, kEmptyEnvelope},
        {"no shape", Bytes(0), S_OK, 0, kEmptyEnvelope},
        {"a negative count", Bytes(8, 0., 0., 1., 1., -1), E_INVALIDARG, 0, kEmptyEnvelope},
        {"a count that needs more memory than there is", Bytes(8, 0., 0., 1., 1., INT32_MAX), E_INVALIDARG, 0, kEmptyEnvelope},
        {"a polygon", Bytes(5, 0., 0., 1., 1., 0, 0), GEOMETRY_E_WRONG_KIND, 0, kEmptyEnvelope},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Begins with a point, so a count of 0 afterwards proves that reading removed it.
        const auto multipoint = MultipointOf({{8, 8, 8, 8, 8}}, kVertexM);
        int64_t read;
        EXPECT_EQ(multipoint->ReadShapeEx(0, static_cast<int64_t>(c.bytes.size()), c.bytes.data(), &read), c.result);
        EXPECT_EQ(multipoint->Points().Count(), c.count);
        WKSEnvelope extent;
        multipoint->QueryWKSEnvelope(&extent);
        EXPECT_TRUE(IsEmpty(c.extent) ? IsEmpty(extent) : extent == c.extent);
    }
}

TEST(MultipointForms, WellKnownBinaryInBothByteOrders) {
    // A header of 9 bytes and two points of 21 each, at (1, -2) and (2, 2).
    const std::vector<uint8_t> little{1, 4, 0, 0, 0, 2, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xF0, 0x3F, 0, 0, 0, 0, 0, 0, 0, 0xC0,
                                      1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x40, 0, 0, 0, 0, 0, 0, 0, 0x40};
    const std::vector<uint8_t> big{0, 0, 0, 0, 4, 0, 0, 0, 2, 0, 0, 0, 0, 1, 0x3F, 0xF0, 0, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0,
                                   0, 0, 0, 0, 1, 0x40, 0, 0, 0, 0, 0, 0, 0, 0x40, 0, 0, 0, 0, 0, 0, 0};
    uint32_t size;
    for (const std::vector<uint8_t>& bytes : {little, big}) {
        const auto multipoint = Create<Multipoint>();
        EXPECT_EQ(multipoint->ReadWkb(&size, bytes.data()), S_OK);
        EXPECT_EQ(size, bytes.size());
        EXPECT_EQ(multipoint->Points().Vertices().places, (std::vector<WKSPoint>{{1, -2}, {2, 2}}));
        std::vector<uint8_t> written(51);
        EXPECT_EQ(multipoint->WriteWkb(&size, written.data()), S_OK);
        // Writing is little endian whatever was read.
        EXPECT_EQ(written, little);
    }
    const auto multipoint = Create<Multipoint>();
    // Skipping the 9 bytes of the header leaves the record of the first point in front.
    EXPECT_EQ(multipoint->ReadWkb(&size, little.data() + 9), S_OK);      // a single point
    EXPECT_EQ(multipoint->Points().Count(), 1);
    std::vector<uint8_t> damaged = little;
    // The second record begins at 9 + 21 = 30 with its byte order; 31 is the low byte of its type.
    damaged[31] = 7;                                                     // the second record is no point
    EXPECT_EQ(multipoint->ReadWkb(&size, damaged.data()), E_INVALIDARG);
    EXPECT_EQ(multipoint->Points().Count(), 0);
}

TEST(MultipointForms, StreamsOfNewerVersionsAreRefused) {
    const auto multipoint = MultipointOf({{1, 5, 7, kNoValue, -3}, {3, 2, 9, 4, 8}}, kVertexZ);
    ComPtr<IStream> stream;
    CreateMemoryStream(stream.Receive());
    ASSERT_EQ(multipoint->Save(stream.Get(), false), S_OK);
    uint64_t size;
    stream->Seek(0, SeekOrigin::Current, &size);
    EXPECT_EQ(size, 2 + 4 + 104 + 20);                // version, count, shape, no spatial reference

    const auto back = Create<Multipoint>();
    VARIANT_BOOL equal;
    // After Save the stream stands at its end, so there is nothing to read.
    EXPECT_EQ(back->Load(stream.Get()), S_FALSE);     // the clean end of a stream is an empty multipoint
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    EXPECT_EQ(back->Load(stream.Get()), S_OK);
    EXPECT_EQ(back->IsEqual(multipoint.Get(), &equal), S_OK);

    stream->Seek(0, SeekOrigin::Begin, nullptr);
    // Overwrites the low byte of the version, which turns 2 into 3.
    stream->Write("\3", 1, nullptr);
    stream->Seek(0, SeekOrigin::Begin, nullptr);
    EXPECT_EQ(back->Load(stream.Get()), E_FAIL);
    EXPECT_EQ(back->Points().Count(), 2);
}

}  // namespace ZEPH
