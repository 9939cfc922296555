// Cylindrical maps, on which all meridians are parallel straight lines, and the Equal Earth map that bends them.

#include <cmath>

#include "projection/maps/ArrayProjector.h"
#include "projection/maps/Families.h"
#include "projection/base/Latitudes.h"

namespace ZEPH::projection {

namespace {

// Turns longitude and latitude in radians into map coordinates and back for a family of world
// maps. Each struct holds constants worked out once, and its Forward and Inverse overwrite x and y
// in place, so an input must be read before it is replaced. The makers at the end derive those
// constants from the ellipsoid and the parameters, then hand the struct to Projected together with
// FrameOf(parameters). Makers that take a parallel of true scale go through OnCylinder, which can
// return null instead of a projector.
struct Mercator {
    static constexpr FarSide kFarSide = FarSide::CountsOn;

    AuxiliaryLatitude conformal;
    double radius;  // of the equator on the map

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        x = radius * x;
        y = radius * ToIsometric(conformal, y);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        x = x / radius;
        y = FromIsometric<V>(conformal, y / radius);
    }
};

struct SphericalMercator {
    static constexpr FarSide kFarSide = FarSide::CountsOn;

    double radius;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        x = radius * x;
        y = radius * IsometricLatitude(s, c);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        // Taking the absolute value keeps t between 0 and 1, so a far northing sends t to 0 and
        // the latitude to the pole instead of overflowing. At y = 0, t is 1, its arctangent is a
        // quarter of pi and the latitude comes out as 0. The sign of y goes back on at the end.
        const V t = Exp<V>(Abs(y) / -radius);
        x = x / radius;
        y = CopySign<V>(kHalfPi - 2 * Atan2<V>(t, 1 + V{}), y);
    }
};

// Parallels at their true distance from the equator.
struct Equidistant {
    static constexpr FarSide kFarSide = FarSide::CountsOn;

    Meridian meridian;
    double radius;  // of the equator on the map

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        x = radius * x;
        // Distance along the meridian does not depend on the radius, so the choice of parallel
        // stretches the map only from east to west.
        y = meridian.Length(y, s, c);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        x = x / radius;
        y = meridian.LatitudeAt(y);
    }
};

// Mercator's map of four fifths of the latitude, stretched by the inverse, so that the poles come into sight.
struct Miller {
    static constexpr FarSide kFarSide = FarSide::CountsOn;

    double radius;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCos<V>(0.8 * y, s, c);
        x = radius * x;
        // At the pole 0.8 * 90 is 72 degrees, whose isometric latitude is about 1.843, so the pole
        // lies 1.25 * 1.843 = 2.303 radii from the equator.
        y = 1.25 * radius * IsometricLatitude(s, c);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V s, c;
        SinCosOfIsometric<V>(0.8 / radius * y, s, c);
        x = x / radius;
        y = 1.25 * Atan2(s, c);
    }
};

// Areas hold because radius * pole equals the square of the authalic radius: what one direction
// gains the other loses. Both makers of this struct must keep that product.
struct EqualArea {
    static constexpr FarSide kFarSide = FarSide::CountsOn;

    AuxiliaryLatitude authalic;
    double radius;  // of the equator on the map
    double pole;    // northing of the pole

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        authalic.SinCosFrom(y, s, c);
        x = radius * x;
        y = pole * s;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        x = x / radius;
        y = authalic.ToGeographic<V>(y / pole);
    }
};

struct EqualEarth {
    static constexpr FarSide kFarSide = FarSide::Ends;
    static constexpr double kRoot3 = 1.7320508075688772;
    // Northing by the parametric latitude t: t (c[0] + c[1] t^2 + c[2] t^4 + ...); and its derivative.
    static constexpr double c[] = {1.340264, -0.081106, 0, 0.000893, 0.003796};
    // Each coefficient of c times its power of t: 1, 3, 5, 7, 9. A change to c has to be made here
    // too, since both the areas and the inverse rest on it.
    static constexpr double d[] = {1.340264, 3 * -0.081106, 0, 7 * 0.000893, 9 * 0.003796};

    AuxiliaryLatitude authalic;
    double radius;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c0;
        authalic.SinCosFrom(y, s, c0);
        // The sine stays within 0.866, so t ends at 60 degrees and the cosine never falls below
        // one half: the pole becomes a line, not a point.
        s = kRoot3 / 2 * s;
        const V cosine = Sqrt<V>((1 - s) * (1 + s)), t = Atan2(s, cosine), t2 = t * t;
        // Dividing by the slope of the northing keeps areas true. At the equator x grows by 2 /
        // 1.732 / 1.340264 = 0.8615 and y by 1.340264 * 0.866 = 1.1607 per radian, and their
        // product is 1.
        x = radius * 2 / kRoot3 * x * cosine / Polynomial(t2, d);
        y = radius * t * Polynomial(t2, c);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V north = y / radius;
        V t = north / c[0];
        // Newton's method for the t whose northing is north, starting from the linear term alone.
        // The number of steps is fixed, with no test of convergence.
        for (int i = 0; i < 6; ++i) {
            const V t2 = t * t;
            t -= (t * Polynomial(t2, c) - north) / Polynomial(t2, d);
        }
        V s, cosine;
        SinCos(t, s, cosine);
        x = x * kRoot3 * Polynomial<V>(t * t, d) / (2 * radius * cosine);
        // Undoes the factor of Forward, which leaves the sine of the authalic latitude, not the
        // angle.
        y = authalic.ToGeographic<V>(2 / kRoot3 * s);
    }
};

