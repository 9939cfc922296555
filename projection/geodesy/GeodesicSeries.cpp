// Karney's series (Algorithms for geodesics, 2013) on the auxiliary sphere, where latitudes are
// reduced ones and a geodesic is a great circle. Finding the circle through two given points means
// finding the difference of longitude on that sphere; its derivative is known to the first order
// in the flattening, so each step gains five digits.

#include "projection/geodesy/GeodesicSeries.h"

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

    const double e2 = flattening_ * (2 - flattening_), a2 = ellipsoid.semiMajor * ellipsoid.semiMajor;
    double power = 1, sum = 0;  // of artanh(e) / e
    for (int k = 0; k < 12; ++k, power *= e2) sum += power / (2 * k + 1);
    authalicRadius2_ = (a2 + semiMinor_ * semiMinor_ * sum) / 2;
    // Karney's t(x) = x + sqrt(1 / x + 1) arsinh(sqrt(x)) as a series, and its divided difference at e'^2 and x.
    constexpr double kTerms[] = {4. / 3, -2. / 15, 8. / 105, -16. / 315, 128. / 3465, -256. / 9009};
    areaScale_ = e2 * a2 / 2;
    for (size_t i = 0; i < areaTerms_.size(); ++i) {
        for (size_t j = std::size(kTerms); j-- > i;) {
            areaTerms_[i] = areaTerms_[i] * secondEccentricity2_ + kTerms[j];
        }
    }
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

GeodesicSeries::Circle::Circle(WKSPoint start, WKSPoint end, double axisRatio)
    : from(start.y, axisRatio),
      to(end.y, axisRatio),
      sinLatitudes(axisRatio * std::sin(end.y - start.y) / (from.radius * to.radius)) {}

bool GeodesicSeries::Close(Circle& c, double longitude) const {
    const ReducedLatitude &p = c.from, &q = c.to;
    // Both the difference of latitude and half the longitude keep their digits when the points are close.
    const double halfSine = std::sin(longitude / 2), halfCosine = std::cos(longitude / 2);
    const double cosines = p.cosine * q.cosine, sines = p.sine * q.sine;

    // On the sphere the difference of longitude is larger by a little, and only that is iterated.
    double excess = 0, correction = 1;
    for (int step = 0; step < 8; ++step) {
        const Turn turn = SmallTurn(excess / 2);
        c.sinHalf = halfSine * turn.cosine + halfCosine * turn.sine;
        c.cosHalf = halfCosine * turn.cosine - halfSine * turn.sine;
        c.sine = 2 * c.sinHalf * c.cosHalf;
        c.cosine = (c.cosHalf - c.sinHalf) * (c.cosHalf + c.sinHalf);
        c.versine = 2 * c.sinHalf * c.sinHalf;
        c.east = q.cosine * c.sine;
        c.north = c.versine < 0.5 ? c.sinLatitudes + p.sine * q.cosine * c.versine
                                  : p.cosine * q.sine - p.sine * q.cosine * c.cosine;
        c.sinArc = std::sqrt(c.east * c.east + c.north * c.north);
        c.cosArc = sines + cosines * c.cosine;
        if (c.cosArc < -0.97) return false;
        if (c.sinArc == 0) return true;
        c.arc = std::atan2(c.sinArc, c.cosArc);
        c.sinAzimuth0 = cosines * c.sine / c.sinArc;
        const double cosAzimuth0Squared = std::max(0., 1 - c.sinAzimuth0 * c.sinAzimuth0);

        // Sums over the start and the end of the arc, counted from the equator.
        const double cosSum =
            cosAzimuth0Squared > 0 ? std::clamp(c.cosArc - 2 * sines / cosAzimuth0Squared, -1., 1.) : 0;
        c.waves = SineDifferences<6>(cosSum, c.sinArc, c.cosArc);
        c.epsilon = Epsilon(secondEccentricity2_ * cosAzimuth0Squared);
        // A side of a centimetre has hardly any excess from the start, but an area below it that reaches to the equator.
        if (step > 1 ? std::abs(correction) < 1e-11 : correction == 0) return true;
        const LongitudeTerms terms = Longitude(c.epsilon);
        double sum = c.arc;
        for (size_t k = 0; k < 5; ++k) sum += terms.sines[k] * c.waves[k];
        const double gap = flattening_ * c.sinAzimuth0 * terms.scale * sum - excess;
        const double slope =
            cosines * (c.cosine * c.sinArc - c.sine * c.cosArc * c.sinAzimuth0) / (c.sinArc * c.sinArc);
        correction = gap / (1 - flattening_ * (slope * c.arc + c.sinAzimuth0 * c.sinAzimuth0));
        excess += correction;
    }
    return false;
}

