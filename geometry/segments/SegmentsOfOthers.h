// Segments of other implementations, read through the public interface of their kind alone.

#pragma once

#include "geometry/segments/AnySegment.h"

namespace ZEPH {

// False, with nothing written, for an object that is no segment of that kind. Throws what the object fails with.
// There is one for each of the four cores.
template <class Core>
bool ReadForeignSegment(IUnknown* source, Core& core, SegmentAttributeBlock& attributes);

}  // namespace ZEPH
