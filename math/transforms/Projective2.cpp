/*
 * Composes and inverts projective mappings of the plane and fits them to four or more control
 * points. FitProjective leaves pairs that differ by a plain scale to the affine fit and gives the
 * others to Solve. Solve balances both sets, solves linear equations for a first answer, and
 * either checks it strictly (four pairs) or improves it in a few rounds (more pairs). The
 * balancing is undone before CompleteFit measures the errors in the original coordinates.
 */
#include "math/transforms/Projective2.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "math/base/Envelopes.h"
#include "math/base/Matrix.h"
#include "math/transforms/Affine2.h"

namespace ZEPH {

// Matrices for columns (x, y, 1) that follow the matrix.
static Matrix3 ToMatrix(const Projective2& p) { return {{{p.a, p.b, p.c}, {p.d, p.e, p.f}, {p.g, p.h, p.i}}}; }

static Projective2 FromMatrix(const Matrix3& m) {
    // A common factor does not change a projective mapping, so the last element is made 1 where it
    // is not 0.
    const double scale = m[2][2] == 0 ? 1 : m[2][2];
    return {m[0][0] / scale, m[0][1] / scale, m[0][2] / scale, m[1][0] / scale, m[1][1] / scale,
            m[1][2] / scale, m[2][0] / scale, m[2][1] / scale, m[2][2] / scale, 0};
}

// Points are columns here, so the mapping that comes second stands on the left.
Projective2 Projective2::Then(const Projective2& next) const { return FromMatrix(ToMatrix(next) * ToMatrix(*this)); }

std::optional<Projective2> Projective2::Inverse() const {
    const Matrix3 matrix = ToMatrix(*this);
    if (!(Determinant(matrix) != 0)) return std::nullopt;
    // The adjugate is the inverse times the determinant, a common factor that needs no division.
    return FromMatrix(Adjugate(matrix));
}

// Fit

namespace {

using Coefficients = std::array<double, 8>;

// With the last element fixed at 1, the origin cannot go to infinity. After Balance the origin is
// the first control point.
Projective2 FromCoefficients(const Coefficients& p) { return {p[0], p[1], p[2], p[3], p[4], p[5], p[6], p[7], 1, 0}; }

// Moves the points' first one to the origin and scales them to about 1, where the equations are well balanced.
Projective2 Balance(std::vector<WKSPoint>& points) {
    const WKSEnvelope extent = EnvelopeOf(points);
    const double scale = 1 / MaxDimension(extent);
    const Projective2 balance{scale, 0, -scale * points[0].x, 0, scale, -scale * points[0].y, 0, 0, 1, 0};
    // The origin is a copy, since the loop overwrites points[0] first. Points (100, 200) and (300,
    // 200) with a greatest extent of 200 become (0, 0) and (1, 0).
    for (const WKSPoint origin = points[0]; WKSPoint & p : points) p = scale * (p - origin);
    return balance;
}

double SumOfSquares(const Projective2& mapping, std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    double sum = 0;
    for (size_t i = 0; i < from.size(); ++i) sum += SquaredDistance(mapping.Map(from[i]), to[i]);
    return sum;
}

// Solves for the error in w times the distance, which is linear.
std::optional<Coefficients> SolveLinear(std::span<const WKSPoint> from, std::span<const WKSPoint> to,
                                        double rankLimit) {
    std::vector<std::array<double, 9>> equations;
    for (size_t i = 0; i < from.size(); ++i) {
        const auto [x, y] = from[i];
        const auto [X, Y] = to[i];
        // X = (ax + by + c) / (gx + hy + 1), multiplied out. The pair (1, 2) to (3, 4) gives 1, 2,
        // 1, 0, 0, 0, -3, -6 and 3 on the right.
        equations.push_back({x, y, 1, 0, 0, 0, -x * X, -y * X, X});
        equations.push_back({0, 0, 0, x, y, 1, -x * Y, -y * Y, Y});
    }
    return LeastSquares<8>(equations, rankLimit);
}

// One step towards the least distances themselves.
std::optional<Coefficients> Improve(const Coefficients& p, std::span<const WKSPoint> from,
                                    std::span<const WKSPoint> to) {
    std::vector<std::array<double, 9>> equations;
    const Projective2 mapping = FromCoefficients(p);
    for (size_t i = 0; i < from.size(); ++i) {
        const auto [x, y] = from[i];
        const double w = mapping.g * x + mapping.h * y + 1;
        const WKSPoint image = mapping.Map(from[i]), miss = to[i] - image;
        // Each column tells how the image moves with one coefficient, and the last is the miss
        // that the step should close.
        equations.push_back({x / w, y / w, 1 / w, 0, 0, 0, -image.x * x / w, -image.x * y / w, miss.x});
        equations.push_back({0, 0, 0, x / w, y / w, 1 / w, -image.y * x / w, -image.y * y / w, miss.y});
    }
    const auto step = LeastSquares<8>(equations);
    if (!step) return std::nullopt;
    Coefficients improved = p;
    for (size_t i = 0; i < 8; ++i) improved[i] += (*step)[i];
    return improved;
}

std::optional<Projective2> Solve(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    std::vector<WKSPoint> balancedFrom(from.begin(), from.end()), balancedTo(to.begin(), to.end());
    // Taken from the original points, as the balanced ones no longer show how large the
    // coordinates were.
    const double rankLimit = FitTolerance(from) / MaxDimension(EnvelopeOf(from));
    const Projective2 balanceFrom = Balance(balancedFrom), balanceTo = Balance(balancedTo);
    std::optional<Coefficients> best = SolveLinear(balancedFrom, balancedTo, rankLimit);
    const std::optional<Projective2> back = balanceTo.Inverse();
    if (!best || !back) return std::nullopt;

    if (from.size() == 4) {
        // Four pairs are met exactly, or not at all. In large coordinates no eight numbers would show that.
        const double miss = std::sqrt(SumOfSquares(FromCoefficients(*best), balancedFrom, balancedTo) / 4);
        // balanceTo.a is the scale of the balanced targets and brings the tolerance into their
        // units: 2e-8 at an extent of 100 becomes 2e-10.
        if (!(miss <= ImageTolerance(from, to) * balanceTo.a)) return std::nullopt;
    } else {
        double least = SumOfSquares(FromCoefficients(*best), balancedFrom, balancedTo);
        for (int round = 0; round < 5; ++round) {
            const auto improved = Improve(*best, balancedFrom, balancedTo);
            if (!improved) break;
            const double sum = SumOfSquares(FromCoefficients(*improved), balancedFrom, balancedTo);
            // A step that does not lower the sum is dropped, and the best answer so far stays.
            if (!(sum < least)) break;
            const bool isSettled = least - sum <= 0.002 * sum;  // a thousandth of the mean distance
            best = improved;
            least = sum;
            if (isSettled) break;
        }
    }
    return balanceFrom.Then(FromCoefficients(*best)).Then(*back);
}

}  // namespace

Fit<Projective2> FitProjective(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    if (const FitStatus status = CheckPairs(4, from, to); status != FitStatus::Good) return {status};
    std::optional<Projective2> forward;
    if (ControlPointScale(from, to)) {
        const Fit<Affine2> scaled = FitAffine(from, to);
        if (scaled.status != FitStatus::Good) return {scaled.status};
        const Affine2& m = scaled.forward;
        // Affine2 keeps its coefficients for row points, so they are taken column by column: x' =
        // x m00 + y m10 + m20.
        forward = Projective2{m.m00, m.m10, m.m20, m.m01, m.m11, m.m21, 0, 0, 1, 0};
    } else {
        forward = Solve(from, to);
    }
    if (!forward) return {FitStatus::Degenerate};
    const WKSEnvelope extent = EnvelopeOf(from);
    // Set last, because the results of Then end in a 0 for it.
    forward->horizonTolerance = (Width(extent) + Height(extent)) * 1e-10;
    return CompleteFit(*forward, from, to);
}

}  // namespace ZEPH
