// How paths, polylines and polygons answer for places along them.

#pragma once

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/AnySegment.h"
#include "math/polycurves/PolycurvePlaces.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Calls ask(segment, distance along it) with the segment that the place lies on, or that goes on to it.
template <class Ask>
HRESULT AskSegmentAt(const PolycurveView& view, double distance, Measure measure, ISpatialReference* reference,
                     Ask&& ask) {
    const Tolerances tolerances = CurrentTolerances();
    const auto place = PlaceAtDistance(view, distance, measure, tolerances);
    const auto segment = NewSegment(CoreOf(place->segment, tolerances), reference, AttributesOf(view, place->segment));
    return ask(*segment, place->distance);
}

// Where a caller wants to be told of the nearest place. Each may be null.
struct NearestAnswers {
    IPoint* point;
    double *distanceAlong, *distanceFrom;
    VARIANT_BOOL* rightSide;

    void Clear() const;
    // `unit` is what the distance along counts in: 1, or the length for ratios.
    HRESULT Tell(const PolycurveView& view, const NearestOnPolycurve& found, double unit, ISpatialReference* reference,
                 const Tolerances& tolerances) const;
};

}  // namespace ZEPH
