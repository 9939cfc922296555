// Conic maps: Lambert's conformal one in its variants, Albers' equal-area one, the equidistant one, and the grid of the
// Levant.

#include <cmath>

#include "projection/maps/ArrayProjector.h"
#include "projection/maps/Families.h"
#include "projection/base/Latitudes.h"

namespace ZEPH::projection {

namespace {

// The constants of a cone come from differences of nearly equal numbers, so they take the longer type.
using Long = long double;

// A parallel of latitude on an ellipsoid with a major axis of 1.
struct Parallel {
    Long sine, radius, isometric, area;  // area: from the equator, per radian of longitude, times 2

    Parallel(Long e2, double latitude) : sine(std::sin(Long(latitude))) {
        const Long bend = 1 - e2 * sine * sine;
        radius = std::cos(Long(latitude)) / std::sqrt(bend);
        isometric = std::atanh(sine) - e2 * AtanhByE(e2, sine);
        area = (1 - e2) * (sine / bend + AtanhByE(e2, sine));
    }
};

// A cone that is open this little is a cylinder, and the formulas still hold.
Long KeepOpen(Long cone) { return std::abs(cone) < 1e-12L ? 1e-12L : cone; }

// What a cone makes of the radii of parallels. Longitudes become angles at the apex, smaller by the
// factor `cone`, which is negative for an apex in the south. Northings count from the equator and not
// from the apex: a flat cone has it so far away that they would lose their last digits.
struct Cone {
    double cone;
    double equator;     // radius of the equator, with the sign of `cone`
    double origin = 0;  // northing of the false origin
    double twist = 0;   // radians by which the grid is turned at the apex

    // ratio: of a parallel's radius to that of the equator; excess: the same less 1
    template <class V>
    ZEPH_INLINE void Unroll(V& x, V& y, const V& ratio, const V& excess) const {
        V s, c;
        SinCos<V>(0.5 * (cone * x - twist), s, c);
        x = equator * ratio * (2 * s * c);
        y = equator * (ratio * (2 * s * s) - excess) - origin;
    }

    // Gives the longitude and the squared ratio with its excess.
    template <class V>
    ZEPH_INLINE V RollUp(const V& x, const V& y, V& square, V& excess) const {
        const V east = x / equator, north = (y + origin) / equator, down = 1 - north;
        square = east * east + down * down;
        excess = east * east + north * (north - 2);
        return (Atan2(east, down) + twist) / cone;
    }
};

template <class Map>
double NorthingOf(const Map& map, double latitude) {
    Lanes<2> x{}, y = latitude + Lanes<2>{};
    map.Forward(x, y);
    return y[0];
}

struct LambertConformal : Cone {
    static constexpr FarSide kFarSide = FarSide::Ends;

    AuxiliaryLatitude conformal;

    LambertConformal(const Ellipsoid& ellipsoid, double parallel1, double parallel2, double scale)
        : conformal(ConformalLatitude(ellipsoid)) {
        const Long e2 = EccentricitySquared(ellipsoid);
        const Parallel p(e2, parallel1), q(e2, parallel2);
        const bool single = std::abs(parallel1 - parallel2) < 1e-8;
        const Long n = KeepOpen(single ? p.sine : std::log(p.radius / q.radius) / (q.isometric - p.isometric));
        cone = n;
        equator = scale * ellipsoid.semiMajor * p.radius * std::exp(n * p.isometric) / n;
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V excess;
        const V ratio = Exp<V>(-cone * ToIsometric(conformal, y), excess);
        Unroll(x, y, ratio, excess);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V square, excess;
        x = RollUp(x, y, square, excess);
        y = FromIsometric<V>(conformal, LogOfRatio<V>(square, 1 + V{}, excess) * (-0.5 / cone));
        // At the apex all longitudes are as good, and the gap of the unrolled cone reaches up to it.
        x = (Abs(y) > kHalfPi - kRim) & (Abs(x) > kPi) ? CopySign<V>(kPi + V{}, x) : x;
    }
};

struct Albers : Cone {
    static constexpr FarSide kFarSide = FarSide::Ends;

    AuxiliaryLatitude authalic;
    double shrinking;  // of the squared radius from the equator to the pole, over that of the equator

    Albers(const Ellipsoid& ellipsoid, double parallel1, double parallel2) : authalic(AuthalicLatitude(ellipsoid)) {
        const Long e2 = EccentricitySquared(ellipsoid);
        const Parallel p(e2, parallel1), q(e2, parallel2);
        const bool single = std::abs(parallel1 - parallel2) < 1e-8;
        const Long n = KeepOpen(single ? p.sine : (p.radius * p.radius - q.radius * q.radius) / (q.area - p.area));
        const Long square = p.radius * p.radius + n * p.area;
        cone = n;
        equator = ellipsoid.semiMajor * std::sqrt(square) / n;
        shrinking = n * Parallel(e2, kHalfPi).area / square;
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        authalic.SinCosFrom(y, s, c);
        const V ratio = Sqrt<V>(1 - shrinking * s);
        Unroll<V>(x, y, ratio, -shrinking * s / (1 + ratio));
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V square, excess;
        x = RollUp(x, y, square, excess);
        y = authalic.ToGeographic<V>(-excess / shrinking);
    }
};

// Parallels at their true distances from each other.
struct EquidistantConic : Cone {
    static constexpr FarSide kFarSide = FarSide::Ends;

