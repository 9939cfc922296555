// What Bezier curves meet.

#include "math/curves/BezierCore.h"
#include "math/curves/CurvePositions.h"
#include "math/curves/CurveRelations.h"

namespace ZEPH {

// Puts the intersections in order along the second curve, which in the calls below is the Bezier
// curve.
static SegmentIntersections AlongSecond(SegmentIntersections intersections) {
    std::ranges::sort(intersections.Found(), {}, &SegmentIntersection::parameterB);
    return intersections;
}

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    return AlongSecond(IntersectCurves(a, extensionA, b, extensionB, tolerances));
}
SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    // An arc in the form of a line goes to the overload above with just its ends, so the search
    // with a circle never gets it.
    if (a.form == CircularArcCore::Form::Line) {
        return Intersect(LineCore{a.from, a.to}, extensionA, b, extensionB, tolerances);
    }
    return AlongSecond(IntersectCurves(a, extensionA, b, extensionB, tolerances));
}
// Left in the order that IntersectCurves gives: with a Bezier curve on both sides, there is no
// sort by the second.
SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    return IntersectCurves(a, extensionA, b, extensionB, tolerances);
}

// The limit is handed on as it is, here and in the two overloads below; one template serves each
// kind of pair.
SegmentDistance DistanceBetween(const LineCore& a, const BezierCore& b, const Tolerances& tolerances, double limit) {
    return DistanceBetweenCurves(a, b, tolerances, limit);
}
SegmentDistance DistanceBetween(const CircularArcCore& a, const BezierCore& b, const Tolerances& tolerances,
                                double limit) {
    return DistanceBetweenCurves(a, b, tolerances, limit);
}
SegmentDistance DistanceBetween(const BezierCore& a, const BezierCore& b, const Tolerances& tolerances, double limit) {
    return DistanceBetweenCurves(a, b, tolerances, limit);
}

// The arguments keep their places on the way to the template, so the answer speaks of them in the
// caller's order.
int OrderFromCommonStart(const LineCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}
int OrderFromCommonStart(const CircularArcCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}
int OrderFromCommonStart(const BezierCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}

BoundaryCrossings BezierCore::CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                            const Tolerances& tolerances) const {
    // Within the tolerance, the line from end to end stands for a straight curve, and its control
    // points no longer count. Other curves ask for their crossings in the order round the
    // rectangle, not along the curve.
    if (IsStraight(tolerances)) return LineCore{from, to}.CrossBoundary(rectangle, keepsBoundary, tolerances);
    return CrossBoundaryOf(*this, rectangle, keepsBoundary, CrossingOrder::RoundTheBoundary, tolerances);
}

}  // namespace ZEPH
