// What every way to extrude a geometry begins with.

#pragma once

#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// A polyline, polygon or envelope.
bool IsExtrudable(IGeometry& geometry);

// As a simple polyline or polygon without curves. That may be the caller's own, unless it is a copy. An envelope becomes
// the rectangle at its lowest height. Throws FailedCall.
struct PreparedGeometry {
    ComPtr<IGeometry> geometry;
    bool isCopy;
};
PreparedGeometry PreparedForExtrusion(IGeometry& geometry);

}  // namespace ZEPH
