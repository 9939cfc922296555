// Affine mappings of space as plain values.

#pragma once

#include <array>
#include <optional>
#include <span>

#include "math/base/Matrix.h"
#include "math/transforms/ControlPoints.h"

namespace ZEPH {

// Angles of turns about the axes, in radians, each counter-clockwise as seen from the positive end of its axis.
struct EulerAngles {
    double x, y, z;
};

// Points are rows that a matrix follows: p' = p linear + translation.
struct Affine3 {
    Matrix3 linear = kIdentity3;
    WKSPointZ translation{0, 0, 0};

    static constexpr Affine3 Move(const WKSPointZ& by) { return {kIdentity3, by}; }
    static constexpr Affine3 Scale(double x, double y, double z) {
        return {{{{x, 0, 0}, {0, y, 0}, {0, 0, z}}}, {0, 0, 0}};
    }
    static Affine3 Rotate(const EulerAngles& angles);              // about z, then y, then x
    static Affine3 Rotate(const WKSPointZ& axis, double radians);  // by the right hand; the axis has a length
    // `next` with another point taken as the origin.
    static constexpr Affine3 About(const WKSPointZ& origin, const Affine3& next) {
        return Move(-1 * origin).Then(next).Then(Move(origin));
    }

    constexpr WKSPointZ Map(const WKSPointZ& p) const {
        return {p.x * linear[0][0] + p.y * linear[1][0] + p.z * linear[2][0] + translation.x,
                p.x * linear[0][1] + p.y * linear[1][1] + p.z * linear[2][1] + translation.y,
                p.x * linear[0][2] + p.y * linear[1][2] + p.z * linear[2][2] + translation.z};
    }
    void Map(std::span<WKSPointZ> points) const {
        for (WKSPointZ& p : points) p = Map(p);
    }

    // This mapping first, then the other.
    constexpr Affine3 Then(const Affine3& next) const { return {linear * next.linear, next.Map(translation)}; }

    constexpr bool IsReversing() const { return Determinant(linear) < 0; }
    std::optional<Affine3> Inverse() const;  // none when the determinant is 0

    // Taken as a scale, then a rotation, then a move.
    EulerAngles Rotation() const;

    friend bool operator==(const Affine3&, const Affine3&) = default;
};

// By least squares over four pairs or more. Points in one plane fix a mapping too: square to the plane it then scales
// as in the direction where it scales most.
Fit<Affine3> FitAffine(std::span<const WKSPointZ> from, std::span<const WKSPointZ> to);

}  // namespace ZEPH
