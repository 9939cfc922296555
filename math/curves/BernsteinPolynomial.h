// Polynomials over [0, 1] by their Bernstein coefficients, whose signs tell how often they can change their own.

#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <limits>

#include "math/base/NumericSolvers.h"

namespace ZEPH {

template <size_t Degree>
struct BernsteinPolynomial {
    std::array<double, Degree + 1> coefficients;

    ValueAndSlope At(double t) const {
        std::array<double, Degree + 1> c = coefficients;
        for (size_t left = Degree; left > 1; --left) {
            for (size_t i = 0; i < left; ++i) c[i] = (1 - t) * c[i] + t * c[i + 1];
        }
        return {(1 - t) * c[0] + t * c[1], Degree * (c[1] - c[0])};
    }

    // Both parts, each over [0, 1] again.
    void SplitAt(double t, BernsteinPolynomial& first, BernsteinPolynomial& second) const {
        std::array<double, Degree + 1> c = coefficients;
        for (size_t done = 0; done <= Degree; ++done) {
            first.coefficients[done] = c[0];
            second.coefficients[Degree - done] = c[Degree - done];
            for (size_t i = 0; i + done < Degree; ++i) c[i] = (1 - t) * c[i] + t * c[i + 1];
        }
    }

    // Calls visit(t, rises) for each t within (0, 1) where the sign changes, in order.
    template <class Visit>
    void ForEachSignChange(Visit&& visit) const {
        double largest = 0;
        for (const double c : coefficients) largest = std::fmax(largest, std::abs(c));
        if (!(largest > 0 && largest <= std::numeric_limits<double>::max())) return;
        int sign = 0;
        Search(*this, 0, 1, largest * 1e-16, sign, visit);
    }

private:
    template <class Visit>
    void Search(const BernsteinPolynomial& part, double start, double end, double rounding, int& sign,
                Visit& visit) const {
        int first = 0, last = 0, changes = 0;
        for (const double c : part.coefficients) {
            const int own = (c > rounding) - (c < -rounding);
            if (own == 0) continue;
            if (first == 0) first = own;
            changes += last != 0 && own != last;
            last = own;
        }
        if (changes > 1 && end - start > 1e-12) {
            // Not at the middle: symmetrical curves often have a root there, which would then belong to both halves.
            constexpr double kAside = 0.4931;
            BernsteinPolynomial left, right;
            part.SplitAt(kAside, left, right);
            const double middle = start + kAside * (end - start);
            Search(left, start, middle, rounding, sign, visit);
            Search(right, middle, end, rounding, sign, visit);
            return;
        }
        if (first == 0) return;
        if (sign != 0 && first != sign) visit(start, first > 0);
        if (first != last) {
            visit(SolveBracketed(start, end, last > 0, [&](double t) { return At(t); }), last > 0);
        }
        sign = last;
    }
};

}  // namespace ZEPH
