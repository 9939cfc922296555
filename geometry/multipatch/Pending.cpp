// What multipatches cannot do yet. Each method has its place in a file of its own; this one shrinks to nothing.

#include "geometry/multipatch/MultiPatch.h"

namespace ZEPH {

// IYnkShape
HRESULT MultiPatch::CreateYnkShape(IUnknown*, const WKSEnvelope*, uint32_t, IUnknown*, IUnknown**) { return E_NOTIMPL; }

}  // namespace ZEPH
