// Offsets without loops. A segment on its way to its parallel passes over a strip. What the strips of all segments
// cover lies nearer to the source than the distance, and only the boundary of that is left of the offset. The topology
// engine finds it by the winding number of the sweep, which counts the strips over each point.

#include "geometry/polycurves/PolycurveTopology.h"
#include "math/polycurves/LooseSegments.h"
#include "math/polycurves/PolycurvePositions.h"
#include "math/search/ClosestApproach.h"
#include "math/search/SelfContact.h"
#include "operators/topologybridge/TopologyJob.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "topology/arrangement/Arrangement.h"
#include "zeph/Polycurves.h"

namespace ZEPH::operators {

static PolycurveData OffsetArea(const PolycurveView& polygon, const OffsetStyle& style, const Tolerances& tolerances,
                                ISpatialReference* reference) {
    const Sweep sweep = SweepOf(polygon, style, tolerances);
    if (sweep.outline.IsEmpty()) return sweep.outline;
    const TopologyOperand operand(sweep.outline.View());
    const TopologyJob job(reference, {&operand, 1}, polygon.Attributes());
    topology::Arrangement arrangement(job.Frame(), topology::Sources::One, job.Progress());
    for (const topology::Path& ring : job.Features()[0].paths) arrangement.AddRing(0, ring);
    arrangement.Build();
    // Strips inside a polygon take away from it, those outside add to it.
    return job.Take(arrangement.Faces([](const topology::FaceView& face) { return face.cover[0] > 0; }),
                    topology::Kind::Area);
}

// Round all that lies within the distance of the part, on both sides and about its open ends. A parallel may also come
// too near on the other side, through a bend that is narrower than the distance, or to an end.
static PolycurveData SurroundingsOf(const PolycurveView& part, const PolycurveView& outline, const OffsetStyle& style,
                                    const Tolerances& tolerances) {
    Sweep across = SweepOf(part, {-style.distance, std::abs(style.distance), true}, tolerances);
    across.outline.PutAttributes(0);  // where they meet, the parallels keep their own values
    const PolycurveData back = Reversed(across.outline.View(), tolerances);
    PolycurveData around{.attributes = part.Attributes(), .areas = true};
    around.AppendParts(outline, 0, 1);
    if (part.points.front() == part.points.back()) {
        around.Append(back.View());
        return around;
    }
    const auto turnTo = [&](const WKSPoint& to) {
        const WKSPoint from = around.points.back();
        around.AddCurve(ArcAbout(Midpoint(from, to), from, to, style.distance > 0, true));
    };
    turnTo(back.points.front());
    ContinueWith(around, back.View());
    turnTo(around.points.front());
    return around;
}

// By vertex of the surroundings, which begin with the outline of the sweep: whether a parallel starts there.
static std::vector<bool> ParallelsOf(const Sweep& sweep, const PolycurveData& surroundings) {
    std::vector<bool> parallels(surroundings.points.size());
    std::fill_n(parallels.begin(), sweep.outline.points.size() - 1, true);
    for (const size_t link : sweep.links) parallels[link] = false;
    return parallels;
}

// Where a loop has gone, two stretches go on from each other.
class Chains {
public:
    explicit Chains(const PolycurveData& stretches)
        : view_(stretches.View()), isDone_(view_.PartCount()), result_{.attributes = stretches.attributes} {
        for (size_t part = 0; part < view_.PartCount(); ++part) {
            starts_.push_back({view_.Part(part).front(), part});
            ends_.push_back({view_.Part(part).back(), part});
        }
        std::ranges::sort(starts_, LexicographicLess, &End::point);
        std::ranges::sort(ends_, LexicographicLess, &End::point);
    }

