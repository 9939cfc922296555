// Roots and integrals of plain functions. Nothing here allocates.

#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>
#include <utility>

#include "zeph/Coordinates.h"

namespace ZEPH {

struct SamplePoint {
    double x, y;
};

struct ValueAndSlope {
    double value, slope;
};
// Where a function passes through 0 between x1 and x2, to the last digit: by Newton's steps, and by halving where these
// gain too little. `rises` tells that it is positive at x2.
template <class Function>
double SolveBracketed(double x1, double x2, bool rises, Function&& function, double guess = kNoValue) {
    double x = guess > x1 && guess < x2 ? guess : (x1 + x2) / 2, lastStep = x2 - x1;
    for (int i = 0; i < 100; ++i) {
        const auto [value, slope] = function(x);
        if (value == 0) return x;
        ((value > 0) == rises ? x2 : x1) = x;
        const double newton = x - value / slope, size = std::abs(x);
        if (std::abs(newton - x) <= 1e-16 * size) return x;
        const bool halves = !(newton > x1 && newton < x2 && std::abs(newton - x) <= lastStep / 2);
        const double next = halves ? (x1 + x2) / 2 : newton, step = std::abs(next - x);
        // Newton's steps that shrink that fast are squared each time: the next one would change nothing.
        if (step <= 1e-16 * size || (!halves && step <= 1e-9 * size && step <= 1e-4 * lastStep)) return next;
        lastStep = step;
        x = next;
    }
    return x;
}

// The value at x of the polynomial through up to ten samples, and how far the last of them moved it. Empty samples
// or two at one point give NaN.
struct Interpolated {
    double value, error;
};
Interpolated InterpolatePolynomial(std::span<const SamplePoint> samples, double x);

struct Integral {
    double value;
    bool settled;  // else `value` is the last estimate
};
// By Romberg's method: steps of half the width each, from which the last `order` ones (up to ten) are extrapolated to
// width 0, until the value is known to the relative accuracy. At most 20 steps.
template <class Function>
Integral Integrate(double from, double to, int order, int mostSteps, Function&& function, double accuracy) {
    SamplePoint history[20];
    Integral result{0, false};
    order = std::clamp(order, 1, 10);
    double measure = 1, sum = 0;
    for (int step = 0; step < std::min(mostSteps, 20); ++step, measure /= 4) {
        if (step == 0) {
            sum = (to - from) / 2 * (function(to) + function(from));
        } else {
            const int added = 1 << (step - 1);
            const double width = (to - from) / added;
            double between = 0;
            for (int i = 0; i < added; ++i) between += function(from + (i + 0.5) * width);
            sum = (sum + (to - from) * between / added) / 2;
        }
        history[step] = {measure, sum};
        if (step + 1 < order) continue;
        const Interpolated limit = InterpolatePolynomial({history + step + 1 - order, history + step + 1}, 0);
        result = {limit.value, std::abs(limit.error) <= accuracy * std::abs(limit.value)};
        if (result.settled) break;
    }
    return result;
}

}  // namespace ZEPH
