// UTF-8 texts as they come and go in arrays of bytes.

#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "platform/com/Boundary.h"
#include "platform/com/Give.h"
#include "platform/com/Holders.h"

namespace ZEPH {

inline std::string TextIn(const SAFEARRAY* bytes) {
    if (!bytes) return {};
    if (bytes->type != VT_UI1) throw FailedCall{DISP_E_TYPEMISMATCH};
    return {static_cast<const char*>(bytes->data), bytes->elements};
}

inline SAFEARRAY* BytesOf(std::string_view text) {
    ArrayHolder bytes(VT_UI1, static_cast<uint32_t>(text.size()));
    if (!text.empty()) std::memcpy(bytes->data, text.data(), text.size());
    return bytes.Detach();
}

}  // namespace ZEPH
