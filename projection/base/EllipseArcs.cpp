// The series are Bessel's, as Karney gives them (Algorithms for geodesics, 2013).

#include "projection/base/EllipseArcs.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ZEPH::projection {

using std::numbers::pi;

double NearCircle::RadiusExcess(double e) {
    const double e2 = e * e;
    // Half the sum of the axes is the vertical one divided by 1 - e, and the mean radius is that
    // times 1 + e2 / 4 + .... The 1 is taken off beforehand, so a small excess keeps its digits.
    // For axes 1.1 and 0.9, e is 0.1 and the result about 0.1139.
    return (e + e2 * (1. / 4 + e2 * (1. / 64 + e2 / 256))) / (1 - e);
}

std::array<double, 6> NearCircle::MeanAngleSines(double e) {
    const double e2 = e * e, e3 = e * e2, e4 = e2 * e2, e5 = e2 * e3, e6 = e3 * e3;
    return {-e / 2 + e3 * 3 / 16 - e5 / 32,
            -e2 / 16 + e4 / 32 - e6 * 9 / 2048,
            -e3 / 48 + e5 * 3 / 256,
            -e4 * 5 / 512 + e6 * 3 / 512,
            -e5 * 7 / 1280,
            -e6 * 7 / 2048};
}

// The inverse of MeanAngleSines: coefficients of sin(2 k mean), up to the sixth power of e.
static std::array<double, 6> AngleSines(double e) {
    const double e2 = e * e, e3 = e * e2, e4 = e2 * e2, e5 = e2 * e3, e6 = e3 * e3;
    return {e / 2 - e3 * 9 / 32 + e5 * 205 / 1536,
            e2 * 5 / 16 - e4 * 37 / 96 + e6 * 1335 / 4096,
            e3 * 29 / 96 - e5 * 75 / 128,
            e4 * 539 / 1536 - e6 * 2391 / 2560,
            e5 * 3467 / 7680,
            e6 * 38081 / 61440};
}

NearCircle::NearCircle(double verticalAxis, double epsilon)
    : meanRadius_(verticalAxis + verticalAxis * RadiusExcess(epsilon)),
      toMean_(MeanAngleSines(epsilon)),
      fromMean_(AngleSines(epsilon)) {}

double NearCircle::MeanAngle(double angle) const { return angle + SineSum(toMean_, std::sin(angle), std::cos(angle)); }

double NearCircle::MeanAngle(double from, double difference) const {
    // Both ends add up to 2 from + difference. The waves are differences already, so no two mean
    // angles are subtracted, which at from = 1 and a difference of 1e-12 would leave some four
    // digits.
    const std::array<double, 6> waves =
        SineDifferences<6>(std::cos(2 * from + difference), std::sin(difference), std::cos(difference));
    double mean = difference;
    for (size_t k = 0; k < waves.size(); ++k) mean += toMean_[k] * waves[k];
    return mean;
}

double NearCircle::Angle(double mean) const { return mean + SineSum(fromMean_, std::sin(mean), std::cos(mean)); }

// Length reads both axes, so meanRadius_ has to stay behind them in the class, whose order decides
// which member is set first.
EllipseArcs::EllipseArcs(double horizontalAxis, double verticalAxis, double epsilon)
    : nearCircle_(std::abs(epsilon) < 0.005),
      series_(verticalAxis, epsilon),
      horizontalAxis_(horizontalAxis),
      verticalAxis_(verticalAxis),
      meanRadius_(nearCircle_ ? series_.MeanRadius() : Length(0, pi / 2) / (pi / 2)) {}

double EllipseArcs::Length(double from, double difference) const {
    const bool tall = verticalAxis_ > horizontalAxis_;
    const double longer = tall ? verticalAxis_ : horizontalAxis_, shorter = tall ? horizontalAxis_ : verticalAxis_;
    const double k2 = (longer - shorter) * (longer + shorter) / (longer * longer), k = std::sqrt(k2);

    // Elliptic integrals count from the end of the shorter axis.
    const double p = tall ? from : from - pi / 2, q = p + difference;
    if (std::abs(difference) > 0.1) return longer * (std::ellint_2(k, q) - std::ellint_2(k, p));

    // By their addition theorem, the difference of two is one over a small angle.
    const double sinP = std::sin(p), sinQ = std::sin(q), sinSum = std::sin(p + q);
    const double roots = std::sqrt(1 - k2 * sinP * sinP) + std::sqrt(1 - k2 * sinQ * sinQ);
    // sin(difference) is a factor of the whole, as the roots differ by k2 sin(difference) sinSum /
    // roots. That avoids subtracting nearly equal values when p and q are close.
    const double sine =
        std::sin(difference) * (roots + k2 * sinSum * sinSum / roots) / 2 / (1 - k2 * sinP * sinP * sinQ * sinQ);
    return longer * (std::ellint_2(k, std::asin(sine)) - k2 * sinP * sinQ * sine);
}

double EllipseArcs::MeanAngle(double from, double difference) const {
    return nearCircle_ ? series_.MeanAngle(from, difference) : Length(from, difference) / meanRadius_;
}

double EllipseArcs::Angle(double mean) const {
    if (nearCircle_) return series_.Angle(mean);
    double angle = mean;
    for (int step = 0; step < 20; ++step) {
        // Newton's method: the slope is how fast the mean angle grows with the angle.
        const double slope =
            std::hypot(horizontalAxis_ * std::sin(angle), verticalAxis_ * std::cos(angle)) / meanRadius_;
        const double correction = (mean - MeanAngle(angle)) / slope;
        angle += correction;
        // Written as a negation so that NaN ends the loop too, as does a correction of 0 at angle
        // 0.
        if (!(std::abs(correction) > 1e-15 * std::abs(angle))) break;
    }
    return angle;
}

}  // namespace ZEPH::projection
