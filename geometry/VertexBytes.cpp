#include "geometry/VertexBytes.h"

#include <algorithm>

namespace ZEPH {

void PutPlaces(ByteWriter& writer, const VertexArrays& vertices) {
    for (size_t i = 0; i < vertices.Count(); ++i) {
        const WKSPoint place = vertices.Place(i);
        writer.Put(place.x);
        writer.Put(place.y);
    }
}

void PutSection(ByteWriter& writer, const VertexArrays& vertices, VertexAttributeType type,
                const EnvelopeAttributeBlock& ranges, uint32_t exportFlags) {
    if (type == kVertexID) {
        for (size_t i = 0; i < vertices.Count(); ++i) writer.Put(vertices.ID(i));
        return;
    }
    writer.Put(ToShapeValue(ValueOf(ranges.low, type), exportFlags));
    writer.Put(ToShapeValue(ValueOf(ranges.high, type), exportFlags));
    for (size_t i = 0; i < vertices.Count(); ++i) {
        writer.Put(ToShapeValue(type == kVertexZ ? vertices.Z(i) : vertices.M(i), exportFlags));
    }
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
