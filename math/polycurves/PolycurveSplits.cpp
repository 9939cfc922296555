/*
 * Builds a second polycurve from the first in one pass along its parts and replaces the first at
 * the end. Requests are snapped to vertices, then visited in order along the way. Stretches
 * without requests are copied, and a segment with requests inside is cut into pieces that are
 * added one after another. The last vertex of the new polycurve is thus the point being answered,
 * from which its new part and vertex are read. Each request must name an existing segment.
 */
#include "math/polycurves/PolycurveSplits.h"

#include <algorithm>
#include <numeric>

namespace ZEPH {

// Goes on from one vertex of a part, which is the last one so far, to a later one.
static void AppendWay(PolycurveData& split, const PolycurveView& view, size_t from, size_t to) {
    // The last vertex of the split stands for `from`, even when it was just repeated to begin a
    // part. With 5 points there and from = 2 the shift is 4 - 2 = 2, so a curve starting at vertex
    // 3 now starts at 5.
    const auto shift = static_cast<int32_t>(split.points.size() - 1) - static_cast<int32_t>(from);
    for (const CurveRecord& curve : view.CurvesFrom(from, to)) {
        split.curves.push_back({static_cast<int32_t>(view.CurveStart(curve)) + shift, curve.content});
    }
    // The vertices after `from` are appended as a part of their own, whose start is then dropped,
    // so that they join the last part. When from equals to, that part is empty. The curves are
    // written above because the one that starts at `from` itself lies before this part.
    const int32_t start[] = {static_cast<int32_t>(from + 1)};
    PolycurveView way = view;
    way.partStarts = start;
    way.points = view.points.first(to + 1);
    way.curves = {};
    split.AppendParts(way, 0, 1);
    split.partStarts.pop_back();
}

std::vector<SplitResult> SplitAt(PolycurveData& data, std::vector<SplitRequest> positions, bool createParts,
                                 double tolerance, const Tolerances& tolerances) {
    // The end of a segment is the start of the next one, where there is one.
    const PolycurveView view = data.View();
    // With a tolerance of 0.1, a distance of 4.95 on a length of 5 becomes 5 and then 0 on the
    // next segment. Distances before the start or beyond the end snap to the ends, too.
    for (SplitRequest& position : positions) {
        if (tolerance >= position.distance) position.distance = 0;
        else if (tolerance >= position.length - position.distance) position.distance = position.length;
        const bool isLast = position.segment + 1 == view.SegmentCountOfPart(position.part);
        if (position.distance == position.length && !isLast && position.length > 0) {
            ++position.segment;
            position.distance = 0;
            position.length = 0;  // no longer asked for
        }
    }
    // Sorting indices leaves the requests in place, so that each answer finds its slot in the
    // results.
    std::vector<size_t> order(positions.size());
    std::iota(order.begin(), order.end(), size_t{0});
    std::ranges::stable_sort(order, [&](size_t a, size_t b) {
        const SplitRequest &first = positions[a], &second = positions[b];
        return std::tie(first.part, first.segment, first.distance) <
               std::tie(second.part, second.segment, second.distance);
    });

    std::vector<SplitResult> results(positions.size());
    PolycurveData split{.attributes = data.attributes, .areas = data.areas};
    split.points.reserve(view.points.size() + positions.size());
    auto next = order.begin();
    // Each new point becomes the last vertex of what is there so far.
    const auto answer = [&](size_t request, bool isNewVertex, bool isInside) {
        SplitResult& result = results[request];
        const auto start = static_cast<size_t>(split.partStarts.back());
        // A part that has only its first vertex is not split again, so several requests at one
        // point begin a single part.
        const bool beginsPart = createParts && isInside && split.points.size() > start + 1;
        result.happened = isNewVertex || beginsPart;
        if (beginsPart) {
            const WKSPoint point = split.points.back();
            const VertexAttributeRecord values = split.View().AttributesAt(split.points.size() - 1);
            split.StartPart();
            split.Add(point, values);
        }
        result.part = static_cast<uint32_t>(split.partStarts.size() - 1);
        result.vertex = static_cast<uint32_t>(split.points.size() - 1 - static_cast<size_t>(split.partStarts.back()));
    };

    for (size_t part = 0; part < view.PartCount(); ++part) {
        const auto isInPart = [&] { return next != order.end() && positions[*next].part == part; };
        if (!isInPart()) {
            split.AppendParts(view, part, part + 1);
            continue;
        }
        size_t vertex = view.PartStart(part);  // that all is there up to
        split.StartPart();
        split.Add(view.points[vertex], view.AttributesAt(vertex));
        while (isInPart()) {
            const PolySegment segment = SegmentAt(view, part, positions[*next].segment);
            const auto isHere = [&] { return isInPart() && positions[*next].segment == segment.index; };
            AppendWay(split, view, vertex, segment.vertex);
            vertex = segment.vertex;
            for (; isHere() && positions[*next].distance == 0; ++next) answer(*next, false, segment.index > 0);
            // Nothing lies further along this segment, so it stays uncut and the next AppendWay
            // copies it whole.
            if (!isHere()) continue;
            vertex = segment.vertex + 1;
            const SegmentAttributeBlock attributes = AttributesOf(view, segment);
            VisitCore(segment, tolerances, [&](const auto& core) {
                SegmentPosition start{0, core.from};
                double last = 0;
                for (; isHere(); ++next) {
                    const SplitRequest& position = positions[*next];
                    if (position.distance == position.length) break;
                    // Measured from the last new vertex: with a tolerance of 0.1, requests at 2,
                    // 2.05 and 2.2 give vertices at 2 and 2.2, and the middle one shares the
                    // first.
                    const bool isNew = position.distance - last > tolerance;
                    if (isNew) {
                        // The ratio is a share of the length, which attributes follow; the curve's
                        // own parameter may run unevenly.
                        const double ratio = position.distance / position.length, parameter = core.ParameterAt(ratio);
                        const SegmentPosition end{parameter, core.PointAt(parameter)};
                        split.AddCurve(core.Stretch(start, end), Interpolate(attributes, ratio, view.Attributes()));
                        start = end;
                        last = position.distance;
                    }
                    answer(*next, isNew, true);
                }
                // The rest ends exactly at the segment's end. Without a new vertex the segment
                // goes in whole.
                split.AddCurve(start.parameter == 0 ? core : core.Stretch(start, {1, core.to}), attributes.to);
            });
            for (; isHere(); ++next) answer(*next, false, false);  // at the end of the part
        }
        AppendWay(split, view, vertex, view.PartEnd(part) - 1);
    }
    // Only now, as the view reads the old arrays up to here.
    data = std::move(split);
    return results;
}

}  // namespace ZEPH
