/*
 * Makes the buffer of a path whose ends are cut off square. Make takes a round buffer and removes
 * the half disc beyond each end. Where such a cap stands whole in the outline, CutHalfDisc swaps
 * its arc for a straight line. Where it does not, or other stretches of the path reach ahead of
 * the end, the half disc is built as an area, the bands of those stretches are taken out of it,
 * and what remains is subtracted from the buffer, for both ends together.
 */
#include "operators/topologybridge/FlatBuffers.h"

#include <cmath>

#include "math/polycurves/CurvesAsArcs.h"
#include "math/polycurves/FlatBands.h"
#include "math/polycurves/PolycurveEnds.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/Stretches.h"
#include "operators/topologybridge/TopologyBuffers.h"
#include "operators/topologybridge/TopologyOverlays.h"

namespace ZEPH::operators {

namespace {

// An end of the path with the direction that leads out of it, which is why the direction at the
// start is reversed. For a path from (0, 0) to (10, 0), the left at distance 2 is (10, 2) at the
// last end but (0, -2) at the first.
struct PathEnd {
    WKSPoint at, onwards;  // a direction

    PathEnd(const PolycurveView& path, bool isLast, const Tolerances& tolerances)
        : at(isLast ? path.points.back() : path.points.front()) {
        const PolySegment segment = OuterSegment(path, isLast, Measure::Plane, tolerances);
        onwards = VisitCore(segment, tolerances,
                            [&](const auto& core) { return isLast ? core.DirectionAt(1) : -1 * core.DirectionAt(0); });
    }

    WKSPoint Left(double distance) const { return at + distance * LeftNormal(onwards); }
    WKSPoint Right(double distance) const { return at + distance * RightNormal(onwards); }
    // Negative for what lies behind the end.
    double AheadTo(const WKSPoint& p) const { return Dot(p - at, onwards); }
};

// What a round buffer has beyond the end.
PolycurveData HalfDisc(const PathEnd& end, double radius) {
    PolycurveData disc{.areas = true};
    disc.StartPart();
    disc.Add(end.Left(radius));
    // The arc runs from left to right, and the last point closes the ring with a straight line
    // across the end.
    disc.AddCurve(ArcAbout(end.at, end.Left(radius), end.Right(radius), false, true));
    disc.Add(end.Left(radius));
    return disc;
}

// Of a ring without attributes.
void DropVertex(PolycurveData& rings, size_t part, size_t vertex) {
    const size_t first = rings.View().PartStart(part), last = rings.View().PartEnd(part) - 1;
    rings.points.erase(rings.points.begin() + static_cast<ptrdiff_t>(vertex));
    // The last vertex of a ring repeats the first, so a new first vertex has to be copied there.
    // The vertex is gone by now, which makes last - 1 the closing one.
    if (vertex == first) rings.points[last - 1] = rings.points[first];
    // Later parts and curves count their vertices from the start of the whole array, so they move
    // down by one. A curve that starts at the dropped vertex itself must have been removed before.
    for (int32_t& start : std::span(rings.partStarts).subspan(part + 1)) --start;
    for (CurveRecord& curve : rings.curves) curve.start -= static_cast<size_t>(curve.start) > vertex;
}

// Whether the buffer has the whole half circle about the end: then the line between its ends takes its place. It may be two arcs,
// as rings begin where they reach farthest.
bool CutHalfDisc(PolycurveData& buffer, const PathEnd& end, double radius, double tolerance) {
    // A result of false leaves the buffer as it was, and Make then subtracts the half disc
    // instead.
    const PolycurveView view = buffer.View();
    const auto isAt = [&](size_t vertex, const WKSPoint& p) { return Distance(view.points[vertex], p) <= tolerance; };
    const WKSPoint left = end.Left(radius), right = end.Right(radius);
    const auto first =
        std::ranges::find_if(view.curves, [&](const CurveRecord& curve) { return isAt(view.CurveStart(curve), left); });
    if (first == view.curves.end()) return false;
    // Copied, as erasing from the curves below makes the iterator invalid.
    const auto start = first->start;
    // The arc may end at the closing vertex of the ring. The first vertex is the same point, and
    // the one from which a second arc would start.
    const size_t part = view.PartOfVertex(view.CurveStart(*first)), next = view.CurveStart(*first) + 1,
                 middle = next + 1 == view.PartEnd(part) ? view.PartStart(part) : next;
    // With an end at (10, 0) and radius 2, a whole cap goes from (10, 2) to (10, -2) in one arc.
    // In two arcs it may stop at (12, 0) on the way, which has to lie on the circle and is dropped
    // afterwards.
    const bool isWhole = isAt(middle, right), isHalf = view.CurveAt(middle) && isAt(middle + 1, right);
    if (!isWhole && !(isHalf && std::fabs(Distance(view.points[middle], end.at) - radius) <= tolerance)) return false;
    // Without their curve records, the vertices are joined by a straight line.
    std::erase_if(buffer.curves, [&](const CurveRecord& curve) {
        return curve.start == start || (!isWhole && curve.start == static_cast<int32_t>(middle));
    });
    if (!isWhole) DropVertex(buffer, part, middle);
    return true;
}

// Whether some of an area lies farther ahead than the end.
bool LeadsAhead(const PolycurveView& area, const PathEnd& end, double tolerance) {
    return std::ranges::any_of(Segments(area), [&](const PolySegment& side) {
        return VisitCore(side, {}, [&](const auto& core) {
            double farthest = std::max(end.AheadTo(core.from), end.AheadTo(core.to));
            if constexpr (std::is_same_v<std::decay_t<decltype(core)>, CircularArcCore>) {
                // An arc can reach farther than both its ends, but only if it passes the point of
                // its circle that lies straight ahead. With the centre 3 behind the end and radius
                // 5, that point is 2 ahead.
                const bool hasFarthest = core.form == CircularArcCore::Form::Arc && core.Faces(end.onwards);
                if (hasFarthest) farthest = std::max(farthest, end.AheadTo(core.center) + core.radius);
            }
            return farthest > tolerance;
        });
    });
}

class FlatBuffers {
public:
    FlatBuffers(double distance, double tolerance, ISpatialReference* reference, const topology::BufferStyle& style,
                const topology::Progress& progress)
        : distance_(distance), tolerance_(tolerance), reference_(reference), style_(style), progress_(progress) {
        const double usual = distance / 1000, fine = style.deviation > 0 ? std::min(style.deviation, usual) : usual;
        // A tenth of the finer of the two deviations, but at least half the tolerance. Distance 50
        // without a deviation in the style gives 0.005; with a deviation of 0.002 and a tolerance
        // of 0.001, the lower limit of 0.0005 holds.
        deviation_ = std::max(fine / 10, tolerance / 2);
        // CutHalfDisc looks for the caps among the curves of the buffer, so they have to be arcs.
        style_.arcs = true;
    }

