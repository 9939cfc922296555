// What every way to extrude a geometry begins with.

#pragma once

#include "geometry/multipatch/MultiPatch.h"

namespace ZEPH {

// A polyline, polygon or envelope.
bool IsExtrudable(IGeometry& geometry);

inline constexpr Failure kExtrusionWithoutValue = InvalidArgument(375);

// Where floors and roofs have their heights from. Lines above each other have a wall each only by their own heights.
enum class HeightsFrom : uint8_t { Numbers, Geometry, Surfaces };

// As a simple polyline or polygon without curves, in this reference unless that is null. It may be the caller's own, unless
// it is a copy. An envelope becomes the rectangle at its lowest height. Geometries that count as simple may be not quite:
// between surfaces that would do harm, and they are simplified all the same. Throws FailedCall.
struct PreparedGeometry {
    ComPtr<IGeometry> geometry;
    bool isCopy;
};
PreparedGeometry PreparedForExtrusion(IGeometry& geometry, ISpatialReference* reference, HeightsFrom heights);

// For a geometry in this reference. The heights of the line's ends, whether or not it is Z-aware, are floor and roof. Throws
// FailedCall.
ExtrusionSettings SettingsAlong(ILine& line, ISpatialReference* reference);

}  // namespace ZEPH
