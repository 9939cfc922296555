// What Bezier curves meet.

#include <algorithm>

#include "geometry/BernsteinPolynomial.h"
#include "geometry/BezierCore.h"
#include "geometry/BorderPlaces.h"
#include "geometry/CurveRelations.h"

namespace ZEPH {

// The arguments keep a fixed order of line, arc, Bezier curve, here and in the two groups below.
// Each extension belongs to the curve before it.
SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    return IntersectCurves(a, extensionA, b, extensionB, tolerances);
}
SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    // An arc may hold just a straight line, which has no circle to intersect with, so it goes to
    // the overload for lines.
    if (a.form == CircularArcCore::Form::Line)
        return Intersect(LineCore{a.from, a.to}, extensionA, b, extensionB, tolerances);
    return IntersectCurves(a, extensionA, b, extensionB, tolerances);
}
SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    return IntersectCurves(a, extensionA, b, extensionB, tolerances);
}

SegmentDistance DistanceBetween(const LineCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return DistanceBetweenCurves(a, b, tolerances);
}
SegmentDistance DistanceBetween(const CircularArcCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return DistanceBetweenCurves(a, b, tolerances);
}
SegmentDistance DistanceBetween(const BezierCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return DistanceBetweenCurves(a, b, tolerances);
}

int OrderFromCommonStart(const LineCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}
int OrderFromCommonStart(const CircularArcCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}
int OrderFromCommonStart(const BezierCore& a, const BezierCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}

// Rectangles

BorderCrossings BezierCore::CrossBorder(const WKSEnvelope& rectangle, bool keepsBorder,
                                        const Tolerances& tolerances) const {
    // The rectangle shrinks by the tolerance, if there is one, so a curve that only comes near the
    // border is examined too.
    const WKSEnvelope inner = Expanded(rectangle, HasValue(tolerances.xy) ? -tolerances.xy : 0), extent = Envelope();
    BorderCrossings crossings;
    // A curve wholly outside or wholly inside the shrunken rectangle skips the search for
    // crossings.
    if (!Disjoint(extent, inner) && !Contains(inner, extent)) {
        // A cubic meets each of the four border lines at most three times, which makes 12.
        double places[12];
        int count = 0;
        for (const auto& [axis, border] : {std::pair{&WKSPoint::x, rectangle.xMin}, {&WKSPoint::x, rectangle.xMax},
                                           {&WKSPoint::y, rectangle.yMin}, {&WKSPoint::y, rectangle.yMax}}) {
            // The Bernstein weights add up to 1, so subtracting the border from each coefficient
            // subtracts it from the whole polynomial. Its sign changes are then the crossings of
            // that line.
            BernsteinPolynomial<3>{
                {from.*axis - border, fromControl.*axis - border, toControl.*axis - border, to.*axis - border}}
                .ForEachSignChange([&](double t, bool) {
                    if (count == static_cast<int>(std::size(places))) return;
                    // The borders are searched one after another, so the places arrive out of
                    // order and are inserted sorted: 0.5 goes between 0.2 and 0.7. PassBorder
                    // receives them in order along the curve.
                    double* const next = std::upper_bound(places, places + count, t);
                    std::move_backward(next, places + count, places + count + 1);
                    *next = t;
                    ++count;
                });
        }
        crossings = PassBorder(*this, {places, places + count}, rectangle, tolerances);
    }
    // Worked out even when no crossings were sought, from the extent alone.
    crossings.sidesExceeded = SidesExceeded(extent, keepsBorder ? rectangle : inner);
    return crossings;
}

}  // namespace ZEPH
