// Karney's series (Algorithms for geodesics, 2013) on the auxiliary sphere, where latitudes are
// reduced ones and a geodesic is a great circle. Finding the circle through two given points means
// finding the difference of longitude on that sphere; its derivative is known to the first order
// in the flattening, so each step gains five digits.

#include "platform/projection/geodesy/GeodesicSeries.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ZEPH::projection {

using std::numbers::pi;

// c[0] + c[1] x + c[2] x^2 + ...
template <size_t N>
static double Polynomial(const std::array<double, N>& c, double x) {
    double sum = c[N - 1];
    for (size_t i = N - 1; i-- > 0;) sum = sum * x + c[i];
    return sum;
}

GeodesicSeries::GeodesicSeries(const Ellipsoid& ellipsoid)
    : flattening_(ellipsoid.flattening),
      axisRatio_(1 - flattening_),
      semiMinor_(ellipsoid.semiMajor - ellipsoid.semiMajor * flattening_),
      secondEccentricity2_(flattening_ * (2 - flattening_) / (axisRatio_ * axisRatio_)) {
    const double n = flattening_ / (2 - flattening_), n2 = n * n;
    scale_ = {1,        (n - 1) / 2, -1. / 4 - n / 8 + n2 * 3 / 8, -1. / 16 - n * 3 / 16 - n2 / 16, -3. / 64 - n / 32,
              -3. / 128};
    sines_ = {1. / 4 - n / 4,
              1. / 8 - n2 / 8,
              3. / 64 + n * 3 / 64 - n2 / 64,
              5. / 128 + n / 64,
              3. / 128,
              1. / 16 - n * 3 / 32 + n2 / 32,
              3. / 64 - n / 32 - n2 * 3 / 64,
              3. / 128 + n / 128,
              5. / 256,
              5. / 192 - n * 3 / 64 + n2 * 5 / 192,
              3. / 128 - n * 5 / 192,
              7. / 512,
              7. / 512 - n * 7 / 256,
              7. / 512,
              21. / 2560};
}

GeodesicSeries::LongitudeTerms GeodesicSeries::Longitude(double e) const {
    const auto& c = sines_;
    const double e2 = e * e, e3 = e * e2, e4 = e2 * e2;
    return {
        Polynomial(scale_, e),
        {e * (c[0] + e * (c[1] + e * (c[2] + e * (c[3] + e * c[4])))), e2 * (c[5] + e * (c[6] + e * (c[7] + e * c[8]))),
         e3 * (c[9] + e * (c[10] + e * c[11])), e4 * (c[12] + e * c[13]), e4 * e * c[14]}};
}

static double Epsilon(double k2) {
    const double root = std::sqrt(1 + k2);
    return k2 / ((1 + root) * (1 + root));
}

namespace {

struct Turn {
    double sine, cosine;
};

// For angles up to 0.02.
Turn SmallTurn(double angle) {
    const double a2 = angle * angle;
    return {angle * (1 - a2 / 6 * (1 - a2 / 20 * (1 - a2 / 42))), 1 - a2 / 2 * (1 - a2 / 12 * (1 - a2 / 30))};
}

}  // namespace

