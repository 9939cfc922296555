// Oblique conformal maps: the ellipsoid goes to Gauss' sphere, and that is mapped about an axis of its own.

#include <cmath>

#include "projection/maps/ArrayProjector.h"
#include "projection/maps/Families.h"
#include "projection/maps/Spheres.h"

namespace ZEPH::projection {

namespace {

Frame FrameAtCentre(const ParameterValues& parameters) {
    return {parameters[kLongitudeOfCenter], parameters[kFalseEasting], parameters[kFalseNorthing]};
}

// A cylinder touches the sphere along a great circle through the centre.
struct ObliqueMercator {
    static constexpr FarSide kFarSide = FarSide::Folds;

    GaussSphere sphere;
    double radius;
    double sinAzimuth, cosAzimuth;  // of the great circle at the centre
    double sinSkew, cosSkew;        // of the same direction on the map
    double origin = 0;              // distance along the circle to the grid's origin

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, east, north, up;
        sphere.ToSphere(y, s, c);
        sphere.centre.FromSphere<V>(sphere.stretch * x, s, c, east, north, up);
        const V along = north * cosAzimuth + east * sinAzimuth, right = east * cosAzimuth - north * sinAzimuth;
        const V u = radius * Atan2(along, up) - origin;
        const V v = radius * 0.5 * LogOfRatio<V>(1 + right, 1 - right, 2 * right);
        x = v * cosSkew + u * sinSkew;
        y = u * cosSkew - v * sinSkew;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V u = (x * sinSkew + y * cosSkew + origin) / radius, v = (x * cosSkew - y * sinSkew) / radius;
        V sinU, cosU, right, left, longitude, s, c;
        SinCos(u, sinU, cosU);
        SinCosOfIsometric(v, right, left);
        const V along = left * sinU;
        sphere.centre.ToSphere<V>(along * sinAzimuth + right * cosAzimuth, along * cosAzimuth - right * sinAzimuth,
                                  left * cosU, longitude, s, c);
        x = Abs(u) <= kPi ? longitude / sphere.stretch : NAN + V{};
        y = sphere.FromSphere(s, c);
    }
};

// About the sphere that touches the ellipsoid at the centre, which must not be a pole.
template <class Make>
MadeProjector OnGaussSphere(const Ellipsoid& ellipsoid, const ParameterValues& parameters, const Make& make) {
    const GaussSphere sphere(ellipsoid, parameters[kLatitudeOfCenter]);
    return sphere.centre.cosine > 1e-12 ? make(sphere) : nullptr;
}

ObliqueMercator ObliqueMercatorOn(const GaussSphere& sphere, const ParameterValues& parameters) {
    double azimuth = parameters[kAzimuth], skew = parameters[kPlaneRotation];
    if (std::cos(azimuth) < -1e-12) {  // the same line the other way round
        azimuth -= kPi;
        skew -= kPi;
    }
    return {
        sphere,        parameters[kScaleFactor] * sphere.radius, std::sin(azimuth), std::cos(azimuth), std::sin(skew),
        std::cos(skew)};
}

// Madagascar's grid: a transverse cylinder whose plane is bent by a cubic term, which makes the scale
// true along an oblique line.
struct Laborde {
    static constexpr FarSide kFarSide = FarSide::Folds;
    static constexpr double kFarthest = 1;  // radii from the centre; the cubic term folds the map beyond

