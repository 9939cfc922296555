/*
 * Evaluates the polynomial through a few samples at one place without ever forming its
 * coefficients.
 */
#include "math/base/NumericSolvers.h"

#include "math/base/Numbers.h"

namespace ZEPH {

Interpolated InterpolatePolynomial(std::span<const SamplePoint> samples, double x) {
    constexpr size_t kMost = 10;
    const size_t count = samples.size();
    if (count == 0 || count > kMost) return {kNoValue, kNoValue};

    // Neville's scheme: each column corrects the polynomials of the one before by one more sample.
    double up[kMost], down[kMost];
    size_t nearest = 0;
    for (size_t i = 0; i < count; ++i) {
        up[i] = down[i] = samples[i].y;
        if (std::abs(samples[i].x - x) < std::abs(samples[nearest].x - x)) nearest = i;
    }
    Interpolated result{samples[nearest].y, 0};
    for (size_t column = 1; column < count; ++column) {
        for (size_t i = 0; i + column < count; ++i) {
            const double left = samples[i].x - x, right = samples[i + column].x - x;
            // Samples at one x would divide by zero below.
            if (left == right) return {kNoValue, kNoValue};
            const double factor = (up[i + 1] - down[i]) / (left - right);
            down[i] = right * factor;
            up[i] = left * factor;
        }
        // Starts at the nearest sample and adds one correction per column, stepping down when the
        // upper half is reached. For (1, 1), (2, 4), (3, 9) at 0 that is 1 - 3 + 2 = 0, with 2 as
        // the error.
        result.error = 2 * nearest < count - column ? up[nearest] : down[--nearest];
        result.value += result.error;
    }
    return result;
}

}  // namespace ZEPH