bool GeodesicSeries::Inverse(WKSPoint from, WKSPoint to, Line& line) const {
    const ReducedLatitude p(from.y, axisRatio_), q(to.y, axisRatio_);
    // Both the difference of latitude and half the longitude keep their digits when the points are close.
    const double sinLatitudes = axisRatio_ * std::sin(to.y - from.y) / (p.radius * q.radius);
    const double longitude = std::remainder(to.x - from.x, 2 * pi);
    const double halfSine = std::sin(longitude / 2), halfCosine = std::cos(longitude / 2);
    const double cosines = p.cosine * q.cosine, sines = p.sine * q.sine;

    // On the sphere the difference of longitude is larger by a little, and only that is iterated.
    double excess = 0, correction = 1;
    for (int step = 0; step < 8; ++step) {
        const Turn turn = SmallTurn(excess / 2);
        const double sinHalf = halfSine * turn.cosine + halfCosine * turn.sine;
        const double cosHalf = halfCosine * turn.cosine - halfSine * turn.sine;
        const double sine = 2 * sinHalf * cosHalf, cosine = (cosHalf - sinHalf) * (cosHalf + sinHalf);
        const double versine = 2 * sinHalf * sinHalf;
        const double east = q.cosine * sine;
        const double north =
            versine < 0.5 ? sinLatitudes + p.sine * q.cosine * versine : p.cosine * q.sine - p.sine * q.cosine * cosine;
        const double sinArc = std::sqrt(east * east + north * north);
        const double cosArc = sines + cosines * cosine;
        if (cosArc < -0.97) return false;
        if (sinArc == 0) {
            line = {};
            return true;
        }
        const double arc = std::atan2(sinArc, cosArc);
        const double sinAzimuth0 = cosines * sine / sinArc;
        const double cosAzimuth0Squared = std::max(0., 1 - sinAzimuth0 * sinAzimuth0);

        // Sums over the start and the end of the arc, counted from the equator.
        const double cosSum = cosAzimuth0Squared > 0 ? std::clamp(cosArc - 2 * sines / cosAzimuth0Squared, -1., 1.) : 0;
        const std::array<double, 6> waves = SineDifferences<6>(cosSum, sinArc, cosArc);
        const double epsilon = Epsilon(secondEccentricity2_ * cosAzimuth0Squared);
        if (std::abs(correction) < 1e-11) {
            const std::array<double, 6> terms = NearCircle::MeanAngleSines(epsilon);
            // The small terms meet before the arc joins them: each rounding of the whole costs nanometres.
            double small = 0;
            for (size_t k = 0; k < 6; ++k) small += terms[k] * waves[k];
            small += NearCircle::RadiusExcess(epsilon) * (arc + small);
            const double onwards = versine < 0.5 ? sinLatitudes - q.sine * p.cosine * versine
                                                 : p.cosine * q.sine * cosine - p.sine * q.cosine;
            line = {semiMinor_ * (arc + small), std::atan2(east, north), std::atan2(p.cosine * sine, onwards)};
            return true;
        }
        const LongitudeTerms terms = Longitude(epsilon);
        double sum = arc;
        for (size_t k = 0; k < 5; ++k) sum += terms.sines[k] * waves[k];
        const double gap = flattening_ * sinAzimuth0 * terms.scale * sum - excess;
        const double slope = cosines * (cosine * sinArc - sine * cosArc * sinAzimuth0) / (sinArc * sinArc);
        correction = gap / (1 - flattening_ * (slope * arc + sinAzimuth0 * sinAzimuth0));
        excess += correction;
    }
    return false;
}

GeodesicPath::GeodesicPath(const GeodesicSeries& series, WKSPoint start, double azimuth)
    : axisRatio_(series.axisRatio_), arc_(0, 0) {
    const ReducedLatitude latitude(start.y, axisRatio_);
    const double sinAzimuth = std::sin(azimuth), cosAzimuth = std::cos(azimuth);
    sinAzimuth0_ = sinAzimuth * latitude.cosine;
    cosAzimuth0_ = std::hypot(cosAzimuth, sinAzimuth * latitude.sine);
    const double epsilon = Epsilon(series.secondEccentricity2_ * cosAzimuth0_ * cosAzimuth0_);
    arc_ = NearCircle(series.semiMinor_, epsilon);
    const GeodesicSeries::LongitudeTerms terms = series.Longitude(epsilon);
    longitudeScale_ = series.flattening_ * sinAzimuth0_ * terms.scale;
    longitudeSines_ = terms.sines;

    // At a pole the cosine is all but zero, and yet its exact value tells the azimuths apart.
    const double sine = latitude.sine, cosine = cosAzimuth * latitude.cosine;
    const double norm = std::hypot(sine, cosine), arc = std::atan2(sine, cosine);
    startMeanAngle_ = arc_.MeanAngle(arc);
    startLongitude_ = start.x;
    startLongitudeOnPath_ = LongitudeOnPath(arc, sine / norm, cosine / norm);
}

// Counts from the crossing of the equator.
double GeodesicPath::LongitudeOnPath(double arc, double sine, double cosine) const {
    return std::atan2(sinAzimuth0_ * sine, cosine) - longitudeScale_ * (arc + SineSum(longitudeSines_, sine, cosine));
}

WKSPoint GeodesicPath::At(double distance) const {
    const double arc = arc_.Angle(startMeanAngle_ + distance / arc_.MeanRadius());
    const double sine = std::sin(arc), cosine = std::cos(arc);
    const double longitude = startLongitude_ + (LongitudeOnPath(arc, sine, cosine) - startLongitudeOnPath_);
    return {std::remainder(longitude, 2 * pi),
            std::atan2(cosAzimuth0_ * sine, axisRatio_ * std::hypot(sinAzimuth0_, cosAzimuth0_ * cosine))};
}

}  // namespace ZEPH::projection