double ShorterWay(double from, double to) {
    constexpr double kRounding = 1e-9;
    const double way = to - from;
    return std::abs(way) <= pi * (1 + kRounding) ? way : std::remainder(way, 2 * pi);
}

bool GeodesicSeries::Inverse(WKSPoint from, WKSPoint to, Line& line) const {
    Circle c(from, to, axisRatio_);
    if (!Close(c, std::remainder(to.x - from.x, 2 * pi))) return false;
    line = {};
    if (c.sinArc == 0) return true;
    const std::array<double, 6> terms = NearCircle::MeanAngleSines(c.epsilon);
    // The small terms meet before the arc joins them: each rounding of the whole costs nanometres.
    double small = 0;
    for (size_t k = 0; k < 6; ++k) small += terms[k] * c.waves[k];
    small += NearCircle::RadiusExcess(c.epsilon) * (c.arc + small);
    const double onwards = c.versine < 0.5 ? c.sinLatitudes - c.to.sine * c.from.cosine * c.versine
                                           : c.from.cosine * c.to.sine * c.cosine - c.from.sine * c.to.cosine;
    line = {semiMinor_ * (c.arc + small), std::atan2(c.east, c.north), std::atan2(c.from.cosine * c.sine, onwards)};
    return true;
}

bool GeodesicSeries::AreaBelow(WKSPoint from, WKSPoint to, double& area) const {
    Circle c(from, to, axisRatio_);
    if (!Close(c, ShorterWay(from.x, to.x))) return false;
    const ReducedLatitude &p = c.from, &q = c.to;
    // The excess of the spherical quadrangle that reaches down to the equator.
    const double excess = 2 * std::atan2(c.sinHalf * (p.sine * (1 + q.cosine) + q.sine * (1 + p.cosine)),
                                         c.cosHalf * (p.sine * q.sine + (1 + p.cosine) * (1 + q.cosine)));
    area = authalicRadius2_ * excess;
    if (c.sinArc == 0) return true;
    // What the flattening adds is an integral over u, the cosine of the latitude times that of the azimuth, of a
    // polynomial: four nodes of Gauss's rule give it all but exactly.
    constexpr double kNodes[] = {-0.861136311594052575, -0.339981043584856265, 0.339981043584856265,
                                 0.861136311594052575};
    constexpr double kWeights[] = {0.347854845137453857, 0.652145154862546143, 0.652145154862546143,
                                   0.347854845137453857};
    const double start = p.cosine * c.north / c.sinArc, step = -(p.sine + q.sine) * c.sinArc / (1 + c.cosArc);
    const double cosAzimuth0Squared = std::max(0., 1 - c.sinAzimuth0 * c.sinAzimuth0);
    double sum = 0;
    for (int i = 0; i < 4; ++i) {
        const double u = start + step * (1 + kNodes[i]) / 2;
        sum += kWeights[i] / 2 * Polynomial(areaTerms_, secondEccentricity2_ * (cosAzimuth0Squared - u * u));
    }
    area += areaScale_ * c.sinAzimuth0 * step * sum;
    return true;
}

double GeodesicSeries::SurfaceArea() const { return 4 * pi * authalicRadius2_; }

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