// A cylinder is true to scale along one parallel, where it has this radius. One through the poles makes no map.
template <class Make>
MadeProjector OnCylinder(const Ellipsoid& ellipsoid, double parallel, const Make& make) {
    const double radius = ParallelRadius(ellipsoid, parallel);
    // The limit is relative because the cosine of a rounded 90 degrees is tiny but not zero. A
    // radius that is NaN fails the comparison as well and gives null.
    return radius > ellipsoid.semiMajor * 1e-9 ? make(radius) : nullptr;
}

MadeProjector MakeEquidistant(const Ellipsoid& ellipsoid, const ParameterValues& parameters, double parallel) {
    return OnCylinder(ellipsoid, parallel, [&](double radius) {
        return Projected(Equidistant{Meridian(ellipsoid), radius}, FrameOf(parameters));
    });
}

// Keeps the equatorial radius, unlike the authalic sphere of the equal-area maps.
Ellipsoid SphereOf(const Ellipsoid& ellipsoid) { return {ellipsoid.semiMajor, 0}; }

}  // namespace

MadeProjector MakeMercatorByScale(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double radius = parameters[kScaleFactor] * ellipsoid.semiMajor;
    return Projected(Mercator{ConformalLatitude(ellipsoid), radius}, FrameOf(parameters));
}

MadeProjector MakeMercatorByParallel(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    // The parallel's own radius becomes that of the equator on the map: on a sphere, 60 degrees
    // gives half the semi-major axis, so the equator is drawn at half scale.
    return OnCylinder(ellipsoid, parameters[kStandardParallel1], [&](double radius) {
        return Projected(Mercator{ConformalLatitude(ellipsoid), radius}, FrameOf(parameters));
    });
}

MadeProjector MakeSphericalMercator(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return Projected(SphericalMercator{parameters[kScaleFactor] * ellipsoid.semiMajor}, FrameOf(parameters));
}

// Puts the latitude into the sphere's formula as it comes, whatever the flattening, and reads no
// scale factor.
MadeProjector MakePseudoMercator(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return Projected(SphericalMercator{ellipsoid.semiMajor}, FrameOf(parameters));
}

MadeProjector MakeEquirectangular(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeEquidistant(ellipsoid, parameters, parameters[kStandardParallel1]);
}

MadeProjector MakeSphericalEquirectangular(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeEquidistant(SphereOf(ellipsoid), parameters, parameters[kStandardParallel1]);
}

MadeProjector MakeOldEquirectangular(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    // Here the latitude of origin serves as the parallel of true scale, and the standard parallel
    // is not read.
    return MakeEquidistant(ellipsoid, parameters, parameters[kLatitudeOfOrigin]);
}

MadeProjector MakePlateCarree(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeEquidistant(SphereOf(ellipsoid), parameters, parameters[kLatitudeOfOrigin]);
}

MadeProjector MakeMiller(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return Projected(Miller{ellipsoid.semiMajor}, FrameOf(parameters));
}

MadeProjector MakeEqualAreaCylinder(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double sphere = AuthalicRadius(ellipsoid);
    return OnCylinder(ellipsoid, parameters[kStandardParallel1], [&](double radius) {
        return Projected(EqualArea{AuthalicLatitude(ellipsoid), radius, sphere * sphere / radius}, FrameOf(parameters));
    });
}

MadeProjector MakeSphericalEqualAreaCylinder(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double sphere = AuthalicRadius(ellipsoid), parallel = parameters[kStandardParallel1];
    // The ellipsoid's radius only serves to turn away a parallel at a pole, which also keeps the
    // division by the cosine finite. At 60 degrees the radius is 0.5 and the pole 2 authalic
    // radii.
    return OnCylinder(ellipsoid, parallel, [&](double) {
        return Projected(EqualArea{{}, sphere * std::cos(parallel), sphere / std::cos(parallel)}, FrameOf(parameters));
    });
}

MadeProjector MakeEqualEarth(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return Projected(EqualEarth{AuthalicLatitude(ellipsoid), AuthalicRadius(ellipsoid)}, FrameOf(parameters));
}

}  // namespace ZEPH::projection
