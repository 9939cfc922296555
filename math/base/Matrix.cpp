#include "math/base/Matrix.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "math/base/Numbers.h"

namespace ZEPH {

namespace detail {

namespace {

// Rows of coefficients, each followed by its right side.
class Equations {
public:
    Equations(std::span<double> values, size_t unknowns)
        : values_(values), unknowns_(unknowns), count_(values.size() / (unknowns + 1)) {}

    double& At(size_t row, size_t column) { return values_[row * (unknowns_ + 1) + column]; }

    // The length of a column from a row on.
    double Norm(size_t column, size_t firstRow) {
        double sum = 0;
        for (size_t row = firstRow; row < count_; ++row) sum += At(row, column) * At(row, column);
        return std::sqrt(sum);
    }

    // Brings a column to a length near 1, and answers by which power of two it was divided. That rounds nothing.
    int Balance(size_t column) {
        int exponent = 0;
        std::frexp(Norm(column, 0), &exponent);
        for (size_t row = 0; row < count_; ++row) At(row, column) = std::ldexp(At(row, column), -exponent);
        return exponent;
    }

    // Of the columns from k on, the one of which most is left from row k on.
    size_t LongestColumn(size_t k) {
        size_t longest = k;
        for (size_t column = k + 1; column < unknowns_; ++column) {
            if (Norm(column, k) > Norm(longest, k)) longest = column;
        }
        return longest;
    }

    void SwapColumns(size_t a, size_t b) {
        for (size_t row = 0; row < count_; ++row) std::swap(At(row, a), At(row, b));
    }

    // Frees the rows below k of the unknown k. With as many equations as unknowns, elimination rounds less, and small
    // whole numbers often not at all.
    void Reduce(size_t k) { count_ == unknowns_ ? Eliminate(k) : Reflect(k); }

private:
    void Eliminate(size_t k) {
        size_t largest = k;
        for (size_t row = k + 1; row < count_; ++row) {
            if (std::abs(At(row, k)) > std::abs(At(largest, k))) largest = row;
        }
        if (largest != k) std::swap_ranges(&At(k, 0), &At(k, 0) + unknowns_ + 1, &At(largest, 0));
        for (size_t row = k + 1; row < count_; ++row) {
            const double factor = At(row, k) / At(k, k);
            for (size_t column = k; column <= unknowns_; ++column) At(row, column) -= factor * At(k, column);
        }
    }

    // A reflection turns the column into its first element.
    void Reflect(size_t k) {
        const double reflected = At(k, k) > 0 ? -Norm(k, k) : Norm(k, k);
        At(k, k) -= reflected;
        const double scale = -reflected * At(k, k);
        for (size_t column = k + 1; column <= unknowns_; ++column) {
            double sum = 0;
            for (size_t row = k; row < count_; ++row) sum += At(row, k) * At(row, column);
            for (size_t row = k; row < count_; ++row) At(row, column) -= sum / scale * At(row, k);
        }
        At(k, k) = reflected;
    }

