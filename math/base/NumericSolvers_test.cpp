#include "math/base/NumericSolvers.h"

#include <gtest/gtest.h>

#include <numbers>

namespace ZEPH {

TEST(NumericSolvers, Quadratic) {
    // clang-format off
    const struct { double a, b, c; int count; double first, second; } cases[] = {
        {1, -3, 2, 2, 2, 1},   {1, 2, 1, 1, -1, 0}, {1, 0, 1, 0, 0, 0},      {0, 0, 5, 0, 0, 0},
        {0, 2, -4, 1, 2, 0},   {2, -6, 0, 2, 0, 3}, {1, -1e9, 1, 2, 1e9, 1e-9},
        // The plain discriminant is 0 here.
        {1, -2 - 0x1p-26, 1 + 0x1p-26, 2, 1 + 0x1p-26, 1},
    };
    // clang-format on
    for (const auto& c : cases) {
        const QuadraticRoots found = SolveQuadratic(c.a, c.b, c.c);
        EXPECT_EQ(found.count, c.count) << c.b;
        EXPECT_TRUE(c.count < 1 || found.roots[0] == c.first) << found.roots[0];
        EXPECT_TRUE(c.count < 2 || found.roots[1] == c.second) << found.roots[1];
    }
}

TEST(NumericSolvers, Iterative) {
    const auto square = [](double x) { return x * x; };
    EXPECT_NEAR(SolveIterative(0, 2, 2, square, 1e-12, 50), std::numbers::sqrt2, 1e-9);
    EXPECT_NEAR(SolveIterative(2, 0, 2, square, 1e-12, 50), std::numbers::sqrt2, 1e-9);
    EXPECT_EQ(SolveIterative(2, 3, 2, square, 1e-12, 50), 2);  // the root is not between them
    EXPECT_FALSE(HasValue(SolveIterative(2, 3, 2, square, 1e-12, 50, true)));
    EXPECT_EQ(SolveIterative(0, 3, 0, square, 1e-12, 50), 0);

    int calls = 0;
    const auto steep = [&](double x) { return ++calls, std::exp(20 * x); };
    EXPECT_NEAR(SolveIterative(-1, 1, 3, steep, 1e-12, 50), std::log(3) / 20, 1e-9);
    EXPECT_LT(calls, 20);  // halving alone takes 35
}

TEST(NumericSolvers, Bracketed) {
    int calls = 0;
    const auto square = [&](double x) { return ++calls, ValueAndSlope{x * x - 2, 2 * x}; };
    EXPECT_DOUBLE_EQ(SolveBracketed(0, 2, true, square), std::numbers::sqrt2);
    EXPECT_LT(calls, 8);
    // Newton's steps lead away, or gain a third only.
    const auto overshooting = [](double x) { return ValueAndSlope{std::atan(x), 1 / (1 + x * x)}; };
    const auto creeping = [](double x) { return ValueAndSlope{std::pow(1 - x, 3), -3 * (1 - x) * (1 - x)}; };
    EXPECT_NEAR(SolveBracketed(-1, 5, true, overshooting), 0, 1e-15);
    EXPECT_NEAR(SolveBracketed(0, 3, false, creeping), 1, 1e-15);
}

TEST(NumericSolvers, Integrals) {
    const Integral cubic = Integrate(
        0, 1, 3, 20, [](double x) { return x * x * x; }, 1e-9);
    EXPECT_TRUE(cubic.settled);
    EXPECT_EQ(cubic.value, 0.25);
    EXPECT_NEAR(Integrate(
                    0, std::numbers::pi, 4, 15, [](double x) { return std::sin(x); }, 1e-10)
                    .value,
                2, 1e-10);
    EXPECT_FALSE(Integrate(
                     0, 1, 3, 8, [](double x) { return x < 1 / 3.0 ? 0.0 : 1.0; }, 1e-9)
                     .settled);
    EXPECT_EQ(Integrate(
                  0, 1, 3, 0, [](double) { return 1.0; }, 1e-9)
                  .value,
              0);

    const SamplePoint parabola[] = {{1, 1}, {2, 4}, {3, 9}}, twice[] = {{1, 1}, {1, 4}};
    EXPECT_EQ(InterpolatePolynomial(parabola, 0).value, 0);
    EXPECT_FALSE(HasValue(InterpolatePolynomial(twice, 0).value));
}

}  // namespace ZEPH
