/*
 * Turns geographic points into Cartesian ones by a closed formula, and back by a short iteration.
 * The constructor derives the axis ratio and the squared eccentricity, which both directions share
 * and do not change. The way back takes the longitude from X and Y, then solves latitude and
 * height in the plane of the meridian.
 */
#include "projection/geodesy/Geocentric.h"

#include <GeographicLib/Geocentric.hpp>

#include <cmath>
#include <numbers>

namespace ZEPH::projection {

Geocentric::Geocentric(const Ellipsoid& ellipsoid)
    : semiMajor_(ellipsoid.semiMajor),
      axisRatio_(1 - ellipsoid.flattening),
      e2_(ellipsoid.flattening * (2 - ellipsoid.flattening)) {}

WKSPointZ Geocentric::FromGeographic(WKSPointZ p) const {
    const double sine = std::sin(p.y), cosine = std::cos(p.y);
    const double normal = semiMajor_ / std::sqrt(1 - e2_ * sine * sine);
    const double radius = (normal + p.z) * cosine;
    return {radius * std::cos(p.x), radius * std::sin(p.x), (normal * (1 - e2_) + p.z) * sine};
}

WKSPointZ Geocentric::ToGeographic(WKSPointZ p) const {
    const double radius = std::sqrt(p.x * p.x + p.y * p.y), longitude = std::atan2(p.y, p.x);
    // Bowring's iteration through the reduced latitude gains so many digits a step that two are enough, but for
    // points deep inside or figures far from round.
    if (radius * radius + p.z * p.z < 0.25 * semiMajor_ * semiMajor_ || std::abs(e2_) > 0.02) {
        constexpr double degree = std::numbers::pi / 180;
        double latitude, ignored, height;
        // The point is turned onto the meridian of 0, so the longitude that comes back is of no
        // use.
        GeographicLib::Geocentric(semiMajor_, 1 - axisRatio_).Reverse(radius, 0, p.z, latitude, ignored, height);
        return {longitude, latitude * degree, height};
    }
    // Exact for points on the surface, where the height is 0.
    double sine = p.z, cosine = radius * axisRatio_;
    for (int step = 0; step < 2; ++step) {
        const double norm = std::sqrt(sine * sine + cosine * cosine), s = sine / norm, c = cosine / norm;
        sine = axisRatio_ * p.z + e2_ * semiMajor_ * s * s * s;
        cosine = radius - e2_ * semiMajor_ * c * c * c;
    }
    // Turns the tangent of the reduced latitude into that of the geographic one.
    cosine *= axisRatio_;
    const double norm = std::sqrt(sine * sine + cosine * cosine), s = sine / norm, c = cosine / norm;
    // Divides by no cosine, so it holds at the poles.
    return {longitude, std::atan2(sine, cosine), radius * c + p.z * s - semiMajor_ * std::sqrt(1 - e2_ * s * s)};
}

}  // namespace ZEPH::projection
