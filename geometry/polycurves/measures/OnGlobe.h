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

// The same, for areas that come back to their map. Where one ends with an oblique map of the whole world, it gets the outline that
// the world has in degrees: without that, the small ring round the point opposite the map's middle would be all there is.
PolycurveData WithOutlineOfWorld(const PolycurveView& view, ISpatialReference& reference, ISpatialReference& globe);

}  // namespace ZEPH
