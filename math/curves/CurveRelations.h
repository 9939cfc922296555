// How two curves of any kinds lie to one another, for all pairs that have no closed form.

#pragma once

#include "math/curves/CurveIntersections.h"

namespace ZEPH {

// Of curves that do not meet. When they stay farther apart than the limit, any distance beyond it may be answered: along
// curves that run side by side, the least one takes long to find.
SegmentDistance DistanceApart(const CurveView& a, const CurveView& b, double limit);

template <class A, class B>
SegmentDistance DistanceBetweenCurves(const A& a, const B& b, const Tolerances& tolerances, double limit) {
    const SegmentIntersections common = Intersect(a, ExtendNowhere, b, ExtendNowhere, tolerances);
    if (common.Count() > 0) return {0, common.Found()[0].point, common.Found()[0].point};
    return DistanceApart(CurveView(a), CurveView(b), limit);
}

// Of two curves that start at one point and run towards greater x without turning back: 1 when a lies above b, -1 when
// it lies below, 0 when they cannot be told apart. Where they meet again, the first stretch that parts them counts.
int OrderByIntersections(const CurveView& a, const CurveView& b, const SegmentIntersections& intersections,
                         double tolerance);

template <class A, class B>
int OrderCurvesFromCommonStart(const A& a, const B& b, const Tolerances& tolerances) {
    const Tolerances within = InForceFor(tolerances, a.Size() + b.Size());
    const SegmentIntersections intersections = Intersect(a, ExtendNowhere, b, ExtendNowhere, within);
    return OrderByIntersections(CurveView(a), CurveView(b), intersections, within.xy);
}

}  // namespace ZEPH
