/*
 * Checks root finding, integration and extrapolation against results known in closed form,
 * including inputs that force the solvers off their fast path or make them give up.
 */
#include "math/base/NumericSolvers.h"

#include <gtest/gtest.h>

#include <numbers>

namespace ZEPH {

TEST(NumericSolvers, Bracketed) {
    int calls = 0;
    const auto square = [&](double x) { return ++calls, ValueAndSlope{x * x - 2, 2 * x}; };
    EXPECT_DOUBLE_EQ(SolveBracketed(0, 2, true, square), std::numbers::sqrt2);
    EXPECT_LT(calls, 8);
    // Newton's steps lead away, or gain a third only.
    const auto overshooting = [](double x) { return ValueAndSlope{std::atan(x), 1 / (1 + x * x)}; };
    const auto creeping = [](double x) { return ValueAndSlope{std::pow(1 - x, 3), -3 * (1 - x) * (1 - x)}; };
    // From the middle, 2, Newton's step would land near -3.5, outside the bracket, so the next try
    // is 0.5.
    EXPECT_NEAR(SolveBracketed(-1, 5, true, overshooting), 0, 1e-15);
    EXPECT_NEAR(SolveBracketed(0, 3, false, creeping), 1, 1e-15);
}

TEST(NumericSolvers, Integrals) {
    const Integral cubic = Integrate(
        0, 1, 3, 20, [](double x) { return x * x * x; }, 1e-9);
    EXPECT_TRUE(cubic.settled);
    // The sums 0.5, 0.3125 and 0.265625 are linear in the squared width, so width 0 gives exactly
    // 0.25.
    EXPECT_EQ(cubic.value, 0.25);
    EXPECT_NEAR(Integrate(
                    0, std::numbers::pi, 4, 15, [](double x) { return std::sin(x); }, 1e-10)
                    .value,
                2, 1e-10);
    // A jump keeps the extrapolation from settling within eight steps.
    EXPECT_FALSE(Integrate(
                     0, 1, 3, 8, [](double x) { return x < 1 / 3.0 ? 0.0 : 1.0; }, 1e-9)
                     .settled);
    // Without steps the initial 0 stays.
    EXPECT_EQ(Integrate(
                  0, 1, 3, 0, [](double) { return 1.0; }, 1e-9)
                  .value,
              0);

    const SamplePoint parabola[] = {{1, 1}, {2, 4}, {3, 9}}, twice[] = {{1, 1}, {1, 4}};
    EXPECT_EQ(InterpolatePolynomial(parabola, 0).value, 0);
    EXPECT_FALSE(HasValue(InterpolatePolynomial(twice, 0).value));
}

}  // namespace ZEPH
