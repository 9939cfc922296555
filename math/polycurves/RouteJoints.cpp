#include "math/polycurves/RouteJoints.h"

#include <algorithm>
#include <tuple>

#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveSplits.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

namespace {

struct RouteEnd {
    WKSPoint point;
    size_t part, vertex;
    size_t twin;  // the same again, where the route is closed
};

std::vector<RouteEnd> EndsByPosition(const PolycurveView& routes) {
    std::vector<RouteEnd> ends;
    for (size_t part = 0; part < routes.PartCount(); ++part) {
        if (routes.SegmentCountOfPart(part) == 0) continue;
        const size_t first = routes.PartStart(part), last = routes.PartEnd(part) - 1;
        const bool isClosed = routes.points[first] == routes.points[last];
        ends.push_back({routes.points[first], part, first, isClosed ? last : first});
        if (!isClosed) ends.push_back({routes.points[last], part, last, last});
    }
    std::erase_if(ends, [](const RouteEnd& end) { return IsEmpty(end.point); });
    std::ranges::sort(ends, LexicographicLess, &RouteEnd::point);
    return ends;
}

}  // namespace

JoinedRoutes JoinAtEnds(const PolycurveView& routes, const Tolerances& tolerances) {
    const std::vector<RouteEnd> ends = EndsByPosition(routes);
    std::vector<WKSPoint> points;
    for (const RouteEnd& end : ends) points.push_back(end.point);
    const SegmentTree tree(points);
    PolycurveView view;
    view.points = points;
    const IndexedShape places(view, tree, IndexedShape::Kind::Points);
    const double reach = std::max(tolerances.XYInForceOr(0), 0.0);
    PolycurveData joined = CopyOf(routes);
    std::vector<bool> isJoined(routes.points.size());
    std::vector<SplitRequest> positions;
    std::vector<const RouteEnd*> endsThere;
    for (const PolySegment& segment : Segments(routes)) {
        VisitCore(segment, tolerances, [&](const auto& core) {
            const WKSEnvelope near = Expanded(core.Envelope(), reach);
            for (const uint32_t place : ElementsNear(places, near)) {
                const RouteEnd* const end = &ends[place];
                if (end->part == segment.part || isJoined[end->vertex]) continue;
                const NearestPosition nearest = core.Nearest(end->point, ExtendNowhere, tolerances);
                if (!(reach >= nearest.distance)) continue;
                isJoined[end->vertex] = true;
                const bool isAtFrom = reach >= Distance(end->point, core.from);
                if (isAtFrom || reach >= Distance(end->point, core.to)) {
                    // Of two ends that meet, one moves.
                    const size_t vertex = segment.vertex + !isAtFrom;
                    isJoined[vertex] = true;
                    joined.points[end->vertex] = joined.points[end->twin] = joined.points[vertex];
                    continue;
                }
                const double length = core.Length();
                positions.push_back({segment.part, segment.index, core.RatioAt(nearest.parameter) * length, length});
                endsThere.push_back(end);
            }
        });
    }
    const std::vector<SplitResult> splits = SplitAt(joined, std::move(positions), false, reach, tolerances);

    // A new vertex lies exactly at the end that it was made for. Other ends there move onto it.
    const auto vertexOf = [&](const SplitResult& split) {
        return static_cast<size_t>(joined.partStarts[split.part]) + split.vertex;
    };
    std::vector<bool> isNew(joined.points.size());
    for (size_t i = 0; i < splits.size(); ++i) {
        if (!splits[i].happened) continue;
        isNew[vertexOf(splits[i])] = true;
        joined.points[vertexOf(splits[i])] = endsThere[i]->point;
    }
    std::vector<uint32_t> vertices;
    vertices.reserve(routes.points.size());
    for (uint32_t vertex = 0; vertex < isNew.size(); ++vertex) {
        if (!isNew[vertex]) vertices.push_back(vertex);
    }
    for (size_t i = 0; i < splits.size(); ++i) {
        for (const size_t end : {endsThere[i]->vertex, endsThere[i]->twin}) {
            joined.points[vertices[end]] = joined.points[vertexOf(splits[i])];
        }
    }
    return {std::move(joined), std::move(vertices)};
}

std::vector<uint32_t> VerticesAtJoints(const PolycurveView& routes) {
    const std::vector<RouteEnd> ends = EndsByPosition(routes);
    std::vector<uint32_t> vertices;
    for (uint32_t vertex = 0; vertex < routes.points.size(); ++vertex) {
        const WKSPoint& point = routes.points[vertex];
        const bool isJoint =
            !IsEmpty(point) && std::ranges::binary_search(ends, point, LexicographicLess, &RouteEnd::point);
        if (isJoint) vertices.push_back(vertex);
    }
    std::ranges::sort(vertices, [&](uint32_t a, uint32_t b) {
        const WKSPoint &p = routes.points[a], &q = routes.points[b];
        return std::tie(p.x, p.y, a) < std::tie(q.x, q.y, b);
    });
    return vertices;
}

}  // namespace ZEPH
