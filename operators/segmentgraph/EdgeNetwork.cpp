#include "operators/segmentgraph/EdgeNetwork.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "math/lines/VertexAttributes.h"

namespace ZEPH::operators {

namespace {

// Numbers sorted by a place each. Side by side in memory, they sort several times as fast.
struct Placed {
    WKSPoint place;
    uint32_t number;
};
void SortByPlace(std::vector<Placed>& items) {
    std::ranges::sort(items, [](const Placed& a, const Placed& b) {
        return std::tie(a.place.x, a.place.y, a.number) < std::tie(b.place.x, b.place.y, b.number);
    });
}

}  // namespace

EdgeNetwork::EdgeNetwork(PolycurveData lines) : lines_(std::move(lines)) {
    const PolycurveView view = lines_.View();
    std::vector<Placed> starts;
    starts.reserve(view.points.size());
    for (const PolySegment& segment : Segments(view)) {
        starts.push_back({std::min(segment.from, segment.to, LexicographicLess), segment.vertex});
    }
    SortByPlace(starts);
    vertices_.resize(starts.size());
    isTurned_.resize(starts.size());
    for (uint32_t edge = 0; edge < vertices_.size(); ++edge) {
        const uint32_t vertex = vertices_[edge] = starts[edge].number;
        isTurned_[edge] = view.points[vertex] != starts[edge].place;
    }
    LinkEnds();
}

AnySegment EdgeNetwork::ShapeOf(uint32_t edge) const {
    AnySegment shape = CoreOf(SegmentOf(edge), Tolerances{});
    if (IsTurned(edge)) std::visit([](auto& core) { core.Reverse(); }, shape);
    return shape;
}

SegmentAttributeBlock EdgeNetwork::ValuesOf(uint32_t edge) const {
    SegmentAttributeBlock values = AttributesOf(lines_.View(), SegmentOf(edge));
    if (IsTurned(edge)) std::swap(values.from, values.to);
    return values;
}

EdgeNetwork::End EdgeNetwork::EndAt(size_t edgeVertex, bool atTo) const {
    const PolycurveView view = lines_.View();
    const WKSPoint start = std::min(view.points[edgeVertex], view.points[edgeVertex + 1], LexicographicLess);
    const auto startOf = [&](uint32_t vertex) {
        return std::min(view.points[vertex], view.points[vertex + 1], LexicographicLess);
    };
    for (auto found = std::ranges::lower_bound(vertices_, start, LexicographicLess, startOf);; ++found) {
        if (*found != edgeVertex) continue;
        const auto edge = static_cast<uint32_t>(found - vertices_.begin());
        return 2 * edge + (atTo != IsTurned(edge));
    }
}

void EdgeNetwork::LinkEnds() {
    const PolycurveView view = lines_.View();
    std::vector<Placed> ends(2 * vertices_.size());
    for (End end = 0; end < ends.size(); ++end) {
        const uint32_t edge = end / 2;
        ends[end] = {view.points[vertices_[edge] + ((end & 1) != IsTurned(edge))], end};
    }
    SortByPlace(ends);
    next_.resize(ends.size());

    // The way out of the node. Where two edges leave it the same way, the one that bends further to the left comes later
    // counterclockwise.
    const auto wayOf = [&](End end) {
        const uint32_t vertex = vertices_[end / 2];
        if (!view.CurveAt(vertex)) {
            const WKSPoint forwards = view.points[vertex + 1] - view.points[vertex];
            const WKSPoint way = (end & 1) == IsTurned(end / 2) ? forwards : -1 * forwards;
            return std::pair(std::atan2(way.y, way.x), 0.0);
        }
        return std::visit(
            [&](const auto& core) {
                const WKSPoint direction = core.DirectionAt(end & 1);
                const double sign = end & 1 ? -1 : 1;
                return std::pair(std::atan2(sign * direction.y, sign * direction.x), sign * core.CurvatureAt(end & 1));
            },
            ShapeOf(end / 2));
    };
    std::vector<std::pair<std::pair<double, double>, End>> star;
    for (size_t first = 0, last; first < ends.size(); first = last) {
        for (last = first + 1; last < ends.size() && ends[last].place == ends[first].place;) ++last;
        if (last - first > 2) {
            star.clear();
            for (size_t i = first; i < last; ++i) star.emplace_back(wayOf(ends[i].number), ends[i].number);
            std::ranges::sort(star, std::greater());
            for (size_t i = first; i < last; ++i) ends[i].number = star[i - first].second;
        }
        for (size_t i = first; i < last; ++i) next_[ends[i].number] = ends[i + 1 < last ? i + 1 : first].number;
    }
}

}  // namespace ZEPH::operators
