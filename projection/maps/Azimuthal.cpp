// Azimuthal maps, seen from above a point: stereographic, equal in area, and equidistant.

#include <GeographicLib/Geodesic.hpp>
#include <algorithm>

#include "projection/geodesy/GeodesicSeries.h"
#include "projection/maps/ArrayProjector.h"
#include "projection/maps/Families.h"
#include "projection/maps/Spheres.h"

namespace ZEPH::projection {

namespace {

// Seen from above the pole given by hemisphere. Longitude enters Forward only through its sine and
// cosine, so whole turns need no folding.
struct PolarStereographic {
    static constexpr FarSide kFarSide = FarSide::Periodic;

    AuxiliaryLatitude conformal;
    double hemisphere;  // 1 north, -1 south
    double radius;      // of the equator on the conformal sphere
    // Stays 0 when northings count from the pole itself.
    double origin = 0;  // distance from the pole to the northing's origin

    // From the pole, for a radius of 1
    template <class V>
    ZEPH_INLINE V Distance(const V& latitude) const {
        V s, c;
        conformal.SinCosFrom(latitude, s, c);
        s = hemisphere * s;
        const Mask<V> beyond = s < 0;
        // Both quotients are the tangent of half the angle from the pole. c / (1 + s) would lose
        // digits near the opposite pole, and (1 - s) / c would be 0 / 0 at the near one. For a
        // conformal latitude of 30 degrees in the north it is 0.866 / 1.5 = 0.577.
        return (beyond ? 1 - s : c) / (beyond ? c : 1 + s);
    }

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c;
        SinCos(x, s, c);
        const V distance = radius * Distance(y);
        x = distance * s;
        // The central meridian runs down from a north pole and up from a south pole.
        y = hemisphere * (origin - distance * c);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V down = origin - hemisphere * y;
        // square is the squared tangent of half the angle from the pole, and the half-angle
        // formulas turn it into sine and cosine without trigonometry. A square of 1/3 gives a sine
        // of 0.5 and a cosine of 0.866, which is 30 degrees again. It must be formed before x is
        // overwritten.
        const V square = (x * x + down * down) / (radius * radius), size = 1 / (1 + square);
        x = Atan2(x, down);
        y = hemisphere * conformal.ToGeographic<V>((1 - square) * size, 2 * Sqrt(square) * size);
    }
};

// Takes either pole, with a margin of 1e-10 radians for rounded input; on the Earth that is less
// than a millimetre.
bool IsPole(double latitude) { return std::abs(latitude) > kHalfPi - 1e-10; }

// True to scale at the latitude, or with this scale at a pole.
MadeProjector MakePolar(const Ellipsoid& ellipsoid, const ParameterValues& parameters, double latitude,
                        double scaleAtPole, bool startsAtParallel = false) {
    // The sign of the latitude picks the pole, and the equator has none to pick.
    if (latitude == 0) return nullptr;
    const double e2 = EccentricitySquared(ellipsoid);
    PolarStereographic map{ConformalLatitude(ellipsoid), std::copysign(1., latitude), 1};
    if (IsPole(latitude)) {
        // The factor 2 makes up for Distance, which near the pole grows only half as fast as the
        // angle. On a sphere the divisor is 1, and the radius is twice the semi-major axis times
        // the scale.
        map.radius = 2 * scaleAtPole * ellipsoid.semiMajor / (std::sqrt(1 - e2) * std::exp(e2 * AtanhByE(e2, 1.)));
    } else {
        const double parallel = ParallelRadius(ellipsoid, latitude);
        // Chosen so that the parallel is drawn with its true radius; scaleAtPole plays no part
        // here. On a sphere at 30 degrees this is 0.866 / 0.577 = 1.5 semi-major axes. Distance
        // reads hemisphere, which therefore has to be set already.
        map.radius = parallel / map.Distance<Lanes<2>>(latitude + Lanes<2>{})[0];
        if (startsAtParallel) map.origin = parallel;
    }
    return Projected(map, FrameOf(parameters));
}

// The ellipsoid goes to Gauss' sphere, the sphere to the plane.
struct DoubleStereographic {
    // The longitude is multiplied by stretch, so a whole turn need not lead back to the same
    // place, and longitudes have to be folded first.
    static constexpr FarSide kFarSide = FarSide::Folds;

