// Distances, azimuths and points along curves on an ellipsoid of any figure. Angles are in radians,
// azimuths clockwise from north, lengths in the unit of the ellipsoid's axis.

#pragma once

#include <span>
#include <variant>

#include "projection/geodesy/GeodesicSeries.h"
#include "projection/geodesy/PlaneSections.h"
#include "projection/base/Projector.h"
#include "projection/geodesy/RhumbLines.h"

namespace ZEPH::projection {

// Callers pass these numbers.
enum class CurveType : int32_t {
    Geodesic = 0,       // the shortest way
    RhumbLine = 1,      // one azimuth all along
    GreatEllipse = 2,   // in a plane with the ellipsoid's centre
    NormalSection = 3,  // in a plane with the normal at the start
};

struct GeodeticLine {
    double length;
    double azimuth;      // at the first point, towards the second
    double backAzimuth;  // at the second point, towards the first
};

// The line from a point to itself is all zero, one with a coordinate that is no number is NaN.
GeodeticLine GeodeticInverse(const Ellipsoid&, WKSPoint from, WKSPoint to, CurveType);

// A curve that leaves a point in some azimuth, prepared for finding many points on it.
class GeodeticPath {
public:
    GeodeticPath(const Ellipsoid&, WKSPoint start, double azimuth, CurveType);

    // Longitudes come back within half a turn of 0 and jump by half a turn at a pole.
    // A rhumb line that has wound itself up at a pole has no point: NaN.
    WKSPoint At(double distance) const;

private:
    struct ExactGeodesic {
        Ellipsoid ellipsoid;
        WKSPoint start;
        double azimuth;

        WKSPoint At(double distance) const;
    };
    using Path = std::variant<GeodesicPath, RhumbPath, SectionPath, ExactGeodesic>;
    static Path Choose(const Ellipsoid&, WKSPoint start, double azimuth, CurveType);

    Path path_;
};

inline WKSPoint GeodeticDirect(const Ellipsoid& ellipsoid, WKSPoint start, double distance, double azimuth,
                               CurveType type) {
    return GeodeticPath(ellipsoid, start, azimuth, type).At(distance);
}

// Puts evenly spaced points into `points`, both ends included, and answers how many: as few as keep them
// at most `maxSpacing` apart, or, with a spacing of 0 or where these do not suffice, as many as there is room for.
size_t DensifyGeodetic(const Ellipsoid&, WKSPoint from, WKSPoint to, CurveType, double maxSpacing,
                       std::span<WKSPoint> points);

}  // namespace ZEPH::projection
