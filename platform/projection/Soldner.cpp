// Soldner's coordinates: along the central meridian, and along the geodesic that leaves it at a right angle.

#include <array>

#include "platform/projection/ArrayProjector.h"
#include "platform/projection/Families.h"
#include "platform/projection/Latitudes.h"

namespace ZEPH::projection {

namespace {

constexpr int kTerms = 8;

// Taylor series of (1 + z)^(1/2) and of what turns longitudes on the geodesic's sphere into those on
// the ellipsoid, for z = k^2 cos^2 of the angle from the point where the geodesic leaves the meridian.
struct GeodesicSeries {
    std::array<double, kTerms> length{}, longitude{};

    explicit GeodesicSeries(double flattening) {
        length[0] = 1;
        for (int i = 1; i < kTerms; ++i) length[i] = length[i - 1] * (1.5 - i) / i;
        // (2 - f) / (1 + (1 - f) (1 + z)^(1/2)), by dividing the series
        const double first = 2 - flattening;
        for (int i = 0; i < kTerms; ++i) {
            double sum = i == 0 ? 2 - flattening : 0;
            for (int k = 1; k <= i; ++k) sum -= (1 - flattening) * length[k] * longitude[i - k];
            longitude[i] = sum / first;
        }
    }
};

struct Soldner {
    static constexpr FarSide kFarSide = FarSide::Folds;

    Meridian meridian;
    GeodesicSeries series;
    double flattening, minor, origin;
    double squeeze;   // second eccentricity squared

    Soldner(const Ellipsoid& ellipsoid, double latitude)
        : meridian(ellipsoid), series(ellipsoid.flattening), flattening(ellipsoid.flattening),
          minor(ellipsoid.semiMajor * (1 - flattening)), origin(meridian.Length(latitude)),
          squeeze(EccentricitySquared(ellipsoid) / (1 - EccentricitySquared(ellipsoid))) {}

    // Both integrals along the geodesic over `angle`, which begins at reduced latitude with this sine.
    template <class V>
    ZEPH_INLINE void Integrate(const V& sine, const V& angle, const V& s, const V& c, V& length, V& longitude) const {
        const V k2 = squeeze * sine * sine, c2 = c * c;
        V integral = angle, power = s * c, factor = 1 + V{};   // integral of cos^2i
        length = series.length[0] * integral;
        longitude = series.longitude[0] * integral;
        for (int i = 1; i < kTerms; ++i) {
            integral = (power + (2 * i - 1) * integral) / (2. * i);
            power *= c2;
            factor *= k2;
            length += series.length[i] * factor * integral;
            longitude += series.longitude[i] * factor * integral;
        }
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const double flat = 1 - flattening;
        const V size = 1 / Sqrt<V>(flat * flat * s * s + c * c);
        const V reducedSine = flat * s * size, reducedCosine = c * size;
        // The longitude on the sphere differs by some flattening: each round adds three digits.
        V omega = x, length{}, start{}, across{};
        for (int i = 0; i < 7; ++i) {
            V sinLon, cosLon, shift;
            SinCos(omega, sinLon, cosLon);
            across = reducedCosine * cosLon;
            const V right = reducedCosine * sinLon, left = Sqrt<V>(reducedSine * reducedSine + across * across);
            start = reducedSine / left;
            Integrate<V>(start, Atan2(right, left), right, left, length, shift);
            omega = x + flattening * across / left * shift;
        }
        const V foot = Atan2<V>(reducedSine, flat * across);
        SinCosOfLatitude(foot, s, c);
        x = Abs(x) < kHalfPi ? minor * length : NAN + V{};
        y = meridian.Length(foot, s, c) - origin;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(meridian.LatitudeAt<V>(y + origin), s, c);
        const double flat = 1 - flattening;
        const V size = 1 / Sqrt<V>(flat * flat * s * s + c * c), start = flat * s * size, across = c * size;
        const V distance = x / minor;
        V angle = distance, length, shift, right, left;
        for (int i = 0; i < 6; ++i) {
            SinCos(angle, right, left);
            Integrate(start, angle, right, left, length, shift);
            angle += distance - length;
        }
        SinCos(angle, right, left);
        const V omega = Atan2<V>(right, across * left);
        x = Abs(angle) < kHalfPi ? omega - flattening * across * shift : NAN + V{};
        y = Atan2<V>(start * left, flat * Sqrt<V>(right * right + across * across * left * left));
    }
};

// Northings shortened by a sixth of their cube over the squared radius of curvature.
struct HyperbolicSoldner {
    static constexpr FarSide kFarSide = FarSide::Folds;

    Soldner map;
    double e2, cube;   // cube: 1 / (6 a^2 (1 - e^2))

    template <class V>
    ZEPH_INLINE V Cube(const V& latitude) const {
        V s, c;
        SinCosOfLatitude(latitude, s, c);
        const V bend = 1 - e2 * s * s;
        return cube * bend * bend;
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        const V factor = Cube(y);
        map.Forward(x, y);
        const V share = factor * y * y;
        y = share < 1. / 3 ? y * (1 - share) : NAN + V{};   // from there on, northings would shrink again
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V easting = x, northing = y;
        V full = y, step{};
        for (int i = 0; i < 9; ++i) {
            x = easting;
            y = full;
            map.Inverse(x, y);
            const V factor = Cube(y), share = factor * full * full;
            step = (full * (1 - share) - northing) / (1 - 3 * share);
            full -= step;
        }
        x = Abs(step) < 1e-6 ? x : NAN + V{};
    }
};

}  // namespace

MadeProjector MakeSoldner(int method, const Ellipsoid& ellipsoid, const Places& places) {
    const Soldner map(ellipsoid, places[kLatitudeOfOrigin]);
    if (method == 9806) return Projected(map, FrameOf(places));
    const double e2 = EccentricitySquared(ellipsoid), a = ellipsoid.semiMajor;
    return Projected(HyperbolicSoldner{map, e2, 1 / (6 * a * a * (1 - e2))}, FrameOf(places));
}

}  // namespace ZEPH::projection
