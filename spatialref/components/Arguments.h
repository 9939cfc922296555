// What the methods of spatial-reference classes take and give back: texts out, optional variants in.

#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "runtime/Answers.h"
#include "runtime/ErrorReporter.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

// The variant's value. A variant that has no such value throws FailedCall with the conversion's result.
double VariantToDouble(const VARIANT& variant);
int32_t VariantToInteger(const VARIANT& variant);
ComPtr<IUnknown> VariantToUnknown(const VARIANT& variant);
TextHolder VariantToText(const VARIANT& variant);
std::span<IUnknown* const> VariantToObjects(const VARIANT& variant);  // the elements of its array, lent

// Reads the variants of a DefineEx call. One that is null or of type VT_ERROR was not given. One that cannot be
// converted ends the call, and the text of that number tells the caller which it was.
class Arguments {
public:
    // What the call answers for a variant that is no text.
    enum class ForNoText { InvalidArgument, ResultOfConversion };

    Arguments(const ClassInfo& callee, const GUID& interfaceId, ForNoText forNoText = ForNoText::InvalidArgument)
        : callee_(callee), interfaceId_(interfaceId), forNoText_(forNoText) {}

    static bool IsGiven(const VARIANT* argument) { return argument && argument->vt != VT_ERROR; }

    TextHolder Text(const VARIANT* argument, uint16_t complaint) const {
        return IsGiven(argument) ? Use(argument, complaint, VariantToText, forNoText_) : TextHolder();
    }
    std::optional<double> Number(const VARIANT* argument, uint16_t complaint) const {
        return IsGiven(argument) ? std::optional(Use(argument, complaint, VariantToDouble)) : std::nullopt;
    }
    std::optional<int32_t> Integer(const VARIANT* argument, uint16_t complaint) const {
        return IsGiven(argument) ? std::optional(Use(argument, complaint, VariantToInteger)) : std::nullopt;
    }
    template <class I>
    ComPtr<I> Object(const VARIANT* argument, uint16_t complaint) const {
        if (!IsGiven(argument)) return nullptr;
        auto object = Query<I>(Use(argument, complaint, VariantToUnknown));
        if (!object) Complain(InvalidArgument(complaint));
        return object;
    }

    // The objects of an array, up to the first null; nothing when no array was given.
    template <class I>
    std::optional<std::vector<ComPtr<I>>> Objects(const VARIANT* argument) const {
        if (!IsGiven(argument) || argument->vt == VT_EMPTY) return std::nullopt;
        std::vector<ComPtr<I>> objects;
        for (IUnknown* element : VariantToObjects(*argument)) {
            if (!element) break;
            objects.push_back(Query<I>(element));
            if (!objects.back()) throw FailedCall{E_INVALIDARG};
        }
        return objects;
    }

private:
    [[noreturn]] void Complain(const Failure& failure) const {
        throw FailedCall{PostError(callee_, interfaceId_, failure)};
    }

    template <class Value>
    Value Use(const VARIANT* argument, uint16_t complaint, Value (&convert)(const VARIANT&),
              ForNoText answer = ForNoText::InvalidArgument) const {
        try {
            return convert(*argument);
        } catch (const FailedCall& conversion) {
            if (conversion.result == E_OUTOFMEMORY) throw;
            Complain({answer == ForNoText::ResultOfConversion ? conversion.result : E_INVALIDARG, complaint});
        }
    }

    const ClassInfo& callee_;
    const GUID& interfaceId_;
    ForNoText forNoText_;
};

template <class T>
const T* AddressOf(const std::optional<T>& value) {
    return value ? &*value : nullptr;
}

// Answers of methods.

// What `make` makes, handed over to the caller.
template <class I, class Make>
HRESULT GiveObject(I** object, Make&& make) {
    if (!object) return E_POINTER;
    *object = nullptr;
    return AtBoundary([&] {
        *object = make().Detach();
        return S_OK;
    });
}

inline std::u16string_view AsUtf16(std::u16string_view text) { return text; }
std::u16string AsUtf16(std::string_view text);

// The text that `make` gives, as UTF-8 or UTF-16.
template <class Make>
HRESULT GiveText(BSTR* text, Make&& make) {
    if (!text) return E_POINTER;
    *text = nullptr;
    return AtBoundary([&] {
        *text = NewText(AsUtf16(make()));
        return S_OK;
    });
}

// WKT comes with its size, the end included, as a new text or in the caller's buffer.
inline uint32_t BytesOf(std::u16string_view text) {
    return static_cast<uint32_t>((text.size() + 1) * sizeof(char16_t));
}

template <class Make>
HRESULT ExportTo(BSTR* text, uint32_t* bytesWritten, Make&& make) {
    if (!bytesWritten) return E_POINTER;
    const HRESULT result = GiveText(text, make);
    if (Succeeded(result)) *bytesWritten = BytesOf(View(*text));
    return result;
}

template <class Make>
HRESULT ExportTo(char16_t* buffer, uint32_t* bytesWritten, Make&& make) {
    if (!buffer || !bytesWritten) return E_POINTER;
    return AtBoundary([&] {
        const std::u16string text(AsUtf16(make()));
        text.copy(buffer, text.size());
        buffer[text.size()] = 0;
        *bytesWritten = BytesOf(text);
        return S_OK;
    });
}

}  // namespace ZEPH
