/*
 * Builds, inverts, takes apart and fits affine mappings of space. Points are rows, multiplied by
 * the linear matrix and then moved, so a matrix row is the image of an axis. Scales and
 * MoveBeforeRotation both start from the angles that Rotation finds and take a mapping to scale
 * first, then turn, then move. FitAffine checks the counts, lets SolveAffine find the
 * least-squares mapping and hands it to CompleteFit.
 */
#include "transform/Affine3.h"

#include <algorithm>
#include <cmath>

namespace ZEPH {

// Turns about z first, then y, then x. With angles.z alone at 90 degrees the first row is 0, 1, 0:
// the x axis goes to the y axis.
Affine3 Affine3::Rotate(const EulerAngles& angles) {
    const double ca = std::cos(angles.x), sa = std::sin(angles.x);
    const double cb = std::cos(angles.y), sb = std::sin(angles.y);
    const double cc = std::cos(angles.z), sc = std::sin(angles.z);
    return {{{{cb * cc, sa * sb * cc + ca * sc, sa * sc - ca * sb * cc},
              {-cb * sc, ca * cc - sa * sb * sc, ca * sb * sc + sa * cc},
              {sb, -sa * cb, ca * cb}}}, {0, 0, 0}};
}

Affine3 Affine3::Rotate(const WKSPointZ& axis, double radians) {
    const WKSPointZ u = Unit(axis);
    const double c = std::cos(radians), s = std::sin(radians), t = 1 - c;
    return {{{{t * u.x * u.x + c, t * u.x * u.y + s * u.z, t * u.x * u.z - s * u.y},
              {t * u.x * u.y - s * u.z, t * u.y * u.y + c, t * u.y * u.z + s * u.x},
              {t * u.x * u.z + s * u.y, t * u.y * u.z - s * u.x, t * u.z * u.z + c}}}, {0, 0, 0}};
}

std::optional<Affine3> Affine3::Inverse() const {
    const double determinant = Determinant(linear);
    if (!(determinant != 0)) return std::nullopt;
    Affine3 inverse{Adjugate(linear), {0, 0, 0}};
    for (auto& row : inverse.linear) {
        for (double& element : row) element /= determinant;
    }
    // The translation is still zero here, so Map applies the inverted linear part alone.
    inverse.translation = -1 * inverse.Map(translation);
    return inverse;
}

// Row 2 gives x and y, row 0 gives z, and a positive scale of a row cancels in atan2. The sums for
// z undo the other two turns first, so z stays defined at y of 90 degrees, where m[0][0] is 0.
EulerAngles Affine3::Rotation() const {
    const auto& m = linear;
    const double x = std::atan2(-m[2][1], m[2][2]), cx = std::cos(x), sx = std::sin(x);
    const double y = std::atan2(m[2][0], std::hypot(m[2][1], m[2][2]));
    const double z = std::atan2(m[0][1] * cx + m[0][2] * sx,
                                m[0][0] * std::cos(y) + (m[0][1] * sx - m[0][2] * cx) * std::sin(y));
    return {x, y, z};
}

std::array<double, 3> Affine3::Scales() const {
    const Matrix3 rotation = Rotate(Rotation()).linear;
    std::array<double, 3> scales;
    for (size_t row = 0; row < 3; ++row) {
        // Divides by the largest element of a unit row, at least 0.577 in size. A mirrored mapping
        // gives a negative scale: the diagonal -1, 1, 1 reads as z of 180 degrees with scales 1,
        // -1, 1.
        size_t j = 0;
        for (size_t i = 1; i < 3; ++i) {
            if (std::abs(rotation[row][i]) > std::abs(rotation[row][j])) j = i;
        }
        scales[row] = linear[row][j] / rotation[row][j];
    }
    return scales;
}

WKSPointZ Affine3::MoveBeforeRotation() const {
    return Affine3{Transposed(Rotate(Rotation()).linear), {0, 0, 0}}.Map(translation);
}

// Fit

namespace {

WKSPointZ CenterOf(std::span<const WKSPointZ> points) {
    WKSPointZ sum{0, 0, 0};
    // Summing differences from the first point keeps digits that sums of large coordinates would
    // lose. The list must not be empty.
    for (const WKSPointZ& p : points) sum = sum + (p - points[0]);
    return points[0] + 1.0 / static_cast<double>(points.size()) * sum;
}

// left * diagonal(values) * transposed(right)
Matrix3 Compose(const Matrix3& left, const std::array<double, 3>& values, const Matrix3& right) {
    return left * Affine3::Scale(values[0], values[1], values[2]).linear * Transposed(right);
}

std::optional<Affine3> SolveAffine(std::span<const WKSPointZ> from, std::span<const WKSPointZ> to) {
    const WKSPointZ centerFrom = CenterOf(from), centerTo = CenterOf(to);
    Matrix3 spread{}, common{};
    double squaresTo = 0;
    for (size_t i = 0; i < from.size(); ++i) {
        const WKSPointZ d = from[i] - centerFrom, e = to[i] - centerTo;
        const double dv[] = {d.x, d.y, d.z}, ev[] = {e.x, e.y, e.z};
        for (size_t j = 0; j < 3; ++j) {
            for (size_t k = 0; k < 3; ++k) {
                spread[j][k] += dv[j] * dv[k];
                common[j][k] += dv[j] * ev[k];
            }
        }
        squaresTo += SquaredLength(e);
    }
    const double count = static_cast<double>(from.size());
    const auto rms = [&](const Matrix3& linear) {
        double squares = 0;
        for (size_t i = 0; i < from.size(); ++i) {
            squares += SquaredDistance(Affine3{linear, {0, 0, 0}}.Map(from[i] - centerFrom), to[i] - centerTo);
        }
        return std::sqrt(squares / count);
    };

    // The inverse of the spread, as far as the points have one: nothing is known of directions in which they are flat.
    const auto axes = Decompose(spread);
    if (!axes) return std::nullopt;
    std::array<double, 3> inverted = axes->values;
    const double widest = *std::max_element(inverted.begin(), inverted.end());
    // These values are squared lengths, so the limit is 1e-5 in length: points 1000 across and
    // less than about 0.01 thick count as flat. Zero leaves that direction out instead of blowing
    // up its noise.
    for (double& value : inverted) value = value > 1e-10 * widest ? 1 / value : 0;
    Matrix3 linear = Compose(axes->right, inverted, axes->right) * common;

    if (std::abs(Determinant(linear)) <= 1e-12) {
        auto parts = Decompose(linear);
        if (!parts) return std::nullopt;
        const double greatest = *std::max_element(parts->values.begin(), parts->values.end());
        // A flat set leaves a stretch near zero and so no inverse. It takes the greatest one
        // instead: 1, 1, 0 becomes 1, 1, 1.
        for (double& value : parts->values) value = value < 1e-7 * greatest ? greatest : value;
        const Matrix3 repaired = Compose(parts->left, parts->values, parts->right);
        const double allowed = 1.5 * rms(linear) +
                               1e-10 * (Length(centerFrom) + Length(centerTo) + std::sqrt(squaresTo / count));
        // Flat source points hardly move under the new stretch and pass. Where only the targets
        // are flat, it pushes points off them and the fit is refused. The negated test refuses
        // NaN, too.
        if (!(rms(repaired) <= allowed)) return std::nullopt;
        linear = repaired;
    }
    return Affine3::Move(-1 * centerFrom).Then({linear, centerTo});
}

}  // namespace

Fit<Affine3> FitAffine(std::span<const WKSPointZ> from, std::span<const WKSPointZ> to) {
    if (from.size() < 4 || to.size() < from.size()) return {FitStatus::TooFewPoints};
    const std::optional<Affine3> forward = SolveAffine(from, to);
    if (!forward) return {FitStatus::Degenerate};
    return CompleteFit(*forward, from, to.first(from.size()));
}

}  // namespace ZEPH
