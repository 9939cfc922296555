// Grids that one country or city made for itself, with formulas that hold nowhere else.

#include <cmath>

#include "projection/maps/Families.h"
#include "projection/maps/OneWayMap.h"

namespace ZEPH::projection {

namespace {

// Parallels true to scale, bent like those of the cone that touches them.
struct Guam {
    Meridian meridian;
    double semiMajor, e2, origin;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V east = semiMajor * x * c / Sqrt<V>(1 - e2 * s * s);
        y = meridian.Length(y, s, c) - origin + 0.5 * east * x * s;
        x = east;
    }
};

// The plane lies at the height of the town that it is for, and not on the ellipsoid.
struct Urban {
    double semiMajor, e2, latitude, height;
    double across, along;  // radii of curvature at the origin
    double bending;        // of the parallel there

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, sineBetween, unused;
        SinCosOfLatitude(y, s, c);
        SinCosOfLatitude<V>(0.5 * (y + latitude), sineBetween, unused);
        const V east = semiMajor * x * c / Sqrt<V>(1 - e2 * s * s);
        const V bend = 1 - e2 * sineBetween * sineBetween, between = semiMajor * (1 - e2) / (bend * Sqrt(bend));
        y = along * (1 + height / between) * (y - latitude + bending * east * east);
        x = (1 + height / across) * east;
    }
};

// Azimuthal equidistant for islands: a geodesic's length by a series from the centre.
struct Islands {
    double semiMajor, e2, sine, cosine, across;  // across: radius of curvature at the centre

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, sinLon, cosLon;
        SinCosOfLatitude(y, s, c);
        SinCos(x, sinLon, cosLon);
        // The point where the normal section through it meets the centre's sphere
        const V radius = semiMajor / Sqrt<V>(1 - e2 * s * s);
        const V up = (1 - e2) * s + e2 * across * sine / radius, size = 1 / Sqrt<V>(up * up + c * c);
        const V sinPsi = up * size, cosPsi = c * size;
        const V east = cosPsi * sinLon, north = cosine * sinPsi - sine * cosPsi * cosLon;
        const V left = sine * sinPsi + cosine * cosPsi * cosLon, right = Sqrt<V>(east * east + north * north);
        const V apart = right == 0 ? 1 + V{} : right, sinAzimuth = east / apart, cosAzimuth = north / apart;
        const double g = sine * std::sqrt(e2 / (1 - e2));
        const V h = cosine * std::sqrt(e2 / (1 - e2)) * cosAzimuth, h2 = h * h, t = Atan2(right, left), t2 = t * t;
        const V distance = across * t *
                           (1 - t2 * h2 * (1 - h2) / 6 + t2 * t / 8 * g * h * (1 - 2 * h2) +
                            t2 * t2 / 120 * (h2 * (4 - 7 * h2) - 3 * g * g * (1 - 7 * h2)) - t2 * t2 * t / 48 * g * h);
        x = distance * sinAzimuth;
        y = distance * cosAzimuth;
    }
};

// New Zealand's map of 1972: a polynomial in the complex plane that keeps the scale even over the islands.
struct NewZealand {
    static constexpr FarSide kFarSide = FarSide::Folds;
    // The isometric latitude from the origin, by the latitude from there in units of 100,000 seconds
    static constexpr double kIsometric[] = {0.6399175073, -0.1358797613, 0.063294409, -0.02526853, 0.0117879,
                                            -0.0055161,   0.0026906,     -0.001333,   0.00067,     -0.00034};
    static constexpr double kRe[] = {0.7557853228, 0.249204646, -0.001541739, -0.10162907, -0.26623489, -0.6870983};
    static constexpr double kIm[] = {0, 0.003371507, 0.041058560, 0.01727609, -0.36249218, -1.1651967};
    static constexpr double kUnit = 1e5 / 3600 * (kPi / 180);
    static constexpr int kOrder = 6;

    double semiMajor, latitude;

