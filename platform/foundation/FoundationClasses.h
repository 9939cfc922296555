// The platform's own classes that programs and the library create by class ID.

#pragma once

#include "zeph/Types.h"

namespace ZEPH {

// REGDB_E_CLASSNOTREG for an ID that is none of them. No other object can take one into itself.
HRESULT CreateFoundationObject(const GUID& classId, IUnknown* outer, const GUID& id, void** object);

}  // namespace ZEPH
