/*
 * Turns each arc of a path into a polygon that covers its normals on both sides, and collects the
 * straight stretches between arcs as separate lines. The walk through a part remembers the
 * direction in which the last segment arrived and whether it was an arc, and fills the wedge at a
 * corner where at least one side is an arc. Bands and corners are both made of the same sector
 * shape.
 */
#include "math/polycurves/FlatBands.h"

#include <cmath>

namespace ZEPH {

// Between the rays from the centre through both points, clockwise. It reaches from the inner radius to the points.
static PolycurveData SectorOf(const WKSPoint& center, const WKSPoint& first, const WKSPoint& last, double innerShare) {
    // A share of 0 maps each point to the centre, which turns the sector into a slice without an
    // inner arc.
    const auto inner = [&](const WKSPoint& p) { return center + innerShare * (p - center); };
    PolycurveData sector{.areas = true};
    sector.StartPart();
    sector.Add(first);
    sector.AddCurve(ArcAbout(center, first, last, false, false));
    // A full turn has no straight sides. Its inner circle becomes a second ring, a hole, unless
    // the sector reaches the centre.
    if (first == last) {
        if (innerShare == 0) return sector;
        sector.StartPart();
        sector.Add(inner(last));
    } else {
        sector.Add(inner(last));
    }
    if (innerShare > 0) sector.AddCurve(ArcAbout(center, inner(last), inner(first), true, false));
    if (first != last) sector.Add(first);
    return sector;
}

static void AddBand(const CircularArcCore& arc, double distance, double tolerance, std::vector<PolycurveData>& bands) {
    // With radius 2 and distance 5, outer is 7 and inner is -3: the normals on the inner side run
    // 3 beyond the centre.
    const double outer = arc.radius + distance, inner = arc.radius - distance;
    if (!(outer * std::fabs(arc.sweep) > tolerance)) return;
    // Sectors are drawn clockwise, so the ends of an arc with a positive sweep change places.
    const WKSPoint &first = arc.sweep > 0 ? arc.to : arc.from, &last = arc.sweep > 0 ? arc.from : arc.to;
    const auto at = [&](const WKSPoint& p, double radius) {
        return arc.center + radius / arc.radius * (p - arc.center);
    };
    bands.push_back(SectorOf(arc.center, at(first, outer), at(last, outer), inner > tolerance ? inner / outer : 0));
    // A negative radius puts the points on the opposite side of the centre, where they bound the
    // fan. Half a turn keeps their order, so it is still clockwise.
    const bool goesOnBeyondCenter = -inner > tolerance && -inner * std::fabs(arc.sweep) > tolerance;
    if (goesOnBeyondCenter) bands.push_back(SectorOf(arc.center, at(first, inner), at(last, inner), 0));
}

// On the outer side of a corner. It reaches a little into the bands before and after, so that no gap is left.
static void AddCorner(const WKSPoint& corner, const WKSPoint& in, const WKSPoint& out, double distance,
                      double tolerance, std::vector<PolycurveData>& bands) {
    constexpr double kLeast = 1e-9;  // radians
    // A path that turns straight back also has a cross product of 0, but needs half a disc. Only
    // the dot product tells it from one that goes straight on.
    if (Dot(in, out) > 0 && !(std::fabs(Cross(in, out)) > kLeast)) return;
    // At the rim the overlap is 4 tolerances long: for distance 10 and tolerance 0.001 it is
    // 0.0004 radians, or 0.004. The cap keeps it small where the distance is hardly more than the
    // tolerance.
    const double overlap = std::min(4 * tolerance / distance, 0.01);
    const bool turnsLeft = Cross(in, out) > 0;
    const WKSPoint first = turnsLeft ? RightNormal(out) : LeftNormal(in),
                   last = turnsLeft ? RightNormal(in) : LeftNormal(out);
    const WKSPoint from = distance * Rotate(first, overlap), to = distance * Rotate(last, -overlap);
    bands.push_back(SectorOf(corner, corner + from, corner + to, 0));
    // Where arcs stand for another curve, they may meet at an angle.
    constexpr double kHardlyBent = 0.02;  // radians
    const bool isBent = !(Dot(in, out) > 0) || std::fabs(Cross(in, out)) > kHardlyBent;
    // The same sector turned by half a circle covers the inner side of a slight bend too.
    if (!isBent) bands.push_back(SectorOf(corner, corner - from, corner - to, 0));
}

FlatBands BandsBesideArcs(const PolycurveView& lines, double distance, double tolerance) {
    FlatBands result;
    for (size_t part = 0; part < lines.PartCount(); ++part) {
        size_t runStart = lines.PartStart(part);
        const auto endRun = [&](size_t vertex) {
            if (vertex > runStart) result.lines.push_back(RunOf(lines, runStart, vertex + 1));
        };
        bool wasArc = false;
        WKSPoint arrival = kEmptyPoint;
        for (const PolySegment& segment : Segments(lines, part, part + 1)) {
            VisitCore(segment, Tolerances{}, [&](const auto& core) {
                // Leaving before arrival and wasArc are set makes the next corner join the
                // directions on either side of the short line. The line itself stays in its run.
                if (segment.IsLine() && core.IsNoLongerThan(tolerance)) return;  // which leads nowhere
                bool isArc = false;
                if constexpr (std::is_same_v<std::decay_t<decltype(core)>, CircularArcCore>) {
                    isArc = core.form == CircularArcCore::Form::Arc;
                    if (isArc) {
                        // For a line from vertex 0 to 1, an arc to 2 and a line to 3, this emits
                        // the run 0 to 1, and the end of the part emits 2 to 3. Between two arcs
                        // the run has a single vertex and is dropped.
                        endRun(segment.vertex);
                        runStart = segment.vertex + 1;
                        AddBand(core, distance, tolerance, result.bands);
                    }
                }
                if (!IsEmpty(arrival) && (isArc || wasArc)) {
                    AddCorner(segment.from, arrival, core.DirectionAt(0), distance, tolerance, result.bands);
                }
                arrival = core.DirectionAt(1);
                wasArc = isArc;
            });
            if (segment.isLast) endRun(segment.vertex + 1);
        }
    }
    return result;
}

}  // namespace ZEPH