    // First from those that no other one leads to; what is left are closed ways.
    PolycurveData Joined() {
        for (const bool takesAny : {false, true}) {
            for (size_t first = 0; first < view_.PartCount(); ++first) {
                if (isDone_[first] || (!takesAny && FindAt(ends_, view_.Part(first).front(), first))) continue;
                result_.AppendParts(view_, first, first + 1);
                isDone_[first] = true;
                while (const auto next = FindAt(starts_, result_.points.back(), first)) {
                    ContinueWith(result_, view_.PartView(*next));
                    isDone_[*next] = true;
                }
            }
        }
        return std::move(result_);
    }

private:
    struct End {
        WKSPoint point;
        size_t part;
    };
    std::optional<size_t> FindAt(const std::vector<End>& ends, const WKSPoint& p, size_t except) const {
        for (const End& end : std::ranges::equal_range(ends, p, LexicographicLess, &End::point)) {
            if (end.part != except && !isDone_[end.part]) return end.part;
        }
        return std::nullopt;
    }

    const PolycurveView view_;
    std::vector<End> starts_, ends_;  // sorted
    std::vector<bool> isDone_;
    PolycurveData result_;
};

static PolycurveData OffsetLine(const PolycurveView& part, const OffsetStyle& style, const Tolerances& tolerances,
                                ISpatialReference* reference) {
    const Sweep sweep = SweepOf(part, style, tolerances);
    if (sweep.outline.IsEmpty()) return {.attributes = part.Attributes()};
    const PolycurveData around = SurroundingsOf(part, sweep.outline.View(), style, tolerances);
    const PolycurveView view = around.View();
    const TopologyOperand operand(view);
    const TopologyJob job(reference, {&operand, 1}, part.Attributes());
    topology::Arrangement arrangement(job.Frame(), topology::Sources::One, job.Progress());
    for (const topology::Path& ring : job.Features()[0].paths) arrangement.AddRing(0, ring);
    arrangement.Build();
    const std::vector<bool> isParallel = ParallelsOf(sweep, around);
    std::vector<topology::SourceLine> sources;
    const auto stays = [&](const topology::EdgeView& edge) {
        if ((edge.left[0] != 0) == (edge.right[0] != 0)) return false;
        arrangement.SourcesOf(edge.edge, sources);
        return !sources.empty() && isParallel[job.Shape(0).SegmentOf(view, sources[0].path, sources[0].line)];
    };
    return Chains(job.Take(arrangement.Edges(stays), topology::Kind::Lines)).Joined();
}

// Mostly no segment is too short and nothing else is near: then trimmed corners are all that an offset needs. It lies
// at its distance wherever it comes no nearer to the source; only mitres could still cross each other, beyond that
// distance.
static std::optional<PolycurveData> PlainOffsetOf(const PolycurveView& view, const OffsetStyle& style,
                                                  const Tolerances& tolerances) {
    const double tolerance = tolerances.XYInForceOr(0), reach = std::abs(style.distance);
    std::optional<PolycurveData> offset = OffsetWithAllSegments(view, style, tolerances);
    if (!offset || offset->IsEmpty() || HasShortSegments(offset->View(), tolerances)) return std::nullopt;
    const PolycurveView parallels = offset->View();
    const SegmentTree treeOfParallels(parallels, tolerances), treeOfSource(view, tolerances);
    const IndexedShape lines(parallels, treeOfParallels, IndexedShape::Kind::Curves),
        source(view, treeOfSource, IndexedShape::Kind::Curves);
    if (ClosestApproach(lines, source, {reach - tolerance, true}, tolerances)) return std::nullopt;
    const bool reachesOut = !style.rounds || style.limit > reach;
    return reachesOut && MeetsItself(lines, tolerances) ? std::nullopt : std::move(offset);
}

PolycurveData OffsetWithoutLoopsOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances,
                                   ISpatialReference* reference) {
    return InTopology<IConstructCurve>([&] {
        const auto offsetOf = [&](const PolycurveView& of, auto&& withoutLoops) {
            std::optional<PolycurveData> plain = PlainOffsetOf(of, style, tolerances);
            return plain ? std::move(*plain) : withoutLoops(of, style, tolerances, reference);
        };
        if (view.areas) return offsetOf(view, OffsetArea);
        PolycurveData lines{.attributes = view.Attributes()};
        for (size_t part = 0; part < view.PartCount(); ++part) {
            lines.Append(offsetOf(view.PartView(part), OffsetLine).View());
        }
        return lines;
    });
}

}  // namespace ZEPH::operators
