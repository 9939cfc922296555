/*
 * Finds the points where curves cross other segments, so that both can get a vertex there. The
 * curves go into a grid of cells; near curves are then paired with each other, and lines are asked
 * against the grid. Each pair yields its breaks and narrows one shared clearance, from which the
 * leeway is worked out, so that has to come after the last pair. A search runs once, as it gives
 * its lists away.
 */
#include "operators/topologybridge/CurveBreaks.h"

#include <cmath>

#include "math/curves/SegmentIntersections.h"
#include "topology/base/Buckets.h"
#include "topology/base/Raster.h"

namespace ZEPH::operators {

namespace {

using topology::Box;

struct Curve {
    uint32_t view;
    PolySegment segment;
    AnySegment core;
    // Left empty in a line that is only asked about, as Meet does not read it.
    WKSEnvelope extent;
};

bool IsEllipticArc(const PolySegment& segment) {
    return segment.curve && segment.curve->Kind() == EllipticArcCore::kRecordKind;
}

std::vector<Curve> CurvesOf(std::span<const PolycurveView> views, const Tolerances& tolerances) {
    std::vector<Curve> curves;
    for (uint32_t v = 0; v < views.size(); ++v) {
        if (!views[v].HasCurves()) continue;
        for (const PolySegment& segment : Segments(views[v])) {
            if (segment.IsLine() || IsEllipticArc(segment)) continue;
            AnySegment core = CoreOf(segment, tolerances);
            const WKSEnvelope extent = std::visit([](const auto& c) { return c.Envelope(); }, core);
            if (!IsEmpty(extent)) curves.push_back({v, segment, std::move(core), Expanded(extent, tolerances.xy)});
        }
    }
    return curves;
}

// How near two segments come to each other where they do not meet, or part again where they do. Arcs count as their
// whole circles, so it may be less; 0 is not known.
double ClearanceOf(const Curve& a, const Curve& b, double tolerance) {
    // The arc has to be the second one; Run passes lines first. Any other kind of curve on either
    // side gives 0, which brings the leeway of the whole search to 0.
    const auto* const arc = std::get_if<CircularArcCore>(&b.core);
    if (!arc || arc->form != CircularArcCore::Form::Arc) return 0;
    // Neighbours along a ring touch each other at their common end, and mostly so in the same direction.
    const bool areNeighbours = a.view == b.view && (a.segment.to == b.segment.from || b.segment.to == a.segment.from);
    double clearance = HUGE_VAL;
    // Where neighbours touch, a gap of almost 0 says nothing about where they part again, so it is
    // passed over. Between others it counts.
    const auto add = [&](double difference) {
        const double gap = std::fabs(difference);
        if (!areNeighbours || gap > tolerance) clearance = std::min(clearance, gap);
    };
    const double radius = Distance(arc->center, arc->from);
    if (const auto* const line = std::get_if<LineCore>(&a.core)) {
        // With a radius of 5, a line at distance 3 from the centre reaches 2 inside the circle,
        // and ends at 10 and 12 are 5 and 7 away: the clearance is 2.
        add(std::sqrt(ProjectOnLine(arc->center, line->from, line->to).squaredDistance) - radius);
        for (const WKSPoint& end : {line->from, line->to}) add(Distance(arc->center, end) - radius);
        return clearance;
    }
    const auto* const other = std::get_if<CircularArcCore>(&a.core);
    if (!other || other->form != CircularArcCore::Form::Arc) return 0;
    const double between = Distance(arc->center, other->center), otherRadius = Distance(other->center, other->from);
    // Circles touch from outside where the centres are as far apart as the sum of the radii, and
    // from inside where it is their difference. Radii of 5 and 3 with centres 7 apart have gaps of
    // 1 and 5, so 1 counts.
    add(between - radius - otherRadius);
    add(between - std::fabs(radius - otherRadius));
    return clearance;
}

// Finds the curves near a point. Each comes once for each question.
class CurveIndex {
public:
    explicit CurveIndex(std::span<const Curve> curves)
        : curves_(curves),
          extent_(ExtentOf(curves)),
          raster_(extent_, static_cast<double>(curves.size()), 0),
          askedBy_(curves.size(), topology::kNone) {
        cells_.Fill(raster_.Cells(), [&](auto put) {
            for (uint32_t i = 0; i < curves.size(); ++i) {
                ForEachCell(curves[i].extent, [&](size_t cell) { put(cell, i); });
            }
        });
    }

    template <class Visit>
    void ForEachNear(const WKSEnvelope& extent, Visit&& visit) {
        if (!Box{extent.xMin, extent.yMin, extent.xMax, extent.yMax}.Meets(extent_)) return;
        // A new number for each question spares clearing askedBy_: an entry with another number
        // has not come up yet.
        ++question_;
        ForEachCell(extent, [&](size_t cell) {
            for (uint32_t i : cells_[cell]) {
                if (askedBy_[i] == question_) continue;
                askedBy_[i] = question_;
                if (Intersects(curves_[i].extent, extent)) visit(i);
            }
        });
    }

private:
    static Box ExtentOf(std::span<const Curve> curves) {
        Box box = Box::Empty();
        for (const Curve& curve : curves) {
            const WKSEnvelope& e = curve.extent;
            box.Add({e.xMin, e.yMin, e.xMax, e.yMax});
        }
        return box;
    }

