/*
 * Copies a polycurve and replaces each circular or elliptic arc by a chain of cubic curves.
 * ArcsAsBeziers walks the segments and hands the arcs to AddChain, which chooses the number of
 * pieces from the deviation and places the control points along the derivative that Motion gives
 * for either kind of arc. The point where a part starts has to be added before its first segment,
 * since each segment adds only its end.
 */
#include "math/polycurves/ArcsAsBeziers.h"

#include <cmath>
#include <numbers>

namespace ZEPH {

namespace {

// How the point moves with the angle.
WKSPoint Motion(const CircularArcCore& arc, const WKSPoint& p, double) { return LeftNormal(p - arc.center); }
// The derivative of the ellipse's point by its angle, for growing angles.
WKSPoint Motion(const EllipticArcCore& arc, const WKSPoint&, double parameter) {
    const double angle = arc.AngleAt(parameter);
    return arc.ellipse.semiMajor *
           (-std::sin(angle) * arc.axis + arc.ellipse.ratio * std::cos(angle) * LeftNormal(arc.axis));
}

bool IsFlat(const CircularArcCore& arc, double tolerance) {
    return arc.form != CircularArcCore::Form::Arc || tolerance >= arc.height;
}
bool IsFlat(const EllipticArcCore& arc, double tolerance) {
    // The height is a share of the semi-major axis here and has to be scaled before it can be
    // compared.
    return arc.IsLine() || arc.IsPoint() || tolerance >= arc.height * arc.ellipse.semiMajor;
}
double SizeOf(const CircularArcCore& arc) { return arc.radius; }
double SizeOf(const EllipticArcCore& arc) { return arc.ellipse.semiMajor; }

// The error of the best cubic for a piece of a circle grows by the sixth power of its angle.
template <class Arc>
void AddChain(const Arc& arc, double deviation, const VertexAttributeRecord& from, const VertexAttributeRecord& to,
              PolycurveData& result) {
    if (IsFlat(arc, deviation / 4)) return result.Add(arc.to, to);
    constexpr double kErrorOfRadian = 0.0741, kMostPieces = 360;
    // Solves deviation = 0.0741 * size * (angle / 4)^6 for the angle, at most a quarter turn. For
    // radius 10 and deviation 0.001 that is about 1.33 radians, so a sweep of 4.5 takes 4 pieces.
    const double widest =
        std::min(4 * std::pow(deviation / SizeOf(arc) / kErrorOfRadian, 1. / 6), std::numbers::pi / 2);
    const int pieces = static_cast<int>(std::clamp(std::ceil(std::abs(arc.sweep) / widest), 2., kMostPieces));
    // The length of the control arms in radii, 0.5523 for a quarter turn. A negative sweep makes
    // it negative, which turns the arms to the way the arc runs.
    const double reach = 4. / 3 * std::tan(arc.sweep / pieces / 4);
    WKSPoint start = arc.from;
    for (int i = 1; i <= pieces; ++i) {
        const double before = static_cast<double>(i - 1) / pieces, after = static_cast<double>(i) / pieces;
        // The last piece ends at the arc's own end point, not at a computed one, so the next
        // segment joins without a gap.
        const WKSPoint end = i == pieces ? arc.to : arc.PointAt(after);
        VertexAttributeRecord values = to;
        if (i < pieces) {
            // A height missing at either end is NaN and stays so at all vertices between.
            values.z = from.z + after * (to.z - from.z);
            values.m = from.m + after * (to.m - from.m);
            values.id = 0;
        }
        result.AddCurve(
            BezierCore{start, start + reach * Motion(arc, start, before), end - reach * Motion(arc, end, after), end},
            values);
        start = end;
    }
}

}  // namespace

PolycurveData ArcsAsBeziers(const PolycurveView& view, double deviation, const Tolerances& tolerances) {
    PolycurveData result{.attributes = view.Attributes(), .areas = view.areas};
    for (const PolySegment& segment : Segments(view)) {
        const auto& [from, to] = AttributesOf(view, segment);
        if (segment.index == 0) {
            result.StartPart();
            result.Add(segment.from, from);
        }
        VisitCore(segment, tolerances, [&](const auto& core) {
            // Only arcs have a sweep; everything else is copied with its shape unchanged.
            if constexpr (requires { core.sweep; }) AddChain(core, deviation, from, to, result);
            else result.AddCurve(core, to);
        });
    }
    return result;
}

}  // namespace ZEPH
