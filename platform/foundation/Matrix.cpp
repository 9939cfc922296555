/*
 * Solves linear equations and takes 3 by 3 matrices apart. SolveEquations scales the columns,
 * reduces them to a triangle with the strongest column first, then solves from the last unknown
 * back; surplus equations give the least squares answer. It works in the caller's own rows and
 * leaves them changed. Adjugate uses products only, so it also serves singular matrices. Decompose
 * turns pairs of columns until all are orthogonal and then fills in the directions that a lower
 * rank leaves open.
 */
#include "platform/foundation/Matrix.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

namespace ZEPH {

namespace detail {

namespace {

// Rows of coefficients, each followed by its right side.
class Equations {
public:
    // A view, not a copy: each row is unknowns + 1 numbers long, so 12 values with 3 unknowns make
    // 3 equations.
    Equations(std::span<double> values, size_t unknowns)
        : values_(values), unknowns_(unknowns), count_(values.size() / (unknowns + 1)) {}

    double& At(size_t row, size_t column) { return values_[row * (unknowns_ + 1) + column]; }
    size_t Count() const { return count_; }

    // The length of a column from a row on.
    double Norm(size_t column, size_t firstRow) {
        double sum = 0;
        for (size_t row = firstRow; row < count_; ++row) sum += At(row, column) * At(row, column);
        return std::sqrt(sum);
    }

