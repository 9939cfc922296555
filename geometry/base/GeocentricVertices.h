// Vertices on the globe as X, Y, Z in geocentric metres, and back.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

// Vertices without a height lie on the spheroid.
void ToGeocentric(VertexArrays& vertices, const GeodeticFrame& frame);
void FromGeocentric(VertexArrays& vertices, const GeodeticFrame& frame);  // they all have heights

// An unknown system whose domain holds such coordinates of the frame's spheroid, and the measures of another reference.
ComPtr<ISpatialReference> GeocentricReference(const GeodeticFrame& frame, ISpatialReference& measured);

}  // namespace ZEPH
