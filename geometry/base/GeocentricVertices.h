// Vertices on the globe as X, Y, Z in geocentric metres, and back.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "platform/com/Boundary.h"
#include "runtime/Failures.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// Vertices without a height lie on the spheroid.
void ToGeocentric(VertexArrays& vertices, const GeodeticFrame& frame);
void FromGeocentric(VertexArrays& vertices, const GeodeticFrame& frame);  // they all have heights
// Single points then lie between the system's own first and last longitude, wherever it begins to count.
void PointsFromGeocentric(VertexArrays& vertices, const GeodeticFrame& frame);

// An unknown system whose domain holds such coordinates of the frame's spheroid, and the measures of another reference.
ComPtr<ISpatialReference> GeocentricReference(const GeodeticFrame& frame, ISpatialReference& measured);

inline constexpr Failure kNoGlobe = GeneralFailure(280);  // there is no geographic system
inline constexpr Failure kNoGeocentricZ = GeneralFailure(267);

// Conversions have several steps. When one of them fails, the geometry is again what it was before the first.
template <class Work>
HRESULT ConvertWhole(IClone& geometry, Work&& work) {
    return AtBoundary([&] {
        ComPtr<IClone> before;
        Check(geometry.Clone(before.Receive()));
        const HRESULT result = AtBoundary(work);
        if (Failed(result)) Check(geometry.Assign(before.Get()));
        return result;
    });
}

}  // namespace ZEPH
