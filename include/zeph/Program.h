// What programs would otherwise write around every call: texts that are released with their scope, in UTF-8 or UTF-16,
// and failures that say in words what was wrong.
//
//     const auto environment = New<ISpatialReferenceFactory>(CLSID_SpatialReferenceEnvironment);
//     ComPtr<IProjectedCoordinateSystem> map;
//     Try(environment->CreateProjectedCoordinateSystem(32633, map.Receive()));
//     Text text;
//     Try(As<IZEPHSpatialReferenceGEN>(map)->ExportText(text.Receive(), &bytes));
//     std::cout << text.Utf8();
//
// New, As and Try throw CallFailed, so that a program reads as a straight line. The library itself never throws: who
// prefers results asks CreateObject, Query and Failed.

#pragma once

#include <cstdio>
#include <new>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "zeph/Automation.h"
#include "zeph/Errors.h"
#include "zeph/Library.h"

namespace ZEPH {

// A text as interfaces take it and hand it out.
class Text {
public:
    Text() = default;
    Text(std::u16string_view text) : text_(SysAllocStringLen(text.data(), static_cast<uint32_t>(text.size()))) {
        if (!text_) throw std::bad_alloc();
    }
    Text(std::string_view utf8) : text_(SysAllocStringLen(nullptr, static_cast<uint32_t>(utf8.size()))) {
        if (!text_) throw std::bad_alloc();
        const size_t units = Decode(utf8, text_);  // never more than there are bytes
        if (units < utf8.size()) *this = Text(std::u16string_view(text_, units));
    }
    Text(const char* utf8) : Text(std::string_view(utf8)) {}
    Text(const Text& other) : Text(other.View()) {}
    Text(Text&& other) noexcept : text_(std::exchange(other.text_, nullptr)) {}
    Text& operator=(Text other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }
    ~Text() { SysFreeString(text_); }

    // For functions that hand out a text: text.Receive() lets go of the old one first.
    BSTR* Receive() {
        *this = Text();
        return &text_;
    }

    operator const char16_t*() const { return text_ ? text_ : u""; }
    std::u16string_view View() const { return {text_ ? text_ : u"", SysStringLen(text_)}; }
    std::string Utf8() const { return Encoded(View()); }

private:
    // What is no text in either form becomes U+FFFD.
    static size_t Decode(std::string_view utf8, char16_t* const text) {
        char16_t* out = text;
        for (size_t i = 0; i < utf8.size();) {
            const auto lead = static_cast<uint8_t>(utf8[i++]);
            if (lead < 0x80) {
                *out++ = lead;
                continue;
            }
            const int more = lead < 0xC2 || lead > 0xF4 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
            char32_t code = more == 0 ? 0xFFFD : lead & (0x3F >> more);
            // The second byte tells overlong forms, surrogates and codes above U+10FFFF from characters.
            uint8_t lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
            uint8_t highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
            for (int k = 0; k < more; ++k, ++i, lowest = 0x80, highest = 0xBF) {
                const auto next = static_cast<uint8_t>(i < utf8.size() ? utf8[i] : 0);
                if (next < lowest || next > highest) {
                    code = 0xFFFD;
                    break;
                }
                code = code << 6 | (next & 0x3F);
            }
            if (code >= 0x10000) *out++ = static_cast<char16_t>(0xD7C0 + (code >> 10));
            *out++ = static_cast<char16_t>(code < 0x10000 ? code : 0xDC00 | (code & 0x3FF));
        }
        return static_cast<size_t>(out - text);
    }
    static std::string Encoded(std::u16string_view text) {
        size_t most = text.size();
        for (const char16_t unit : text) most += (unit >= 0x80) + (unit >= 0x800);
        std::string utf8(most, '\0');
        char* out = utf8.data();
        for (size_t i = 0; i < text.size(); ++i) {
            char32_t code = text[i];
            if ((code & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00) {
                code = 0x10000 + ((code & 0x3FF) << 10) + (text[++i] & 0x3FF);
            } else if ((code & 0xF800) == 0xD800) {
                code = 0xFFFD;
            }
            const int more = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
            constexpr int kLead[] = {0, 0xC0, 0xE0, 0xF0};
            *out++ = static_cast<char>(kLead[more] | code >> (6 * more));
            for (int k = more; k-- > 0;) *out++ = static_cast<char>(0x80 | (code >> (6 * k) & 0x3F));
        }
        utf8.resize(static_cast<size_t>(out - utf8.data()));
        return utf8;
    }

    BSTR text_ = nullptr;
};

// What the last failed call on this thread had to say, which is then forgotten.
inline std::string WhatFailed(HRESULT result) {
    ComPtr<IErrorInfo> error;
    const bool hasWords = GetErrorInfo(0, error.Receive()) == S_OK;
    switch (result) {  // these mean the same everywhere and often come without words; what is there may be older
        case GEOMETRY_E_NOT_SIMPLE:
            return "The operation wants geometries that are known to be simple: call Simplify first.";
        case GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES:
            return "All geometries involved in this operation must have the same spatial reference.";
        default: break;
    }
    Text words;
    if (hasWords && Succeeded(error->GetDescription(words.Receive())) && !words.View().empty()) return words.Utf8();
    switch (result) {  // what any method may answer without words of its own
        case GEOMETRY_E_EMPTY: return "The operation was attempted on an empty geometry.";
        case GEOMETRY_E_NO_SPATIAL_REFERENCE: return "The operation requires the presence of a spatial reference.";
        case Result(0x80070002): return "There is no such file";
        case E_NOTIMPL: return "This object does not do that";
        case E_NOINTERFACE: return "The object does not answer this interface";
        case E_POINTER: return "An object or output is missing: it is null";
        case E_INVALIDARG: return "An argument is not valid";
        case E_OUTOFMEMORY: return "There is not enough memory";
        case REGDB_E_CLASSNOTREG: return "There is no such class";
        default: break;
    }
    char code[40];
    std::snprintf(code, sizeof code, "The call failed with 0x%08X", static_cast<uint32_t>(result));
    return code;
}

struct CallFailed : std::runtime_error {
    explicit CallFailed(HRESULT result) : std::runtime_error(WhatFailed(result)), result(result) {}
    HRESULT result;
};

// Answers the result of a call that succeeded: S_OK, or a success that tells more.
inline HRESULT Try(HRESULT result) {
    if (Failed(result)) throw CallFailed(result);
    // Words that a step within the call has left would seem to belong to the next failure.
    if (result == S_OK) SetErrorInfo(0, nullptr);
    return result;
}

template <class I>
ComPtr<I> New(const GUID& classId) {
    void* object = nullptr;
    Try(CoCreateInstance(classId, nullptr, I::Id, &object));
    return ComPtr<I>::Adopt(static_cast<I*>(object));
}

// The object's other interface. Query answers null where there is none, and where the object itself is null.
template <class I, class Object>
ComPtr<I> As(const Object& object) {
    if (ComPtr<I> found = Query<I>(object)) return found;
    SetErrorInfo(0, nullptr);  // words of an older failure
    throw CallFailed(object ? E_NOINTERFACE : E_POINTER);
}

}  // namespace ZEPH
