// Coordinates on their way to a transformation of any class.

#pragma once

#include <span>
#include <type_traits>

#include "platform/com/ArrayView.h"
#include "platform/com/Boundary.h"
#include "zeph/ComPtr.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// How many numbers the transformation takes for a point.
inline uint32_t DimensionOf(ITransformation& transformation) {
    uint32_t dimension = 2;
    if (const auto properties = Query<ITransformationProperties>(&transformation)) {
        properties->GetCoordinateDimension(&dimension);
    }
    return dimension;
}

// For points of the plane: a transformation of space would write beyond their array. Throws FailedCall.
inline void RequirePlane(ITransformation& transformation) {
    if (DimensionOf(transformation) != 2) throw FailedCall{E_INVALIDARG};
}

// The points are of the transformation's dimension.
template <class Vertex>
HRESULT TransformInPlace(ITransformation& transformation, TransformDirection direction, std::span<Vertex> points) {
    double* const numbers = reinterpret_cast<double*>(points.data());
    return transformation.TransformCoordinates(direction, static_cast<int32_t>(points.size()), numbers, numbers);
}

// Whole numbers of eight bytes would pass for doubles by their size alone, and doubles for pairs of integers.
template <class T>
bool HoldsNumbersOf(const SAFEARRAY& array) {
    if constexpr (std::is_same_v<T, double>) return array.type == VT_R8;
    else if constexpr (alignof(T) < alignof(double)) return array.type != VT_R8;
    else return true;
}

// Gives `work` the elements of two of Automation's arrays, of which the second is as long as the first or longer.
template <class In, class Out, class Work>
HRESULT WithArrays(SAFEARRAY** in, SAFEARRAY** out, Work&& work) {
    if (!in || !out || !*in || !*out) return E_POINTER;
    ArrayView<In> from;
    ArrayView<Out> to;
    const bool fit = HoldsNumbersOf<In>(**in) && HoldsNumbersOf<Out>(**out) && from.Open(in) == S_OK &&
                     to.Open(out) == S_OK && from.Elements().size() <= to.Elements().size();
    return fit ? work(from.Elements(), to.Elements()) : E_INVALIDARG;
}

// The same for one array, which must hold so many numbers at least.
template <class Work>
HRESULT WithNumbers(SAFEARRAY** array, size_t count, Work&& work) {
    if (!array || !*array) return E_POINTER;
    ArrayView<double> numbers;
    const bool fit =
        HoldsNumbersOf<double>(**array) && numbers.Open(array) == S_OK && numbers.Elements().size() >= count;
    return fit ? work(numbers.Elements().data()) : E_INVALIDARG;
}

}  // namespace ZEPH
