// The elements of an array that a caller passes, locked as long as the view lives.

#pragma once

#include <span>

#include "zeph/Automation.h"

namespace ZEPH {

// T is a double or a record of doubles. Records come as elements of their own or as the doubles that they are made of.
template <class T>
class ArrayView {
public:
    ArrayView() = default;
    ArrayView(const ArrayView&) = delete;
    ArrayView& operator=(const ArrayView&) = delete;
    ~ArrayView() { if (array_) SafeArrayUnaccessData(array_); }

    HRESULT Open(SAFEARRAY** array) {
        if (!array || !*array) return E_POINTER;
        const SAFEARRAY& given = **array;
        constexpr uint16_t kTextsObjectsOrVariants = 0x0100 | 0x0200 | 0x0800;
        const size_t bytes = size_t{given.elements} * given.elementSize;
        const bool fits = given.elementSize == sizeof(T) || (given.type == VT_R8 && bytes % sizeof(T) == 0);
        if (given.dimensions != 1 || given.features & kTextsObjectsOrVariants || !fits) return E_INVALIDARG;
        void* data = nullptr;
        if (Failed(SafeArrayAccessData(*array, &data))) return E_INVALIDARG;
        array_ = *array;
        if (!data) return E_INVALIDARG;
        elements_ = {static_cast<T*>(data), bytes / sizeof(T)};
        return S_OK;
    }

    std::span<T> Elements() const { return elements_; }

private:
    SAFEARRAY* array_ = nullptr;
    std::span<T> elements_;
};

}  // namespace ZEPH
