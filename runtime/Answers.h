// How methods answer: values and texts by Give and GiveText, questions by what follows.

#pragma once

#include "platform/com/Give.h"

namespace ZEPH {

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
