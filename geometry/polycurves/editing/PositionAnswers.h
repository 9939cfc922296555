// How paths, polylines and polygons answer for points along them.

#pragma once

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/AnySegment.h"
#include "math/polycurves/PolycurveEnds.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Calls ask(segment, distance along it) with the segment that the point lies on, or that goes on to it.
template <class Ask>
HRESULT AskSegmentAt(const PolycurveView& view, PositionOnSegment position, Measure measure,
                     ISpatialReference* reference, Ask&& ask) {
    const auto askThere = [&] {
        const auto segment =
            NewSegment(CoreOf(position.segment, CurrentTolerances()), reference, AttributesOf(view, position.segment));
        return ask(*segment, position.distance);
    };
    if (position.length == 0) {  // an end that is given twice: it has its own values, but no direction
        if (position.distance == 0) {
            if (const HRESULT result = askThere(); result != GEOMETRY_E_DEGENERATE) return result;
        }
        const bool isBeyondEnd = position.distance > 0;
        position.segment = OuterSegment(view, isBeyondEnd, measure, CurrentTolerances());
        if (isBeyondEnd) position.distance += LengthOf(view, position.segment, measure, CurrentTolerances());
    }
    return askThere();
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
