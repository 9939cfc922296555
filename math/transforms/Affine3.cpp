/*
 * Makes rotations, inverts mappings, reads the angles back out of a matrix and fits an affine
 * mapping of space to control points. The fit sees both sets from their centres, so that only a
 * linear part has to be solved. SolveLinear finds it by least squares and hands a flat result to
 * Unflattened, since a mapping without an inverse is no fit. FitAffine then puts the centres back
 * and lets CompleteFit measure the errors.
 */
#include "math/transforms/Affine3.h"

#include <algorithm>
#include <cmath>

namespace ZEPH {

Affine3 Affine3::Rotate(const EulerAngles& angles) {
    const double ca = std::cos(angles.x), sa = std::sin(angles.x);
    const double cb = std::cos(angles.y), sb = std::sin(angles.y);
    const double cc = std::cos(angles.z), sc = std::sin(angles.z);
    return {{{{cb * cc, sa * sb * cc + ca * sc, sa * sc - ca * sb * cc},
              {-cb * sc, ca * cc - sa * sb * sc, ca * sb * sc + sa * cc},
              {sb, -sa * cb, ca * cb}}},
            {0, 0, 0}};
}

Affine3 Affine3::Rotate(const WKSPointZ& axis, double radians) {
    const WKSPointZ u = Unit(axis);
    const double c = std::cos(radians), s = std::sin(radians), t = 1 - c;
    // With the axis (0, 0, 1) the first row is (c, s, 0), so a quarter turn takes x to y; the last
    // row stays (0, 0, 1).
    return {{{{t * u.x * u.x + c, t * u.x * u.y + s * u.z, t * u.x * u.z - s * u.y},
              {t * u.x * u.y - s * u.z, t * u.y * u.y + c, t * u.y * u.z + s * u.x},
              {t * u.x * u.z + s * u.y, t * u.y * u.z - s * u.x, t * u.z * u.z + c}}},
            {0, 0, 0}};
}

std::optional<Affine3> Affine3::Inverse() const {
    const double determinant = Determinant(linear);
    if (!(determinant != 0)) return std::nullopt;
    Affine3 inverse{Adjugate(linear), {0, 0, 0}};
    for (auto& row : inverse.linear) {
        for (double& element : row) element /= determinant;
    }
    // Map runs while the translation is still 0, and after the division above. A scale of 2 with a
    // move by 6 becomes a scale of 0.5 with a move by -3.
    inverse.translation = -1 * inverse.Map(translation);
    return inverse;
}

EulerAngles Affine3::Rotation() const {
    const auto& m = linear;
    // The last row is (sin y, -sin x cos y, cos x cos y) times the z scale, and a positive factor
    // does not change what atan2 gives. The first row, with the turns about x and y undone, then
    // yields z.
    const double x = std::atan2(-m[2][1], m[2][2]), cx = std::cos(x), sx = std::sin(x);
    const double y = std::atan2(m[2][0], std::hypot(m[2][1], m[2][2]));
    const double z =
        std::atan2(m[0][1] * cx + m[0][2] * sx, m[0][0] * std::cos(y) + (m[0][1] * sx - m[0][2] * cx) * std::sin(y));
    return {x, y, z};
}

// Fit

namespace {

WKSPointZ CenterOf(std::span<const WKSPointZ> points) {
    WKSPointZ sum{0, 0, 0};
    // Summing differences from the first point keeps digits that large coordinates would lose.
    // There has to be at least one point.
    for (const WKSPointZ& p : points) sum = sum + (p - points[0]);
    return points[0] + 1.0 / static_cast<double>(points.size()) * sum;
}

// left * diagonal(values) * transposed(right)
Matrix3 Compose(const Matrix3& left, const std::array<double, 3>& values, const Matrix3& right) {
    return left * Affine3::Scale(values[0], values[1], values[2]).linear * Transposed(right);
}

// Control points as seen from the centres of their two sets, between which the mapping is a linear one.
struct CenteredPairs {
    std::span<const WKSPointZ> from, to;
    // The centres are computed from `from` and `to`, so they have to be declared after them.
    WKSPointZ centerFrom = CenterOf(from), centerTo = CenterOf(to);

