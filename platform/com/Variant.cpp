#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <optional>
#include <string>

#include "platform/com/Holders.h"

namespace ZEPH {

namespace {

enum class Kind { Nothing, Integer, Real, Text, Object, Other };

Kind KindOf(uint16_t type) {
    switch (type) {
    case VT_EMPTY: return Kind::Nothing;
    case VT_I1: case VT_I2: case VT_I4: case VT_I8: case VT_INT: case VT_BOOL:
    case VT_UI1: case VT_UI2: case VT_UI4: case VT_UI8: case VT_UINT: return Kind::Integer;
    case VT_R4: case VT_R8: case VT_DATE: return Kind::Real;
    case VT_BSTR: return Kind::Text;
    case VT_UNKNOWN: case VT_DISPATCH: return Kind::Object;
    default: return Kind::Other;
    }
}

size_t SizeOf(uint16_t type) {
    switch (type) {
    case VT_I1: case VT_UI1: return 1;
    case VT_I2: case VT_UI2: case VT_BOOL: return 2;
    case VT_I4: case VT_UI4: case VT_INT: case VT_UINT: case VT_R4: case VT_ERROR: return 4;
    case VT_VARIANT: return sizeof(VARIANT);
    default: return 8;
    }
}

// The value behind an address becomes a value of its own; nothing is counted or copied.
VARIANT Dereferenced(const VARIANT& source) {
    if (!(source.vt & VT_BYREF) || !source.byref) return source;
    const uint16_t type = source.vt & ~VT_BYREF;
    if (type == VT_VARIANT) return Dereferenced(*static_cast<const VARIANT*>(source.byref));
    VARIANT value{};
    value.vt = type;
    std::memcpy(&value.llVal, source.byref, SizeOf(type));
    return value;
}

// Every integer type fits; unsigned ones of 64 bits are the only ones beyond int64_t.
struct Whole {
    bool negative;
    uint64_t magnitude;
};

Whole WholeOf(int64_t value) { return {value < 0, value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value)}; }

Whole ReadWhole(const VARIANT& v) {
    switch (v.vt) {
    case VT_I1: return WholeOf(v.cVal);
    case VT_I2: case VT_BOOL: return WholeOf(v.iVal);
    case VT_I4: case VT_INT: return WholeOf(v.lVal);
    case VT_I8: return WholeOf(v.llVal);
    case VT_UI1: return {false, v.bVal};
    case VT_UI2: return {false, v.uiVal};
    case VT_UI4: case VT_UINT: return {false, v.ulVal};
    default: return {false, v.ullVal};
    }
}

double ReadReal(const VARIANT& v) { return v.vt == VT_R4 ? static_cast<double>(v.fltVal) : v.dblVal; }

// The number that a text is, with blanks around it and nothing else.
std::optional<double> ParseReal(std::u16string_view text) {
    std::string narrow;
    for (char16_t c : text) {
        if (c > 0x7F) return std::nullopt;
        narrow += static_cast<char>(c);
    }
    const size_t first = narrow.find_first_not_of(" \t"), last = narrow.find_last_not_of(" \t");
    if (first == std::string::npos) return std::nullopt;
    const char* begin = narrow.data() + first + (narrow[first] == '+');
    const char* end = narrow.data() + last + 1;
    double value;
    const auto [rest, error] = std::from_chars(begin, end, value);
    if (error != std::errc() || rest != end || !std::isfinite(value)) return std::nullopt;   // "inf" and "nan" are words
    return value;
}

bool EqualWithoutCase(std::u16string_view text, std::u16string_view lower) {
    if (text.size() != lower.size()) return false;
    for (size_t i = 0; i < text.size(); ++i) {
        if ((text[i] >= u'A' && text[i] <= u'Z' ? text[i] + 32 : text[i]) != lower[i]) return false;
    }
    return true;
}

template <class T>
HRESULT PutWhole(const Whole& whole, T& target) {
    const uint64_t limit = static_cast<uint64_t>(std::numeric_limits<T>::max()) + (whole.negative && std::is_signed_v<T>);
    if (whole.magnitude > limit || (whole.negative && !std::is_signed_v<T> && whole.magnitude)) return DISP_E_OVERFLOW;
    target = static_cast<T>(whole.negative ? 0 - whole.magnitude : whole.magnitude);
    return S_OK;
}

HRESULT ToWhole(const VARIANT& source, uint16_t type, VARIANT& target) {
    Whole whole{};
    switch (KindOf(source.vt)) {
    case Kind::Nothing: break;
    case Kind::Integer: whole = ReadWhole(source); break;
    case Kind::Real:
    case Kind::Text: {
        double value;
        if (source.vt == VT_BSTR) {
            const auto parsed = ParseReal(View(source.bstrVal));
            if (!parsed) return DISP_E_TYPEMISMATCH;
            value = *parsed;
        } else {
            value = ReadReal(source);
        }
        value = std::nearbyint(value);   // halves go to the even neighbour
        if (!(std::abs(value) < 0x1p64)) return DISP_E_OVERFLOW;
        whole = {value < 0, static_cast<uint64_t>(std::abs(value))};
        break;
    }
    default: return DISP_E_TYPEMISMATCH;
    }
    switch (type) {
    case VT_I1: return PutWhole(whole, target.cVal);
    case VT_I2: return PutWhole(whole, target.iVal);
    case VT_I4: case VT_INT: return PutWhole(whole, target.lVal);
    case VT_I8: return PutWhole(whole, target.llVal);
    case VT_UI1: return PutWhole(whole, target.bVal);
    case VT_UI2: return PutWhole(whole, target.uiVal);
    case VT_UI4: case VT_UINT: return PutWhole(whole, target.ulVal);
    default: return PutWhole(whole, target.ullVal);
    }
}

HRESULT ToBool(const VARIANT& source, VARIANT& target) {
    if (source.vt == VT_BSTR) {
        const auto text = View(source.bstrVal);
        const bool yes = EqualWithoutCase(text, u"true") || EqualWithoutCase(text, u"#true#");
        const bool no = EqualWithoutCase(text, u"false") || EqualWithoutCase(text, u"#false#");
        if (yes || no) {
            target.boolVal = ToVariantBool(yes);
            return S_OK;
        }
        const auto value = ParseReal(text);
        if (!value) return DISP_E_TYPEMISMATCH;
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
        value = whole.negative ? -static_cast<double>(whole.magnitude) : static_cast<double>(whole.magnitude);
        break;
    }
    case Kind::Real: value = ReadReal(source); break;
    case Kind::Text: {
        const auto parsed = ParseReal(View(source.bstrVal));
        if (!parsed) return DISP_E_TYPEMISMATCH;
        value = *parsed;
        break;
    }
    default: return DISP_E_TYPEMISMATCH;
    }
    if (type != VT_R4) {
        target.dblVal = value;
    } else {
        if (std::isfinite(value) && std::abs(value) > std::numeric_limits<float>::max()) return DISP_E_OVERFLOW;
        target.fltVal = static_cast<float>(value);
    }
    return S_OK;
}

