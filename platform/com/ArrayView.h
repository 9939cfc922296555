// The elements of an array that a caller passes, locked as long as the view lives.

#pragma once

#include <span>
#include <type_traits>

#include "platform/com/ValueTypes.h"

namespace ZEPH {

// T is a number or a record of doubles. Records come as elements of their own or as the doubles that they are made of.
template <class T>
class ArrayView {
public:
    ArrayView() = default;
    ArrayView(const ArrayView&) = delete;
    ArrayView& operator=(const ArrayView&) = delete;
    ~ArrayView() {
        if (array_) SafeArrayUnaccessData(array_);
    }

    HRESULT Open(SAFEARRAY** array) {
        if (!array || !*array) return E_POINTER;
        if (!Fits(**array)) return E_INVALIDARG;
        void* data = nullptr;
        if (Failed(SafeArrayAccessData(*array, &data))) return E_INVALIDARG;
        array_ = *array;
        if (!data) return E_INVALIDARG;
        elements_ = {static_cast<T*>(data), BytesOf(*array_) / sizeof(T)};
        return S_OK;
    }

    std::span<T> Elements() const { return elements_; }

private:
    static size_t BytesOf(const SAFEARRAY& array) { return size_t{array.elements} * array.elementSize; }

    static bool Fits(const SAFEARRAY& array) {
        if (array.dimensions != 1 || array.features & ArrayOf::Resources) return false;
        // Whole numbers and others may be of one size, and must not be taken for each other.
        const bool areWhole = array.type != VT_R4 && array.type != VT_R8 && array.type != VT_DATE;
        if (array.elementSize == SizeOfValue(array.type) && areWhole != std::is_integral_v<T>) return false;
        return array.elementSize == sizeof(T) || (array.type == VT_R8 && BytesOf(array) % sizeof(T) == 0);
    }

    SAFEARRAY* array_ = nullptr;
    std::span<T> elements_;
};

}  // namespace ZEPH
