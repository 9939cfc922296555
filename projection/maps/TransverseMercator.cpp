// Transverse Mercator by Krueger's series: the sphere of the conformal latitude is mapped exactly, and
// a short sum over the complex plane makes the central meridian true to scale.

#include <algorithm>

#include "projection/maps/ArrayProjector.h"
#include "projection/maps/Families.h"
#include "projection/base/Latitudes.h"

namespace ZEPH::projection {

namespace {

constexpr int kTerms = SineSeries::kTerms;

// Coefficients of n^(k + 1), n^(k + 2), ... in the k-th term of the sum from the conformal sphere to
// the map, and of that back.
constexpr double kToMap[kTerms][kTerms] = {
    {1. / 2, -2. / 3, 5. / 16, 41. / 180, -127. / 288, 7891. / 37800, 72161. / 387072, -18975107. / 50803200},
    {13. / 48, -3. / 5, 557. / 1440, 281. / 630, -1983433. / 1935360, 13769. / 28800, 148003883. / 174182400},
    {61. / 240, -103. / 140, 15061. / 26880, 167603. / 181440, -67102379. / 29030400, 79682431. / 79833600},
    {49561. / 161280, -179. / 168, 6601661. / 7257600, 97445. / 49896, -40176129013. / 7664025600},
    {34729. / 80640, -3418889. / 1995840, 14644087. / 9123840, 2605413599. / 622702080},
    {212378941. / 319334400, -30705481. / 10378368, 175214326799. / 58118860800},
    {1522256789. / 1383782400, -16759934899. / 3113510400},
    {1424729850961. / 743921418240},
};
constexpr double kFromMap[kTerms][kTerms] = {
    {-1. / 2, 2. / 3, -37. / 96, 1. / 360, 81. / 512, -96199. / 604800, 5406467. / 38707200, -7944359. / 67737600},
    {-1. / 48, -1. / 15, 437. / 1440, -46. / 105, 1118711. / 3870720, -51841. / 1209600, -24749483. / 348364800},
    {-17. / 480, 37. / 840, 209. / 4480, -5569. / 90720, -9261899. / 58060800, 6457463. / 17740800},
    {-4397. / 161280, 11. / 504, 830251. / 7257600, -466511. / 2494800, -324154477. / 7664025600},
    {-4583. / 161280, 108847. / 3991680, 8005831. / 63866880, -22894433. / 124540416},
    {-20648693. / 638668800, 16363163. / 518918400, 2204645983. / 12915302400},
    {-219941297. / 5535129600, 497323811. / 12454041600},
    {-191773887257. / 3719607091200},
};

SineSeries AtFlattening(const double (&table)[kTerms][kTerms], double n) {
    double c[kTerms];
    double power = n;
    for (int k = 0; k < kTerms; ++k, power *= n) {
        double sum = 0;
        for (int i = kTerms - 1 - k; i >= 0; --i) sum = sum * n + table[k][i];
        c[k] = sum * power;
    }
    return SineSeries(c);
}

// The sum for a complex angle, given sine and cosine of the real part and those, hyperbolic, of the
// imaginary one. The polynomial has real coefficients: dividing it by the square that has cos 2z and
// its conjugate as roots leaves real arithmetic throughout.
template <class V>
ZEPH_INLINE void ComplexSum(const SineSeries& series, const V& sin2, const V& cos2, const V& sinh2, const V& cosh2,
                            V& real, V& imaginary) {
    const V re = cos2 * cosh2, im = -sin2 * sinh2;  // cos 2z
    const V twice = 2 * re, square = re * re + im * im;
    V b1 = series.p[kTerms - 1] + V{}, b2{};
    for (int i = kTerms - 2; i >= 1; --i) {
        const V b = (series.p[i] - square * b2) + twice * b1;
        b2 = b1;
        b1 = b;
    }
    const V a = (series.p[0] - square * b2) + re * b1, b = im * b1;
    const V sineRe = sin2 * cosh2, sineIm = cos2 * sinh2;
    real = sineRe * a - sineIm * b;
    imaginary = sineRe * b + sineIm * a;
}

struct TransverseMercator {
    static constexpr FarSide kFarSide = FarSide::Periodic;

    AuxiliaryLatitude conformal;
    SineSeries toMap, fromMap;
    double radius;    // of the map's sphere, times the scale of the central meridian
    double origin;    // northing of the latitude of origin
    double farthest;  // where the sums stop being good to a tenth of a millimetre

