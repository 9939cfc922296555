/*
 * Moves whole columns of vertex values between VertexArrays and bytes, for shape buffers and for
 * well-known binary. Writing goes vertex by vertex through PutEach, while reading a shape section
 * takes all its bytes at once and builds the column from them. TakeSection goes by
 * vertices.Count(), so the places have to be taken before the sections that belong to them.
 */
#include "geometry/VertexBytes.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace ZEPH {

// Writes with a copy of the writer: for all that the compiler knows, bytes may change whatever others can reach.
template <class PutOne>
static void PutEach(ByteWriter& writer, size_t count, PutOne&& putOne) {
    ByteWriter own = writer;
    for (size_t i = 0; i < count; ++i) putOne(own, i);
    // The position reached must go back to the caller's writer, or the next section would
    // overwrite this one.
    writer = own;
}

// All empty places look alike.
static void PutPlace(ByteWriter& writer, const WKSPoint& place) {
    // One NaN is enough: a place of (NaN, 5) is written as kEmptyPoint, so no half-empty place
    // gets into the bytes.
    if (std::isunordered(place.x, place.y)) [[unlikely]] writer.Put(kEmptyPoint);
    else writer.Put(place);
}

void PutPlaces(ByteWriter& writer, const VertexArrays& vertices) {
    PutEach(writer, vertices.Count(),
            [places = vertices.places.data()](ByteWriter& own, size_t i) { PutPlace(own, places[i]); });
}

void PutSection(ByteWriter& writer, const VertexArrays& vertices, VertexAttributeType type,
                const EnvelopeAttributeBlock& ranges, uint32_t exportFlags) {
    // IDs have no range in front and are not converted: three vertices take 12 bytes here, but 16
    // + 24 = 40 as heights or measures.
    if (type == kVertexID) {
        return PutEach(writer, vertices.Count(), [&](ByteWriter& own, size_t i) { own.Put(vertices.ID(i)); });
    }
    writer.Put(ToShapeValue(ValueOf(ranges.low, type), exportFlags));
    writer.Put(ToShapeValue(ValueOf(ranges.high, type), exportFlags));
    PutEach(writer, vertices.Count(), [&](ByteWriter& own, size_t i) {
        own.Put(ToShapeValue(type == kVertexZ ? vertices.Z(i) : vertices.M(i), exportFlags));
    });
}

// The values in a row of bytes, for a vector to be made of them in one pass.
template <class T>
struct ValueIterator {
    using iterator_category = std::random_access_iterator_tag;     // as far as a vector's constructor needs
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using pointer = const T*;
    using reference = T;

    const uint8_t* at;

    T operator*() const {
        T value;
        // Copied rather than read through a cast pointer, as a value may start at an address that
        // is not aligned for T.
        std::memcpy(&value, at, sizeof value);
        return value;
    }
    ValueIterator& operator++() {
        at += sizeof(T);
        return *this;
    }
    // The distance in values, from which the vector learns its size before it allocates. The size
    // of T is made signed first, as an unsigned divisor would spoil a negative distance.
    difference_type operator-(const ValueIterator& other) const { return (at - other.at) / difference_type{sizeof(T)}; }
    bool operator==(const ValueIterator&) const = default;
};

template <class T>
static void TakeColumn(ByteReader& reader, uint64_t count, std::vector<T>& column) {
    // The column becomes as long as the span that Skip returns, not as count says, so a count
    // beyond the end of the buffer asks for no memory.
    const std::span<const uint8_t> bytes = reader.Skip(count * sizeof(T));
    column = std::vector<T>(ValueIterator<T>{bytes.data()}, ValueIterator<T>{bytes.data() + bytes.size()});
}

void TakePlaces(ByteReader& reader, uint64_t count, VertexArrays& vertices) {
    TakeColumn(reader, count, vertices.places);
}

void TakeSection(ByteReader& reader, VertexArrays& vertices, VertexAttributeType type) {
    if (type == kVertexID) return TakeColumn(reader, vertices.Count(), vertices.ids);
    std::vector<double>& values = type == kVertexZ ? vertices.zs : vertices.ms;
    reader.Skip(16);
    TakeColumn(reader, vertices.Count(), values);
    std::ranges::transform(values, values.begin(), FromShapeValue);
}

// Well-known binary

void PutWkbPoints(ByteWriter& writer, const VertexArrays& vertices) {
    PutEach(writer, vertices.Count(), [places = vertices.places.data()](ByteWriter& own, size_t i) {
        PutWkbHead(own, WkbType::Point);
        PutPlace(own, places[i]);
    });
}

std::optional<VertexArrays> TakeWkbPoints(const uint8_t* records, size_t count) {
    std::vector<WKSPoint> places;
    for (size_t i = 0; i < count;) {
        // Room is made in steps, and each is filled before the next is asked for. The result must
        // be above i, or the outer loop would not end, and not above count, or records past the
        // last would be read.
        const size_t room = RoomForAnnounced(count, i);
        for (places.reserve(room); i < room; ++i) {
            ByteReader record({records + i * kWkbPointBytes, kWkbPointBytes});
            if (TakeWkbHead(record) != WkbType::Point) return std::nullopt;
            places.push_back(record.TakePoint());
        }
    }
    return VertexArrays(std::move(places));
}

}  // namespace ZEPH
