/*
 * Measures extent, length, area and centre of gravity of a whole view or one of its parts.
 * Vertices are handled first as if all segments were straight; curves then add what lies between
 * them and their chords. MeasureArea turns to CentroidOfLines when its quotient cannot be right,
 * and that turns to the plain mean of the vertices when the lines have no length. Sums run through
 * KahanSum.
 */
#include "math/polycurves/PolycurveMeasures.h"

#include "math/base/KahanSum.h"
#include "math/base/Rings.h"
#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

// Calls visit(core, segment) for each curve.
template <class Visit>
static void ForEachCurve(const PolycurveView& view, const Tolerances& tolerances, Visit&& visit) {
    // The segment handed over has only its two points and its curve filled in. A visitor must not
    // rely on its vertex, part or index.
    for (const CurveRecord& curve : view.curves) {
        const size_t start = view.CurveStart(curve);
        const PolySegment segment{.from = view.points[start], .to = view.points[start + 1], .curve = &curve};
        VisitCore(segment, tolerances, [&](const auto& core) { visit(core, segment); });
    }
}

WKSEnvelope EnvelopeOf(const PolycurveView& view, const Tolerances& tolerances) {
    WKSEnvelope extent = EnvelopeOf(view.points);
    // A curve may bulge beyond its vertices, so its own envelope is joined in.
    ForEachCurve(view, tolerances,
                 [&](const auto& core, const PolySegment&) { extent = Union(extent, core.Envelope()); });
    return extent;
}

// Summed up segment by segment, as all distances along the way are, so that the last of these is the length.
double Length(const PolycurveView& view, const Tolerances& tolerances) {
    KahanSum length;
    if (view.HasCurves()) {
        for (const PolySegment& segment : Segments(view)) length += LengthOf(view, segment, Measure::Plane, tolerances);
        return length.Value();
    }
    // Without curves the segments need not be built. Starting at 1 skips parts with no vertex or
    // only one.
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<const WKSPoint> path = view.Part(part);
        for (size_t i = 1; i < path.size(); ++i) length += Distance(path[i - 1], path[i]);
    }
    return length.Value();
}

double Length3D(const PolycurveView& view) {
    KahanSum length;
    // Empty tolerances do here, because in space the length is taken from vertex to vertex and no
    // curve is evaluated.
    for (const PolySegment& segment : Segments(view)) length += LengthOf(view, segment, Measure::Space, {});
    return length.Value();
}

// Areas

double AreaOfPart(const PolycurveView& view, size_t part, const Tolerances& tolerances) {
    KahanSum area;
    area += RingArea(view.Part(part));
    if (view.HasCurves()) {
        // RingArea knows the chords only. The moments of a curve give the signed area between it
        // and its chord, so a bulge adds to or takes from the ring.
        ForEachCurve(view.PartView(part), tolerances,
                     [&](const auto& core, const PolySegment&) { area += core.Moments().area; });
    }
    return area.Value();
}

double Area(const PolycurveView& view, const Tolerances& tolerances) {
    KahanSum area;
    for (size_t part = 0; part < view.PartCount(); ++part) area += RingArea(view.Part(part));
    ForEachCurve(view, tolerances, [&](const auto& core, const PolySegment&) { area += core.Moments().area; });
    return area.Value();
}

// Tells whether the point lies in the bounding rectangle without computing it: one vertex on each
// of the four sides is enough.
static bool LiesWithinExtent(const WKSPoint& p, const PolycurveView& view, const Tolerances& tolerances) {
    bool left = false, right = false, below = false, above = false;
    const size_t count = view.points.size();
    // With 100 vertices the first step is 7 and looks at 15 of them; the second pass looks at all.
    // Flags set in the first pass stay valid.
    for (const size_t step : {count / 16 + 1, size_t{1}}) {  // mostly a few vertices tell
        for (size_t i = 0; i < count; i += step) {
            const WKSPoint& q = view.points[i];
            left |= q.x <= p.x;
            right |= q.x >= p.x;
            below |= q.y <= p.y;
            above |= q.y >= p.y;
            if (left && right && below && above) return true;
        }
    }
    // Envelopes of curves cost more, so they are asked only when the vertices fail to enclose the
    // point.
    return view.HasCurves() && Contains(EnvelopeOf(view, tolerances), p);
}

AreaAndCentroid MeasureArea(const PolycurveView& view, const Tolerances& tolerances) {
    if (view.IsEmpty()) return {};
    // Near the geometry, so that coordinates in the millions do not cancel a small parcel to nothing.
    const WKSPoint origin = view.points.front();
    KahanSum area, x, y;
    const auto add = [&](const auto& moments) {
        area += moments.area;
        x += moments.x;
        y += moments.y;
    };
    for (size_t part = 0; part < view.PartCount(); ++part) add(RingMoments(view.Part(part), origin));
    // The core is taken by value because Move shifts it. Its moments must refer to the same origin
    // as those of the rings, or the sums could not be added.
    ForEachCurve(view, tolerances, [&](auto core, const PolySegment&) {
        core.Move(-origin.x, -origin.y);
        add(core.Moments());
    });
    const double total = area.Value();
    if (!(total != 0)) return {total, kEmptyPoint};
    // The sums are area times centre. An area of 8 centred at (2, 1) and a hole of -4 centred at
    // (3, 1) give 16 - 12 = 4 and 8 - 4 = 4, over a total of 4: (1, 1) from the origin.
    const WKSPoint centroid = origin + WKSPoint{x.Value() / total, y.Value() / total};
    // The ring of an upright area runs to and fro on one line. What rounding leaves on its left and on its right cancels out in
    // the area but not in the moments, and the quotient may lie anywhere.
    const bool isUsable = IsEmpty(centroid) || LiesWithinExtent(centroid, view, tolerances);
    return {total, isUsable ? centroid : CentroidOfLines(view)};
}

// Lines

static WKSPoint CentroidOfVertices(std::span<const WKSPoint> points) {
    KahanSum x, y;
    double count = 0;
    for (const WKSPoint& p : points) {
        if (IsEmpty(p)) continue;
        x += p.x;
        y += p.y;
        ++count;
    }
    return count == 0 ? kEmptyPoint : WKSPoint{x.Value() / count, y.Value() / count};
}

// Each line weighs its middle by its length. Coordinates are taken from the first vertex and
// shifted back at the end, to keep digits when they are large.
WKSPoint CentroidOfLines(const PolycurveView& view) {
    if (view.IsEmpty()) return kEmptyPoint;
    const WKSPoint origin = view.points.front();
    KahanSum length, x, y;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<const WKSPoint> path = view.Part(part);
        for (size_t i = 1; i < path.size(); ++i) {
            const double step = Distance(path[i - 1], path[i]);
            const WKSPoint middle = 0.5 * ((path[i - 1] - origin) + (path[i] - origin));
            length += step;
            x += step * middle.x;
            y += step * middle.y;
        }
    }
    const double total = length.Value();
    // Also taken when the total is NaN, as an empty vertex may cause; the mean of vertices passes
    // over such points.
    if (!(total > 0)) return CentroidOfVertices(view.points);
    return origin + WKSPoint{x.Value() / total, y.Value() / total};
}

bool AllPartsClosed(const PolycurveView& view, double tolerance) {
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<const WKSPoint> points = view.Part(part);
        if (points.empty()) continue;
        const bool meet = points.front() == points.back() || tolerance >= Distance(points.front(), points.back());
        // A lone vertex equals itself and would pass as closed, hence the check of the size.
        if (points.size() == 1 || !meet) return false;
    }
    return true;
}

}  // namespace ZEPH
