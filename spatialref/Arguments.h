// What the methods of spatial-reference classes take and give back: texts out, optional variants in.

#pragma once

#include <optional>
#include <string>
#include <string_view>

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

// Reads the variants of a DefineEx call. One that is null or of type VT_ERROR was not given. One that cannot be
// converted ends the call, and the text of that number tells the caller which it was.
class Arguments {
    [[noreturn]] void Complain(uint16_t complaint) const {
        throw FailedCall{PostError(callee_, interfaceId_, InvalidArgument(complaint))};
    }

    template <class Convert>
    auto Use(const VARIANT* argument, uint16_t complaint, Convert&& convert) const {
        try {
            return convert(*argument);
        } catch (const FailedCall&) {
            Complain(complaint);
        }
    }

public:
    Arguments(const ClassInfo& callee, const GUID& interfaceId) : callee_(callee), interfaceId_(interfaceId) {}

    static bool IsGiven(const VARIANT* argument) { return argument && argument->vt != VT_ERROR; }

    TextHolder Text(const VARIANT* argument, uint16_t complaint) const {
        return IsGiven(argument) ? Use(argument, complaint, VariantToText) : TextHolder();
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
        if (!object) Complain(complaint);
        return object;
    }

private:
    const ClassInfo& callee_;
    const GUID& interfaceId_;
};

template <class T>
const T* AddressOf(const std::optional<T>& value) { return value ? &*value : nullptr; }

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

}  // namespace ZEPH
