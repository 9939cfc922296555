// Texts, variants and arrays that are released with their scope.

#pragma once

#include <new>
#include <string>
#include <string_view>
#include <utility>

#include "zeph/Automation.h"
#include "zeph/Types.h"

namespace ZEPH {

// Of a BSTR, which knows its length.
inline std::u16string_view View(const char16_t* text) { return {text ? text : u"", SysStringLen(text)}; }

// For out-parameters: a text of its own, or std::bad_alloc.
inline BSTR NewText(std::u16string_view text) {
    // An empty text is an allocation too, so null means failure here.
    if (BSTR copy = SysAllocStringLen(text.data(), static_cast<uint32_t>(text.size()))) return copy;
    throw std::bad_alloc();
}

class TextHolder {
public:
    TextHolder() = default;
    explicit TextHolder(std::u16string_view text) : text_(NewText(text)) {}
    TextHolder(TextHolder&& other) noexcept : text_(std::exchange(other.text_, nullptr)) {}
    // The old text leaves with the parameter, which also makes moving a holder to itself harmless.
    TextHolder& operator=(TextHolder other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }
    ~TextHolder() { SysFreeString(text_); }

    BSTR Get() const { return text_; }
    std::u16string_view View() const { return ZEPH::View(text_); }
    // The caller must free the text from here on.
    BSTR Detach() { return std::exchange(text_, nullptr); }
    // Frees the held text first, as the callee overwrites the pointer without looking at it.
    BSTR* Receive() {
        *this = TextHolder();
        return &text_;
    }

private:
    BSTR text_ = nullptr;
};

// Is itself a VARIANT, so its address goes straight to the functions that fill one. It has to be
// initialised at once, because the destructor clears whatever the type field names.
class VariantHolder : public VARIANT {
public:
    VariantHolder() { VariantInit(this); }
    VariantHolder(const VariantHolder&) = delete;
    VariantHolder& operator=(const VariantHolder&) = delete;
    ~VariantHolder() { VariantClear(this); }
};

// A new array, or std::bad_alloc.
class ArrayHolder {
public:
    ArrayHolder(VariantType type, uint32_t elements) : array_(SafeArrayCreateVector(type, 0, elements)) {
        if (!array_) throw std::bad_alloc();
    }
    // A copy would destroy the same array twice.
    ArrayHolder(const ArrayHolder&) = delete;
    ArrayHolder& operator=(const ArrayHolder&) = delete;
    ~ArrayHolder() { SafeArrayDestroy(array_); }

    SAFEARRAY* Get() const { return array_; }
    SAFEARRAY* operator->() const { return array_; }
    // Leaves null behind, which SafeArrayDestroy accepts.
    SAFEARRAY* Detach() { return std::exchange(array_, nullptr); }

private:
    SAFEARRAY* array_;
};

}  // namespace ZEPH
