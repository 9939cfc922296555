// Reading what callers enumerate.

#pragma once

#include "platform/com/Boundary.h"

namespace ZEPH {

// Whether `Next` has handed out another element. What fails half way has not come to its end: that leaves as a FailedCall.
inline bool HasAnother(HRESULT next) {
    Check(next);
    return next == S_OK;
}

}  // namespace ZEPH
