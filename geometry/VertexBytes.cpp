#include "geometry/VertexBytes.h"

#include <algorithm>

namespace ZEPH {

// Writes with a copy of the writer: for all that the compiler knows, bytes may change whatever others can reach.
template <class PutOne>
static void PutEach(ByteWriter& writer, size_t count, PutOne&& putOne) {
    ByteWriter own = writer;
    for (size_t i = 0; i < count; ++i) putOne(own, i);
    writer = own;
}

void PutPlaces(ByteWriter& writer, const VertexArrays& vertices) {
    PutEach(writer, vertices.Count(), [places = vertices.places.data()](ByteWriter& own, size_t i) {
        const WKSPoint place = IsEmpty(places[i]) ? kEmptyPoint : places[i];
        own.Put(place.x);
        own.Put(place.y);
    });
}

void PutSection(ByteWriter& writer, const VertexArrays& vertices, VertexAttributeType type,
                const EnvelopeAttributeBlock& ranges, uint32_t exportFlags) {
    if (type == kVertexID) {
        return PutEach(writer, vertices.Count(), [&](ByteWriter& own, size_t i) { own.Put(vertices.ID(i)); });
    }
    writer.Put(ToShapeValue(ValueOf(ranges.low, type), exportFlags));
    writer.Put(ToShapeValue(ValueOf(ranges.high, type), exportFlags));
    PutEach(writer, vertices.Count(), [&](ByteWriter& own, size_t i) {
        own.Put(ToShapeValue(type == kVertexZ ? vertices.Z(i) : vertices.M(i), exportFlags));
    });
}

template <class T>
static void TakeColumn(ByteReader& reader, uint64_t count, std::vector<T>& column) {
    if (reader.Left() / sizeof(T) < count) return reader.Skip(count * sizeof(T));
    column.resize(static_cast<size_t>(count));
    reader.TakeAll(std::span(column));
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

}  // namespace ZEPH
