// Roots and integrals of plain functions. Nothing here allocates.

#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>
#include <utility>

#include "zeph/Coordinates.h"

namespace ZEPH {

// The roots of a x^2 + b x + c, not sorted. `count` is -1 when every x is one. Where there is none, the first is the
// position of the vertex. Coefficients and the discriminant count as 0 within the tolerance.
struct QuadraticRoots {
    int count = 0;
    double roots[2] = {kNoValue, kNoValue};
};
QuadraticRoots SolveQuadratic(double a, double b, double c, double tolerance = 0);

struct SamplePoint {
    double x, y;
};

namespace detail {

// The step from b to the root as a fraction p / q with p >= 0: on the secant when a is c, else on the parabola through
// all three.
inline std::pair<double, double> InterpolatedStep(const SamplePoint& a, const SamplePoint& b, const SamplePoint& c) {
    const double width = c.x - b.x, s = b.y / a.y;
    double p = width * s, q = 1 - s;
    if (a.x != c.x) {
        const double r = b.y / c.y, t = a.y / c.y;
        p = s * (width * t * (t - r) - (b.x - a.x) * (r - 1));
        q = (t - 1) * (r - 1) * (s - 1);
    }
    return {std::abs(p), p > 0 ? -q : q};
}

}  // namespace detail

// Where the function reaches the value between x1 and x2, by Brent's method. When both ends lie on the same side of it,
// the answer is the end that comes closer, or NaN if `mustBracket`.
template <class Function>
double SolveIterative(double x1, double x2, double value, Function&& function, double tolerance, int mostIterations,
                      bool mustBracket = false) {
    double a = x1, b = x2, valueA = function(a) - value, valueB = function(b) - value;
    if ((valueA > 0 && valueB > 0) || (valueA < 0 && valueB < 0)) {
        return mustBracket ? kNoValue : std::abs(valueA) < std::abs(valueB) ? a : b;
    }
    // b is the best estimate, a the one before, and the root lies between b and c.
    double c = b, valueC = valueB, step = 0, lastStep = 0;
    for (int i = 0; i < mostIterations; ++i) {
        if ((valueB > 0 && valueC > 0) || (valueB < 0 && valueC < 0)) {
            c = a;
            valueC = valueA;
            step = lastStep = b - a;
        }
        if (std::abs(valueC) < std::abs(valueB)) {
            a = std::exchange(b, c);
            c = a;
            valueA = std::exchange(valueB, valueC);
            valueC = valueA;
        }
        const double closeEnough = 2e-10 * std::abs(b) + tolerance / 2, half = (c - b) / 2;
        if (std::abs(half) <= closeEnough || valueB == 0) return b;
        const double before = std::exchange(lastStep, step);
        const bool converges = std::abs(before) >= closeEnough && std::abs(valueA) > std::abs(valueB);
        const auto [p, q] = detail::InterpolatedStep({a, valueA}, {b, valueB}, {c, valueC});
        if (converges && 2 * p < std::min(3 * half * q - std::abs(closeEnough * q), std::abs(before * q))) {
            step = p / q;
        } else {
            step = lastStep = half;
        }
        a = b;
        valueA = valueB;
        b += std::abs(step) > closeEnough ? step : std::copysign(closeEnough, half);
        valueB = function(b) - value;
    }
    return std::abs(valueA) < std::abs(valueB) ? a : b;
}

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
        double next = x - value / slope;
        if (!(next > x1 && next < x2 && std::abs(next - x) <= lastStep / 2)) next = (x1 + x2) / 2;
        const double step = std::abs(next - x), size = std::abs(x);
        // Steps that shrink that fast are squared each time: the next one would change nothing.
        if (step <= 1e-16 * size || (step <= 1e-9 * size && step <= 1e-4 * lastStep)) return next;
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