    std::span<double> values_;
    size_t unknowns_, count_;
};

}  // namespace

bool SolveEquations(std::span<double> rows, size_t unknowns, std::span<double> solution, double rankLimit) {
    if (!std::all_of(rows.begin(), rows.end(), [](double value) { return std::isfinite(value); })) return false;
    Equations equations(rows, unknowns);

    // Columns of like size make the rank limit mean the same for all.
    std::vector<int> exponents(unknowns);
    for (size_t column = 0; column < unknowns; ++column) exponents[column] = equations.Balance(column);

    std::vector<size_t> order(unknowns);
    std::iota(order.begin(), order.end(), 0);
    double firstPivot = 0;
    for (size_t k = 0; k < unknowns; ++k) {
        const size_t longest = equations.LongestColumn(k);
        const double pivot = equations.Norm(longest, k);
        if (k == 0) firstPivot = pivot;
        if (!(pivot > rankLimit * firstPivot)) return false;
        equations.SwapColumns(k, longest);
        std::swap(order[k], order[longest]);
        equations.Reduce(k);
    }
    for (size_t k = unknowns; k-- > 0;) {
        double value = equations.At(k, unknowns);
        for (size_t column = k + 1; column < unknowns; ++column) {
            value -= equations.At(k, column) * solution[order[column]];
        }
        solution[order[k]] = value / equations.At(k, k);
    }
    for (size_t i = 0; i < unknowns; ++i) solution[i] = std::ldexp(solution[i], -exponents[i]);
    return true;
}

}  // namespace detail

Matrix3 Adjugate(const Matrix3& m) {
    Matrix3 adjugate;
    for (size_t i = 0; i < 3; ++i) {
        const size_t nextI = (i + 1) % 3, lastI = (i + 2) % 3;
        for (size_t j = 0; j < 3; ++j) {
            const size_t nextJ = (j + 1) % 3, lastJ = (j + 2) % 3;
            adjugate[j][i] = DifferenceOfProducts(m[nextI][nextJ], m[lastI][lastJ], m[nextI][lastJ], m[lastI][nextJ]);
        }
    }
    return adjugate;
}

namespace {

using Column = std::array<double, 3>;

double Dot(const Column& a, const Column& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

Column Cross(const Column& a, const Column& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

// The unit vector at right angles to u that comes next to v.
Column Beside(const Column& u, const Column& v) {
    Column candidate{};
    for (const Column& start : {v, Column{1, 0, 0}, Column{0, 1, 0}}) {
        const double along = Dot(u, start);
        candidate = {start[0] - along * u[0], start[1] - along * u[1], start[2] - along * u[2]};
        if (Dot(candidate, candidate) > 0.1) break;
    }
    const double length = std::sqrt(Dot(candidate, candidate));
    return {candidate[0] / length, candidate[1] / length, candidate[2] / length};
}

// Rotates two columns at a time until all are orthogonal, and those of `right` with them.
void MakeOrthogonal(Matrix3& columns, Matrix3& right) {
    constexpr int kMostSweeps = 30;  // a handful is enough for every matrix
    bool turned = true;
    for (int sweep = 0; sweep < kMostSweeps && turned; ++sweep) {
        turned = false;
        for (const auto& [p, q] : {std::pair{0, 1}, std::pair{0, 2}, std::pair{1, 2}}) {
            const double pp = Dot(columns[p], columns[p]), qq = Dot(columns[q], columns[q]);
            const double pq = Dot(columns[p], columns[q]);
            if (std::abs(pq) <= 1e-15 * std::sqrt(pp * qq)) continue;
            turned = true;
            const double zeta = (qq - pp) / (2 * pq);
            const double tangent = std::copysign(1, zeta) / (std::abs(zeta) + std::hypot(1, zeta));
            const double cosine = 1 / std::hypot(1, tangent), sine = cosine * tangent;
            for (Matrix3* matrix : {&columns, &right}) {
                for (size_t i = 0; i < 3; ++i) {
                    const double inP = (*matrix)[p][i], inQ = (*matrix)[q][i];
                    (*matrix)[p][i] = cosine * inP - sine * inQ;
                    (*matrix)[q][i] = sine * inP + cosine * inQ;
                }
            }
        }
    }
}

}  // namespace

std::optional<SingularValues> Decompose(const Matrix3& m) {
    for (const auto& row : m) {
        if (!std::isfinite(row[0] + row[1] + row[2])) return std::nullopt;
    }
    // The lengths of orthogonal columns are the singular values. Both matrices are held by columns here.
    Matrix3 columns = Transposed(m), right = kIdentity3;
    MakeOrthogonal(columns, right);
    SingularValues result;
    std::array<size_t, 3> order{0, 1, 2};
    for (size_t i = 0; i < 3; ++i) result.values[i] = std::sqrt(Dot(columns[i], columns[i]));
    std::sort(order.begin(), order.end(), [&](size_t a, size_t b) { return result.values[a] > result.values[b]; });

    // A value of 0 leaves its column on the left open. It is chosen so that the whole mirrors nothing.
    Matrix3 left = right;
    const double negligible = 1e-15 * result.values[order[0]];
    for (size_t rank = 0; rank < 3; ++rank) {
        const size_t i = order[rank];
        if (result.values[i] > negligible) {
            for (size_t k = 0; k < 3; ++k) left[i][k] = columns[i][k] / result.values[i];
        } else if (rank == 1) {
            left[i] = Beside(left[order[0]], right[i]);
        } else if (rank == 2) {
            left[i] = Cross(left[order[0]], left[order[1]]);
            const Column opposite = Cross(right[order[0]], right[order[1]]);
            if (Dot(opposite, right[i]) < 0) left[i] = {-left[i][0], -left[i][1], -left[i][2]};
        }
    }
    result.left = Transposed(left);
    result.right = Transposed(right);
    return result;
}

}  // namespace ZEPH
