// From a map to the globe: longitudes that run on where a line crosses the antimeridian, instead of jumping to the other
// side of the world.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "platform/projection/definitions/Definitions.h"

namespace ZEPH::operators {

// `data` holds longitudes and latitudes as Inverse has given them, `places` the same vertices on the map. Rings round a
// pole are led to it along a meridian and back, so that they surround what they do on the map. Answers whether the rings
// must be cleaned after that.
bool Unroll(PolycurveData& data, std::span<const WKSPoint> places, const projection::ProjCS& map);

}  // namespace ZEPH::operators
