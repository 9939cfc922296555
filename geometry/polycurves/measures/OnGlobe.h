// Polycurves in longitudes and latitudes, where their geodetic lengths, areas and curves are found.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// The geographic system of the reference, or null.
ComPtr<ISpatialReference> GlobeOf(ISpatialReference* reference);

// Vertex by vertex, so that segments keep their ends; only where one has no image, the whole is cut to what has. Curves
// become lines.
PolycurveData OnGlobe(const PolycurveView& view, ISpatialReference& reference, ISpatialReference& globe);

}  // namespace ZEPH