    GaussSphere sphere;
    double radius;
    double re, im;  // of the cubic term's factor

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, east, north, up;
        sphere.ToSphere(y, s, c);
        sphere.centre.FromSphere<V>(sphere.stretch * x, s, c, east, north, up);
        const V p = Atan2(north, up), q = 0.5 * LogOfRatio<V>(1 + east, 1 - east, 2 * east);
        const V p3 = p * (p * p - 3 * q * q), q3 = q * (3 * p * p - q * q);
        const Mask<V> near = p * p + q * q < kFarthest;
        x = near ? radius * (q + re * q3 + im * p3) : NAN + V{};
        y = radius * (p + re * p3 - im * q3);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V north0 = y / radius, east0 = x / radius;
        V p = north0, q = east0;
        for (int i = 0; i < 8; ++i) {  // Newton's steps in the complex plane
            const V p2 = p * p - q * q, q2 = 2 * p * q, p3 = p * p2 - q * q2, q3 = p * q2 + q * p2;
            const V offP = p + re * p3 - im * q3 - north0, offQ = q + re * q3 + im * p3 - east0;
            const V slopeP = 1 + 3 * (re * p2 - im * q2), slopeQ = 3 * (re * q2 + im * p2);
            const V size = slopeP * slopeP + slopeQ * slopeQ;
            p -= (offP * slopeP + offQ * slopeQ) / size;
            q -= (offQ * slopeP - offP * slopeQ) / size;
        }
        V sinP, cosP, east, left, longitude, s, c;
        SinCos(p, sinP, cosP);
        SinCosOfIsometric(q, east, left);
        sphere.centre.ToSphere<V>(east, left * sinP, left * cosP, longitude, s, c);
        x = p * p + q * q < kFarthest + 1e-9 ? longitude / sphere.stretch : NAN + V{};
        y = sphere.FromSphere(s, c);
    }
};

// Krovak's cone stands askew on the sphere. It counts southing and westing, from the apex.
struct Krovak {
    static constexpr FarSide kFarSide = FarSide::Folds;

    GaussSphere sphere;
    LocalFrame axis;  // where the cone's axis leaves the sphere
    double cone;
    double radius;       // of the cone's equator
    double south, west;  // false southing and westing
    double xSouth, xWest, ySouth, yWest;
    bool modified;

    // Small corrections that fit the grid to a newer survey: a polynomial about a point in its middle.
    template <class V>
    ZEPH_INLINE void Correction(const V& southing, const V& westing, V& ds, V& dw) const {
        constexpr double c1 = 2.946529277e-02, c2 = 2.515965696e-02, c3 = 1.193845912e-07, c4 = -4.668270147e-07;
        constexpr double c5 = 9.233980362e-12, c6 = 1.523735715e-12, c7 = 1.696780024e-18, c8 = 4.408314235e-18;
        constexpr double c9 = -8.331083518e-24, c10 = -3.689471323e-24;
        const V x = southing - 1089000, y = westing - 654000, x2 = x * x, y2 = y * y;
        // Real and imaginary part of (x + iy)^2 to (x + iy)^4
        const V re2 = x2 - y2, im2 = 2 * x * y, re3 = x * (x2 - 3 * y2), im3 = y * (3 * x2 - y2);
        const V re4 = re2 * re2 - im2 * im2, im4 = 2 * re2 * im2;
        ds = c1 + c3 * x - c4 * y + c5 * re2 - c6 * im2 + c7 * re3 - c8 * im3 + c9 * im4 + c10 * re4;
        dw = c2 + c3 * y + c4 * x + c5 * im2 + c6 * re2 + c7 * im3 + c8 * re3 - c10 * im4 + c9 * re4;
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, sinLon, cosLon;
        sphere.ToSphere(y, s, c);
        SinCos<V>(-sphere.stretch * x, sinLon, cosLon);  // to the west
        const V across = c * cosLon, height = axis.cosine * across + axis.sine * s;
        const V side = c * sinLon, front = axis.sine * across - axis.cosine * s;
        const V left = Sqrt<V>(side * side + front * front);
        const V distance = radius * Exp<V>(-cone * IsometricLatitude(height, left));
        V sine, cosine;
        SinCos<V>(cone * Atan2(side, front), sine, cosine);
        V southing = distance * cosine, westing = distance * sine;
        if (modified) {
            V ds, dw;
            Correction(southing, westing, ds, dw);
            southing -= ds;
            westing -= dw;
        }
        southing += south;
        westing += west;
        x = xSouth * southing + xWest * westing;
        y = ySouth * southing + yWest * westing;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const double size = xSouth * yWest - xWest * ySouth;
        const V mapSouthing = (yWest * x - xWest * y) / size - south;
        const V mapWesting = (xSouth * y - ySouth * x) / size - west;
        V southing = mapSouthing, westing = mapWesting;
        if (modified) {
            V step{};
            for (int i = 0; i < 5; ++i) {
                V ds, dw;
                Correction(southing, westing, ds, dw);
                step = Abs<V>(mapSouthing + ds - southing) + Abs<V>(mapWesting + dw - westing);
                southing = mapSouthing + ds;
                westing = mapWesting + dw;
            }
            southing = step < 1e-4 ? southing : NAN + V{};  // continents away, the corrections outgrow the map
        }
        const V square = (southing * southing + westing * westing) / (radius * radius);
        V height, left, sine, cosine;
        SinCosOfIsometric<V>(LogOfRatio<V>(square, 1 + V{}) * (-0.5 / cone), height, left);
        const V turn = Atan2(westing, southing) / cone;
        SinCos<V>(Abs(turn) <= kPi + 1e-9 ? turn : NAN + V{}, sine, cosine);  // no point in the unrolled cone's gap
        const V front = left * cosine, side = left * sine, across = axis.cosine * height + axis.sine * front;
        const V s = axis.sine * height - axis.cosine * front;
        x = Atan2(side, across) / -sphere.stretch;
        y = sphere.FromSphere<V>(s, Sqrt<V>(side * side + across * across));
    }
};

