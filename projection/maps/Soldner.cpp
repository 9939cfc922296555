// Soldner's coordinates: along the central meridian, and along the geodesic that leaves it at a right angle.
//
// The registry defines them by short series, and the coordinates in use were computed with these. Two degrees from
// the central meridian they lie a millimetre from the geodesic's own, so an exact solution would be the wrong one.

#include "projection/maps/Families.h"
#include "projection/maps/OneWayMap.h"

namespace ZEPH::projection {

namespace {

struct Soldner {
    Meridian meridian;
    double semiMajor, e2, origin;
    // The hyperbolic variant shortens northings by a sixth of their cube over the squared radius of curvature:
    // this is 1 / (6 a^2 (1 - e^2)) for it, and 0 for the plain map.
    double cube;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V s2 = s * s, c2 = c * c, bend = 1 - e2 * s2, bulge = e2 / (1 - e2) * c2;
        const V alongParallel = semiMajor / Sqrt(bend) * c * x, x2 = x * x;
        const V rise = alongParallel * s * x * (0.5 + x2 / 24 * ((5 + 6 * bulge) * c2 - s2));
        const V north = meridian.Length(y, s, c) - origin + rise;
        const V share = cube * bend * bend * north * north;
        x = alongParallel * (1 - s2 * x2 * (1. / 6 + x2 / 120 * ((8 + 8 * bulge) * c2 - s2)));
        y = share < 1. / 3 ? north * (1 - share) : NAN + V{};  // from there on, northings would shrink again
    }
};

// On a sphere the closed formulas serve.
struct SphericalSoldner {
    static constexpr FarSide kFarSide = FarSide::Periodic;

    double radius, origin;  // the latitude of the origin in radians

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, sine, cosine;
        SinCosOfLatitude(y, s, c);
        SinCos(x, sine, cosine);
        const V east = c * sine, north = c * cosine;
        x = radius * Atan2<V>(east, Sqrt<V>(s * s + north * north));
        y = radius * (Atan2(s, north) - origin);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V across = x / radius, along = y / radius + origin;
        const Mask<V> exists = (Abs(across) <= kHalfPi) & (Abs(along) <= kPi);
        V s, c, sine, cosine;
        SinCos(across, sine, cosine);
        SinCos(along, s, c);
        x = exists ? Atan2<V>(sine, cosine * c) : NAN + V{};
        y = Atan2<V>(cosine * s, Sqrt<V>(sine * sine + cosine * cosine * c * c));
    }
};

MadeProjector MakeSoldner(const Ellipsoid& ellipsoid, const ParameterValues& parameters, double cube) {
    const Meridian meridian(ellipsoid);
    const Soldner formula{meridian, ellipsoid.semiMajor, EccentricitySquared(ellipsoid),
                          meridian.Length(parameters[kLatitudeOfOrigin]), cube};
    return ProjectedOneWay(formula, ellipsoid, parameters);
}

}  // namespace

MadeProjector MakeCassini(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    if (ellipsoid.flattening != 0) return MakeSoldner(ellipsoid, parameters, 0);
    return Projected(SphericalSoldner{ellipsoid.semiMajor, parameters[kLatitudeOfOrigin]}, FrameOf(parameters));
}

MadeProjector MakeHyperbolicCassini(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double a = ellipsoid.semiMajor;
    return MakeSoldner(ellipsoid, parameters, 1 / (6 * a * a * (1 - EccentricitySquared(ellipsoid))));
}

}  // namespace ZEPH::projection
