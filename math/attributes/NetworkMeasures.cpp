#include "math/attributes/NetworkMeasures.h"

#include <cmath>

#include "math/polycurves/RouteJoints.h"
#include "math/search/RemainingPoints.h"

namespace ZEPH {

namespace {

class NetworkWalk {
public:
    NetworkWalk(const PolycurveView& routes, std::span<const double> steps)
        : routes_(routes),
          steps_(steps),
          measures_(routes.points.size(), kNoValue),
          isWalked_(routes.points.size()),
          joints_(VerticesAtJoints(routes)),
          nodes_(routes.points.size()) {
        const auto pointOf = [&](size_t i) { return routes.points[joints_[i]]; };
        for (size_t first = 0, last; first < joints_.size(); first = last) {
            for (last = first + 1; last < joints_.size() && pointOf(last) == pointOf(first);) ++last;
            const std::span node(&joints_[first], last - first);
            for (const uint32_t vertex : node) nodes_[vertex] = node;
        }
        for (size_t part = 0; part < routes.PartCount(); ++part) {
            if (routes.SegmentCountOfPart(part) == 0) continue;
            const size_t first = routes.PartStart(part), last = routes.PartEnd(part) - 1;
            const bool isClosed = routes.points[first] == routes.points[last];
            ends_.push_back({first, first, IsAlone(first), isClosed});
            ends_.push_back({last, last - 1, IsAlone(last), isClosed});
        }
        for (size_t i = 0; i < ends_.size(); ++i) {
            (ends_[i].isLoose ? looseEnds_ : otherEnds_).Add(routes.points[ends_[i].vertex], i);
        }
    }

    std::vector<double> Run(const WKSPoint& origin, const std::function<double(size_t, size_t)>& gap) {
        double farthest = 0;
        const RouteEnd* last = nullptr;  // the loose end that is so far away
        while (const RouteEnd* const start = NearestStart(last ? routes_.points[last->vertex] : origin)) {
            if (last) farthest += gap(last->vertex, start->vertex);
            const size_t vertex = start->vertex;
            ways_ = {{vertex, true, farthest}, {vertex, false, farthest}};
            EnterOthers(vertex, farthest);
            for (size_t i = 0; i < ways_.size(); ++i) {
                const Way way = Follow(ways_[i]);
                if (!(way.measure > farthest)) continue;
                const auto end = std::ranges::lower_bound(ends_, way.vertex, {}, &RouteEnd::vertex);
                if (end == ends_.end() || end->vertex != way.vertex || !end->isLoose || end->isClosed) continue;
                farthest = way.measure;
                last = &*end;
            }
        }
        for (double& measure : measures_) {
            if (!HasValue(measure)) measure = 0;  // a vertex without a way
        }
        return std::move(measures_);
    }

private:
    struct RouteEnd {
        size_t vertex;
        size_t step;  // the only one there
        bool isLoose, isClosed;
    };
    struct Way {
        size_t vertex;
        bool isForward;
        double measure;
    };

    bool IsAlone(size_t vertex) const {
        const size_t part = routes_.PartOfVertex(vertex);
        return std::ranges::all_of(nodes_[vertex], [&](size_t other) { return routes_.PartOfVertex(other) == part; });
    }

    // Where all that is left runs in circles, any end will do.
    const RouteEnd* NearestStart(const WKSPoint& p) {
        for (RemainingPoints* const starts : {&looseEnds_, &otherEnds_}) {
            const size_t end = starts->Nearest(p, [&](size_t i) { return !isWalked_[ends_[i].step]; });
            if (end != RemainingPoints::kNone) return &ends_[end];
        }
        return nullptr;
    }

    void EnterOthers(size_t vertex, double measure) {
        if (nodes_[vertex].size() < 2) return;
        const size_t part = routes_.PartOfVertex(vertex);
        for (const uint32_t other : nodes_[vertex]) {
            if (routes_.PartOfVertex(other) == part) continue;
            ways_.push_back({other, true, measure});
            ways_.push_back({other, false, measure});
        }
    }

    // Walks to the end of the route, or to a step that has been walked before. Answers where it stopped.
    Way Follow(Way way) {
        const size_t part = routes_.PartOfVertex(way.vertex);
        const size_t first = routes_.PartStart(part), last = routes_.PartEnd(part) - 1;
        const auto put = [&] {
            if (!HasValue(measures_[way.vertex])) measures_[way.vertex] = way.measure;
        };
        while (way.vertex != (way.isForward ? last : first)) {
            const size_t step = way.isForward ? way.vertex : way.vertex - 1;
            if (isWalked_[step]) break;
            isWalked_[step] = true;
            put();
            way.vertex = way.isForward ? way.vertex + 1 : way.vertex - 1;
            way.measure += steps_[step];
            put();
            EnterOthers(way.vertex, way.measure);
        }
        return way;
    }

    const PolycurveView& routes_;
    const std::span<const double> steps_;
    std::vector<double> measures_;
    std::vector<bool> isWalked_;                    // by step, counted by the vertex that it starts at
    const std::vector<uint32_t> joints_;            // all vertices where a route ends, by point
    std::vector<std::span<const uint32_t>> nodes_;  // by vertex: those at the same joint
    std::vector<RouteEnd> ends_;                    // of the routes, in their order
    RemainingPoints looseEnds_, otherEnds_;         // to start from
    std::vector<Way> ways_;                         // to follow, in order
};

}  // namespace

std::vector<double> MeasuresThroughNetwork(const PolycurveView& routes, std::span<const double> steps,
                                           const WKSPoint& origin, const std::function<double(size_t, size_t)>& gap) {
    return NetworkWalk(routes, steps).Run(origin, gap);
}

}  // namespace ZEPH
