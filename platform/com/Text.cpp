/*
 * Allocates and frees the texts and raw memory that pass between caller and library. A text is one
 * block: a header with its length in bytes, the characters and a closing zero, and the caller
 * holds the address of the characters. Reading the length and freeing both step back from that
 * address, so they work only on texts allocated here.
 */
#include <cstring>
#include <new>
#include <string>

#include "zeph/Automation.h"

namespace ZEPH {

// A BSTR begins behind its length in bytes; 8 bytes keep the text aligned.
static constexpr size_t kHeader = 8;

extern "C" {

// For "ab" the block has 8 + 4 + 2 bytes: the length 4 at offset 4, the characters at 8, the
// closing zero at 12. Without a text the characters are zeros for the caller to fill.
BSTR SysAllocStringLen(const char16_t* text, uint32_t length) {
    const size_t bytes = size_t{length} * sizeof(char16_t);
    if (bytes > UINT32_MAX - kHeader) return nullptr;
    auto* memory = static_cast<char*>(::operator new(kHeader + bytes + sizeof(char16_t), std::nothrow));
    if (!memory) return nullptr;
    const auto size = static_cast<uint32_t>(bytes);
    std::memcpy(memory + kHeader - sizeof size, &size, sizeof size);
    if (text) std::memcpy(memory + kHeader, text, bytes);
    else std::memset(memory + kHeader, 0, bytes);
    std::memset(memory + kHeader + bytes, 0, sizeof(char16_t));
    return reinterpret_cast<BSTR>(memory + kHeader);
}

BSTR SysAllocString(const char16_t* text) {
    if (!text) return nullptr;
    const size_t length = std::char_traits<char16_t>::length(text);
    // Tested before the cast, which would cut a longer length down to a wrong one.
    return length <= UINT32_MAX ? SysAllocStringLen(text, static_cast<uint32_t>(length)) : nullptr;
}

uint32_t SysStringLen(const char16_t* text) {
    if (!text) return 0;
    uint32_t bytes;
    std::memcpy(&bytes, reinterpret_cast<const char*>(text) - sizeof bytes, sizeof bytes);
    return bytes / sizeof(char16_t);
}

void SysFreeString(BSTR text) {
    if (text) ::operator delete(reinterpret_cast<char*>(text) - kHeader);
}

void* CoTaskMemAlloc(size_t size) { return ::operator new(size, std::nothrow); }
void CoTaskMemFree(void* memory) { ::operator delete(memory); }

}  // extern "C"

}  // namespace ZEPH
