// The geodesic problems on an ellipsoid that is nearly a sphere, as series in its flattening.
// Exact to a few nanometres up to a flattening of 1/150; all figures of the earth lie far below.

#pragma once

#include <array>

#include "projection/base/EllipseArcs.h"
#include "projection/base/Projector.h"

namespace ZEPH::projection {

// The difference of two longitudes, by no more than half a turn. Half a turn goes the way that the numbers say: areas at a pole
// hang on that, and a last digit must not turn it round.
double ShorterWay(double from, double to);

class GeodesicSeries {
public:
    static constexpr double kMaxFlattening = 1. / 150;

    GeodesicSeries() = default;
    explicit GeodesicSeries(const Ellipsoid&);

    struct Line {
        double length, azimuth, arrival;  // both azimuths point onwards
    };

    // False when the points lie so near to each other's antipodes that the iteration is no use.
    bool Inverse(WKSPoint from, WKSPoint to, Line& line) const;

    // What lies between the line and the equator, positive on the way east in the north and west in the south. False as
    // above. Exact to some square centimetres, and far better for the sides of a parcel.
    bool AreaBelow(WKSPoint from, WKSPoint to, double& area) const;
    double SurfaceArea() const;

private:
    friend class GeodesicPath;

    // The great circle through two points on the auxiliary sphere, where latitudes are reduced ones.
    struct Circle {
        ReducedLatitude from, to;
        double sinLatitudes;                                                 // of their difference
        double sinHalf = 0, cosHalf = 1, sine = 0, cosine = 1, versine = 0;  // of the difference of longitude
        double sinArc = 0, cosArc = 1, arc = 0;
        double east = 0, north = 0;  // where it leads at first, times sinArc
        double sinAzimuth0 = 0;      // where it crosses the equator
        double epsilon = 0;
        std::array<double, 6> waves{};

        Circle(WKSPoint start, WKSPoint end, double axisRatio);
    };
    bool Close(Circle& circle, double longitude) const;

    // Terms 1 to 5 of the longitude series, and its factor, for one geodesic.
    struct LongitudeTerms {
        double scale;
        std::array<double, 5> sines;
    };
    LongitudeTerms Longitude(double epsilon) const;

    double flattening_ = 0, axisRatio_ = 1, semiMinor_ = 0, secondEccentricity2_ = 0;
    std::array<double, 6> scale_{};
    std::array<double, 15> sines_{};
    double authalicRadius2_ = 0, areaScale_ = 0;
    std::array<double, 5> areaTerms_{};
};

// One geodesic, prepared for finding many points on it.
class GeodesicPath {
public:
    GeodesicPath(const GeodesicSeries&, WKSPoint start, double azimuth);

    WKSPoint At(double distance) const;  // longitude within half a turn of 0

private:
    double LongitudeOnPath(double arc, double sine, double cosine) const;

    // The two angles count from the northward crossing of the equator, where the azimuth is azimuth0.
    double axisRatio_, sinAzimuth0_, cosAzimuth0_, startMeanAngle_;
    double longitudeScale_, startLongitude_, startLongitudeOnPath_;
    std::array<double, 5> longitudeSines_;
    NearCircle arc_;
};

}  // namespace ZEPH::projection