    // A level line across the middle, as wide as the extent is high, covers it.
    template <class Visit>
    void ForEachCell(const WKSEnvelope& extent, Visit&& visit) const {
        const double middle = (extent.yMin + extent.yMax) / 2;
        raster_.ForEachCell({extent.xMin, middle}, {extent.xMax, middle}, (extent.yMax - extent.yMin) / 2, visit);
    }

    std::span<const Curve> curves_;
    // Has to stand before raster_, which is set up from it, as members are initialised in the
    // order of declaration.
    Box extent_;
    topology::Raster raster_;
    topology::Buckets cells_;
    std::vector<uint32_t> askedBy_;
    uint32_t question_ = 0;
};

class BreakSearch {
public:
    BreakSearch(std::span<const PolycurveView> views, double tolerance)
        : views_(views), tolerances_{.xy = tolerance, .xyInForce = true}, breaks_(views.size()) {}

    CurveBreaks Run() {
        const std::vector<Curve> curves = CurvesOf(views_, tolerances_);
        if (curves.empty()) return {std::move(breaks_)};
        CurveIndex index(curves);
        for (uint32_t i = 0; i < curves.size(); ++i) {
            index.ForEachNear(curves[i].extent, [&](uint32_t other) {
                // Two near curves find each other twice, and each finds itself; taking the larger
                // number alone leaves each pair once.
                if (other > i) Meet(curves[i], curves[other]);
            });
        }
        for (uint32_t v = 0; v < views_.size(); ++v) {
            for (const PolySegment& line : Segments(views_[v])) {
                if (!line.IsLine()) continue;
                index.ForEachNear(EnvelopeOf(line.from, line.to), [&](uint32_t curve) {
                    Meet({v, line, LineCore{line.from, line.to}, {}}, curves[curve]);
                });
            }
        }
        for (std::vector<CurveBreak>& own : breaks_) Thin(own);
        return {std::move(breaks_), LeewayFor(curves)};
    }

private:
    // Two lines may each take their part of the way between two curves. Around each arc there are some dozens.
    double LeewayFor(std::span<const Curve> curves) const {
        // With a clearance of 2 and a least radius of 5, the leeway is the smaller of 0.5 and
        // 0.005. If no pair came up, the clearance is still infinite, and the radius decides.
        double leeway = clearance_ / 4;
        size_t all = 0;
        for (const PolycurveView& view : views_) all += view.curves.size();
        for (const Curve& curve : curves) {
            const auto* const arc = std::get_if<CircularArcCore>(&curve.core);
            leeway = std::min(leeway, arc ? Distance(arc->center, arc->from) / 1000 : 0);
        }
        // What CurvesOf left out was never measured, so with such a curve about, nothing is known.
        return all == curves.size() ? leeway : 0;  // elliptic arcs are not among them
    }

    void Meet(const Curve& a, const Curve& b) {
        clearance_ = std::min(clearance_, ClearanceOf(a, b, tolerances_.xy));
        const SegmentIntersections intersections =
            IntersectAny(a.core, ExtendNowhere, b.core, ExtendNowhere, tolerances_);
        for (const SegmentIntersection& intersection : intersections.Found()) {
            // Both get the very same point, so that their new vertices agree exactly.
            Break(a, intersection.parameterA, intersection.point);
            Break(b, intersection.parameterB, intersection.point);
        }
    }

    // An end is a vertex already, so a meeting near one needs no break. Written this way, the test
    // also refuses a parameter that is not a number.
    void Break(const Curve& curve, double parameter, const WKSPoint& point) {
        const auto isNear = [&](const WKSPoint& end) { return Distance(end, point) <= tolerances_.xy; };
        if (!(parameter > 0 && parameter < 1) || isNear(curve.segment.from) || isNear(curve.segment.to)) return;
        breaks_[curve.view].push_back({curve.segment.vertex, parameter, point});
    }

    // Compares with the last one kept, not with the one just before: at tolerance 1, breaks at 0,
    // 0.6 and 1.2 along a line leave 0 and 1.2. The place to write never gets ahead of the one
    // being read.
    void Thin(std::vector<CurveBreak>& breaks) const {
        std::ranges::sort(breaks, {}, &CurveBreak::Position);
        size_t kept = 0;
        for (const CurveBreak& next : breaks) {
            const bool repeats = kept && breaks[kept - 1].vertex == next.vertex &&
                                 Distance(breaks[kept - 1].point, next.point) <= tolerances_.xy;
            if (!repeats) breaks[kept++] = next;
        }
        breaks.resize(kept);
    }

    std::span<const PolycurveView> views_;
    Tolerances tolerances_;
    std::vector<std::vector<CurveBreak>> breaks_;
    double clearance_ = HUGE_VAL;
};

}  // namespace

CurveBreaks FindCurveBreaks(std::span<const PolycurveView> views, double tolerance) {
    return BreakSearch(views, tolerance).Run();
}

}  // namespace ZEPH::operators
