/*
 * Checks the elementary functions on lanes against the standard library's long double versions, at
 * random points. A case runs one piece of work with two, four and eight lanes. The two-lane result
 * is measured against the exact value; the wider ones need only equal the two-lane result, so its
 * accuracy carries over to them.
 */
#include "projection/base/Lanes.h"

#include <gtest/gtest.h>

#include <random>

#include "projection/maps/ArrayProjector.h"

namespace ZEPH::projection {

namespace {

// A function of two numbers, and its value by the longer type
struct Case {
    const char* name;
    double low, high;  // of both numbers
    size_t (*two)(std::span<WKSPoint>);
    size_t (*four)(std::span<WKSPoint>);
    size_t (*eight)(std::span<WKSPoint>);
    long double (*exact)(long double x, long double y);
    double tolerance;  // in parts of the value, or absolute below 1
};

template <class Work>
Case Make(const char* name, double low, double high, Work, long double (*exact)(long double, long double),
          double tolerance) {
    // Only the type of the Work argument is used. These lambdas must capture nothing to become
    // function pointers, so they make a Work() of their own, which needs a Work without captures
    // too.
    return {name,
            low,
            high,
            [](std::span<WKSPoint> points) { return OnPoints(points, Work()).template operator()<2>(); },
            [](std::span<WKSPoint> points) { return With4Lanes(OnPoints(points, Work())); },
            [](std::span<WKSPoint> points) { return With8Lanes(OnPoints(points, Work())); },
            exact,
            tolerance};
}

// The body written after it takes x and y by reference and leaves its result in x, the coordinate
// that is measured.
#define LANES []<class V>(V & x, V & y) __attribute__((always_inline))

}  // namespace

// Right to the last digits, and the same bits from every width of register.
TEST(Lanes, ElementaryFunctions) {
    // clang-format off
    const Case cases[] = {
        Make("sin x", -100, 100, LANES { V s, c; SinCos(x, s, c); x = s; y = V{}; },
             [](long double x, long double) { return std::sin(x); }, 2e-16),
        Make("cos x", -100, 100, LANES { V s, c; SinCos(x, s, c); x = c; y = V{}; },
             [](long double x, long double) { return std::cos(x); }, 2e-16),
        Make("atan2(y, x)", -2, 2, LANES { x = Atan2(y, x); },
             [](long double x, long double y) { return std::atan2(y, x); }, 3e-16),
        Make("log(x / y)", 1e-9, 3, LANES { x = LogOfRatio(x, y); },
             [](long double x, long double y) { return std::log(x / y); }, 4e-16),
        Make("exp x", -30, 30, LANES { x = Exp(x); y = V{}; },
             [](long double x, long double) { return std::exp(x); }, 4e-16),
    };
    // clang-format on
    std::mt19937_64 random(1);
    for (const Case& c : cases) {
        std::uniform_real_distribution<double> between(c.low, c.high);
        // 10007 leaves 1, 3 and 7 points over when divided by 2, 4 and 8, so each width also meets
        // an incomplete last group.
        std::vector<WKSPoint> points(10007);
        for (WKSPoint& point : points) point = {between(random), between(random)};
        std::vector<WKSPoint> two = points;
        c.two(two);
        double worst = 0;
        for (size_t i = 0; i < points.size(); ++i) {
            const long double exact = c.exact(points[i].x, points[i].y);
            // exp 30 is about 1.07e13, so 4e-16 of it allows an error near 0.004, while a sine is
            // held to 2e-16 outright.
            worst = std::max(worst, double(std::abs(two[i].x - exact) / std::max(1.L, std::abs(exact))));
        }
        EXPECT_LT(worst, c.tolerance) << c.name;
        // A fresh copy, as the work overwrites its points. A processor without these instructions
        // could not run them, so the width is passed over.
        if (std::vector<WKSPoint> four = points; __builtin_cpu_supports("avx2")) {
            c.four(four);
            EXPECT_EQ(four, two) << c.name;
        }
        if (std::vector<WKSPoint> eight = points; __builtin_cpu_supports("avx512dq")) {
            c.eight(eight);
            EXPECT_EQ(eight, two) << c.name;
        }
    }
}

}  // namespace ZEPH::projection