    void SwapRows(size_t a, size_t b) {
        // The right side moves along with its row. A row is not swapped with itself because
        // swap_ranges needs ranges that do not overlap.
        if (a != b) std::swap_ranges(&At(a, 0), &At(a, 0) + unknowns_ + 1, &At(b, 0));
    }
    void SwapColumns(size_t a, size_t b) {
        // Every row takes part, also those already reduced, or the finished part of the triangle
        // would no longer match the new column order.
        for (size_t row = 0; row < count_; ++row) std::swap(At(row, a), At(row, b));
    }

private:
    std::span<double> values_;
    size_t unknowns_, count_;
};

}  // namespace

// False for input that is not finite or when a pivot is too small; the solution is written only
// after all pivots have passed. With a limit of 0 or more, fewer equations than unknowns also give
// false, since a column without rows left has length 0.
bool SolveEquations(std::span<double> rows, size_t unknowns, std::span<double> solution, double rankLimit) {
    if (!std::all_of(rows.begin(), rows.end(), [](double value) { return std::isfinite(value); })) return false;
    Equations equations(rows, unknowns);

    // Columns of like size make the rank limit mean the same for all; powers of two do it without rounding.
    std::vector<int> exponents(unknowns);
    for (size_t column = 0; column < unknowns; ++column) {
        // A column of length 5 is 0.625 times 2 to the power 3, so it is divided by 8. Columns
        // other than zero end up with lengths from 0.5 to below 1; a zero column stays as it is.
        std::frexp(equations.Norm(column, 0), &exponents[column]);
        for (size_t row = 0; row < equations.Count(); ++row) {
            equations.At(row, column) = std::ldexp(equations.At(row, column), -exponents[column]);
        }
    }

    std::vector<size_t> order(unknowns);
    std::iota(order.begin(), order.end(), 0);
    double firstPivot = 0;
    for (size_t k = 0; k < unknowns; ++k) {
        size_t best = k;
        double pivot = 0;
        for (size_t column = k; column < unknowns; ++column) {
            // Lengths count only from row k down, since the rows above are finished.
            const double norm = equations.Norm(column, k);
            if (norm > pivot) {
                pivot = norm;
                best = column;
            }
        }
        if (k == 0) firstPivot = pivot;
        // Later pivots are measured against the first, the largest. The strict comparison refuses
        // a pivot of 0 even when the limit is 0.
        if (!(pivot > rankLimit * firstPivot)) return false;
        equations.SwapColumns(k, best);
        std::swap(order[k], order[best]);

        if (equations.Count() == unknowns) {
            // As many equations as unknowns: elimination rounds less, and small whole numbers often not at all.
            size_t largest = k;
            for (size_t row = k + 1; row < unknowns; ++row) {
                if (std::abs(equations.At(row, k)) > std::abs(equations.At(largest, k))) largest = row;
            }
            // The column has passed the pivot test, so its largest element is not 0 and can be
            // divided by.
            equations.SwapRows(k, largest);
            for (size_t row = k + 1; row < unknowns; ++row) {
                const double factor = equations.At(row, k) / equations.At(k, k);
                // The right side at index unknowns is reduced too. The factor must be taken before
                // this loop, which overwrites the element it comes from.
                for (size_t column = k; column <= unknowns; ++column) {
                    equations.At(row, column) -= factor * equations.At(k, column);
                }
            }
        } else {
            // A reflection turns the column into its first element.
            const double reflected = equations.At(k, k) > 0 ? -pivot : pivot;
            // The opposite sign makes this subtraction add magnitudes, so no digits cancel. For a
            // column (3, 4) the pivot is 5, reflected is -5, the vector becomes (8, 4) and scale
            // is 40, half its squared length. Reflecting (3, 4) with it gives (-5, 0).
            equations.At(k, k) -= reflected;
            const double scale = -reflected * equations.At(k, k);
            for (size_t column = k + 1; column <= unknowns; ++column) {
                double sum = 0;
                for (size_t row = k; row < equations.Count(); ++row) {
                    sum += equations.At(row, k) * equations.At(row, column);
                }
                // A second pass, because the sum needs the old values of the whole column.
                for (size_t row = k; row < equations.Count(); ++row) {
                    equations.At(row, column) -= sum / scale * equations.At(row, k);
                }
            }
            // Until here the column held the reflection vector. What remains of it below the
            // diagonal is not read again.
            equations.At(k, k) = reflected;
        }
    }
    // Position k belongs to the unknown order[k]. Going backwards, the unknowns of all later
    // columns are already known.
    for (size_t k = unknowns; k-- > 0;) {
        double value = equations.At(k, unknowns);
        for (size_t column = k + 1; column < unknowns; ++column) {
            value -= equations.At(k, column) * solution[order[column]];
        }
        solution[order[k]] = value / equations.At(k, k);
    }
    // A column divided by 8 made its unknown 8 times too large. The exponents follow the original
    // order, as the solution does.
    for (size_t i = 0; i < unknowns; ++i) solution[i] = std::ldexp(solution[i], -exponents[i]);
    return true;
}

}  // namespace detail

// a b - c d, with what rounding takes from the second product added again.
static double DifferenceOfProducts(double a, double b, double c, double d) {
    const double product = c * d;
    // The second fma is the product's own rounding error. It matters when both products are nearly
    // equal and their difference would otherwise be mostly rounding.
    return std::fma(a, b, -product) + std::fma(-c, d, product);
}

Matrix3 Adjugate(const Matrix3& m) {
    Matrix3 adjugate;
    for (size_t i = 0; i < 3; ++i) {
        const size_t nextI = (i + 1) % 3, lastI = (i + 2) % 3;
        for (size_t j = 0; j < 3; ++j) {
            const size_t nextJ = (j + 1) % 3, lastJ = (j + 2) % 3;
            // Counting the indices in a circle builds the sign of each cofactor in: for i = 0, j =
            // 1 it is m[1][2] m[2][0] - m[1][0] m[2][2]. Writing to [j][i] transposes.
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
        // The limit is for the squared length. If v is too nearly parallel to u, the axes are
        // tried; a unit vector close to the x axis is far from the y axis, so the last start is
        // long enough.
        if (Dot(candidate, candidate) > 0.1) break;
    }
    const double length = std::sqrt(Dot(candidate, candidate));
    return {candidate[0] / length, candidate[1] / length, candidate[2] / length};
}

}  // namespace

// On success m equals left, times the values on a diagonal, times right transposed. The values are
// not sorted: each belongs to the column of the same index in both matrices.
std::optional<SingularValues> Decompose(const Matrix3& m) {
    for (const auto& row : m) {
        if (!std::isfinite(row[0] + row[1] + row[2])) return std::nullopt;
    }
    // Rotations of two columns at a time make all of them orthogonal; their lengths are then the singular values. Both
    // matrices are held by columns here.
    Matrix3 columns = Transposed(m), right = kIdentity3;
    constexpr int kMostSweeps = 30;               // a handful is enough for every matrix
    bool turned = true;
    for (int sweep = 0; sweep < kMostSweeps && turned; ++sweep) {
        turned = false;
        for (const auto& [p, q] : {std::pair{0, 1}, std::pair{0, 2}, std::pair{1, 2}}) {
            const double pp = Dot(columns[p], columns[p]), qq = Dot(columns[q], columns[q]);
            const double pq = Dot(columns[p], columns[q]);
            // Relative to the lengths, so the scale of the matrix does not matter. A zero column
            // also stops here, which keeps pq from being 0 in the division below.
            if (std::abs(pq) <= 1e-15 * std::sqrt(pp * qq)) continue;
            turned = true;
            const double zeta = (qq - pp) / (2 * pq);
            // The smaller of two possible angles, at most 45 degrees. With q = 2p and p of length
            // 1, pp is 1, qq is 4 and pq is 2: zeta is 0.75, the tangent 0.5, and the new p
            // becomes zero.
            const double tangent = std::copysign(1, zeta) / (std::abs(zeta) + std::hypot(1, zeta));
            const double cosine = 1 / std::hypot(1, tangent), sine = cosine * tangent;
            // Turning both alike keeps columns equal to m times right.
            for (Matrix3* matrix : {&columns, &right}) {
                for (size_t i = 0; i < 3; ++i) {
                    const double inP = (*matrix)[p][i], inQ = (*matrix)[q][i];
                    (*matrix)[p][i] = cosine * inP - sine * inQ;
                    (*matrix)[q][i] = sine * inP + cosine * inQ;
                }
            }
        }
    }
    SingularValues result;
    std::array<size_t, 3> order{0, 1, 2};
    for (size_t i = 0; i < 3; ++i) result.values[i] = std::sqrt(Dot(columns[i], columns[i]));
    std::sort(order.begin(), order.end(), [&](size_t a, size_t b) { return result.values[a] > result.values[b]; });

    // A value of 0 leaves its column on the left open. It is chosen so that the whole mirrors nothing.
    Matrix3 left = right;
    const double negligible = 1e-15 * result.values[order[0]];
    for (size_t rank = 0; rank < 3; ++rank) {
        const size_t i = order[rank];
        // A zero matrix fails this even at rank 0; its left column then stays the unit vector
        // copied from right.
        if (result.values[i] > negligible) {
            for (size_t k = 0; k < 3; ++k) left[i][k] = columns[i][k] / result.values[i];
        } else if (rank == 1) {
            left[i] = Beside(left[order[0]], right[i]);
        } else if (rank == 2) {
            left[i] = Cross(left[order[0]], left[order[1]]);
            const Column opposite = Cross(right[order[0]], right[order[1]]);
            // Sorting can turn the right columns, taken in this order, into a left-handed set. The
            // left ones must then be left-handed too, so that left times right transposed has
            // determinant 1.
            if (Dot(opposite, right[i]) < 0) left[i] = {-left[i][0], -left[i][1], -left[i][2]};
        }
    }
    result.left = Transposed(left);
    result.right = Transposed(right);
    return result;
}

}  // namespace ZEPH
