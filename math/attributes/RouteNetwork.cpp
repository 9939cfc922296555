#include "math/attributes/RouteNetwork.h"

#include <limits>
#include <numeric>
#include <queue>

#include "math/polycurves/RouteJoints.h"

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
    LinkComponents(gap);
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

// Prim's algorithm over the ends of parts: each component in turn is joined to those before it by the shortest jump.
void RouteNetwork::LinkComponents(const std::function<double(size_t, size_t)>& gap) {
    std::vector<size_t> roots = OrderOf(nodeCount_);
    const auto rootOf = [&](size_t node) {
        while (roots[node] != node) node = roots[node] = roots[roots[node]];
        return node;
    };
    for (const Link& link : links_) roots[rootOf(link.from)] = rootOf(link.to);

    const std::vector<size_t> ends = PartEnds();
    constexpr double kFar = std::numeric_limits<double>::infinity();
    struct Jump {
        double squaredDistance = kFar;
        size_t from = 0;
    };
    std::vector<Jump> jumps(ends.size());
    std::vector<size_t> others = OrderOf(ends.size());  // what is not reached yet
    const auto reach = [&](size_t component) {
        const auto isOther = [&](size_t i) { return rootOf(nodes_[ends[i]]) != component; };
        const auto reached = std::stable_partition(others.begin(), others.end(), isOther);
        const std::vector<size_t> starts(reached, others.end());
        others.erase(reached, others.end());
        for (const size_t i : starts) {
            for (const size_t j : others) {
                const double squared = SquaredDistance(view_.points[ends[i]], view_.points[ends[j]]);
                if (squared < jumps[j].squaredDistance) jumps[j] = {squared, ends[i]};
            }
        }
    };
    if (ends.empty()) return;
    reach(rootOf(nodes_[ends[0]]));
    while (!others.empty()) {
        const size_t next = *std::ranges::min_element(others, {}, [&](size_t i) { return jumps[i].squaredDistance; });
        const size_t from = jumps[next].from, to = ends[next];
        const double length = gap(from, to);
        links_.push_back({nodes_[from], nodes_[to], length});
        links_.push_back({nodes_[to], nodes_[from], length});
        reach(rootOf(nodes_[to]));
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
