// How two curves of any kinds lie to one another, for all pairs that have no closed form.

#pragma once

#include "geometry/CurveIntersections.h"

namespace ZEPH {

// Of curves that do not meet.
SegmentDistance DistanceApart(const CurveView& a, const CurveView& b, const Tolerances& tolerances);

template <class A, class B>
SegmentDistance DistanceBetweenCurves(const A& a, const B& b, const Tolerances& tolerances) {
    const SegmentIntersections common = Intersect(a, Extension::None, b, Extension::None, tolerances);
    if (common.Count() > 0) return {0, common.Found()[0].point, common.Found()[0].point};
    return DistanceApart(CurveView(a), CurveView(b), tolerances);
}

// Of two curves that start at one place and run towards greater x without turning back: 1 when a lies above b, -1 when
// it lies below, 0 when they cannot be told apart. Where they meet again, the way there counts.
template <class A, class B>
int OrderCurvesFromCommonStart(const A& a, const B& b, const Tolerances& tolerances) {
    if (b.to.x < a.to.x) return -OrderCurvesFromCommonStart(b, a, tolerances);
    const double tolerance = tolerances.XYInForceOr(1e-10 * a.Size());
    double end = 1;
    const SegmentIntersections common = IntersectCurves(a, Extension::None, b, Extension::None, tolerances);
    for (const SegmentIntersection& meeting : common.Found()) {
        if (!(tolerance >= Distance(meeting.point, a.from))) end = std::min(end, meeting.parameterA);
    }
    for (const double parameter : {end, end / 2}) {
        const NearestPlace nearest = b.Nearest(a.PointAt(parameter), Extension::None, tolerances);
        if (!(tolerance >= nearest.distance)) return nearest.right ? -1 : 1;
    }
    return 0;
}

}  // namespace ZEPH
