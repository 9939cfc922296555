// Spheres that stand for the ellipsoid in oblique maps, and how they look from a point on them.

#pragma once

#include <cmath>

#include "projection/base/Latitudes.h"

namespace ZEPH::projection {

// A point on the sphere of radius 1, by its distances to the east and north of a centre's axes and
// along them. The longitude is that from the centre.
struct LocalFrame {
    double sine, cosine;  // of the centre's latitude on the sphere

    template <class V>
    ZEPH_INLINE void FromSphere(const V& longitude, const V& s, const V& c, V& east, V& north, V& up) const {
        V sinLon, cosLon;
        SinCos(longitude, sinLon, cosLon);
        const V across = c * cosLon;
        east = c * sinLon;
        north = s * cosine - across * sine;
        up = s * sine + across * cosine;
    }

    template <class V>
    ZEPH_INLINE void ToSphere(const V& east, const V& north, const V& up, V& longitude, V& s, V& c) const {
        const V across = up * cosine - north * sine;
        s = north * cosine + up * sine;
        c = Sqrt<V>(east * east + across * across);
        longitude = Atan2(east, across);
    }
};

// Gauss' conformal sphere: it touches the ellipsoid along a parallel so closely that scales beside it
// differ by the cube of the distance only. Longitudes on it are larger by the factor `stretch`.
struct GaussSphere {
    AuxiliaryLatitude conformal;
    double stretch, shift, radius;
    LocalFrame centre;

    GaussSphere(const Ellipsoid& ellipsoid, double latitude) : conformal(ConformalLatitude(ellipsoid)) {
        const double e2 = EccentricitySquared(ellipsoid), s = std::sin(latitude), c = std::abs(std::cos(latitude));
        const double widening = std::sqrt((1 - e2 * s * s) / (1 - e2)), height = std::abs(s);
        stretch = std::sqrt(1 + e2 * c * c * c * c / (1 - e2));
        radius = ellipsoid.semiMajor * std::sqrt(1 - e2) / (1 - e2 * s * s);
        centre.sine = s / stretch;
        centre.cosine = c * widening / stretch;
        // The centre's isometric latitude on the sphere less `stretch` times that on the ellipsoid. Both are infinite
        // at a pole, so they are taken from each other before the logarithms.
        shift = std::copysign(std::log((height + stretch) / ((1 + height) * widening)) + e2 * AtanhByE(e2, height) -
                                  (stretch - 1) * (std::asinh(height / c) - e2 * AtanhByE(e2, height)),
                              s);
    }

    template <class V>
    ZEPH_INLINE void ToSphere(const V& latitude, V& s, V& c) const {
        SinCosOfIsometric<V>(stretch * ToIsometric(conformal, latitude) + shift, s, c);
    }

    template <class V>
    ZEPH_INLINE V FromSphere(const V& s, const V& c) const {
        return FromIsometric<V>(conformal, (IsometricLatitude(s, c) - shift) / stretch);
    }
};

}  // namespace ZEPH::projection
