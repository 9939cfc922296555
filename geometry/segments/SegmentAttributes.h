// What becomes of the heights, measures and IDs at the ends of a segment when it is cut, and how they reach the points
// and lines of callers.

#pragma once

#include <span>

#include "math/lines/VertexAttributes.h"
#include "zeph/Points.h"
#include "zeph/Segments.h"

namespace ZEPH {

// Whether there is anything to keep: a value, or awareness.
inline bool HasAttributes(const SegmentAttributeBlock& block) {
    return block.from.presence || AttributesWithValues(block.from) || AttributesWithValues(block.to);
}
inline bool HasAttributeValues(const SegmentAttributeBlock& block) {
    return AttributesWithValues(block.from) || AttributesWithValues(block.to);
}
inline void PutAwareness(SegmentAttributeBlock& block, uint32_t mask) {
    block.from.presence = block.to.presence = static_cast<uint8_t>(mask);
}

// Takes the values and keeps the awareness.
void PutValues(VertexAttributeRecord& record, const VertexAttributeRecord& values);
void PutValue(VertexAttributeRecord& record, VertexAttributeType type, double value);

// For a stretch of the segment between two ratios, as a cut or a subcurve gives it. Between different IDs there is
// none.
SegmentAttributeBlock AttributesOfStretch(const SegmentAttributeBlock& block, double fromRatio, double toRatio);
// For one of many pieces: values run on evenly, and IDs stay with the ends that had them.
SegmentAttributeBlock AttributesOfPiece(const SegmentAttributeBlock& block, double fromRatio, double toRatio);

// From the lower to the higher of both ends, in height and in measure.
EnvelopeAttributeBlock RangesOf(const SegmentAttributeBlock& block);

// Points and lines of callers

SegmentAttributeBlock AttributesOf(ISegment* segment);

// Empties the geometry, and makes it aware and placed like the segment.
HRESULT PrepareResult(IGeometry* result, ISpatialReference* reference, uint32_t awareness);

// An empty position makes the point empty; it stays aware.
HRESULT PutResult(IPoint* result, const WKSPoint& position, ISpatialReference* reference,
                  const VertexAttributeRecord& attributes);

// A new multipoint of the positions at the ratios, or beside them to the right. Beside the segment, the points get the
// value that was asked for.
HRESULT CollectPointsAt(ISegment* segment, std::span<const double> ratios, VertexAttributeType type, double value,
                        double lateralOffset, IPointCollection** points);

}  // namespace ZEPH
