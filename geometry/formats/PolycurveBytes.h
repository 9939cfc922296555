// Polylines and polygons in shape buffers. After the type word come the extent, both counts, the part starts, the
// vertices, and sections as the type word announces them: heights, measures, curves, IDs.

#pragma once

#include "geometry/formats/ShapeBytes.h"
#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// `sections` is a mask of VertexAttributeType, with kCurvesInMask for curves.
uint64_t SizeOfPolycurve(const PolycurveView& view, uint32_t sections);
// Unless they are asked for as they are stored, curves are written as their class writes them today.
ShapeSections PutPolycurve(ByteWriter& writer, const PolycurveView& view, uint32_t sections, const WKSEnvelope& extent,
                           const EnvelopeAttributeBlock& ranges, uint32_t exportFlags, const Tolerances& tolerances);

struct PolycurveInShape {
    PolycurveData data;
    // Where the caller's buffer is kept: its arrays, with the curves of `data`.
    std::optional<PolycurveView> kept;
};
// The reader stands after the type word. Throws FailedCall for what is no polycurve.
PolycurveInShape TakePolycurve(ByteReader& reader, uint32_t typeWord, bool keepsBuffer);

// Whether a sound buffer has a part of fewer than two vertices.
bool HasDegeneratePart(std::span<const uint8_t> buffer);

}  // namespace ZEPH
