#include "projection/base/Latitudes.h"

#include <cmath>
#include <utility>

namespace ZEPH::projection {

namespace {

constexpr int kTerms = SineSeries::kTerms;
constexpr int kSamples = 12;  // of a quarter turn: harmonic 16 is the first to be taken for one of the 8

// The coefficients in both directions are mean values over a quarter turn. For the way back, the mean
// over the auxiliary latitude becomes one over the geographic latitude, so nothing has to be inverted.
// `difference` gives auxiliary minus geographic latitude.
template <class Difference>
AuxiliaryLatitude Fit(const Difference& difference) {
    double from[kTerms] = {}, to[kTerms] = {};
    for (int i = 0; i < kSamples; ++i) {
        const double latitude = (i + 0.5) / kSamples * kHalfPi;
        const double d = difference(latitude);
        // Sines and cosines of the multiples, each from the two before it
        const double c = std::cos(2 * latitude), other = std::cos(2 * (latitude + d));
        double sine = std::sin(2 * latitude), lastSine = 0, cosine = other, lastCosine = 1;
        for (int k = 0; k < kTerms; ++k) {
            from[k] += 2 * d * sine / kSamples;
            to[k] += cosine / ((k + 1) * kSamples);
            lastSine = std::exchange(sine, 2 * c * sine - lastSine);
            lastCosine = std::exchange(cosine, 2 * other * cosine - lastCosine);
        }
    }
    return {SineSeries(from), SineSeries(to)};
}

}  // namespace

SineSeries::SineSeries(const double (&c)[kTerms]) {
    // sin 2(k + 1)x = sin 2x U[k](cos 2x), where U[k + 1] = 2 cos 2x U[k] - U[k - 1]
    double u[kTerms + 1] = {1}, before[kTerms + 1] = {};
    for (int k = 0; k < kTerms; ++k) {
        for (int i = 0; i <= k; ++i) p[i] += c[k] * u[i];
        for (int i = k + 1; i >= 0; --i) {
            const double next = (i > 0 ? 2 * u[i - 1] : 0) - before[i];
            before[i] = u[i];
            u[i] = next;
        }
    }
}

double EccentricitySquared(const Ellipsoid& e) { return e.flattening * (2 - e.flattening); }

double ThirdFlattening(const Ellipsoid& e) { return e.flattening / (2 - e.flattening); }

double ParallelRadius(const Ellipsoid& e, double latitude) {
    const double s = std::sin(latitude);
    return e.semiMajor * std::cos(latitude) / std::sqrt(1 - EccentricitySquared(e) * s * s);
}

double AuthalicRadius(const Ellipsoid& e) {
    const double e2 = EccentricitySquared(e);
    return e.semiMajor * std::sqrt((1 + (1 - e2) * AtanhByE(e2, 1.)) / 2);
}

double RectifyingRadius(const Ellipsoid& e) {
    const double n = ThirdFlattening(e), n2 = n * n;
    return e.semiMajor / (1 + n) * (1 + n2 * (1. / 4 + n2 * (1. / 64 + n2 * (1. / 256 + n2 * (25. / 16384)))));
}

double Meridian::Length(double latitude) const {
    Lanes<2> s, c, y = latitude + Lanes<2>{};
    SinCosOfLatitude(y, s, c);
    return Length(y, s, c)[0];
}

AuxiliaryLatitude ConformalLatitude(const Ellipsoid& ellipsoid) {
    const double e2 = EccentricitySquared(ellipsoid);
    return Fit([=](double latitude) {
        const double s = std::sin(latitude), c = std::cos(latitude);
        const double x = e2 * AtanhByE(e2, s);  // how much the isometric latitude is smaller than on a sphere
        const double half = std::sinh(x / 2);
        const double shift = 2 * s * half * half - std::sinh(x);
        return std::atan2(c * shift, 1 + s * shift);
    });
}

AuxiliaryLatitude AuthalicLatitude(const Ellipsoid& ellipsoid) {
    const double e2 = EccentricitySquared(ellipsoid);
    const auto area = [=](double s) { return (1 - e2) * (s / (1 - e2 * s * s) + AtanhByE(e2, s)); };
    return Fit([=](double latitude) { return std::asin(area(std::sin(latitude)) / area(1)) - latitude; });
}

AuxiliaryLatitude RectifyingLatitude(const Ellipsoid& ellipsoid) {
    // The length of a meridian grows by (1 + 2n cos 2x + n^2)^(-3/2).
    const double n = ThirdFlattening(ellipsoid);
    double mean = 0, c[kTerms] = {};
    for (int i = 0; i < kSamples; ++i) {
        const double latitude = (i + 0.5) / kSamples * kHalfPi;
        const double growth = std::pow(1 + 2 * n * std::cos(2 * latitude) + n * n, -1.5);
        mean += growth;
        for (int k = 1; k <= kTerms; ++k) c[k - 1] += growth * std::cos(2 * k * latitude) / k;
    }
    return Fit([&](double latitude) {
        double sum = 0;
        for (int k = kTerms; k >= 1; --k) sum += c[k - 1] / mean * std::sin(2 * k * latitude);
        return sum;
    });
}

}  // namespace ZEPH::projection
