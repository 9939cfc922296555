// Inverse projection of whole polylines and polygons: from a map to longitudes and latitudes.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "operators/projection/MapSheet.h"

namespace ZEPH::operators {

// Cuts off what lies beside the sheet of the map. Answers whether there was any.
bool ClipToSheet(PolycurveData& data, const MapSheet& map);

struct InverseImage {
    bool isClipped = false;   // a part lay where the map shows nothing
    bool isAtPole = false;    // it has vertices there or nearby, which another map may draw together
    double seam = kNoValue;   // the longitude at which a polygon that holds a pole has been cut open
    bool fitsTarget = false;  // the target's map can draw it ring by ring, also round a pole
};

// In place. Longitudes run on where a line crosses the antimeridian, and a pole that is a point on the map becomes a line. What
// a torn map has parted meets again at its seams. `clips` cuts off what has no place on the globe; otherwise that empties the
// polycurve. Lines that pass a pole closely get vertices. A polygon round a pole comes into the turn that begins at `west`.
// Where the target, if it is a map, goes on round that pole, it needs no cut; or, where its rim may be near, a cut at a vertex,
// which leaves hardly any other. Throws FailedCall.
InverseImage ProjectInversely(PolycurveData& data, const MapSheet& map, bool clips, double west,
                              const MapSheet* target);

}  // namespace ZEPH::operators