MadeProjector KrovakOn(const GaussSphere& sphere, const ParameterValues& parameters, bool modified) {
    const double parallel = parameters[kStandardParallel1], cone = std::sin(parallel),
                 turn = parameters[kPlaneRotation];
    const double xScale = parameters[kXScale], yScale = parameters[kYScale];
    if (!(cone > 0 && cone < 1) || xScale == 0 || yScale == 0) return nullptr;
    const double radius =
        parameters[kScaleFactor] * sphere.radius / std::tan(parallel) * std::exp(cone * std::atanh(cone));
    // A quarter turn is meant to be exact.
    const double sine = std::round(std::sin(turn) * 1e15) / 1e15, cosine = std::round(std::cos(turn) * 1e15) / 1e15;
    const Krovak map{.sphere = sphere,
                     .axis = {std::cos(parameters[kAzimuth]), std::sin(parameters[kAzimuth])},
                     .cone = cone,
                     .radius = radius,
                     .south = parameters[kFalseNorthing],
                     .west = parameters[kFalseEasting],
                     .xSouth = xScale * cosine,
                     .xWest = -yScale * sine,
                     .ySouth = xScale * sine,
                     .yWest = yScale * cosine,
                     .modified = modified};
    return Projected(map, Frame{parameters[kLongitudeOfCenter]});
}

}  // namespace

// One variant of Hotine's map counts from the centre, the other from where the line crosses the equator.
MadeProjector MakeHotineFromCentre(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return OnGaussSphere(ellipsoid, parameters, [&](const GaussSphere& sphere) {
        return Projected(ObliqueMercatorOn(sphere, parameters), FrameAtCentre(parameters));
    });
}

MadeProjector MakeHotineFromEquator(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return OnGaussSphere(ellipsoid, parameters, [&](const GaussSphere& sphere) {
        ObliqueMercator map = ObliqueMercatorOn(sphere, parameters);
        map.origin = -map.radius * std::atan2(sphere.centre.sine, sphere.centre.cosine * map.cosAzimuth);
        return Projected(map, FrameAtCentre(parameters));
    });
}

MadeProjector MakeLaborde(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return OnGaussSphere(ellipsoid, parameters, [&](const GaussSphere& sphere) {
        const double azimuth = parameters[kAzimuth], radius = parameters[kScaleFactor] * sphere.radius;
        const Laborde map{sphere, radius, (1 - std::cos(2 * azimuth)) / 12, std::sin(2 * azimuth) / 12};
        return Projected(map, FrameAtCentre(parameters));
    });
}

MadeProjector MakeKrovak(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return OnGaussSphere(ellipsoid, parameters,
                         [&](const GaussSphere& sphere) { return KrovakOn(sphere, parameters, false); });
}

MadeProjector MakeModifiedKrovak(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return OnGaussSphere(ellipsoid, parameters,
                         [&](const GaussSphere& sphere) { return KrovakOn(sphere, parameters, true); });
}

}  // namespace ZEPH::projection
