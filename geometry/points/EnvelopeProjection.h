// Where a rectangle comes to lie in another spatial reference.

#pragma once

#include <vector>

#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// The rectangles that cover the projected one: more than one where the target's seam cuts it, none when it lies outside
// the target's world. Heights change only with a vertical transformation; a box without them gets none.
HRESULT ProjectBox(const WKSEnvelopeZ& box, ISpatialReference& source, ISpatialReference& target,
                   TransformDirection direction, IUnknown* transformation, uint32_t hint,
                   std::vector<WKSEnvelopeZ>* covering);

}  // namespace ZEPH
