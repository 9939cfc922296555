#include "operators/segmentgraph/EdgeNetwork.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "math/lines/VertexAttributes.h"

namespace ZEPH::operators {

EdgeNetwork::EdgeNetwork(PolycurveData lines) : lines_(std::move(lines)) {
    const PolycurveView view = lines_.View();
    vertices_.reserve(view.points.size());
    for (const PolySegment& segment : Segments(view)) vertices_.push_back(segment.vertex);
    const auto startOf = [&](uint32_t vertex) {
        return std::min(view.points[vertex], view.points[vertex + 1], LexicographicLess);
    };
    std::ranges::stable_sort(vertices_, LexicographicLess, startOf);
    isTurned_.resize(vertices_.size());
    for (uint32_t edge = 0; edge < vertices_.size(); ++edge) {
        isTurned_[edge] = LexicographicLess(view.points[vertices_[edge] + 1], view.points[vertices_[edge]]);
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
    const auto nodeOf = [&](End end) -> const WKSPoint& {
        const uint32_t edge = end / 2;
        return view.points[vertices_[edge] + ((end & 1) != IsTurned(edge))];
    };
    std::vector<End> ends(2 * vertices_.size());
    std::iota(ends.begin(), ends.end(), 0);
    std::ranges::stable_sort(ends, [&](End a, End b) { return LexicographicLess(nodeOf(a), nodeOf(b)); });
    next_.resize(ends.size());

    // The way out of the node. Where two edges leave it the same way, the one that bends further to the left comes later
    // counterclockwise.
    const auto wayOf = [&](End end) {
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
        for (last = first + 1; last < ends.size() && nodeOf(ends[last]) == nodeOf(ends[first]);) ++last;
        if (last - first > 2) {
            star.clear();
            for (size_t i = first; i < last; ++i) star.emplace_back(wayOf(ends[i]), ends[i]);
            std::ranges::sort(star, std::greater());
            for (size_t i = first; i < last; ++i) ends[i] = star[i - first].second;
        }
        for (size_t i = first; i < last; ++i) next_[ends[i]] = ends[i + 1 < last ? i + 1 : first];
    }
}

}  // namespace ZEPH::operators
