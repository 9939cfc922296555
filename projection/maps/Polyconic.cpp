// Maps whose parallels are circles at their true distances: each with a cone of its own, or all about
// one centre.

#include <cmath>

#include "projection/maps/Families.h"
#include "projection/maps/OneWayMap.h"

namespace ZEPH::projection {

namespace {

struct Polyconic {
    Meridian meridian;
    double semiMajor, e2, origin;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, sinHalf, cosHalf;
        SinCosOfLatitude(y, s, c);
        const V length = meridian.Length(y, s, c);
        // At the equator the cone becomes a cylinder, to which a tiny sine comes close enough.
        const V sine = s == 0 ? 1e-30 + V{} : s;
        const V slant = semiMajor * c / (sine * Sqrt<V>(1 - e2 * s * s));
        SinCos<V>(0.5 * x * sine, sinHalf, cosHalf);
        x = slant * (2 * sinHalf * cosHalf);
        y = length - origin + slant * (2 * sinHalf * sinHalf);
    }
};

struct Bonne {
    static constexpr FarSide kFarSide = FarSide::Ends;

    Meridian meridian;
    double semiMajor, e2;
    double apex;    // distance from the centre of the parallels to the equator along the central meridian
    double origin;  // and to the latitude of origin

    template <class V>
    ZEPH_INLINE V ParallelRadius(const V& s, const V& c) const {
        return semiMajor * c / Sqrt<V>(1 - e2 * s * s);
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V distance = apex - meridian.Length(y, s, c);
        const V parallel = ParallelRadius(s, c);
        const V angle = parallel == 0 ? V{} : parallel * x / distance;  // about a pole, that is where the distance ends
        SinCos<V>(angle, s, c);
        x = distance * s;
        y = origin - distance * c;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const double sign = apex < 0 ? -1 : 1;
        const V down = origin - y, distance = sign * Sqrt<V>(x * x + down * down);
        const V angle = Atan2<V>(sign * x, sign * down);
        y = meridian.LatitudeAt<V>(apex - distance);
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V parallel = ParallelRadius(s, c);
        x = parallel == 0 ? V{} : distance * angle / parallel;
    }
};

// What Bonne's map becomes about the equator: straight parallels of their true lengths and distances.
struct Sinusoidal {
    static constexpr FarSide kFarSide = FarSide::Ends;

    Meridian meridian;
    double semiMajor, e2;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        x = x * semiMajor * c / Sqrt<V>(1 - e2 * s * s);
        y = meridian.Length(y, s, c);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V s, c;
        y = meridian.LatitudeAt(y);
        SinCosOfLatitude(y, s, c);
        x = c == 0 ? V{} : x * Sqrt<V>(1 - e2 * s * s) / (semiMajor * c);
    }
};

MadeProjector SinusoidalIn(const Frame& frame, const Ellipsoid& ellipsoid) {
    return Projected(Sinusoidal{Meridian(ellipsoid), ellipsoid.semiMajor, EccentricitySquared(ellipsoid)}, frame);
}

MadeProjector BonneIn(const Frame& frame, const Ellipsoid& ellipsoid, double latitude) {
    if (std::abs(latitude) < 1e-6) return SinusoidalIn(frame, ellipsoid);
    const Meridian meridian(ellipsoid);
    const double origin = ParallelRadius(ellipsoid, latitude) / std::sin(latitude);
    return Projected(Bonne{meridian, ellipsoid.semiMajor, EccentricitySquared(ellipsoid),
                           origin + meridian.Length(latitude), origin},
                     frame);
}

}  // namespace

MadeProjector MakePolyconic(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const Meridian meridian(ellipsoid);
    const double origin = meridian.Length(parameters[kLatitudeOfOrigin]);
    const Polyconic formula{meridian, ellipsoid.semiMajor, EccentricitySquared(ellipsoid), origin};
    return ProjectedOneWay(formula, ellipsoid, parameters, kPi);
}

MadeProjector MakeBonne(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return BonneIn(FrameOf(parameters), ellipsoid, parameters[kStandardParallel1]);
}

MadeProjector MakeBonneSouth(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    Frame frame = FrameOf(parameters);
    frame.eastward = frame.northward = -1;
    return BonneIn(frame, ellipsoid, parameters[kLatitudeOfOrigin]);
}

MadeProjector MakeSinusoidal(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return SinusoidalIn(FrameOf(parameters), ellipsoid);
}

}  // namespace ZEPH::projection
