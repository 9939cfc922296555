// Out-parameters, written once and checked always.

#pragma once

#include <string_view>
#include <type_traits>

#include "zeph/Automation.h"

namespace ZEPH {

template <class T>
HRESULT Give(T* out, const std::type_identity_t<T>& value) {
    if (!out) return E_POINTER;
    *out = value;
    return S_OK;
}

// A text of its own for the caller.
inline HRESULT GiveText(BSTR* out, std::u16string_view text) {
    if (!out) return E_POINTER;
    *out = SysAllocStringLen(text.data(), static_cast<uint32_t>(text.size()));
    return *out ? S_OK : E_OUTOFMEMORY;
}

}  // namespace ZEPH
