// Latitudes that turn an ellipsoid into a sphere: conformal, authalic (equal areas) and rectifying
// (equal lengths along a meridian), each as a short series in the geographic latitude and back.

#pragma once

#include <cmath>

#include "projection/base/Lanes.h"
#include "projection/base/Projector.h"

namespace ZEPH::projection {

// A sum of c[k] sin 2(k + 1)x, kept as sin 2x times a polynomial in cos 2x.
struct SineSeries {
    static constexpr int kTerms = 8;
    double p[kTerms] = {};

    SineSeries() = default;
    explicit SineSeries(const double (&c)[kTerms]);

    // From sine and cosine of x.
    template <class V>
    ZEPH_INLINE V Sum(const V& sine, const V& cosine) const {
        return 2 * sine * cosine * Polynomial<V>((cosine - sine) * (cosine + sine), p);
    }

    // Adds the sum to the angle whose sine and cosine are given.
    template <class V>
    ZEPH_INLINE void Add(V& sine, V& cosine) const {
        const V d = Sum(sine, cosine), u = d * d;
        const V s = d - d * u * (1. / 6 - u * (1. / 120 - u * (1. / 5040)));
        const V c = u * (0.5 - u * (1. / 24 - u * (1. / 720)));  // 1 - cos d
        const V turned = sine + (cosine * s - sine * c);
        cosine = cosine - (sine * s + cosine * c);
        sine = turned;
    }
};

// What a grid of coordinates has put half a metre beyond the rim of a map belongs onto it. In radians, or parts of the radius.
inline constexpr double kRim = 1e-7;

// 0 or above. A sine that the grid, or rounding, has carried a little beyond 1 is that of a pole; farther lies no point.
template <class V>
ZEPH_INLINE V CosineOf(const V& sine) {
    const V square = (1 - sine) * (1 + sine);
    return Sqrt<V>((square < 1e-14) & (square > -2 * kRim) ? V{} : square);
}

struct AuxiliaryLatitude {
    SineSeries fromGeographic, toGeographic;

    template <class V>
    ZEPH_INLINE void SinCosFrom(const V& latitude, V& sine, V& cosine) const {
        SinCosOfLatitude(latitude, sine, cosine);
        fromGeographic.Add(sine, cosine);
    }

    // From sine and cosine of the auxiliary latitude, the cosine being 0 or above.
    template <class V>
    ZEPH_INLINE V ToGeographic(const V& sine, const V& cosine) const {
        return Atan2(sine, cosine) + toGeographic.Sum(sine, cosine);
    }

    // From the sine alone, which may be a little beyond 1.
    template <class V>
    ZEPH_INLINE V ToGeographic(const V& sine) const {
        return ToGeographic(sine, CosineOf(sine));
    }
};

// The isometric latitude, in which a conformal map's scale is the same both ways, from sine and cosine
// of the latitude on a sphere; infinite at the poles.
template <class V>
ZEPH_INLINE V IsometricLatitude(const V& sine, const V& cosine) {
    return CopySign<V>(cosine == 0 ? __builtin_inf() + V{} : LogOfRatio<V>(1 + Abs(sine), cosine), sine);
}

template <class V>
ZEPH_INLINE V ToIsometric(const AuxiliaryLatitude& conformal, const V& latitude) {
    V s, c;
    conformal.SinCosFrom(latitude, s, c);
    return IsometricLatitude(s, c);
}

// Back to sine and cosine.
template <class V>
ZEPH_INLINE void SinCosOfIsometric(const V& isometric, V& sine, V& cosine) {
    const V t = Exp<V>(-Abs(isometric)), size = 1 / (1 + t * t);
    sine = CopySign<V>((1 - t) * (1 + t) * size, isometric);
    cosine = 2 * t * size;
}

template <class V>
ZEPH_INLINE V FromIsometric(const AuxiliaryLatitude& conformal, const V& isometric) {
    V s, c;
    SinCosOfIsometric(isometric, s, c);
    return conformal.ToGeographic(s, c);
}

AuxiliaryLatitude ConformalLatitude(const Ellipsoid&);
AuxiliaryLatitude AuthalicLatitude(const Ellipsoid&);
AuxiliaryLatitude RectifyingLatitude(const Ellipsoid&);

// atanh(e s) / e, also for a sphere and for an ellipsoid that is higher than wide
template <class Number>
Number AtanhByE(Number e2, Number s) {
    const Number e = std::sqrt(std::abs(e2));
    return e == 0 ? s : (e2 > 0 ? std::atanh(e * s) : std::atan(e * s)) / e;
}

double EccentricitySquared(const Ellipsoid&);
double ThirdFlattening(const Ellipsoid&);
double ParallelRadius(const Ellipsoid&, double latitude);
double AuthalicRadius(const Ellipsoid&);    // of the sphere with the ellipsoid's area
double RectifyingRadius(const Ellipsoid&);  // of the circle with the meridian's length

// Lengths along a meridian, from the equator.
struct Meridian {
    AuxiliaryLatitude rectifying;
    double radius;

    explicit Meridian(const Ellipsoid& ellipsoid)
        : rectifying(RectifyingLatitude(ellipsoid)), radius(RectifyingRadius(ellipsoid)) {}

    template <class V>
    ZEPH_INLINE V Length(const V& latitude, const V& sine, const V& cosine) const {
        return radius * (latitude + rectifying.fromGeographic.Sum(sine, cosine));
    }

    template <class V>
    ZEPH_INLINE V LatitudeAt(const V& length) const {
        const V mu = length / radius;
        V s, c;
        SinCos(mu, s, c);
        return Abs(mu) <= kHalfPi + kRim ? mu + rectifying.toGeographic.Sum(s, c) : __builtin_nan("") + V{};
    }

    double Length(double latitude) const;
};

}  // namespace ZEPH::projection
