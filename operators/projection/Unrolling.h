// From a map to the globe: longitudes that run on where a line crosses the antimeridian, instead of jumping to the other
// side of the world.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "operators/projection/MapSheet.h"

namespace ZEPH::operators {

// A pole that is a point on the map has every longitude on the globe. An area that reaches it gets two vertices there, on
// the meridians of their neighbours, instead of one. `positions` are the vertices on the map, or none.
void SpreadPoles(PolycurveData& areas, std::vector<WKSPoint>& positions, const MapSheet& map);

// `data` holds longitudes and latitudes as Inverse has given them, `positions` the same vertices on the map. Rings round a
// pole are led to it along a meridian and back, so that they surround what they do on the map. Answers whether the rings
// must be cleaned after that.
bool Unroll(PolycurveData& data, std::span<const WKSPoint> positions, const projection::ProjCS& map);

}  // namespace ZEPH::operators
