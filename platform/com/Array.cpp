/*
 * Makes, locks, queries and frees one-dimensional arrays whose descriptor and element block are
 * two separate allocations. The feature flags set at creation decide what destruction releases for
 * each element. Accessing and unaccessing count the locks up and down, and destruction is refused
 * while the count is above zero, so each access needs its own unaccess first.
 */
#include <cstring>
#include <new>

#include "platform/com/ValueTypes.h"

namespace ZEPH {

// Zero marks elements that can be dropped without a release.
static uint16_t FeaturesOf(uint16_t type) {
    switch (type) {
        case VT_BSTR: return ArrayOf::Texts;
        case VT_UNKNOWN:
        case VT_DISPATCH: return ArrayOf::Objects;
        case VT_VARIANT: return ArrayOf::Variants;
        default: return 0;
    }
}

extern "C" {

SAFEARRAY* SafeArrayCreateVector(uint16_t type, int32_t lowerBound, uint32_t elements) {
    const uint32_t elementSize = SizeOfValue(type);
    // A type without a size, or one that is itself an array, gets the same null answer as a lack
    // of memory.
    if (elementSize == 0 || type & VT_ARRAY) return nullptr;
    // Widened before multiplying: 0x20000000 elements of 8 bytes are 2^32 bytes, which would wrap
    // to 0 in 32 bits.
    const size_t size = size_t{elements} * elementSize;
    void* data = ::operator new(size, std::nothrow);
    if (!data) return nullptr;
    auto* array = new (std::nothrow) SAFEARRAY;
    if (!array) {
        ::operator delete(data);
        return nullptr;
    }
    std::memset(data, 0, size);  // zero is the empty value of every type
    *array = {1, FeaturesOf(type), elementSize, 0, static_cast<VariantType>(type), data, elements, lowerBound};
    return array;
}

HRESULT SafeArrayDestroy(SAFEARRAY* array) {
    if (!array) return S_OK;
    // A lock means that somebody still holds the data pointer.
    if (array->locks) return E_UNEXPECTED;
    for (uint32_t i = 0; array->features & ArrayOf::Resources && i < array->elements; ++i) {
        if (array->features & ArrayOf::Texts) SysFreeString(static_cast<BSTR*>(array->data)[i]);
        if (array->features & ArrayOf::Objects) {
            if (IUnknown* object = static_cast<IUnknown**>(array->data)[i]) object->Release();
        }
        if (array->features & ArrayOf::Variants) VariantClear(static_cast<VARIANT*>(array->data) + i);
    }
    ::operator delete(array->data);
    delete array;
    return S_OK;
}

HRESULT SafeArrayAccessData(SAFEARRAY* array, void** data) {
    if (!array || !data) return E_INVALIDARG;
    ++array->locks;
    *data = array->data;
    return S_OK;
}

HRESULT SafeArrayUnaccessData(SAFEARRAY* array) {
    if (!array) return E_INVALIDARG;
    if (!array->locks) return E_UNEXPECTED;
    --array->locks;
    return S_OK;
}

HRESULT SafeArrayGetLBound(SAFEARRAY* array, uint32_t dimension, int32_t* bound) {
    if (!array || !bound) return E_INVALIDARG;
    if (dimension != 1) return DISP_E_BADINDEX;
    *bound = array->lowerBound;
    return S_OK;
}

// The bound is inclusive: an empty array that starts at 0 ends at -1. The sum is made in 64 bits
// because a negative lower bound would turn unsigned beside the element count.
HRESULT SafeArrayGetUBound(SAFEARRAY* array, uint32_t dimension, int32_t* bound) {
    if (!array || !bound) return E_INVALIDARG;
    if (dimension != 1) return DISP_E_BADINDEX;
    *bound = static_cast<int32_t>(int64_t{array->lowerBound} + array->elements - 1);
    return S_OK;
}

HRESULT SafeArrayGetVartype(SAFEARRAY* array, uint16_t* type) {
    if (!array || !type) return E_INVALIDARG;
    *type = array->type;
    return S_OK;
}

uint32_t SafeArrayGetDim(SAFEARRAY* array) { return array ? array->dimensions : 0; }
uint32_t SafeArrayGetElemsize(SAFEARRAY* array) { return array ? array->elementSize : 0; }

}  // extern "C"

}  // namespace ZEPH