    // The path needs at least one point.
    PolycurveData Make(const PolycurveView& path) const {
        const PolycurveData lines = WithArcsNearEnds(path, distance_, deviation_, tolerance_);
        PolycurveData buffer = BufferOf(lines.View(), topology::BufferStyle::End::Round);
        // A closed path has no ends to cut.
        if (Distance(path.points.front(), path.points.back()) <= tolerance_) return buffer;
        std::vector<PolycurveData> beyond;
        for (const bool isLast : {false, true}) {
            const PathEnd end(lines.View(), isLast, {.xy = tolerance_, .xyInForce = true});
            const std::vector<PolycurveData> others = BandsAhead(lines.View(), end);
            // The order matters: with other bands ahead, cutting the cap from the outline would
            // take away what belongs to them.
            if (others.empty() && CutHalfDisc(buffer, end, distance_, tolerance_)) continue;
            beyond.push_back(HalfDisc(end, distance_));
            if (!others.empty()) beyond.back() = Difference(beyond.back(), Union(others));
        }
        return beyond.empty() ? buffer : Difference(buffer, Union(beyond));
    }

private:
    // What lies ahead of an end, but beside another stretch, or beyond the centre of a bend.
    std::vector<PolycurveData> BandsAhead(const PolycurveView& path, const PathEnd& end) const {
        PolycurveData stretches;
        // The half disc reaches one distance from the end and a band one distance from its
        // stretch, so what is farther off than two cannot touch it.
        const auto isNear = [&](const WKSEnvelope& box) { return Distance(box, end.at) <= 2 * distance_; };
        for (const auto& [first, last] : RunsWhere(path, isNear)) {
            stretches.Append(RunOf(path, first, last + 1).View());
        }
        const PolycurveData arcs = WithArcsNearEnds(stretches.View(), HUGE_VAL, deviation_, tolerance_);
        auto [bands, lines] = BandsBesideArcs(arcs.View(), distance_, tolerance_);
        for (const PolycurveData& line : lines)
            bands.push_back(BufferOf(line.View(), topology::BufferStyle::End::Flat));
        // The band that leads up to the end stops there and is dropped here. If no other is left,
        // Make can try the simple cut.
        std::erase_if(bands, [&](const PolycurveData& band) { return !LeadsAhead(band.View(), end, tolerance_); });
        // This names a part of what BandsBesideArcs returned, not a variable of its own, so a
        // plain return would copy it.
        return std::move(bands);
    }

    PolycurveData BufferOf(const PolycurveView& path, topology::BufferStyle::End ends) const {
        topology::BufferStyle style = style_;
        style.ends = ends;
        const topology::Operand operand(path);
        return TopologyBuffer({&operand, 1}, {&distance_, 1}, reference_, style, progress_);
    }
    PolycurveData Union(std::span<const PolycurveData> areas) const {
        std::vector<topology::Operand> operands;
        for (const PolycurveData& area : areas) operands.emplace_back(area.View(), true);
        return UnionOf(operands, reference_, 0, progress_);
    }
    PolycurveData Difference(const PolycurveData& a, const PolycurveData& b) const {
        return OverlayOf({topology::Operation::Difference, GeometryDimension::Areas}, reference_,
                         topology::Operand(a.View(), true), topology::Operand(b.View(), true), progress_);
    }

    const double distance_, tolerance_;
    double deviation_;  // of arcs from other curves
    ISpatialReference* const reference_;
    topology::BufferStyle style_;
    const topology::Progress& progress_;
};

}  // namespace

PolycurveData FlatBuffer(const PolycurveView& path, double distance, ISpatialReference* reference,
                         const topology::BufferStyle& style, const topology::Progress& progress) {
    // One tolerance, from the precision of the reference and the extent of the path, serves for
    // all comparisons of points here.
    const double tolerance = TopologyFrame(PrecisionOf(reference), EnvelopeOf(path)).tolerance;
    return FlatBuffers(distance, tolerance, reference, style, progress).Make(path);
}

}  // namespace ZEPH::operators