    GaussSphere sphere;
    double diameter;

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, east, north, up;
        sphere.ToSphere(y, s, c);
        sphere.centre.FromSphere<V>(sphere.stretch * x, s, c, east, north, up);
        // east, north and up are the parts of a unit vector as seen at the centre. Dividing by 1 +
        // up gives the tangent of half the angle from the centre.
        x = diameter * east / (1 + up);
        y = diameter * north / (1 + up);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V east = x / diameter, north = y / diameter;
        // Undoes the division by 1 + up: a point one diameter east has a square of 1 and gives the
        // vector (1, 0, 0), a quarter turn away.
        const V square = east * east + north * north, size = 1 / (1 + square);
        V longitude, s, c;
        sphere.centre.ToSphere<V>(2 * east * size, 2 * north * size, (1 - square) * size, longitude, s, c);
        x = longitude / sphere.stretch;
        y = sphere.FromSphere(s, c);
    }
};

struct LambertEqualArea {
    static constexpr FarSide kFarSide = FarSide::Periodic;

    AuxiliaryLatitude authalic;
    LocalFrame centre;
    double width, height;  // radius of the sphere, stretched so that the centre is true to scale both ways

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        V s, c, east, north, up;
        authalic.SinCosFrom(y, s, c);
        centre.FromSphere(x, s, c, east, north, up);
        // Near the point opposite, 1 + up would lose its digits.
        const V above = up < 0 ? (east * east + north * north) / (1 - up) : 1 + up;
        // Makes the distance from the centre twice the sine of half the angle. A quarter turn
        // away, up is 0 and the distance is the square root of 2, so the disc has the area of the
        // half sphere, 2 pi.
        const V grown = Sqrt<V>(2 / above);
        x = width * grown * east;
        y = height * grown * north;
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        const V right = x / width, top = y / height, square = right * right + top * top;
        // The cosine of half the angle from the centre. The whole map lies in a disc where square
        // is at most 4; beyond it the root is NaN.
        const V shrunk = Sqrt<V>(1 - 0.25 * square);
        V s, c;
        centre.ToSphere<V>(right * shrunk, top * shrunk, 1 - 0.5 * square, x, s, c);
        y = authalic.ToGeographic(s, c);
    }
};

// Without an authalic latitude, of the sphere with the same surface.
MadeProjector MakeEqualArea(const Ellipsoid& ellipsoid, const ParameterValues& parameters,
                            const AuxiliaryLatitude* authalic) {
    const double latitude = parameters[kLatitudeOfOrigin], radius = AuthalicRadius(ellipsoid);
    LambertEqualArea map{{}, {}, radius, radius};
    if (authalic) map.authalic = *authalic;
    Lanes<2> s, c;
    map.authalic.SinCosFrom<Lanes<2>>(latitude + Lanes<2>{}, s, c);
    map.centre = {s[0], c[0]};
    // At a pole both the parallel's radius and the cosine vanish, so the two equal radii stay.
    // Elsewhere width makes the parallel through the centre true to scale, and height keeps the
    // product at radius * radius, and with it the areas.
    if (authalic && c[0] > 1e-9) {
        map.width = ParallelRadius(ellipsoid, latitude) / c[0];
        map.height = radius * radius / map.width;
    }
    return Projected(map, FrameOf(parameters));
}

// True distances and directions from the centre, up to the point opposite.
class AzimuthalEquidistant final : public Projector {
public:
    // geodesic_ works in degrees and series_ in radians, hence latitude_ is held in degrees and
    // divided again for the series.
    AzimuthalEquidistant(const Ellipsoid& ellipsoid, const ParameterValues& parameters)
        : geodesic_(ellipsoid.semiMajor, ellipsoid.flattening),
          series_(ellipsoid),
          hasSeries_(std::abs(ellipsoid.flattening) <= GeodesicSeries::kMaxFlattening),
          frame_(FrameOf(parameters)),
          latitude_(parameters[kLatitudeOfOrigin] * kDegrees),
          rim_(kPi * ellipsoid.semiMajor * (1 - std::abs(ellipsoid.flattening)) * (1 - 1e-9)) {}

    size_t Forward(std::span<WKSPoint> points) const override {
        size_t converted = 0;
        for (WKSPoint& point : points) {
            const auto [distance, azimuth, arrival] = LineTo(point);
            converted += Keep(point, frame_.falseEasting + distance * std::sin(azimuth),
                              frame_.falseNorthing + distance * std::cos(azimuth));
        }
        return converted;
    }

