// Many vertices as bytes. In shape buffers all geometries have the same sections: places, the range and the values of
// heights, the same of measures, and IDs.

#pragma once

#include "geometry/ShapeBytes.h"
#include "geometry/VertexArrays.h"

namespace ZEPH {

constexpr uint64_t kPlaceBytes = 16;
constexpr uint64_t SizeOfSection(VertexAttributeType type, uint64_t vertices) {
    return type == kVertexID ? 4 * vertices : 16 + 8 * vertices;
}

void PutPlaces(ByteWriter& writer, const VertexArrays& vertices);
void PutSection(ByteWriter& writer, const VertexArrays& vertices, VertexAttributeType type,
                const EnvelopeAttributeBlock& ranges, uint32_t exportFlags);

// Where the buffer ends too early, the reader is no longer good and nothing is allocated.
void TakePlaces(ByteReader& reader, uint64_t count, VertexArrays& vertices);
void TakeSection(ByteReader& reader, VertexArrays& vertices, VertexAttributeType type);   // the range is passed over

// Well-known binary of points, one record after the other. As the length of such a buffer is not known, each record
// must prove to be a point's before the next is touched; nothing when one does not.
void PutWkbPoints(ByteWriter& writer, const VertexArrays& vertices);
std::optional<VertexArrays> TakeWkbPoints(const uint8_t* records, size_t count);

}  // namespace ZEPH
