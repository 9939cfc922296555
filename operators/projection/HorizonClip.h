// Polylines and polygons in longitude and latitude, clipped to what a map shows of the globe.

#pragma once

#include <optional>

#include "math/base/Envelopes.h"
#include "operators/projection/GlobeCuts.h"
#include "operators/projection/MapSheet.h"

namespace ZEPH::operators {

// On its way from one map to another. All angles are those of the globe that it has reached.
struct ShapeOnGlobe {
    PolycurveData& data;
    bool isClipped = false;  // a part lay where the source's map shows nothing
    bool isCut = false;
    bool mustClean = false;  // sides of an area may have come to lie on each other
    double seam = kNoValue;  // the longitude at which an area that reaches round the world is cut open
    std::optional<WKSEnvelope> extent{};

    const WKSEnvelope& Extent() {
        if (!extent) extent = EnvelopeOf(data.points);
        return *extent;
    }
    void Replace(PolycurveData changed) {
        data = std::move(changed);
        extent.reset();
    }
    bool IsEmpty() const { return data.IsEmpty(); }
    bool ReachesRoundWorld() const { return HasValue(seam); }
};

// Cuts off what lies beyond two parallels.
void ClipLatitudes(ShapeOnGlobe& shape, double south, double north);

struct HorizonClip {
    const MapSheet& map;
    MeridianCrossing crossing;  // on sides that are not straight in longitude and latitude
    bool areLegs;               // lines take the shorter way round the globe, over a pole if need be
    bool areRefined;            // they have vertices wherever the map bends them
    double mostShift;           // by which a datum may have moved what filled a turn
    double deviation;           // on the map, of new sides along its edge
};

// Cuts the shape at the horizon and the seams of the map, and brings what is left into the turn that the map shows. A map that
// goes on beside itself only cuts off latitudes.
void ClipToHorizon(ShapeOnGlobe& shape, const HorizonClip& clip);

}  // namespace ZEPH::operators
