/*
 * Finds the nearest point, the nearest vertex or all near passes of one polycurve, in the plane or
 * in space, with the tree to narrow down the segments. The tree knows only x and y, so a question
 * in space starts from the nearest segment in the plane and then looks at all that could still
 * beat it. Distances along the line are filled in afterwards from the DistanceIndex, if there is
 * one for the measure asked for.
 */
#include "math/search/NearestIndexed.h"

#include "math/base/Envelopes.h"
#include "math/lines/LineKernels.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

// The segment that is nearest in space, by the vertex that it starts at; `below` is the nearest one in the plane. What is
// nearer than that in space is nearer in the plane too.
static uint32_t NearestInSpace(const IndexedShape& shape, const PolycurveView& view, const WKSPointZ& p,
                               uint32_t below) {
    const auto distanceTo = [&](uint32_t vertex) {
        constexpr auto kNone = [](const WKSPointZ&) { return 0.0; };
        return Distance(p, NearestFoot(p, view.PointZ(vertex), view.PointZ(vertex + 1), ExtendNowhere, kNone).point);
    };
    // The distance in space to the plane's winner bounds the search. If that segment is 3 away in
    // the plane but 5 in space, one that is 4 away at the same height as the point beats it, and a
    // window of 5 to each side is sure to hold it. Without a value there is no bound, and all
    // segments are looked at.
    const double reach = distanceTo(below);
    const WKSPoint position{p.x, p.y};
    const WKSEnvelope everywhere{-kNoLimit, -kNoLimit, kNoLimit, kNoLimit};
    const WKSEnvelope window = HasValue(reach) ? Expanded(EnvelopeOf({&position, 1}), reach) : everywhere;
    uint32_t nearest = below;
    double least = kNoLimit;
    for (const uint32_t vertex : ElementsNear(shape, window)) {
        // A distance without a value is never less, so such segments drop out, and `below` stays
        // if none has one.
        if (const double distance = distanceTo(vertex); distance < least) {
            least = distance;
            nearest = vertex;
        }
    }
    return nearest;
}

NearestOnPolycurve NearestOnSegmentIndexed(const PolycurveView& view, uint32_t vertex, DistancesAlong& distances,
                                           const WKSPointZ& p, Measure measure, bool wantsDistanceAlong,
                                           const Tolerances& tolerances) {
    const DistanceIndex* const along = wantsDistanceAlong ? distances.Index(view, measure, tolerances) : nullptr;
    NearestOnPolycurve found =
        NearestPointOnSegment(view, vertex, p, measure, wantsDistanceAlong && !along, tolerances);
    if (along) {
        found.span = {along->OfVertex(vertex), along->OfVertex(vertex + 1),
                      LengthOf(view, found.segment, measure, tolerances)};
    }
    return found;
}

NearestOnPolycurve NearestIndexed(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances,
                                  const WKSPointZ& p, Measure measure, bool wantsDistanceAlong,
                                  const Tolerances& tolerances) {
    const IndexedShape shape(view, index.For(view, tolerances), IndexedShape::Kind::Curves);
    uint32_t nearest = FindNearest(shape, {p.x, p.y}, kNoLimit, tolerances).element;
    if (measure == Measure::Space) nearest = NearestInSpace(shape, view, p, nearest);
    return NearestOnSegmentIndexed(view, nearest, distances, p, measure, wantsDistanceAlong, tolerances);
}

std::vector<Pass> PassesNear(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances, const WKSPointZ& p,
                             double radius, Measure measure, Measure way, const Tolerances& tolerances) {
    const IndexedShape shape(view, index.For(view, tolerances), IndexedShape::Kind::Curves);
    std::vector<Pass> passes;
    uint32_t next = UINT32_MAX;  // the segment that would go on from the last one
    bool comesNearer = false;    // beyond the end of the segment before
    for (const uint32_t segment : ElementsNear(shape, Expanded({p.x, p.y, p.x, p.y}, radius))) {
        const NearestOnPolycurve nearest = NearestPointOnSegment(view, segment, p, measure, false, tolerances);
        // As `next` is not moved on here, the segment after this one begins a pass of its own.
        if (!HasValue(nearest.distance)) continue;  // without a height, it does not stand for its neighbours' ends
        const WKSPoint& start = nearest.segment.from;
        // A closed curve comes by its start twice.
        const bool isAtBothEnds = nearest.segment.curve && start == nearest.segment.to &&
                                  Distance(start, {p.x, p.y}) <= nearest.distance + tolerances.XYInForceOr(0);
        const double first = isAtBothEnds ? 0 : nearest.ratio, last = isAtBothEnds ? 1 : nearest.ratio;
        const bool goesOn = segment == next;
        // A segment that goes on from the last one and is nearest at its own start adds nothing:
        // the way only leads off from there, or the shared vertex has its pass already.
        if (!(goesOn && first == 0)) {
            // The end of the segment before was no turning point, as the way comes nearer still.
            // With vertices at x = 0, 4 and 10 on the axis and the point at (6, 1), the first
            // segment gives a pass at its end, which goes when the second finds a nearer one at a
            // third of its length.
            if (goesOn && comesNearer) passes.pop_back();
            passes.push_back({segment, first, 0, nearest.distance});
        }
        if (isAtBothEnds) passes.push_back({segment, last, 0, nearest.distance});
        comesNearer = last == 1;
        next = segment + 1;
    }
    // This has to wait until here: `comesNearer` relies on the last pass being that of the segment
    // before, and pop_back would otherwise take an unrelated one.
    std::erase_if(passes, [radius](const Pass& pass) { return !(pass.distance <= radius); });
    for (Pass& pass : passes) {
        // The ratio stays the one found by `measure`; only the span that it is applied to is
        // measured by `way`.
        pass.along =
            NearestOnSegmentIndexed(view, pass.segment, distances, p, way, true, tolerances).span.At(pass.ratio);
    }
    return passes;
}

std::optional<uint32_t> NearestVertexInPlane(const PolycurveView& view, TreeSlot& index, const WKSPoint& p,
                                             double radius, const Tolerances& tolerances) {
    // Nearly every vertex starts a segment, and so is an element of the index.
    const IndexedShape starts(view, index.For(view, tolerances), IndexedShape::Kind::Points);
    std::optional<uint32_t> nearest;
    if (const NearestElement start = FindNearest(starts, p, radius, tolerances)) nearest = start.element;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.PartStart(part) == view.PartEnd(part)) continue;
        const auto last = static_cast<uint32_t>(view.PartEnd(part) - 1);
        const double distance = Distance(view.points[last], p);
        if (!(distance <= radius)) continue;
        const double least = nearest ? Distance(view.points[*nearest], p) : kNoLimit;
        // Of equally near vertices the lower index wins, even if the tree found the other one
        // first.
        if (distance < least || (distance == least && last < *nearest)) nearest = last;
    }
    return nearest;
}

}  // namespace ZEPH