    WKSPointZ From(size_t i) const { return from[i] - centerFrom; }
    WKSPointZ To(size_t i) const { return to[i] - centerTo; }

    double RmsError(const Matrix3& linear) const {
        double squares = 0;
        for (size_t i = 0; i < from.size(); ++i) squares += SquaredDistance(Affine3{linear}.Map(From(i)), To(i));
        return std::sqrt(squares / static_cast<double>(from.size()));
    }
};

void AddProducts(Matrix3& sums, const WKSPointZ& a, const WKSPointZ& b) {
    const double left[] = {a.x, a.y, a.z}, right[] = {b.x, b.y, b.z};
    for (size_t j = 0; j < 3; ++j) {
        for (size_t k = 0; k < 3; ++k) sums[j][k] += left[j] * right[k];
    }
}

// Directions that the mapping flattens get its greatest scale. Nothing if the points fit clearly worse then.
std::optional<Matrix3> Unflattened(const Matrix3& linear, const CenteredPairs& pairs) {
    auto parts = Decompose(linear);
    if (!parts) return std::nullopt;
    const double greatest = std::ranges::max(parts->values);
    // Values of 2, 1 and 0 become 2, 1 and 2.
    for (double& value : parts->values) value = value < 1e-7 * greatest ? greatest : value;
    const Matrix3 repaired = Compose(parts->left, parts->values, parts->right);

    const double spread = pairs.RmsError(Matrix3{});
    const double rounding = 1e-10 * (Length(pairs.centerFrom) + Length(pairs.centerTo) + spread);
    // Sources in one plane have no part in the replaced direction, so their error stays the same.
    // Sources with depth whose targets are flat get pushed off them and fail here. The rounding
    // term lets through fits whose own error is about 0.
    if (!(pairs.RmsError(repaired) <= 1.5 * pairs.RmsError(linear) + rounding)) return std::nullopt;
    return repaired;
}

std::optional<Matrix3> SolveLinear(const CenteredPairs& pairs) {
    Matrix3 spread{}, common{};
    for (size_t i = 0; i < pairs.from.size(); ++i) {
        AddProducts(spread, pairs.From(i), pairs.From(i));
        AddProducts(common, pairs.From(i), pairs.To(i));
    }

    // The inverse of the spread, as far as the points have one: nothing is known of directions in which they are flat.
    const auto axes = Decompose(spread);
    if (!axes) return std::nullopt;
    std::array<double, 3> inverted = axes->values;
    const double widest = std::ranges::max(inverted);
    // The spread holds squares, so 1e-10 here means a thickness of 1e-5 of the greatest extent.
    // Values of 4, 1 and 0 become 0.25, 1 and 0.
    for (double& value : inverted) value = value > 1e-10 * widest ? 1 / value : 0;
    const Matrix3 linear = Compose(axes->right, inverted, axes->right) * common;

    // At a large scale rounding alone gives a flat mapping a determinant.
    const bool isFlat = std::ranges::min(inverted) == 0 || std::abs(Determinant(linear)) <= 1e-12;
    // An even scale of 1e-5 has a determinant of 1e-15 and goes this way too, but its three values
    // are alike, so none is replaced.
    return isFlat ? Unflattened(linear, pairs) : linear;
}

}  // namespace

Fit<Affine3> FitAffine(std::span<const WKSPointZ> from, std::span<const WKSPointZ> to) {
    if (const FitStatus status = CheckPairs(4, from, to); status != FitStatus::Good) return {status};
    const CenteredPairs pairs{from, to};
    const std::optional<Matrix3> linear = SolveLinear(pairs);
    if (!linear) return {FitStatus::Degenerate};
    return CompleteFit(Affine3::Move(-1 * pairs.centerFrom).Then({*linear, pairs.centerTo}), from, to);
}

}  // namespace ZEPH