    size_t Inverse(std::span<WKSPoint> points, double centre) const override {
        size_t converted = 0;
        for (WKSPoint& point : points) {
            const double east = point.x - frame_.falseEasting, north = point.y - frame_.falseNorthing;
            const double distance = std::hypot(east, north);
            double latitude, longitude, shortest = distance;
            // The line starts at longitude 0, so the longitude that comes back counts from the
            // central meridian.
            geodesic_.Direct(latitude_, 0, std::atan2(east, north) * kDegrees, distance, latitude, longitude);
            if (distance > rim_) {  // the line may have passed the point opposite
                geodesic_.Inverse(latitude_, 0, latitude, longitude, shortest);
                // A shorter way to the same place means that it already has its point nearer the
                // centre, so this one is refused, with a micrometre to spare. The negated
                // comparison also refuses a NaN.
                if (!(shortest > distance - 1e-6)) latitude = NAN;
            }
            const double x = frame_.meridian + longitude / kDegrees;
            // Brings the longitude to within half a turn of centre: 190 degrees around 0 becomes
            // -170.
            converted += Keep(point, centre + std::remainder(x - centre, 2 * kPi), latitude / kDegrees);
        }
        return converted;
    }

private:
    static constexpr double kDegrees = 180 / kPi;

    GeodesicSeries::Line LineTo(const WKSPoint& point) const {
        constexpr double kRounding =
            1e-14;  // a pole given in other units can come out a few digits beyond a quarter turn
        // Written as a negation so that a NaN latitude ends here too.
        if (!(std::abs(point.y) < kHalfPi + kRounding)) return {NAN, NAN, NAN};
        const WKSPoint to{point.x - frame_.meridian, std::clamp(point.y, -kHalfPi, kHalfPi)};
        GeodesicSeries::Line line;
        // When the series is not used or reports failure, the slower geodesic_ takes over. It
        // expects latitude before longitude, unlike WKSPoint.
        if (hasSeries_ && series_.Inverse({0, latitude_ / kDegrees}, to, line)) return line;
        geodesic_.Inverse(latitude_, 0, to.y * kDegrees, to.x * kDegrees, line.length, line.azimuth, line.arrival);
        line.azimuth /= kDegrees;
        return line;
    }

    // One coordinate that is not finite spoils both, so no half-converted point remains. The
    // result adds 1 or 0 to the callers' counts.
    static bool Keep(WKSPoint& point, double x, double y) {
        const bool finite = std::isfinite(x) && std::isfinite(y);
        point = finite ? WKSPoint{x, y} : WKSPoint{NAN, NAN};
        return finite;
    }

    GeographicLib::Geodesic geodesic_;
    GeodesicSeries series_;  // for all but the surroundings of the point opposite, and several times as fast
    bool hasSeries_;
    Frame frame_;
    double latitude_;
    double rim_;  // no shorter line passes the point opposite
};

}  // namespace

// Answers null unless the latitude of origin is a pole, since the scale factor is applied there.
MadeProjector MakePolarByScale(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const double latitude = parameters[kLatitudeOfOrigin];
    return IsPole(latitude) ? MakePolar(ellipsoid, parameters, latitude, parameters[kScaleFactor]) : nullptr;
}

MadeProjector MakePolarByParallel(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakePolar(ellipsoid, parameters, parameters[kStandardParallel1], 1);
}

// Differs from MakePolarByParallel in the northing, which is the false northing where the parallel
// meets the central meridian, not at the pole.
MadeProjector MakePolarFromParallel(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakePolar(ellipsoid, parameters, parameters[kStandardParallel1], 1, true);
}

// The scale factor goes into the diameter and so applies to the whole map.
MadeProjector MakeDoubleStereographic(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const GaussSphere sphere(ellipsoid, parameters[kLatitudeOfOrigin]);
    if (!std::isfinite(sphere.shift)) return nullptr;
    return Projected(DoubleStereographic{sphere, 2 * parameters[kScaleFactor] * sphere.radius}, FrameOf(parameters));
}

// The pointer to the local value is enough, because MakeEqualArea copies what it points to into
// the map.
MadeProjector MakeLambertAzimuthal(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    const AuxiliaryLatitude authalic = AuthalicLatitude(ellipsoid);
    return MakeEqualArea(ellipsoid, parameters, &authalic);
}

MadeProjector MakeSphericalLambertAzimuthal(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return MakeEqualArea(ellipsoid, parameters, nullptr);
}

// This projector brings its own loops and applies the frame itself, so it is not wrapped by
// Projected.
MadeProjector MakeAzimuthalEquidistant(const Ellipsoid& ellipsoid, const ParameterValues& parameters) {
    return std::make_shared<AzimuthalEquidistant>(ellipsoid, parameters);
}

}  // namespace ZEPH::projection
