// Affine mappings of the plane as plain values.

#pragma once

#include <optional>
#include <span>

#include "math/base/Envelopes.h"
#include "math/transforms/ControlPoints.h"

namespace ZEPH {

// Points are rows that a matrix follows: x' = x m00 + y m10 + m20 and y' = x m01 + y m11 + m21.
struct Affine2 {
    double m00 = 1, m01 = 0;
    double m10 = 0, m11 = 1;
    double m20 = 0, m21 = 0;

    static constexpr Affine2 Move(double dx, double dy) { return {1, 0, 0, 1, dx, dy}; }
    static constexpr Affine2 Scale(double x, double y) { return {x, 0, 0, y, 0, 0}; }
    static Affine2 Rotate(double radians);                             // counter-clockwise about the origin
    static Affine2 Reflect(const WKSPoint& onLine, double lineAngle);  // across a line
    // `next` with another point taken as the origin.
    static constexpr Affine2 About(const WKSPoint& origin, const Affine2& next) {
        return Move(-origin.x, -origin.y).Then(next).Then(Move(origin.x, origin.y));
    }

    constexpr WKSPoint Map(const WKSPoint& p) const {
        return {p.x * m00 + p.y * m10 + m20, p.x * m01 + p.y * m11 + m21};
    }
    void Map(std::span<WKSPoint> points) const {
        for (WKSPoint& p : points) p = Map(p);
    }

    // This mapping first, then the other.
    constexpr Affine2 Then(const Affine2& next) const {
        return {m00 * next.m00 + m01 * next.m10,
                m00 * next.m01 + m01 * next.m11,
                m10 * next.m00 + m11 * next.m10,
                m10 * next.m01 + m11 * next.m11,
                m20 * next.m00 + m21 * next.m10 + next.m20,
                m20 * next.m01 + m21 * next.m11 + next.m21};
    }

    constexpr double Determinant() const { return m00 * m11 - m01 * m10; }
    constexpr bool IsReversing() const { return Determinant() < 0; }  // clockwise becomes counter-clockwise
    std::optional<Affine2> Inverse() const;                           // none when the determinant is 0

    // The point that stays where it is; none for moves.
    std::optional<WKSPoint> FixedPoint() const;

    // Taken as a scale, then a rotation, then a move. Both scales and the rotation are what they were made of, as long
    // as the skew is 0.
    double Rotation() const;
    double Skew() const;  // in (-pi/2, pi/2]
    double XScale() const;
    double YScale() const;  // negative in a reversing mapping

    friend bool operator==(const Affine2&, const Affine2&) = default;
};

// Puts one rectangle onto another.
struct EnvelopeMapping {
    bool keepsSourceOrigin = false;  // only moves by the target's lower left corner
    bool isUniform = false;          // the same scale in both directions, so that all of the source fits in
    bool mirrorsY = false;           // upside down, and higher than the target by the target's yMin
};
Affine2 MapEnvelope(const WKSEnvelope& source, const WKSEnvelope& target, const EnvelopeMapping& mapping = {});

// By least squares. An affine mapping takes three pairs, a similarity (one scale, a rotation and a move) two. With
// just as many, the points must be met; more may miss them.
Fit<Affine2> FitAffine(std::span<const WKSPoint> from, std::span<const WKSPoint> to);
Fit<Affine2> FitSimilarity(std::span<const WKSPoint> from, std::span<const WKSPoint> to);

}  // namespace ZEPH
