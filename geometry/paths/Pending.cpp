// What waits for the segment graph. This file shrinks to nothing.

#include "geometry/paths/Ring.h"

namespace ZEPH {

// geometry/paths/RingCutting.cpp

HRESULT Ring::Reshape(IPath*, VARIANT_BOOL*) { return E_NOTIMPL; }
HRESULT Ring::Cut(IPath*, IGeometry**, IGeometry**) { return E_NOTIMPL; }

}  // namespace ZEPH
