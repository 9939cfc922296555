// Makes objects of the library's own classes where a failure must not pass unseen.

#pragma once

#include "platform/com/Boundary.h"
#include "zeph/Library.h"

namespace ZEPH {

// Throws FailedCall, above all when memory has run out.
template <class I>
ComPtr<I> NewObject(const GUID& classId) {
    ComPtr<I> object;
    Check(CoCreateInstance(classId, nullptr, I::Id, reinterpret_cast<void**>(object.Receive())));
    return object;
}

}  // namespace ZEPH
