// Formulas that move positions between datums (Helmert, Molodensky-Badekas, abridged Molodensky), over blocks of points
// with one coordinate beside the other.

#pragma once

#include <array>
#include <cstddef>
#include <memory>

#include "projection/base/Projector.h"

namespace ZEPH::projection {

// Longitudes from Greenwich and latitudes in radians, heights above the ellipsoid in metres. All points hold
// numbers, also those behind the last point in use.
struct alignas(64) PositionBlock {
    static constexpr size_t kSize = 64;

    double longitude[kSize] = {}, latitude[kSize] = {}, height[kSize] = {};
};

class DatumShift {
public:
    virtual ~DatumShift() = default;

    // The first `count` points, in place. What has no counterpart becomes NaN.
    virtual void Forward(PositionBlock&, size_t count) const = 0;
    virtual void Inverse(PositionBlock&, size_t count) const = 0;
};

struct Vector {
    double x = 0, y = 0, z = 0;
};

// Point vectors turn by the rotations (the frame by their negatives), all about one point.
struct GeocentricParameters {
    Vector translation;          // metres
    Vector rotation;             // radians
    double scaleDifference = 0;  // as a ratio
    Vector origin;               // of rotation and scale; metres
};
std::shared_ptr<const DatumShift> MakeGeocentricShift(const Ellipsoid& from, const Ellipsoid& to,
                                                      const GeocentricParameters&);

std::shared_ptr<const DatumShift> MakeMolodensky(const Ellipsoid& from, const Ellipsoid& to, const Vector& translation,
                                                 bool abridged);

// Longitude and latitude in radians, heights in metres.
std::shared_ptr<const DatumShift> MakeOffsets(const Vector& offsets);

class Grid;
std::shared_ptr<const DatumShift> MakeGridShift(std::shared_ptr<const Grid>);

}  // namespace ZEPH::projection