    Meridian meridian;

    EquidistantConic(const Ellipsoid& ellipsoid, double parallel1, double parallel2) : meridian(ellipsoid) {
        const Long e2 = EccentricitySquared(ellipsoid), a = ellipsoid.semiMajor;
        const Parallel p(e2, parallel1), q(e2, parallel2);
        const Long from = meridian.Length(parallel1), to = meridian.Length(parallel2);
        const bool single = std::abs(parallel1 - parallel2) < 1e-8;
        const Long n = KeepOpen(single ? p.sine : a * (p.radius - q.radius) / (to - from));
        cone = n;
        equator = a * p.radius / n + from;
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V excess = -meridian.Length(y, s, c) / equator;
        Unroll<V>(x, y, 1 + excess, excess);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V square, excess;
        x = RollUp(x, y, square, excess);
        y = meridian.LatitudeAt<V>(-equator * excess / (1 + Sqrt(square)));
    }
};

// A conformal cone cut short: the distance from the central parallel grows by its cube only.
struct NearConformal {
    static constexpr FarSide kFarSide = FarSide::Folds;

    Meridian meridian;
    double scale, cube, apex, cone, origin;

    NearConformal(const Ellipsoid& ellipsoid, double latitude, double scale)
        : meridian(ellipsoid), scale(scale), cone(std::sin(latitude)), origin(meridian.Length(latitude)) {
        const double e2 = EccentricitySquared(ellipsoid), bend = 1 - e2 * cone * cone;
        const double across = ellipsoid.semiMajor / std::sqrt(bend), along = across * (1 - e2) / bend;
        cube = 1 / (6 * across * along);
        apex = scale * across / std::tan(latitude);
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCosOfLatitude(y, s, c);
        const V m = meridian.Length(y, s, c) - origin;
        const V north = scale * (m + cube * m * m * m);
        SinCos<V>(0.5 * cone * x, s, c);
        x = (apex - north) * (2 * s * c);
        y = north + (apex - north) * (2 * s * s);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V sign = CopySign<V>(1 + V{}, apex + V{}), down = apex - y;
        const V north = (apex - sign * Sqrt<V>(x * x + down * down)) / scale;
        x = Atan2<V>(sign * x, sign * down) / cone;
        V m = north;
        for (int i = 0; i < 6; ++i) m -= (m + cube * m * m * m - north) / (1 + 3 * cube * m * m);
        y = meridian.LatitudeAt<V>(m + origin);
    }
};

template <class Map>
MadeProjector AtFalseOrigin(Map map, const Frame& frame, double latitude, double twist = 0) {
    map.origin = NorthingOf(map, latitude);
    map.twist = twist;
    return std::isfinite(map.origin) && std::isfinite(map.equator) ? Projected(map, frame) : nullptr;
}

MadeProjector MakeLambert(const Ellipsoid& ellipsoid, const ParameterValues& parameters, double scale,
                          double twist = 0) {
    const LambertConformal map(ellipsoid, parameters[kStandardParallel1], parameters[kStandardParallel2], scale);
    return AtFalseOrigin(map, FrameOf(parameters), parameters[kLatitudeOfOrigin], twist);
}

MadeProjector MakeLambertAtOrigin(const Ellipsoid& ellipsoid, const ParameterValues& parameters, const Frame& frame) {
    const double latitude = parameters[kLatitudeOfOrigin];
    return AtFalseOrigin(LambertConformal(ellipsoid, latitude, latitude, parameters[kScaleFactor]), frame, latitude);
}

}  // namespace

MadeProjector MakeLambertOneParallel(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeLambertAtOrigin(ellipsoid, parameters, FrameOf(parameters));
}

MadeProjector MakeLambertWest(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    Frame frame = FrameOf(parameters);
    frame.eastward = -1;
    return MakeLambertAtOrigin(ellipsoid, parameters, frame);
}

MadeProjector MakeLambertTwoParallels(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeLambert(ellipsoid, parameters, 1);
}

// Belgium's grid was turned by 29.2985 seconds when it was computed anew.
MadeProjector MakeLambertBelgium(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeLambert(ellipsoid, parameters, 1, 29.2985 / 3600 * (kPi / 180));
}

MadeProjector MakeLambertMichigan(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeLambert(ellipsoid, parameters, parameters[kScaleFactor]);
}

MadeProjector MakeLambertNearConformal(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double latitude = parameters[kLatitudeOfOrigin];
    if (!(std::abs(latitude) > 1e-6)) return nullptr;
    return Projected(NearConformal(ellipsoid, latitude, parameters[kScaleFactor]), FrameOf(parameters));
}

MadeProjector MakeAlbers(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return AtFalseOrigin(Albers(ellipsoid, parameters[kStandardParallel1], parameters[kStandardParallel2]),
                         FrameOf(parameters), parameters[kLatitudeOfOrigin]);
}

MadeProjector MakeEquidistantConic(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return AtFalseOrigin(EquidistantConic(ellipsoid, parameters[kStandardParallel1], parameters[kStandardParallel2]),
                         FrameOf(parameters), parameters[kLatitudeOfOrigin]);
}

}  // namespace ZEPH::projection
