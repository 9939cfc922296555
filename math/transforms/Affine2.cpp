#include "math/transforms/Affine2.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "math/base/Matrix.h"
#include "math/base/Numbers.h"

namespace ZEPH {

// By quarter turns, whole numbers stay whole ones: the nearest number to such an angle has a cosine or a sine that is almost 0.
Affine2 Affine2::Rotate(double radians) {
    constexpr double kRounding = 4e-16;
    double c = std::cos(radians), s = std::sin(radians);
    if (std::abs(c) < kRounding) c = 0;
    if (std::abs(s) < kRounding) s = 0;
    return {c, s, -s, c, 0, 0};
}

Affine2 Affine2::Reflect(const WKSPoint& onLine, double lineAngle) {
    return About(onLine, Rotate(-lineAngle).Then(Scale(1, -1)).Then(Rotate(lineAngle)));
}

std::optional<Affine2> Affine2::Inverse() const {
    const double determinant = Determinant();
    if (!(determinant != 0)) return std::nullopt;
    Affine2 inverse{m11 / determinant, -m01 / determinant, -m10 / determinant, m00 / determinant, 0, 0};
    inverse.m20 = -(inverse.m00 * m20 + inverse.m10 * m21);
    inverse.m21 = -(inverse.m01 * m20 + inverse.m11 * m21);
    return inverse;
}

std::optional<WKSPoint> Affine2::FixedPoint() const {
    const double determinant = (m00 - 1) * (m11 - 1) - m10 * m01;
    if (determinant == 0) return std::nullopt;
    return WKSPoint{(m21 * m10 - (m11 - 1) * m20) / determinant, (m20 * m01 - (m00 - 1) * m21) / determinant};
}

double Affine2::Rotation() const { return std::atan2(m01, m00); }

double Affine2::Skew() const { return WrapAngle(std::atan2(m10, m11) + Rotation(), std::numbers::pi); }

double Affine2::XScale() const { return std::hypot(m00, m01); }

double Affine2::YScale() const {
    // The part of the second axis at right angles to the first.
    const double rotation = Rotation();
    return m11 * std::cos(rotation) - m10 * std::sin(rotation);
}

Affine2 MapEnvelope(const WKSEnvelope& source, const WKSEnvelope& target, const EnvelopeMapping& mapping) {
    double x = Width(target) / Width(source), y = Height(target) / Height(source);
    if (mapping.isUniform) {
        const bool isTaller = Height(source) / Width(source) > Height(target) / Width(target);
        x = y = isTaller ? y : x;
    }
    Affine2 result = mapping.keepsSourceOrigin ? Affine2{} : Affine2::Move(-source.xMin, -source.yMin);
    result = result.Then(Affine2::Scale(x, y));
    if (mapping.mirrorsY) result = result.Then(Affine2::Scale(1, -1)).Then(Affine2::Move(0, target.yMax));
    return result.Then(Affine2::Move(target.xMin, target.yMin));
}

// Fits

namespace {

// The first point when nothing is to be balanced, which keeps whole numbers whole; else the centre of gravity.
WKSPoint OriginOf(std::span<const WKSPoint> points, bool isDetermined) {
    if (isDetermined) return points[0];
    WKSPoint sum{0, 0};
    for (const WKSPoint& p : points) sum = sum + (p - points[0]);
    return points[0] + 1.0 / static_cast<double>(points.size()) * sum;
}

// Lets a mapping that holds between two origins hold between the planes themselves.
Affine2 Between(const WKSPoint& originFrom, Affine2 linear, const WKSPoint& originTo) {
    linear.m20 = originTo.x - (originFrom.x * linear.m00 + originFrom.y * linear.m10);
    linear.m21 = originTo.y - (originFrom.x * linear.m01 + originFrom.y * linear.m11);
    return linear;
}

std::optional<Affine2> SolveAffine(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    const bool isDetermined = from.size() == 3;
    const WKSPoint originFrom = OriginOf(from, isDetermined), originTo = OriginOf(to, isDetermined);
    std::vector<std::array<double, 3>> forX, forY;
    for (size_t i = isDetermined ? 1 : 0; i < from.size(); ++i) {
        const WKSPoint a = from[i] - originFrom, b = to[i] - originTo;
        forX.push_back({a.x, a.y, b.x});
        forY.push_back({a.x, a.y, b.y});
    }
    // Points that lie in a row within what their coordinates can tell do not fix a mapping.
    const WKSEnvelope extent = EnvelopeOf(from);
    const double rankLimit = FitTolerance(from) / MaxDimension(extent);
    const auto x = LeastSquares<2>(forX, rankLimit), y = LeastSquares<2>(forY, rankLimit);
    if (!x || !y) return std::nullopt;
    return Between(originFrom, {(*x)[0], (*y)[0], (*x)[1], (*y)[1], 0, 0}, originTo);
}

std::optional<Affine2> SolveSimilarity(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    const bool isDetermined = from.size() == 2;
    const WKSPoint originFrom = OriginOf(from, isDetermined), originTo = OriginOf(to, isDetermined);
    double along = 0, across = 0, squares = 0;
    for (size_t i = 0; i < from.size(); ++i) {
        const WKSPoint a = from[i] - originFrom, b = to[i] - originTo;
        along += Dot(a, b);
        across += Cross(a, b);
        squares += SquaredLength(a);
    }
    if (squares == 0) return std::nullopt;
    const double cosine = along / squares, sine = across / squares;  // times the scale
    return Between(originFrom, {cosine, sine, -sine, cosine, 0, 0}, originTo);
}

template <class Solve>
Fit<Affine2> FitWith(Solve&& solve, size_t needed, std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    if (const FitStatus status = CheckPairs(needed, from, to); status != FitStatus::Good) return {status};
    std::optional<Affine2> forward = solve(from, to);
    if (!forward) return {FitStatus::Degenerate};
    // A plain scale is exact. It is asked for last, since points in a row have one too, and fix no second axis.
    if (const auto scale = ControlPointScale(from, to)) {
        forward = Between(from[0], Affine2::Scale(*scale, *scale), to[0]);
    }
    if (from.size() > needed) return CompleteFit(*forward, from, to);
    return CompleteFit(*forward, from, to, ImageTolerance(to, from), ImageTolerance(from, to));
}

}  // namespace

Fit<Affine2> FitAffine(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    return FitWith(SolveAffine, 3, from, to);
}

Fit<Affine2> FitSimilarity(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    return FitWith(SolveSimilarity, 2, from, to);
}

}  // namespace ZEPH
