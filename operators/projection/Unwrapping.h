// Unwrapped longitudes of what comes from a map: they run on where a line crosses the antimeridian, instead of jumping to the
// other side of the world.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "operators/projection/MapSheet.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH::operators {

// Nowhere on maps that do not show it.
WKSPoint PoleOnMap(const projection::ProjCS& map, double latitude);

// Where the straight line between two positions on the map crosses the meridian, which lies between those of its ends. The
// longitude comes back as the map has it: on a torn one, the line may jump over the meridian elsewhere.
GeodeticVertex CrossMeridian(const projection::ProjCS& map, const WKSPoint& from, const WKSPoint& to, double longitude,
                             bool runsEast);

// A pole that is a point on the map has every longitude on the globe. Instead of one vertex there, a line or an area gets
// two, on the meridians of their neighbours. `positions` are the vertices on the map, or none. Answers whether there is any.
bool SpreadPoles(PolycurveData& data, std::vector<WKSPoint>& positions, const MapSheet& map);

enum class Unwrapped : uint8_t {
    Whole,      // every ring is closed, and its holes lie within it
    CutOpen,    // a polygon that holds a pole has come into the turn that begins at `west`, whose edges it follows
    NotSimple,  // the polygon's rings cross or turn the wrong way; the coordinates are worth nothing
};

// `data` holds longitudes and latitudes as Inverse has given them, `positions` the same vertices on a map that is not torn.
Unwrapped Unwrap(PolycurveData& data, std::span<const WKSPoint> positions, const projection::ProjCS& map, double west);

}  // namespace ZEPH::operators