    TransverseMercator(const Ellipsoid& ellipsoid, double scale, double latitudeOfOrigin)
        : conformal(ConformalLatitude(ellipsoid)) {
        const double n = ThirdFlattening(ellipsoid);
        toMap = AtFlattening(kToMap, n);
        fromMap = AtFlattening(kFromMap, n);
        radius = scale * RectifyingRadius(ellipsoid);
        // Terms shrink by |n| exp(2 eta), eta being the easting in radii.
        farthest = std::clamp(0.5 * std::log(0.04 / std::abs(n)), 1., 15.);
        Lanes<2> x{}, y = latitudeOfOrigin + Lanes<2>{};
        origin = 0;
        Forward(x, y);
        origin = y[0];
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V sinLon, cosLon, s, c;
        SinCos(x, sinLon, cosLon);
        conformal.SinCosFrom(y, s, c);
        // The sphere: tan xi = s / north, tanh eta = east.
        const V north = c * cosLon, east = c * sinLon;
        const V xi = Atan2(s, north), eta = 0.5 * LogOfRatio<V>(1 + east, 1 - east, 2 * east);
        const V square = s * s + north * north, inverse = 1 / square;  // 1 - east^2, without its rounding
        V dXi, dEta;
        ComplexSum<V>(toMap, 2 * s * north * inverse, (north - s) * (north + s) * inverse, 2 * east * inverse,
                      (1 + east * east) * inverse, dXi, dEta);
        x = Abs(eta) <= farthest ? radius * (eta + dEta) : NAN + V{};
        y = radius * (xi + dXi) - origin;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V xi = (y + origin) / radius, eta = x / radius;
        V s, c;
        SinCos(xi, s, c);
        const V grown = Exp(eta), shrunk = 1 / grown;
        const V sh = 0.5 * (grown - shrunk), ch = 0.5 * (grown + shrunk);
        V u, v;
        ComplexSum<V>(fromMap, 2 * s * c, (c - s) * (c + s), 2 * sh * ch, 1 + 2 * sh * sh, u, v);
        // Both sums are small: turn the sines and cosines instead of taking new ones.
        const V u2 = u * u, v2 = v * v;
        constexpr double c2 = 1. / 2, c3 = 1. / 6, c4 = 1. / 24, c5 = 1. / 120, c6 = 1. / 720;
        const V sinU = u - u * u2 * (c3 - u2 * c5), cosU = 1 - u2 * (c2 - u2 * (c4 - u2 * c6));
        const V sinhV = v + v * v2 * (c3 + v2 * c5), coshV = 1 + v2 * (c2 + v2 * (c4 + v2 * c6));
        const V sinXi = s * cosU + c * sinU, cosXi = c * cosU - s * sinU;
        const V sinhEta = sh * coshV + ch * sinhV;
        const V across = Sqrt<V>(sinhEta * sinhEta + cosXi * cosXi);
        const V size = 1 / Sqrt<V>(across * across + sinXi * sinXi);
        const Mask<V> onMap = (Abs(eta) <= farthest + 0.01) & (Abs(xi) <= kPi + 1e-12);
        x = onMap ? Atan2(sinhEta, cosXi) : NAN + V{};
        y = conformal.ToGeographic<V>(sinXi * size, across * size);
    }
};

// Zones side by side in one system: the millions of the easting give the zone, counting from 1.
struct Zoned {
    static constexpr FarSide kFarSide = FarSide::Periodic;
    static constexpr double kApart = 1e6;

    TransverseMercator map;
    double width;  // of a zone, in radians

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        const V fromStart = x - Floor<V>(x / (2 * kPi) + 1e-12) * (2 * kPi);
        const V zone = Floor<V>(fromStart / width + 1e-12);
        x = fromStart - (zone + 0.5) * width;
        map.Forward(x, y);
        x += (zone + 1) * kApart;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V zone = Round<V>(x / kApart);
        const Mask<V> exists = (zone >= 1) & ((zone - 1) * width < 2 * kPi - 1e-9);
        x = exists ? x - zone * kApart : NAN + V{};
        map.Inverse(x, y);
        x += (zone - 0.5) * width;
    }
};

TransverseMercator MapOf(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return TransverseMercator(ellipsoid, parameters[kScaleFactor], parameters[kLatitudeOfOrigin]);
}

}  // namespace

MadeProjector MakeTransverseMercator(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return Projected(MapOf(ellipsoid, parameters), FrameOf(parameters));
}

MadeProjector MakeTransverseMercatorSouth(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    Frame frame = FrameOf(parameters);
    frame.eastward = frame.northward = -1;
    return Projected(MapOf(ellipsoid, parameters), frame);
}

MadeProjector MakeZonedGrid(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    if (!(parameters[kZoneWidth] > 1e-3)) return nullptr;
    return Projected(Zoned{MapOf(ellipsoid, parameters), parameters[kZoneWidth]}, FrameOf(parameters));
}

}  // namespace ZEPH::projection
