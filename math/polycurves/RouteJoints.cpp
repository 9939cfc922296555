#include "math/polycurves/RouteJoints.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "math/base/Envelopes.h"
#include "math/polycurves/PolycurveSplits.h"
#include "math/search/PointIndex.h"
#include "math/search/UnionFind.h"

namespace ZEPH {

namespace {

struct RouteEnd {
    WKSPoint point;
    size_t part;
    uint32_t vertex;
    uint32_t twin;  // the same again, where the route is closed
};

std::vector<RouteEnd> EndsByPosition(const PolycurveView& routes) {
    std::vector<RouteEnd> ends;
    for (size_t part = 0; part < routes.PartCount(); ++part) {
        if (routes.SegmentCountOfPart(part) == 0) continue;
        const uint32_t first = routes.PartStart(part), last = routes.PartEnd(part) - 1;
        const bool isClosed = routes.points[first] == routes.points[last];
        ends.push_back({routes.points[first], part, first, isClosed ? last : first});
        if (!isClosed) ends.push_back({routes.points[last], part, last, last});
    }
    std::erase_if(ends, [](const RouteEnd& end) { return IsEmpty(end.point); });
    std::ranges::sort(ends, LexicographicLess, &RouteEnd::point);
    return ends;
}

}  // namespace

// Vertices within the tolerance of a route's end are one place with it, and with all that the same holds for. First all vertices
// at a place move to one point: to that where a route passes, or else to the first. Then a route that passes beside a place gets
// a vertex there.
JoinedRoutes JoinAtEnds(const PolycurveView& routes, const Tolerances& tolerances) {
    const std::vector<RouteEnd> ends = EndsByPosition(routes);
    std::vector<WKSPoint> points;
    std::vector<bool> isEnd(routes.points.size());
    for (const RouteEnd& end : ends) {
        points.push_back(end.point);
        isEnd[end.vertex] = isEnd[end.twin] = true;
    }
    const PointIndex index(points);
    const double reach = std::max(tolerances.XYInForceOr(0), 0.0);

    UnionFind places(routes.points.size());  // each goes by an end
    for (const RouteEnd& end : ends) places.Join(end.twin, end.vertex);
    for (size_t part = 0; part < routes.PartCount(); ++part) {
        for (uint32_t vertex = routes.PartStart(part); vertex < routes.PartEnd(part); ++vertex) {
            const WKSPoint& point = routes.points[vertex];
            if (IsEmpty(point)) continue;
            for (const uint32_t near : index.Within(reach, point)) {
                if (ends[near].part != part) places.Join(vertex, ends[near].vertex);
            }
        }
    }
    std::vector<uint32_t> leading(routes.points.size(), UINT32_MAX);  // by place: the vertex where it is
    std::vector<std::pair<uint32_t, size_t>> visits;                  // places, and the parts that have a vertex there
    for (size_t part = 0; part < routes.PartCount(); ++part) {
        for (uint32_t vertex = routes.PartStart(part); vertex < routes.PartEnd(part); ++vertex) {
            const uint32_t place = places.Of(vertex);
            uint32_t& leader = leading[place];
            if (leader == UINT32_MAX || (isEnd[leader] && !isEnd[vertex])) leader = vertex;
            if (isEnd[place]) visits.emplace_back(place, part);
        }
    }
    std::ranges::sort(visits);
    PolycurveData joined = CopyOf(routes);
    for (uint32_t vertex = 0; vertex < joined.points.size(); ++vertex) {
        joined.points[vertex] = routes.points[leading[places.Of(vertex)]];
    }

    std::vector<SplitRequest> positions;
    std::vector<uint32_t> placesThere;
    // By place: the last part that has got a vertex there.
    std::vector<uint32_t> lastServed(routes.points.size(), UINT32_MAX);
    for (const PolySegment& segment : Segments(routes)) {
        VisitCore(segment, tolerances, [&](const auto& core) {
            for (const uint32_t near : index.In(Expanded(core.Envelope(), reach))) {
                const uint32_t place = places.Of(ends[near].vertex);
                const bool isThere = std::ranges::binary_search(visits, std::pair(place, size_t{segment.part})) ||
                                     lastServed[place] == segment.part;
                if (isThere) continue;
                const NearestPosition nearest = core.Nearest(ends[near].point, ExtendNowhere, tolerances);
                if (!(reach >= nearest.distance)) continue;
                lastServed[place] = segment.part;
                const double length = core.Length();
                positions.push_back({segment.part, segment.index, core.RatioAt(nearest.parameter) * length, length});
                placesThere.push_back(place);
            }
        });
    }
    const std::vector<SplitResult> splits = SplitAt(joined, std::move(positions), false, reach, tolerances);

    const auto vertexOf = [&](const SplitResult& split) {
        return static_cast<size_t>(joined.partStarts[split.part]) + split.vertex;
    };
    // Where a route has a vertex nearly as near, the place moves there.
    std::map<uint32_t, WKSPoint> moved;
    std::vector<bool> isNew(joined.points.size());
    for (size_t i = 0; i < splits.size(); ++i) {
        if (splits[i].happened) isNew[vertexOf(splits[i])] = true;
        else moved.try_emplace(placesThere[i], joined.points[vertexOf(splits[i])]);
    }
    const auto pointOf = [&](uint32_t place) {
        const auto found = moved.find(place);
        return found != moved.end() ? found->second : routes.points[leading[place]];
    };
    std::vector<uint32_t> vertices;
    vertices.reserve(routes.points.size());
    for (uint32_t vertex = 0; vertex < isNew.size(); ++vertex) {
        if (!isNew[vertex]) vertices.push_back(vertex);
    }
    for (uint32_t vertex = 0; vertex < vertices.size() && !moved.empty(); ++vertex) {
        const uint32_t place = places.Of(vertex);
        if (moved.contains(place)) joined.points[vertices[vertex]] = pointOf(place);
    }
    for (size_t i = 0; i < splits.size(); ++i) joined.points[vertexOf(splits[i])] = pointOf(placesThere[i]);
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
