#include "math/attributes/RouteNetwork.h"

#include <limits>
#include <numeric>
#include <queue>

#include "math/polycurves/RouteJoints.h"
#include "math/search/RemainingPoints.h"

namespace ZEPH {

static std::vector<size_t> OrderOf(size_t count) {
    std::vector<size_t> order(count);
    std::iota(order.begin(), order.end(), 0);
    return order;
}

RouteNetwork::RouteNetwork(const PolycurveView& view, std::span<const double> steps,
                           const std::function<double(size_t, size_t)>& gap)
    : view_(view) {
    NumberNodes();
    const auto link = [&](size_t a, size_t b, double length) {
        links_.push_back({nodes_[a], nodes_[b], length});
        links_.push_back({nodes_[b], nodes_[a], length});
    };
    for (const PolySegment& segment : Segments(view)) link(segment.vertex, segment.vertex + 1, steps[segment.vertex]);
    if (IsOneRoute()) {
        const std::vector<size_t> ends = PartEnds();
        for (size_t i = 2; i < ends.size(); i += 2) link(ends[i - 1], ends[i], gap(ends[i - 1], ends[i]));
    } else {
        LinkComponents(gap);
    }
    SortLinks();
}

void RouteNetwork::NumberNodes() {
    nodeCount_ = view_.points.size();
    nodes_ = OrderOf(nodeCount_);
    const std::vector<uint32_t> joints = VerticesAtJoints(view_);
    for (size_t i = 1; i < joints.size(); ++i) {
        if (view_.points[joints[i]] == view_.points[joints[i - 1]]) nodes_[joints[i]] = nodes_[joints[i - 1]];
    }
}

std::vector<size_t> RouteNetwork::PartEnds() const {
    std::vector<size_t> ends;
    for (size_t part = 0; part < view_.PartCount(); ++part) {
        if (view_.PartStart(part) == view_.PartEnd(part)) continue;
        ends.push_back(view_.PartStart(part));
        ends.push_back(view_.PartEnd(part) - 1);
    }
    return ends;
}

// Whether parts meet at most where the next one goes on, and no jump to the next one would be shorter if either of the two
// ran the other way.
bool RouteNetwork::IsOneRoute() const {
    const std::vector<size_t> ends = PartEnds();
    size_t continuations = 0, joined = 0;
    for (size_t i = 2; i < ends.size(); i += 2) {
        const auto gapBetween = [&](size_t a, size_t b) {
            return SquaredDistance(view_.points[ends[a]], view_.points[ends[b]]);
        };
        const double jump = gapBetween(i - 1, i);
        if (jump > gapBetween(i - 1, i + 1) || jump > gapBetween(i - 2, i)) return false;
        continuations += nodes_[ends[i - 1]] == nodes_[ends[i]];
    }
    for (size_t i = 0; i < nodes_.size(); ++i) joined += nodes_[i] != i;
    return joined == continuations;
}

// Prim's algorithm over the ends of parts: each component in turn is joined to those before it by the shortest jump.
void RouteNetwork::LinkComponents(const std::function<double(size_t, size_t)>& gap) {
    std::vector<size_t> roots = OrderOf(nodeCount_);
    const auto rootOf = [&](size_t node) {
        while (roots[node] != node) node = roots[node] = roots[roots[node]];
        return node;
    };
    for (const Link& link : links_) roots[rootOf(link.from)] = rootOf(link.to);

    std::vector<size_t> ends = PartEnds();
    const auto componentOf = [&](size_t end) { return rootOf(nodes_[end]); };
    std::ranges::stable_sort(ends, {}, componentOf);
    RemainingPoints others;
    for (const size_t end : ends) others.Add(view_.points[end], end);
    std::vector<bool> isReached(nodeCount_);  // by component

    struct Jump {
        double squaredDistance;
        size_t from, to;
        auto operator<=>(const Jump&) const = default;
    };
    std::priority_queue<Jump, std::vector<Jump>, std::greater<>> jumps;
    const auto lookFrom = [&](size_t end) {
        const size_t nearest =
            others.Nearest(view_.points[end], [&](size_t other) { return !isReached[componentOf(other)]; });
        if (nearest == RemainingPoints::kNone) return;
        jumps.push({SquaredDistance(view_.points[end], view_.points[nearest]), end, nearest});
    };
    const auto reach = [&](size_t component) {
        isReached[component] = true;
        for (const size_t end : std::ranges::equal_range(ends, component, {}, componentOf)) lookFrom(end);
    };
    if (ends.empty()) return;
    reach(componentOf(PartEnds()[0]));
    while (!jumps.empty()) {
        const Jump jump = jumps.top();
        jumps.pop();
        if (!isReached[componentOf(jump.to)]) {
            const double length = gap(jump.from, jump.to);
            links_.push_back({nodes_[jump.from], nodes_[jump.to], length});
            links_.push_back({nodes_[jump.to], nodes_[jump.from], length});
            reach(componentOf(jump.to));
        }
        lookFrom(jump.from);
    }
}

void RouteNetwork::SortLinks() {
    std::ranges::stable_sort(links_, {}, &Link::from);
    starts_.assign(nodeCount_ + 1, 0);
    for (const Link& link : links_) ++starts_[link.from + 1];
    std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
}

std::vector<double> RouteNetwork::DistancesFrom(size_t vertex) const {
    std::vector<double> distances(nodeCount_, std::numeric_limits<double>::infinity());
    using Reached = std::pair<double, size_t>;
    std::priority_queue<Reached, std::vector<Reached>, std::greater<>> queue;
    distances[nodes_[vertex]] = 0;
    queue.push({0, nodes_[vertex]});
    while (!queue.empty()) {
        const auto [distance, node] = queue.top();
        queue.pop();
        if (distance > distances[node]) continue;
        for (size_t i = starts_[node]; i < starts_[node + 1]; ++i) {
            const double further = distance + links_[i].length;
            if (!(further < distances[links_[i].to])) continue;
            distances[links_[i].to] = further;
            queue.push({further, links_[i].to});
        }
    }
    std::vector<double> ofVertices(nodes_.size());
    for (size_t i = 0; i < nodes_.size(); ++i) ofVertices[i] = distances[nodes_[i]];
    return ofVertices;
}

}  // namespace ZEPH
