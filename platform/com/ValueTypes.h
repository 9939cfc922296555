// What variants and arrays know of the types of their values.

#pragma once

#include <cstdint>

#include "zeph/Automation.h"

namespace ZEPH {

// 0 for a type that no value has.
constexpr uint32_t SizeOfValue(uint16_t type) {
    switch (type) {
        case VT_I1:
        case VT_UI1: return 1;
        case VT_I2:
        case VT_UI2:
        case VT_BOOL: return 2;
        case VT_I4:
        case VT_UI4:
        case VT_INT:
        case VT_UINT:
        case VT_R4:
        case VT_ERROR: return 4;
        case VT_I8:
        case VT_UI8:
        case VT_R8:
        case VT_DATE: return 8;
        case VT_BSTR:
        case VT_UNKNOWN:
        case VT_DISPATCH: return sizeof(void*);
        case VT_VARIANT: return sizeof(VARIANT);
        default: return type & VT_ARRAY ? sizeof(SAFEARRAY*) : 0;
    }
}

// The value behind an address as a value of its own; nothing is counted or copied. An address of a variant that is one
// itself stays as it is, and is no value.
VARIANT Dereferenced(const VARIANT& source);

// The features of an array whose elements are released with it.
namespace ArrayOf {
inline constexpr uint16_t Texts = 0x0100, Objects = 0x0200, Variants = 0x0800;
inline constexpr uint16_t Resources = Texts | Objects | Variants;
}  // namespace ArrayOf

}  // namespace ZEPH
