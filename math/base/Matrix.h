// Linear equations with few unknowns, and 3x3 matrices.

#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>

namespace ZEPH {

namespace detail {
bool SolveEquations(std::span<double> rows, size_t unknowns, std::span<double> solution, double rankLimit);
}

// Solves equations by least squares. Each row holds the coefficients of one equation and then its right side; the rows
// serve as working space. Nothing when a value is not finite, when there are fewer equations than unknowns, or when
// unknowns depend on each other: when what is left of a coefficient column, next to the first, is below the limit.
template <size_t Unknowns>
std::optional<std::array<double, Unknowns>> LeastSquares(std::span<std::array<double, Unknowns + 1>> equations,
                                                         double rankLimit = 1e-12) {
    std::array<double, Unknowns> solution;
    if (equations.size() < Unknowns) return std::nullopt;
    const std::span<double> rows(equations.front().data(), equations.size() * (Unknowns + 1));
    if (!detail::SolveEquations(rows, Unknowns, solution, rankLimit)) return std::nullopt;
    return solution;
}

using Matrix3 = std::array<std::array<double, 3>, 3>;  // by rows

inline constexpr Matrix3 kIdentity3{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

constexpr Matrix3 operator*(const Matrix3& a, const Matrix3& b) {
    Matrix3 product{};
    for (size_t i = 0; i < 3; ++i) {
        for (size_t j = 0; j < 3; ++j) product[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j];
    }
    return product;
}

constexpr Matrix3 Transposed(const Matrix3& m) {
    return {{{m[0][0], m[1][0], m[2][0]}, {m[0][1], m[1][1], m[2][1]}, {m[0][2], m[1][2], m[2][2]}}};
}

// The inverse times the determinant; it exists for every matrix. Its elements are exact to the last digits, also where
// almost everything cancels, as in mappings between far-away coordinates.
Matrix3 Adjugate(const Matrix3& m);

constexpr double Determinant(const Matrix3& m) {
    return m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) - m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
           m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
}

// m = left * diagonal(values) * transposed(right). The values are not negative; left and right have orthogonal
// columns of length 1. Nothing for a matrix that is not finite. For a symmetric matrix without negative eigenvalues,
// the values and the columns of `right` are those and their vectors.
struct SingularValues {
    Matrix3 left;
    std::array<double, 3> values;
    Matrix3 right;
};
std::optional<SingularValues> Decompose(const Matrix3& m);

}  // namespace ZEPH