    template <class V>
    ZEPH_INLINE void Complex(const V& p, const V& q, V& re, V& im, V& slopeRe, V& slopeIm) const {
        re = im = slopeRe = slopeIm = V{};
        for (int i = kOrder - 1; i >= 0; --i) {
            const V a = re + kRe[i], b = im + kIm[i];  // of z (a + ib), and its slope z (slope) + (a + ib)
            const V sr = p * slopeRe - q * slopeIm + a, si = p * slopeIm + q * slopeRe + b;
            re = p * a - q * b;
            im = p * b + q * a;
            slopeRe = sr;
            slopeIm = si;
        }
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        const V t = (y - latitude) / kUnit, p = t * Polynomial(t, kIsometric), q = x;
        V re, im, unused, unused2;
        Complex(p, q, re, im, unused, unused2);
        x = semiMajor * im;
        y = semiMajor * re;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V north = y / semiMajor, east = x / semiMajor;
        V p = north / kRe[0], q = east / kRe[0], step{};
        for (int i = 0; i < 9; ++i) {
            V re, im, a, b;
            Complex(p, q, re, im, a, b);
            const V offRe = north - re, offIm = east - im, size = a * a + b * b;
            const V dp = (offRe * a + offIm * b) / size, dq = (offIm * a - offRe * b) / size;
            p += dp;
            q += dq;
            step = Abs(dp) + Abs(dq);
        }
        V t = p / kIsometric[0];
        for (int i = 0; i < 9; ++i) {
            constexpr double kBeside = 1e-6;
            const V here = t * Polynomial(t, kIsometric), there = t + kBeside;
            t -= (here - p) * kBeside / (there * Polynomial(there, kIsometric) - here);
        }
        x = step < 1e-12 ? q : NAN + V{};
        y = latitude + t * kUnit;
    }
};

// Tunisia's mining squares: plain steps of latitude and longitude, a little shorter in the north.
struct Tunisia {
    static constexpr FarSide kFarSide = FarSide::Folds;
    static constexpr double kGrad = kPi / 200, kEast = 0.012185 * kGrad / 1000;
    static constexpr double kNorth = 0.010015 * kGrad / 1000, kSouth = 0.01002 * kGrad / 1000;

    double latitude;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        const V up = y - latitude;
        x = x / kEast;
        y = up / (up > 0 ? kNorth + V{} : kSouth + V{});
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        x = x * kEast;
        y = latitude + y * (y > 0 ? kNorth + V{} : kSouth + V{});
    }
};

// Of the ellipsoid at a latitude.
struct Curvature {
    double sine, cosine;
    double across, along;  // radii: of the section to the east, and of the meridian

    Curvature(const Ellipsoid& ellipsoid, double latitude) : sine(std::sin(latitude)), cosine(std::cos(latitude)) {
        const double e2 = EccentricitySquared(ellipsoid), bend = 1 - e2 * sine * sine;
        across = ellipsoid.semiMajor / std::sqrt(bend);
        along = across * (1 - e2) / bend;
    }
};

}  // namespace

MadeProjector MakeGuam(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const Meridian meridian(ellipsoid);
    const double origin = meridian.Length(parameters[kLatitudeOfOrigin]);
    return ProjectedOneWay(Guam{meridian, ellipsoid.semiMajor, EccentricitySquared(ellipsoid), origin}, ellipsoid,
                           parameters);
}

MadeProjector MakeColombiaUrban(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double latitude = parameters[kLatitudeOfOrigin], height = parameters[kPlaneRotation];
    const Curvature at(ellipsoid, latitude);
    const double bending = at.sine / (2 * at.cosine * at.along * at.across);
    return ProjectedOneWay(
        Urban{ellipsoid.semiMajor, EccentricitySquared(ellipsoid), latitude, height, at.across, at.along, bending},
        ellipsoid, parameters);
}

MadeProjector MakeModifiedAzimuthal(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double e2 = EccentricitySquared(ellipsoid);
    const Curvature at(ellipsoid, parameters[kLatitudeOfOrigin]);
    if (!(e2 >= 0)) return nullptr;
    return ProjectedOneWay(Islands{ellipsoid.semiMajor, e2, at.sine, at.cosine, at.across}, ellipsoid, parameters);
}

MadeProjector MakeNewZealand(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return Projected(NewZealand{ellipsoid.semiMajor, parameters[kLatitudeOfOrigin]}, FrameOf(parameters));
}

MadeProjector MakeTunisiaMining(const Ellipsoid&, const ParameterValues& parameters) {
    return Projected(Tunisia{parameters[kLatitudeOfOrigin]}, FrameOf(parameters));
}

}  // namespace ZEPH::projection
