#include "operators/segmentgraph/EdgeNetwork.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "math/lines/VertexAttributes.h"
#include "math/polycurves/RouteJoints.h"
#include "math/search/IndexedShape.h"

namespace ZEPH::operators {

EdgeNetwork::EdgeNetwork(PolycurveData lines, Lines kind) : lines_(std::move(lines)) {
    const PolycurveView view = lines_.View();
    // Side by side in memory, points and numbers sort several times as fast.
    struct Start {
        WKSPoint point;
        uint32_t vertex;
    };
    std::vector<Start> starts;
    starts.reserve(view.points.size());
    for (const PolySegment& segment : Segments(view)) {
        starts.push_back({std::min(segment.from, segment.to, LexicographicLess), segment.vertex});
    }
    std::ranges::sort(starts, [](const Start& a, const Start& b) {
        return std::tie(a.point.x, a.point.y, a.vertex) < std::tie(b.point.x, b.point.y, b.vertex);
    });
    vertices_.resize(starts.size());
    isTurned_.resize(starts.size());
    edges_.resize(view.points.size());
    for (uint32_t edge = 0; edge < vertices_.size(); ++edge) {
        const uint32_t vertex = vertices_[edge] = starts[edge].vertex;
        edges_[vertex] = edge;
        isTurned_[edge] = view.points[vertex] != starts[edge].point;
    }
    LinkAlongLines();
    LinkStars(EndsAtNodes(kind));
    tree_ = SegmentTree(view, {});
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

std::vector<uint32_t> EdgeNetwork::EdgesAbout(const WKSPoint& p) const {
    const PolycurveView view = lines_.View();
    const IndexedShape shape(view, tree_, IndexedShape::Kind::Curves);
    const NearestElement nearest = FindNearest(shape, p, kNoLimit, {});
    const double rounding = 0x1p-48 * std::max(std::abs(p.x), std::abs(p.y));
    std::vector<uint32_t> near = ElementsNear(shape, Expanded(EnvelopeOf(p, p), nearest.distance + rounding));
    for (uint32_t& element : near) element = edges_[element];
    std::ranges::sort(near);
    return near;
}

// Links

void EdgeNetwork::LinkAlongLines() {
    const PolycurveView view = lines_.View();
    next_.resize(2 * vertices_.size());
    for (size_t part = 0; part < view.PartCount(); ++part) {
        for (size_t vertex = view.PartStart(part) + 1; vertex + 1 < view.PartEnd(part); ++vertex) {
            const End before = EndAt(vertex - 1, true), after = EndAt(vertex, false);
            next_[before] = after;
            next_[after] = before;
        }
    }
}

// Wherever a line ends: its own end, and those of others.
std::vector<EdgeNetwork::EndAtPoint> EdgeNetwork::EndsAtNodes(Lines kind) const {
    const PolycurveView view = lines_.View();
    std::vector<EndAtPoint> ends;
    ends.reserve(2 * view.PartCount());
    if (kind == Lines::Arcs) {
        for (size_t part = 0; part < view.PartCount(); ++part) {
            if (view.SegmentCountOfPart(part) == 0) continue;
            const size_t first = view.PartStart(part), last = view.PartEnd(part) - 1;
            ends.push_back({view.points[first], EndAt(first, false)});
            ends.push_back({view.points[last], EndAt(last - 1, true)});
        }
        return ends;
    }
    for (const uint32_t vertex : VerticesAtJoints(view)) {
        const size_t part = view.PartOfVertex(vertex);
        if (vertex > view.PartStart(part)) ends.push_back({view.points[vertex], EndAt(vertex - 1, true)});
        if (vertex + 1 < view.PartEnd(part)) ends.push_back({view.points[vertex], EndAt(vertex, false)});
    }
    return ends;
}

void EdgeNetwork::LinkStars(std::vector<EndAtPoint> ends) {
    // The direction out of the node. Where two edges leave it the same way, the one that bends further to the left comes
    // later counterclockwise.
    const PolycurveView view = lines_.View();
    const auto directionOf = [&](End end) {
        const uint32_t vertex = vertices_[end / 2];
        if (!view.CurveAt(vertex)) {
            const WKSPoint way = view.points[vertex + 1] - view.points[vertex];
            const double sign = (end & 1) == IsTurned(end / 2) ? 1 : -1;
            return std::pair(std::atan2(sign * way.y, sign * way.x), 0.0);
        }
        return std::visit(
            [&](const auto& core) {
                const WKSPoint direction = core.DirectionAt(end & 1);
                const double sign = end & 1 ? -1 : 1;
                return std::pair(std::atan2(sign * direction.y, sign * direction.x), sign * core.CurvatureAt(end & 1));
            },
            ShapeOf(end / 2));
    };
    std::ranges::sort(ends, [](const EndAtPoint& a, const EndAtPoint& b) {
        return std::tie(a.point.x, a.point.y, a.end) < std::tie(b.point.x, b.point.y, b.end);
    });
    std::vector<std::pair<std::pair<double, double>, End>> star;
    for (size_t first = 0, last; first < ends.size(); first = last) {
        for (last = first + 1; last < ends.size() && ends[last].point == ends[first].point;) ++last;
        const std::span node(&ends[first], last - first);
        if (node.size() > 2) {
            star.clear();
            for (const EndAtPoint& end : node) star.emplace_back(directionOf(end.end), end.end);
            std::ranges::sort(star, std::greater());
            for (size_t i = 0; i < node.size(); ++i) node[i].end = star[i].second;
        }
        for (size_t i = 0; i < node.size(); ++i) next_[node[i].end] = node[(i + 1) % node.size()].end;
    }
}

}  // namespace ZEPH::operators
