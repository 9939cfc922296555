// Offsets without loops. A segment on its way to its parallel passes over a strip. What the strips of all segments cover
// lies nearer to the source than the distance, and only the border of that is left of the offset. The planar core finds
// it by the winding number of the sweep, which counts the strips over each place.

#include "geometry/polycurves/PolycurveTopology.h"
#include "math/polycurves/PolycurvePlaces.h"
#include "operators/enginebridge/EngineJob.h"
#include "operators/enginebridge/EngineStatus.h"
#include "platform/topology/arrangement/Arrangement.h"
#include "zeph/Polycurves.h"

namespace ZEPH::operators {

static PolycurveData OffsetArea(const PolycurveView& polygon, const OffsetStyle& style, const Tolerances& tolerances,
                                ISpatialReference* reference) {
    const Sweep sweep = SweepOf(polygon, style, tolerances);
    if (sweep.outline.IsEmpty()) return sweep.outline;
    const EngineOperand operand(sweep.outline.View());
    const EngineJob job(reference, {&operand, 1}, polygon.Attributes());
    topology::Arrangement arrangement(job.Frame(), topology::Sources::One, job.Progress());
    for (const topology::Path& ring : job.Features()[0].paths) arrangement.AddRing(0, ring);
    arrangement.Build();
    // Strips inside a polygon take away from it, those outside add to it.
    return job.Take(arrangement.Faces([](const topology::FaceView& face) { return face.cover[0] > 0; }),
                    topology::Kind::Area);
}

// The sweep of one part with the way back along its source, so that it winds round the strips alone.
static PolycurveData StripsOf(const PolycurveView& part, const PolycurveView& outline, const Tolerances& tolerances) {
    PolycurveData strips{.attributes = part.Attributes(), .areas = true};
    strips.AppendParts(outline, 0, 1);
    const PolycurveData back = Reversed(part, tolerances);
    if (part.points.front() == part.points.back()) {
        strips.ClosePart();
        strips.Append(back.View());
    } else {
        strips.Add(back.points.front(), back.View().AttributesAt(0));
        ContinueWith(strips, back.View());
    }
    strips.ClosePart();
    return strips;
}

static void AddParallels(PolycurveData& parallels, const Sweep& sweep) {
    const PolycurveView outline = sweep.outline.View();
    auto link = sweep.links.begin();
    bool isOpen = false;
    for (const PolySegment& segment : Segments(outline)) {
        if (link != sweep.links.end() && *link == segment.vertex) {
            ++link;
            isOpen = false;
            continue;
        }
        if (!isOpen || segment.index == 0) {
            parallels.StartPart();
            parallels.Add(segment.from, outline.AttributesAt(segment.vertex));
        }
        isOpen = true;
        if (segment.curve) {
            parallels.curves.push_back({static_cast<int32_t>(parallels.points.size()) - 1, segment.curve->content});
        }
        parallels.Add(segment.to, outline.AttributesAt(segment.vertex + 1));
    }
}

// Where a loop has gone, two stretches go on from each other.
static PolycurveData Chained(const PolycurveData& stretches) {
    const PolycurveView view = stretches.View();
    PolycurveData chained{.attributes = stretches.attributes};
    std::vector<bool> isDone(view.PartCount());
    const auto startsAt = [&](size_t part, const WKSPoint& p) { return !isDone[part] && view.Part(part).front() == p; };
    const auto isReached = [&](size_t part) {
        for (size_t other = 0; other < view.PartCount(); ++other) {
            if (other != part && !isDone[other] && view.Part(other).back() == view.Part(part).front()) return true;
        }
        return false;
    };
    // First those that no other one leads to; then what is left are closed ways.
    for (const bool takesAny : {false, true}) {
        for (size_t first = 0; first < view.PartCount(); ++first) {
            if (isDone[first] || (!takesAny && isReached(first))) continue;
            chained.AppendParts(view, first, first + 1);
            isDone[first] = true;
            for (size_t next = 0; next < view.PartCount();) {
                if (!startsAt(next, chained.points.back())) {
                    ++next;
                    continue;
                }
                ContinueWith(chained, view.PartView(next));
                isDone[next] = true;
                next = 0;
            }
        }
    }
    return chained;
}

static PolycurveData OffsetLines(const PolycurveView& lines, const OffsetStyle& style, const Tolerances& tolerances,
                                 ISpatialReference* reference) {
    PolycurveData strips{.attributes = lines.Attributes(), .areas = true}, parallels{.attributes = lines.Attributes()};
    for (size_t part = 0; part < lines.PartCount(); ++part) {
        const PolycurveView source = lines.PartView(part);
        const Sweep sweep = SweepOf(source, style, tolerances);
        if (sweep.outline.IsEmpty()) continue;
        strips.Append(StripsOf(source, sweep.outline.View(), tolerances).View());
        AddParallels(parallels, sweep);
        // A parallel may also come too near on the other side, through a bend that is narrower than the distance. Turned
        // round, the strips there wind the same way, so that none cancels another one.
        const Sweep across = SweepOf(source, {-style.distance, std::abs(style.distance), true}, tolerances);
        strips.Append(Reversed(StripsOf(source, across.outline.View(), tolerances).View(), tolerances).View());
    }
    if (parallels.IsEmpty()) return parallels;
    const EngineOperand operands[] = {EngineOperand(strips.View()), EngineOperand(parallels.View())};
    const EngineJob job(reference, operands, lines.Attributes());
    topology::Arrangement arrangement(job.Frame(), topology::Sources::One, job.Progress());
    for (const topology::Path& ring : job.Features()[0].paths) arrangement.AddRing(0, ring);
    for (const topology::Path& line : job.Features()[1].paths) arrangement.AddLine(1, line);
    arrangement.Build();
    const auto isCovered = [](const topology::Cover& cover) { return cover[0] != 0; };
    const auto stays = [&](const topology::EdgeView& edge) {
        return edge.line[1] && isCovered(edge.left) != isCovered(edge.right);
    };
    return Chained(job.Take(arrangement.Edges(stays), topology::Kind::Lines));
}

PolycurveData OffsetWithoutLoopsOf(const PolycurveView& view, const OffsetStyle& style, const Tolerances& tolerances,
                                   ISpatialReference* reference) {
    return InEngine<IConstructCurve>([&] {
        return view.areas ? OffsetArea(view, style, tolerances, reference)
                          : OffsetLines(view, style, tolerances, reference);
    });
}

}  // namespace ZEPH::operators
