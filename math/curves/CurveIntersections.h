// Where two curves meet, whatever they are made of: for all pairs of kinds that have no closed form.
//
//     SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const EllipticArcCore& b, ...) {
//         return IntersectCurves(a, extensionA, b, extensionB, tolerances);
//     }
//
// Beside what SegmentCore asks for, a kind has
//     VelocityAt(parameter)                the derivative of PointAt, unless its parameter is the ratio
//     Inflections()                        where a left turn becomes a right one, if it can
//     Whole()                              the closed curve that it runs on along, from its own from point on, if any;
//     ParameterTowards(p, extension)       then also the position of a point on that curve, NaN where it may not run on

#pragma once

#include "math/curves/CurvePieces.h"
#include "math/curves/LineCore.h"

namespace ZEPH {

// The curves as they are, without extensions. In order along the first one.
SegmentIntersections IntersectCurves(const CurveView& a, const CurveView& b, double tolerance);

// Where none is in force, one that suits the sizes of two segments.
inline Tolerances InForceFor(Tolerances tolerances, double sizes) {
    tolerances.xy = tolerances.XYInForceOr(1e-10 * sizes);
    tolerances.xyInForce = true;
    return tolerances;
}

// Extensions

// As far as the curve runs on along itself. Where both may run on from an end, the tangent does.
constexpr uint32_t CurvesAlone(uint32_t extension) {
    return extension & ExtendBothCurves & ~((extension & ExtendBothTangents) << 1);
}

// A line runs on until it has left the rectangle.
inline LineCore RunOn(const LineCore& line, uint32_t extension, const WKSEnvelope& reach) {
    const WKSPoint way = line.to - line.from;
    double start = 0, end = 1;
    for (const WKSPoint& corner : Corners(reach)) {
        const double ratio = Dot(corner - line.from, way) / SquaredLength(way);
        if (ExtendsAtStart(extension)) start = std::min(start, ratio - 1);
        if (ExtendsAtEnd(extension)) end = std::max(end, ratio + 1);
    }
    return {start == 0 ? line.from : line.from + start * way, end == 1 ? line.to : line.from + end * way};
}
template <class Curve>
Curve RunOn(const Curve& curve, uint32_t extension, const WKSEnvelope&) {
    if constexpr (requires { curve.Whole(); }) return extension ? curve.Whole() : curve;
    else return curve;
}

// The parameter on the curve as it was given of a point on what it runs on along.
template <class Curve>
double ParameterOn(const Curve& curve, uint32_t extension, const WKSPoint& p, double onWhole,
                   const Tolerances& tolerances) {
    if (!extension) return onWhole;
    if (tolerances.xy >= Distance(p, curve.from)) return 0;
    if (tolerances.xy >= Distance(p, curve.to)) return 1;
    if constexpr (std::same_as<Curve, LineCore>) return ProjectOnLine(p, curve.from, curve.to).ratio;
    else if constexpr (requires { curve.ParameterTowards(p, extension); }) return curve.ParameterTowards(p, extension);
    else return onWhole;
}

// Adds what the tangents meet that a runs on along. `isSecond`: in the answer, a comes after the other one.
template <class A, class Other>
void AddOnTangents(SegmentIntersections& found, const A& a, uint32_t extensionA, const Other& other,
                   uint32_t extensionOther, bool isSecond, const Tolerances& tolerances) {
    if (!(extensionA & ExtendBothTangents)) return;
    const double length = a.Length();
    for (const double end : {0.0, 1.0}) {
        if (!(extensionA & (end == 0 ? ExtendTangentAtStart : ExtendTangentAtEnd)) || !(length > 0)) continue;
        const double sign = end == 0 ? -1 : 1;
        const WKSPoint& start = end == 0 ? a.from : a.to;
        const LineCore tangent{start, start + sign * length * a.DirectionAt(end)};
        const SegmentIntersections met = Intersect(tangent, ExtendCurveAtEnd, other, extensionOther, tolerances);
        found.overlap |= met.overlap;
        for (const SegmentIntersection& intersection : met.Found()) {
            if (tolerances.xy >= Distance(intersection.point, start)) continue;  // the curve itself has met it there
            // On a tangent, ratios go on evenly. Parameters of a kind that may run on along itself do not.
            double onA = end + sign * intersection.parameterA;
            if constexpr (requires { a.Whole(); }) onA = a.ParameterAt(onA);
            const double onOther = intersection.parameterB;
            found.Add({intersection.point, isSecond ? onOther : onA, isSecond ? onA : onOther, intersection.touches});
        }
    }
}

template <class A, class B>
SegmentIntersections IntersectCurves(const A& a, uint32_t extensionA, const B& b, uint32_t extensionB,
                                     const Tolerances& tolerances) {
    if (a.IsEmpty() || b.IsEmpty()) return {};
    const Tolerances within = InForceFor(tolerances, a.Size() + b.Size());
    const uint32_t onA = std::same_as<A, LineCore> ? extensionA : CurvesAlone(extensionA),
                   onB = CurvesAlone(extensionB);
    const auto wholeB = RunOn(b, onB, kEmptyEnvelope);
    const auto wholeA = onA ? RunOn(a, onA, wholeB.Envelope()) : a;
    const SegmentIntersections met = IntersectCurves(CurveView(wholeA), CurveView(wholeB), within.xy);
    SegmentIntersections found;
    found.overlap = met.overlap;
    found.sameCarrier = met.sameCarrier;
    for (const SegmentIntersection& intersection : met.Found()) {
        const double s = ParameterOn(a, onA, intersection.point, intersection.parameterA, within);
        const double t = ParameterOn(b, onB, intersection.point, intersection.parameterB, within);
        if (HasValue(s) && HasValue(t)) found.Add({intersection.point, s, t, intersection.touches});
    }
    if constexpr (!std::same_as<A, LineCore>) AddOnTangents(found, a, extensionA, b, extensionB, false, within);
    AddOnTangents(found, b, extensionB, a, onA, true, within);
    std::ranges::sort(found.Found(), {}, &SegmentIntersection::parameterA);
    return found;
}

}  // namespace ZEPH
