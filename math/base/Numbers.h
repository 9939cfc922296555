// Small things that plain doubles need everywhere: safe conversion, order with NaN, angles in range.

#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>

namespace ZEPH {

// Cuts the fraction off. NaN and what does not fit give the smallest integer.
constexpr int32_t ToInt32(double value) {
    return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int32_t>(value)
                                                         : std::numeric_limits<int32_t>::min();
}

// As std::clamp, but defined for every pair of bounds: a value below `min` gives `min`, even when that is above `max`.
constexpr double Clamp(double value, double min, double max) { return value < min ? min : value > max ? max : value; }

// -1, 0 or 1 for less, equal or greater. NaN stands after every number, and two NaNs are equal, so
// that this is a total order and fit for sorting.
constexpr int CompareWithNaNLast(double a, double b) {
    if (a < b) return -1;
    if (a > b) return 1;
    return static_cast<int>(a != a) - static_cast<int>(b != b);
}

// a b - c d to the last digit, also where almost all of it cancels: what rounding takes from a product is added again.
inline double DifferenceOfProducts(double a, double b, double c, double d) {
    const double product = c * d;
    return std::fma(a, b, -product) + std::fma(-c, d, product);
}

// The same direction in (-pi, pi], or in (-turn/2, turn/2] when angles count otherwise. Infinity gives NaN.
inline double WrapAngle(double angle, double turn = 2 * std::numbers::pi) {
    const double wrapped = std::remainder(angle, turn);
    return wrapped <= -turn / 2 ? turn / 2 : wrapped;
}

}  // namespace ZEPH
