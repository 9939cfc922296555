/*
 * Turns variants into numbers, texts and objects by converting them into a holder of their own, so
 * the caller's variant stays as it is. A failed conversion throws. Arrays are not converted: their
 * elements are lent out in place.
 */
#include "spatialref/components/Arguments.h"

#include "platform/base/Text.h"

namespace ZEPH {

static void ConvertTo(VARIANT& target, const VARIANT& source, uint16_t type) {
    Check(VariantChangeType(&target, &source, 0, type));
}

double VariantToDouble(const VARIANT& variant) {
    VariantHolder value;
    ConvertTo(value, variant, VT_R8);
    return value.dblVal;
}

int32_t VariantToInteger(const VARIANT& variant) {
    VariantHolder value;
    ConvertTo(value, variant, VT_I4);
    return value.lVal;
}

ComPtr<IUnknown> VariantToUnknown(const VARIANT& variant) {
    VariantHolder value;
    ConvertTo(value, variant, VT_UNKNOWN);
    return value.punkVal;
}

TextHolder VariantToText(const VARIANT& variant) {
    VariantHolder value;
    ConvertTo(value, variant, VT_BSTR);
    return TextHolder(View(value.bstrVal));  // an empty text, where the variant holds none
}

std::span<IUnknown* const> VariantToObjects(const VARIANT& variant) {
    if (!(variant.vt & VT_ARRAY)) throw FailedCall{E_INVALIDARG};
    // With VT_BYREF the variant holds the address of an array pointer, otherwise the pointer
    // itself. Taking the address of parray brings both to the same form, so one check covers them.
    SAFEARRAY* const* position = variant.vt & VT_BYREF ? static_cast<SAFEARRAY**>(variant.byref) : &variant.parray;
    const SAFEARRAY* array = position ? *position : nullptr;
    if (!array || array->dimensions != 1 || (array->type != VT_UNKNOWN && array->type != VT_DISPATCH)) {
        throw FailedCall{E_INVALIDARG};
    }
    return {static_cast<IUnknown* const*>(array->data), array->elements};
}

std::u16string AsUtf16(std::string_view text) { return ToUtf16(text); }

}  // namespace ZEPH
