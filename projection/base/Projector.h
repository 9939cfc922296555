// A map projection, prepared once from its constants and then applied to whole arrays.
//
// In a system's area of use both ways are exact to a micrometre on the map and 1e-12 degrees on the globe. Positions
// that it cannot show are NaN.

#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "zeph/Coordinates.h"

namespace ZEPH::projection {

struct Ellipsoid {
    double semiMajor;   // metres
    double flattening;  // not its inverse; 0 for a sphere

    friend bool operator==(const Ellipsoid&, const Ellipsoid&) = default;
};

// The parameters of projections. The index fixes the meaning.
enum ParameterIndex : uint8_t {
    kFalseEasting,
    kFalseNorthing,
    kCentralMeridian,    // or the longitude of origin
    kStandardParallel1,  // or the latitude of the first point, or a pseudo standard parallel
    kStandardParallel2,  // or the latitude of the second point
    kScaleFactor,
    kLatitudeOfOrigin,  // or the central parallel
    kAzimuth,
    kLongitudeOfPoint1,
    kLongitudeOfPoint2,
    kLongitudeOfCenter,
    kLatitudeOfCenter,
    kXScale,
    kYScale,
    kPlaneRotation,  // or the height
    kZoneWidth,
    kParameterCount = 24,
};

// In radians, metres and plain ratios, whatever the coordinate system's own units are.
using ParameterValues = std::array<double, kParameterCount>;

class Projector {
public:
    virtual ~Projector() = default;

    // Both work in place and answer how many points were converted; a point that has no
    // image becomes NaN and the others go on. Longitude and latitude are in radians, longitude
    // first and counted from the system's own prime meridian; eastings and northings in metres.
    // A cylindrical map goes on beside itself: 190 degrees from its centre lies right of its edge, so that
    // no line is smeared over the map. Other maps take a longitude whatever turn it is given in.
    virtual size_t Forward(std::span<WKSPoint> points) const = 0;

    // Longitudes come back within half a turn of `centre`.
    virtual size_t Inverse(std::span<WKSPoint> points, double centre) const = 0;
};

// `method` is the registry's code of the projection method, or one of the library's own codes.
// Null when the method is unknown or its constants make no sense.
std::shared_ptr<const Projector> MakeProjector(int method, const Ellipsoid&, const ParameterValues&);

}  // namespace ZEPH::projection
