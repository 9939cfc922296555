// The length of a Bezier curve, and the point at a length.
//
// Taken as a complex number, the velocity is a quadratic polynomial a (t - r1) (t - r2), and the speed the product of
// the distances from its roots. They tell how well a piece can be integrated at once: 16 points give all digits as long
// as both roots keep away from it.

#include "math/curves/BezierCore.h"
#include "math/base/NumericSolvers.h"

namespace ZEPH {

namespace {

class Speed {
public:
    explicit Speed(const BezierCore& curve)
        : c0_(3 * (curve.fromControl - curve.from)),
          c1_(3 * (curve.toControl - curve.fromControl)),
          c2_(3 * (curve.to - curve.toControl)) {
        const WKSPoint a = c0_ - 2 * c1_ + c2_, b = c1_ - c0_;
        // a t^2 + 2 b t + c0; the root that does not cancel gives the other one.
        const WKSPoint discriminant = Times(b, b) - Times(a, c0_);
        WKSPoint root = SquareRoot(discriminant);
        if (Dot(root, b) < 0) root = -1 * root;
        const WKSPoint sum = -1 * (b + root);
        roots_[0] = Quotient(sum, a);
        roots_[1] = Quotient(c0_, sum);
    }

    double At(double t) const {
        const double s = 1 - t;
        return ZEPH::Length(s * s * c0_ + 2 * s * t * c1_ + t * t * c2_);
    }

    double Integral(double start, double end) const {
        const double width = end - start;
        for (const WKSPoint& root : roots_) {
            // At a root on the way, the curve turns round on the spot: the speed has a kink, or nearly so.
            if (std::abs(root.y) < 1e-9) {
                if (root.x - start > 1e-9 * width && end - root.x > 1e-9 * width) {
                    return Integral(start, root.x) + Integral(root.x, end);
                }
            } else if (Distance(root, {start, 0}) + Distance(root, {end, 0}) < 1.75 * width && width > 1e-9) {
                const double middle = (start + end) / 2;
                return Integral(start, middle) + Integral(middle, end);
            }
        }
        return Sum(start, end);
    }

private:
    static WKSPoint Times(const WKSPoint& a, const WKSPoint& b) {
        return {a.x * b.x - a.y * b.y, a.x * b.y + a.y * b.x};
    }
    static WKSPoint Quotient(const WKSPoint& a, const WKSPoint& b) {
        const double squared = SquaredLength(b);
        return {Dot(a, b) / squared, Cross(b, a) / squared};
    }
    static WKSPoint SquareRoot(const WKSPoint& z) {
        const double length = ZEPH::Length(z), larger = std::sqrt((length + std::abs(z.x)) / 2);
        const double smaller = larger == 0 ? 0 : std::abs(z.y) / (2 * larger);
        return z.x >= 0 ? WKSPoint{larger, std::copysign(smaller, z.y)} : WKSPoint{smaller, std::copysign(larger, z.y)};
    }

    // Gauss and Legendre's rule.
    double Sum(double start, double end) const {
        static constexpr struct {
            double position, weight;
        } kRule[] = {
            {0.09501250983763744, 0.18945061045506850}, {0.28160355077925891, 0.18260341504492359},
            {0.45801677765722739, 0.16915651939500254}, {0.61787624440264375, 0.14959598881657673},
            {0.75540440835500303, 0.12462897125553387}, {0.86563120238783174, 0.09515851168249278},
            {0.94457502307323258, 0.06225352393864789}, {0.98940093499164993, 0.02715245941175409},
        };
        const double middle = (start + end) / 2, half = (end - start) / 2;
        double sum = 0;
        for (const auto& [position, weight] : kRule) {
            sum += weight * (At(middle - half * position) + At(middle + half * position));
        }
        return half * sum;
    }

    WKSPoint c0_, c1_, c2_;
    WKSPoint roots_[2];
};

}  // namespace

double BezierCore::Length() const { return Speed(*this).Integral(0, 1); }

double BezierCore::Length(double start, double end) const {
    return start <= end ? Speed(*this).Integral(start, end) : -Speed(*this).Integral(end, start);
}

double BezierCore::ParameterAt(double ratio) const {
    if (ratio <= 0) return 0;
    if (ratio >= 1) return 1;
    if (!HasValue(ratio)) return kNoValue;
    const Speed speed(*this);
    const double target = ratio * speed.Integral(0, 1);
    if (!(target > 0)) return ratio;
    const auto beyondTarget = [&](double t) { return ValueAndSlope{speed.Integral(0, t) - target, speed.At(t)}; };
    return SolveBracketed(0, 1, true, beyondTarget, ratio);
}

double BezierCore::RatioAt(double parameter) const {
    if (!(parameter > 0 && parameter < 1)) return parameter;
    const Speed speed(*this);
    const double whole = speed.Integral(0, 1);
    return whole > 0 ? speed.Integral(0, parameter) / whole : parameter;
}

}  // namespace ZEPH
