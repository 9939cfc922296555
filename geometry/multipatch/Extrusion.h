// What every way to extrude a geometry begins with.

#pragma once

#include "geometry/multipatch/MultiPatch.h"

namespace ZEPH {

// A polyline, polygon or envelope.
bool IsExtrudable(IGeometry& geometry);

inline constexpr Failure kExtrusionWithoutValue = InvalidArgument(375);

// As a simple polyline or polygon without curves, in this reference unless that is null. It may be the caller's own, unless
// it is a copy. An envelope becomes the rectangle at its lowest height. Geometries that count as simple may be not quite:
// where that would do harm, they are simplified all the same. Throws FailedCall.
struct PreparedGeometry {
    ComPtr<IGeometry> geometry;
    bool isCopy;
};
PreparedGeometry PreparedForExtrusion(IGeometry& geometry, ISpatialReference* reference, bool trustsSimple = true);

// For a geometry in this reference. The heights of the line's ends, whether or not it is Z-aware, are floor and roof. Throws
// FailedCall.
ExtrusionSettings SettingsAlong(ILine& line, ISpatialReference* reference);

}  // namespace ZEPH
