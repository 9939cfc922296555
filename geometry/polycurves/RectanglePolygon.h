// Envelopes as polygons.

#pragma once

#include "geometry/polycurves/PolyBase.h"

namespace ZEPH {

// The clockwise ring of the rectangle, in its spatial reference. Besides the corners it gets about `vertexCount` vertices,
// shared out by the length of the sides, and where a step is longer than `maxStep`, more of them; 0 asks for none. A side
// without length gets one, of the XY tolerance on either side. The vertices are aware of the attributes in the mask, but
// have no values. An empty envelope makes an empty polygon.
ComPtr<PolyBase> PolygonAround(IEnvelope& envelope, int32_t vertexCount = 0, double maxStep = 0,
                               uint32_t attributes = 0);

}  // namespace ZEPH
