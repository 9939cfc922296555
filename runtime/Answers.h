// Out-parameters, written once and checked always.

#pragma once

#include <string_view>
#include <type_traits>

#include "zeph/Automation.h"
#include "zeph/Types.h"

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

// Questions are answered twice: VARIANT_TRUE with S_OK, VARIANT_FALSE with S_FALSE.
inline HRESULT Answer(VARIANT_BOOL* answer, bool value) {
    if (!answer) return E_POINTER;
    *answer = ToVariantBool(value);
    return value ? S_OK : S_FALSE;
}

// For callers to whom the result may be enough.
inline HRESULT AnswerOptional(VARIANT_BOOL* answer, bool value) {
    if (answer) *answer = ToVariantBool(value);
    return value ? S_OK : S_FALSE;
}

}  // namespace ZEPH
