// How paths, polylines and polygons answer for points along them.

#pragma once

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/AnySegment.h"
#include "math/polycurves/PolycurvePositions.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Calls ask(segment, distance along it) with the segment that the point lies on, or that goes on to it.
template <class Ask>
HRESULT AskSegmentAt(const PolycurveView& view, const PositionOnSegment& position, ISpatialReference* reference,
                     Ask&& ask) {
    const auto segment =
        NewSegment(CoreOf(position.segment, CurrentTolerances()), reference, AttributesOf(view, position.segment));
    return ask(*segment, position.distance);
}

// Where a caller wants to be told of the nearest point. Each may be null.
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
