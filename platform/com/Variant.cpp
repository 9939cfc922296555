/*
 * Copies, clears and converts variants. VariantChangeType first resolves an address to its value,
 * copies it if the type already fits, and otherwise picks a conversion by the kind of the wanted
 * type. Integers pass through Whole, a sign and a magnitude, so that signed and unsigned types of
 * all widths share one range check. A result is built apart and put into the target by Replace as
 * the last step, so a failed conversion leaves the target as it was and source and target may be
 * the same variant.
 */
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <optional>
#include <string>

#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "platform/com/ValueTypes.h"
#include "platform/base/Text.h"

namespace ZEPH {

// The result borrows texts, objects and arrays from the source: it must not be cleared, and lasts
// no longer than they do.
VARIANT Dereferenced(const VARIANT& source) {
    if (!(source.vt & VT_BYREF) || !source.byref) return source;
    const uint16_t type = source.vt & ~VT_BYREF;
    if (type == VT_VARIANT) {
        const VARIANT& inner = *static_cast<const VARIANT*>(source.byref);
        // An inner variant that is again an address of a variant ends the search, which therefore
        // cannot run in circles. Other inner addresses are followed once more.
        return inner.vt == source.vt ? inner : Dereferenced(inner);
    }
    VARIANT value{};
    value.vt = type;
    // At most 8 bytes, as whole variants were dealt with above; a type of unknown size copies
    // nothing and leaves the value zero.
    std::memcpy(&value.llVal, source.byref, SizeOfValue(type));
    return value;
}

namespace {

enum class Kind { Nothing, Integer, Real, Text, Object, Other };

// Compares the whole type, so one with VT_ARRAY or VT_BYREF added is Other.
Kind KindOf(uint16_t type) {
    switch (type) {
        case VT_EMPTY: return Kind::Nothing;
        case VT_I1:
        case VT_I2:
        case VT_I4:
        case VT_I8:
        case VT_INT:
        case VT_BOOL:
        case VT_UI1:
        case VT_UI2:
        case VT_UI4:
        case VT_UI8:
        case VT_UINT: return Kind::Integer;
        case VT_R4:
        case VT_R8:
        case VT_DATE: return Kind::Real;
        case VT_BSTR: return Kind::Text;
        case VT_UNKNOWN:
        case VT_DISPATCH: return Kind::Object;
        default: return Kind::Other;
    }
}

// Every integer type fits; unsigned ones of 64 bits are the only ones beyond int64_t.
struct Whole {
    bool negative;
    // The distance from zero, also for negative values: -5 is {true, 5}.
    uint64_t magnitude;
};

Whole WholeOf(int64_t value) {
    const auto bits = static_cast<uint64_t>(value);
    // Negated as unsigned, because INT64_MIN has no positive counterpart in int64_t; here it gives
    // 2^63.
    return {value < 0, value < 0 ? 0 - bits : bits};
}

// Expects a type of Kind::Integer; the default is then VT_UI8. A true VT_BOOL is -1 and reads as
// {true, 1}.
Whole ReadWhole(const VARIANT& v) {
    switch (v.vt) {
        case VT_I1: return WholeOf(v.cVal);
        case VT_I2:
        case VT_BOOL: return WholeOf(v.iVal);
        case VT_I4:
        case VT_INT: return WholeOf(v.lVal);
        case VT_I8: return WholeOf(v.llVal);
        case VT_UI1: return {false, v.bVal};
        case VT_UI2: return {false, v.uiVal};
        case VT_UI4:
        case VT_UINT: return {false, v.ulVal};
        default: return {false, v.ullVal};
    }
}

double ReadReal(const VARIANT& v) { return v.vt == VT_R4 ? static_cast<double>(v.fltVal) : v.dblVal; }

std::string ReadText(const VARIANT& v) { return std::string(WithoutBlanksAround(ToUtf8(View(v.bstrVal)))); }

template <class T>
HRESULT PutWhole(const Whole& whole, T& target) {
    // The largest magnitudes on either side of zero: 127 and 128 for int8_t, 255 and 0 for
    // uint8_t. With a lowest of 0, every negative value except zero itself overflows.
    constexpr uint64_t kHighest = std::numeric_limits<T>::max(), kLowest = std::is_signed_v<T> ? kHighest + 1 : 0;
    if (whole.magnitude > (whole.negative ? kLowest : kHighest)) return DISP_E_OVERFLOW;
    // The unsigned difference wraps to the bit pattern of the negative number, and the cast keeps
    // its low bits: magnitude 128 becomes -128 in an int8_t.
    target = static_cast<T>(whole.negative ? 0 - whole.magnitude : whole.magnitude);
    return S_OK;
}

// Halves go to the even neighbour.
std::optional<Whole> Rounded(double value) {
    // Under the default rounding mode 2.5 gives 2 and 3.5 gives 4.
    value = std::nearbyint(value);
    // Written as a negation so that NaN, which compares false with everything, is refused along
    // with infinity. The limit also keeps the cast below defined.
    if (!(std::abs(value) < 0x1p64)) return std::nullopt;
    return Whole{value < 0, static_cast<uint64_t>(std::abs(value))};
}

// Brings each source to a Whole first and fits that into the wanted type afterwards. VT_EMPTY
// stays at the zero set here.
HRESULT ToWhole(const VARIANT& source, uint16_t type, VARIANT& target) {
    std::optional<Whole> rounded = Whole{};
    switch (KindOf(source.vt)) {
        case Kind::Nothing: break;
        case Kind::Integer: rounded = ReadWhole(source); break;
        case Kind::Real: rounded = Rounded(ReadReal(source)); break;
        case Kind::Text: {
            const std::string text = ReadText(source);
            // Decides whether the text is a number at all; its value is used only if the digits
            // alone do not make up the whole text.
            const auto value = ParseNumber(text);
            if (!value) return DISP_E_TYPEMISMATCH;
            // Whole numbers are taken digit by digit: a double would lose the last ones of a long one.
            const bool negative = text[0] == '-';
            uint64_t magnitude = 0;
            const char* const end = text.data() + text.size();
            // The sign is skipped by hand, since from_chars takes none for an unsigned type.
            // "9007199254740993" is read exactly, where a double would end in 2. "1.5" stops at
            // the point and is rounded to 2 instead.
            const auto [rest, error] = std::from_chars(text.data() + (negative || text[0] == '+'), end, magnitude);
            rounded = error == std::errc() && rest == end ? Whole{negative, magnitude} : Rounded(*value);
            break;
        }
        default: return DISP_E_TYPEMISMATCH;
    }
    if (!rounded) return DISP_E_OVERFLOW;
    Whole whole = *rounded;
    // A true VT_BOOL arrives as -1, which PutWhole would refuse for these types. Setting all 64
    // bits makes it 255 in a VT_UI1 and 65535 in a VT_UI2.
    const bool isUnsigned = type == VT_UI1 || type == VT_UI2 || type == VT_UI4 || type == VT_UINT || type == VT_UI8;
    if (source.vt == VT_BOOL && isUnsigned && whole.magnitude) {
        target.llVal = -1;  // true has all bits set in every type
        return S_OK;
    }
    switch (type) {
        case VT_I1: return PutWhole(whole, target.cVal);
        case VT_I2: return PutWhole(whole, target.iVal);
        case VT_I4:
        case VT_INT: return PutWhole(whole, target.lVal);
        case VT_I8: return PutWhole(whole, target.llVal);
        case VT_UI1: return PutWhole(whole, target.bVal);
        case VT_UI2: return PutWhole(whole, target.uiVal);
        case VT_UI4:
        case VT_UINT: return PutWhole(whole, target.ulVal);
        default: return PutWhole(whole, target.ullVal);
    }
}

HRESULT ToBool(const VARIANT& source, VARIANT& target) {
    if (source.vt == VT_BSTR) {
        // Words are tried before numbers, and text that is neither is a type mismatch.
        const std::string text = ReadText(source);
        const auto is = [&](const char* word) { return EqualNoCase(std::string_view(text), word); };
        const bool yes = is("true") || is("#true#");
        const bool no = is("false") || is("#false#");
        if (yes || no) {
            target.boolVal = ToVariantBool(yes);
            return S_OK;
        }
        const auto value = ParseNumber(text);
        if (!value) return DISP_E_TYPEMISMATCH;
        // Any number other than zero is true, so "2" is true and "0" is false.
        target.boolVal = ToVariantBool(*value != 0);
        return S_OK;
    }
    switch (KindOf(source.vt)) {
        case Kind::Nothing: target.boolVal = VARIANT_FALSE; return S_OK;
        case Kind::Integer: target.boolVal = ToVariantBool(ReadWhole(source).magnitude != 0); return S_OK;
        case Kind::Real: target.boolVal = ToVariantBool(ReadReal(source) != 0); return S_OK;
        default: return DISP_E_TYPEMISMATCH;
    }
}

HRESULT ToReal(const VARIANT& source, uint16_t type, VARIANT& target) {
    double value = 0;
    switch (KindOf(source.vt)) {
        case Kind::Nothing: break;
        case Kind::Integer: {
            const Whole whole = ReadWhole(source);
            // The minus must come after the conversion to double; on the unsigned magnitude it
            // would wrap.
            value = whole.negative ? -static_cast<double>(whole.magnitude) : static_cast<double>(whole.magnitude);
            break;
        }
        case Kind::Real: value = ReadReal(source); break;
        case Kind::Text: {
            const auto parsed = ParseNumber(ReadText(source));
            if (!parsed) return DISP_E_TYPEMISMATCH;
            value = *parsed;
            break;
        }
        default: return DISP_E_TYPEMISMATCH;
    }
    // VT_R8 and VT_DATE both keep their value as a double.
    if (type != VT_R4) {
        target.dblVal = value;
    } else {
        // A finite value beyond the range of float, such as 1e39, is refused; infinity and NaN
        // pass through.
        if (std::isfinite(value) && std::abs(value) > std::numeric_limits<float>::max()) return DISP_E_OVERFLOW;
        target.fltVal = static_cast<float>(value);
    }
    return S_OK;
}

// A float has the digits that tell it from other floats, not those of the double that it widens to.
std::string FloatText(float value) {
    char digits[32];
    const char* const end = std::to_chars(digits, std::end(digits), value).ptr;
    return NumberText(ParseNumber({digits, end}).value_or(value));
}

// A text never comes here, as VariantChangeType copies it before. VT_EMPTY gives an empty text,
// and a true VT_BOOL gives "-1".
HRESULT ToText(const VARIANT& source, VARIANT& target) {
    std::string text;
    switch (KindOf(source.vt)) {
        case Kind::Nothing: break;
        case Kind::Integer: {
            const Whole whole = ReadWhole(source);
            text = (whole.negative ? "-" : "") + std::to_string(whole.magnitude);
            break;
        }
        case Kind::Real: text = source.vt == VT_R4 ? FloatText(source.fltVal) : NumberText(source.dblVal); break;
        default: return DISP_E_TYPEMISMATCH;
    }
    target.bstrVal = NewText(ToUtf16(text));
    return S_OK;
}

// With elements of its own; null without memory.
SAFEARRAY* CopyOf(const SAFEARRAY& array) {
    SAFEARRAY* const copy = SafeArrayCreateVector(array.type, array.lowerBound, array.elements);
    if (!copy || array.elements == 0) return copy;
    auto* const from = static_cast<char*>(array.data);
    auto* const to = static_cast<char*>(copy->data);
    // Without features the elements own nothing, and their bytes are all there is to copy.
    if (!copy->features) {
        std::memcpy(to, from, size_t{array.elements} * array.elementSize);
        return copy;
    }
    for (size_t at = 0; at < size_t{array.elements} * array.elementSize; at += array.elementSize) {
        VARIANT element{};
        element.vt = array.type | VT_BYREF;
        element.byref = from + at;
        // A variant element is taken as it stands, since Dereferenced would replace an address
        // inside it by the value behind it.
        element = array.type == VT_VARIANT ? *static_cast<VARIANT*>(element.byref) : Dereferenced(element);
        VARIANT copied{};
        if (Failed(VariantCopy(&copied, &element))) {
            SafeArrayDestroy(copy);
            return nullptr;
        }
        // The bytes carry the ownership into the array, so copied must not be cleared afterwards.
        // A variant goes in whole, any other type without its type tag.
        std::memcpy(to + at, array.type == VT_VARIANT ? static_cast<void*>(&copied) : &copied.llVal, array.elementSize);
    }
    return copy;
}

// Puts a value in the place of what the variant held.
HRESULT Replace(VARIANT& target, VARIANT value) {
    const HRESULT cleared = VariantClear(&target);
    if (Succeeded(cleared)) target = value;
    else VariantClear(&value);
    return cleared;
}

}  // namespace

extern "C" {

void VariantInit(VARIANT* variant) { *variant = VARIANT{}; }

HRESULT VariantClear(VARIANT* variant) {
    if (!variant) return E_INVALIDARG;
    if (variant->vt == VT_BSTR) SysFreeString(variant->bstrVal);
    else if ((variant->vt == VT_UNKNOWN || variant->vt == VT_DISPATCH) && variant->punkVal) variant->punkVal->Release();
    else if ((variant->vt & VT_ARRAY) && !(variant->vt & VT_BYREF)) {
        // On failure the variant still holds its array, so it must not be reset.
        const HRESULT result = SafeArrayDestroy(variant->parray);
        if (Failed(result)) return result;
    }
    VariantInit(variant);
    return S_OK;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (!target || !source) return E_INVALIDARG;
    if (target == source) return S_OK;
    // Enough for numbers and addresses; the branches below give texts, objects and arrays a copy
    // or reference of their own.
    VARIANT copy = *source;
    if (source->vt == VT_BSTR && source->bstrVal) {
        // Copied by length, so zeros inside the text survive.
        copy.bstrVal = SysAllocStringLen(source->bstrVal, SysStringLen(source->bstrVal));
        if (!copy.bstrVal) return E_OUTOFMEMORY;
    } else if ((source->vt == VT_UNKNOWN || source->vt == VT_DISPATCH) && source->punkVal) {
        source->punkVal->AddRef();
    } else if ((source->vt & VT_ARRAY) && !(source->vt & VT_BYREF) && source->parray) {
        // An array that its caller has put together may hold records of any size.
        if (source->parray->elementSize != SizeOfValue(source->parray->type)) return E_INVALIDARG;
        copy.parray = CopyOf(*source->parray);
        if (!copy.parray) return E_OUTOFMEMORY;
    }
    return Replace(*target, copy);
}

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, uint16_t, uint16_t type) {
    if (!target || !source) return E_INVALIDARG;
    const VARIANT value = Dereferenced(*source);
    // This also lets arrays through, for which there is no conversion.
    if (value.vt == type) {
        VARIANT copy{};  // source and target may be one
        const HRESULT copied = VariantCopy(&copy, &value);
        return Failed(copied) ? copied : Replace(*target, copy);
    }
    return AtBoundary([&] {
        VARIANT made{};
        HRESULT result = S_OK;
        switch (KindOf(type)) {
            case Kind::Nothing: break;
            case Kind::Integer: result = type == VT_BOOL ? ToBool(value, made) : ToWhole(value, type, made); break;
            case Kind::Real: result = ToReal(value, type, made); break;
            case Kind::Text: result = ToText(value, made); break;
            case Kind::Object:
                if (KindOf(value.vt) != Kind::Object) return DISP_E_TYPEMISMATCH;
                made.punkVal = value.punkVal;
                if (made.punkVal) made.punkVal->AddRef();
                break;
            case Kind::Other: return DISP_E_TYPEMISMATCH;
        }
        made.vt = type;
        return Failed(result) ? result : Replace(*target, made);
    });
}

}  // extern "C"

}  // namespace ZEPH
