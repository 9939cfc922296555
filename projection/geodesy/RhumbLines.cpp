#include "projection/geodesy/RhumbLines.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace ZEPH::projection {

using std::numbers::pi;

static EllipseArcs Meridian(const Ellipsoid& e) {
    return EllipseArcs(e.semiMajor, e.semiMajor * (1 - e.flattening), e.flattening / (2 - e.flattening));
}

// How far two latitudes lie apart on Mercator's map, where rhumb lines are straight and the equator has a
// radius of 1. The difference is formed inside the logarithms, and so keeps its digits when they are close.
static double MercatorDifference(double flattening, double from, double to) {
    const double e2 = flattening * (2 - flattening), e = std::sqrt(std::abs(e2));
    const double sines = 2 * std::sin((to - from) / 2) * std::cos((to + from) / 2);
    const double flattened = e * sines / (1 - e2 * std::sin(from) * std::sin(to));
    return std::asinh(sines / (std::cos(from) * std::cos(to))) -
           (e2 > 0 ? e * std::atanh(flattened) : -e * std::atan(flattened));
}

// The true length of a piece of meridian for each unit of its length on that map.
static double MapScale(const Ellipsoid& ellipsoid, const EllipseArcs& meridian, double from, double to) {
    const double ratio = 1 - ellipsoid.flattening;
    const double sinFrom = ratio * std::sin(from), cosFrom = std::cos(from), radiusFrom = std::hypot(sinFrom, cosFrom);
    if (from == to) return ellipsoid.semiMajor * cosFrom / radiusFrom;
    const double sinTo = ratio * std::sin(to), cosTo = std::cos(to);
    const double difference = std::atan2(ratio * std::sin(to - from), sinFrom * sinTo + cosFrom * cosTo);
    return meridian.MeanRadius() * meridian.MeanAngle(std::atan2(sinFrom, cosFrom), difference) /
           MercatorDifference(ellipsoid.flattening, from, to);
}

RhumbLine RhumbInverse(const Ellipsoid& ellipsoid, WKSPoint from, WKSPoint to) {
    const double east = std::remainder(to.x - from.x, 2 * pi);
    const double north = MercatorDifference(ellipsoid.flattening, from.y, to.y);
    return {std::hypot(east, north) * MapScale(ellipsoid, Meridian(ellipsoid), from.y, to.y), std::atan2(east, north)};
}

RhumbPath::RhumbPath(const Ellipsoid& ellipsoid, WKSPoint start, double azimuth)
    : ellipsoid_(ellipsoid),
      start_(start),
      east_(std::sin(azimuth)),
      north_(std::cos(azimuth)),
      meridian_(Meridian(ellipsoid)) {
    startMeanAngle_ =
        meridian_.MeanAngle(std::atan2((1 - ellipsoid.flattening) * std::sin(start.y), std::cos(start.y)));
}

WKSPoint RhumbPath::At(double distance) const {
    const double mean = startMeanAngle_ + distance * north_ / meridian_.MeanRadius();
    if (!(std::abs(mean) < pi / 2))
        return {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::quiet_NaN()};
    const double angle = meridian_.Angle(mean);
    const double latitude = std::atan2(std::sin(angle), (1 - ellipsoid_.flattening) * std::cos(angle));
    const double longitude = start_.x + distance * east_ / MapScale(ellipsoid_, meridian_, start_.y, latitude);
    return {std::remainder(longitude, 2 * pi), latitude};
}

}  // namespace ZEPH::projection
