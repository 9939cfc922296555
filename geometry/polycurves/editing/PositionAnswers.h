// How paths, polylines and polygons answer for points along them.

#pragma once

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/AnySegment.h"
#include "math/polycurves/PolycurveEnds.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Calls ask(segment, distance along it) with the segment that the point lies on, or that goes on to it.
template <class Ask>
HRESULT AskSegmentAt(const PolycurveView& view, const PositionOnSegment& position, Measure measure,
                     ISpatialReference* reference, Ask&& ask) {
    PositionAtEnd there{position, AttributesOf(view, position.segment)};
    if (position.segment.vertex == 0 || position.segment.vertex + 2 == view.points.size()) {
        Tolerances tolerances = CurrentTolerances();
        if (!tolerances.xyInForce) tolerances.xy = PrecisionOf(reference).Tolerance(Ordinate::XY);
        there = LedToEnd(view, position, measure, tolerances);
    }
    const auto segment = NewSegment(CoreOf(there.position.segment, CurrentTolerances()), reference, there.values);
    return ask(*segment, there.position.distance);
}

// Where a caller wants to be told of the nearest point. Each may be null.
struct NearestAnswers {
    IPoint* point;
    double *distanceAlong, *distanceFrom;
    VARIANT_BOOL* rightSide;

    void Clear() const;
    // `unit` is what the distance along counts in: 1, or the length for ratios.
    HRESULT Tell(const PolycurveView& view, const NearestOnPolycurve& found, double unit,
                 ISpatialReference* reference) const;
};

}  // namespace ZEPH
