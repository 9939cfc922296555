// The geodesic problems on an ellipsoid that is nearly a sphere, as series in its flattening.
// Exact to a few nanometres up to a flattening of 1/150; all figures of the earth lie far below.

#pragma once

#include <array>

#include "platform/projection/base/EllipseArcs.h"
#include "platform/projection/base/Projector.h"

namespace ZEPH::projection {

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

private:
    friend class GeodesicPath;

    // Terms 1 to 5 of the longitude series, and its factor, for one geodesic.
    struct LongitudeTerms {
        double scale;
        std::array<double, 5> sines;
    };
    LongitudeTerms Longitude(double epsilon) const;

    double flattening_ = 0, axisRatio_ = 1, semiMinor_ = 0, secondEccentricity2_ = 0;
    std::array<double, 6> scale_{};
    std::array<double, 15> sines_{};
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
