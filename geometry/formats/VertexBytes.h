// Many vertices as bytes. In shape buffers all geometries have the same sections: points, the range and the values of
// heights, the same of measures, and IDs.

#pragma once

#include "geometry/formats/ShapeBytes.h"
#include "geometry/base/VertexArrays.h"

namespace ZEPH {

// `attributes` is the mask of those that the buffer holds.
uint64_t SizeOfVertices(uint64_t count, uint32_t attributes);
ShapeSections PutVertices(ByteWriter& writer, const VertexArrays& vertices, uint32_t attributes,
                          const EnvelopeAttributeBlock& ranges, uint32_t exportFlags);
// The ranges are passed over. Where the buffer ends too early, the reader is no longer good and the vertices are of no
// use; no memory is taken for what is not there.
VertexArrays TakeVertices(ByteReader& reader, uint64_t count, uint32_t attributes);

// Well-known binary of points, one record after the other. As the length of such a buffer is not known, each record
// must prove to be a point's before the next is touched; nothing when one does not.
void PutWkbPoints(ByteWriter& writer, const VertexArrays& vertices);
std::optional<VertexArrays> TakeWkbPoints(const uint8_t* records, size_t count);

}  // namespace ZEPH