HRESULT ToText(const VARIANT& source, VARIANT& target) {
    char digits[32] = "";
    char* end = digits;
    switch (KindOf(source.vt)) {
    case Kind::Nothing: break;
    case Kind::Integer: {
        if (source.vt == VT_BOOL) {
            target.bstrVal = SysAllocString(source.boolVal ? u"True" : u"False");
            return target.bstrVal ? S_OK : E_OUTOFMEMORY;
        }
        const Whole whole = ReadWhole(source);
        if (whole.negative) *end++ = '-';
        end = std::to_chars(end, std::end(digits), whole.magnitude).ptr;
        break;
    }
    case Kind::Real:
        end = source.vt == VT_R4 ? std::to_chars(digits, std::end(digits), source.fltVal).ptr
                                 : std::to_chars(digits, std::end(digits), source.dblVal).ptr;
        break;
    default: return DISP_E_TYPEMISMATCH;
    }
    target.bstrVal = SysAllocStringLen(nullptr, static_cast<uint32_t>(end - digits));
    if (!target.bstrVal) return E_OUTOFMEMORY;
    for (size_t i = 0; digits + i < end; ++i) target.bstrVal[i] = static_cast<char16_t>(digits[i]);
    return S_OK;
}

}  // namespace

extern "C" {

void VariantInit(VARIANT* variant) { *variant = VARIANT{}; }

HRESULT VariantClear(VARIANT* variant) {
    if (!variant) return E_INVALIDARG;
    if (variant->vt == VT_BSTR) SysFreeString(variant->bstrVal);
    else if ((variant->vt == VT_UNKNOWN || variant->vt == VT_DISPATCH) && variant->punkVal) variant->punkVal->Release();
    else if ((variant->vt & VT_ARRAY) && !(variant->vt & VT_BYREF)) {
        const HRESULT result = SafeArrayDestroy(variant->parray);
        if (Failed(result)) return result;
    }
    VariantInit(variant);
    return S_OK;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source) {
    if (!target || !source) return E_INVALIDARG;
    if (target == source) return S_OK;
    VARIANT copy = *source;
    if (source->vt == VT_BSTR && source->bstrVal) {
        copy.bstrVal = SysAllocStringLen(source->bstrVal, SysStringLen(source->bstrVal));
        if (!copy.bstrVal) return E_OUTOFMEMORY;
    } else if ((source->vt == VT_UNKNOWN || source->vt == VT_DISPATCH) && source->punkVal) {
        source->punkVal->AddRef();
    } else if ((source->vt & VT_ARRAY) && !(source->vt & VT_BYREF) && source->parray) {
        const SAFEARRAY& from = *source->parray;
        copy.parray = SafeArrayCreateVector(from.type, from.lowerBound, from.elements);
        if (!copy.parray) return E_OUTOFMEMORY;
        auto* to = static_cast<char*>(copy.parray->data);
        for (uint32_t i = 0; i < from.elements; ++i) {
            const char* element = static_cast<const char*>(from.data) + size_t{i} * from.elementSize;
            char* place = to + size_t{i} * from.elementSize;
            if (from.type == VT_VARIANT) {
                VariantCopy(reinterpret_cast<VARIANT*>(place), reinterpret_cast<const VARIANT*>(element));
                continue;
            }
            std::memcpy(place, element, from.elementSize);
            if (from.type == VT_BSTR) {
                auto& text = *reinterpret_cast<BSTR*>(place);
                if (text) text = SysAllocStringLen(text, SysStringLen(text));
            } else if (from.features & 0x0200) {
                if (auto* object = *reinterpret_cast<IUnknown**>(place)) object->AddRef();
            }
        }
    }
    VariantClear(target);
    *target = copy;
    return S_OK;
}

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, uint16_t, uint16_t type) {
    if (!target || !source) return E_INVALIDARG;
    const VARIANT value = Dereferenced(*source);
    VARIANT made{};
    HRESULT result = S_OK;
    if (value.vt == type) {
        result = VariantCopy(&made, &value);
    } else {
        switch (type == VT_BOOL ? Kind::Other : KindOf(type)) {
        case Kind::Nothing: break;
        case Kind::Integer: result = ToWhole(value, type, made); break;
        case Kind::Real: result = ToReal(value, type, made); break;
        case Kind::Text: result = ToText(value, made); break;
        case Kind::Object:
            if (KindOf(value.vt) != Kind::Object) return DISP_E_TYPEMISMATCH;
            made.punkVal = value.punkVal;
            if (made.punkVal) made.punkVal->AddRef();
            break;
        default: result = type == VT_BOOL ? ToBool(value, made) : DISP_E_TYPEMISMATCH;
        }
    }
    if (Failed(result)) return result;
    made.vt = type;
    VariantClear(target);   // only now: source and target may be one
    *target = made;
    return S_OK;
}

}  // extern "C"

}  // namespace ZEPH
