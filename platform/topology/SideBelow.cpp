#include "platform/topology/SideBelow.h"

namespace ZEPH::topology {

SideBelow::SideBelow(std::span<const GridPoint> points, std::span<const Edge> edges) : points_(points), edges_(edges) {
    GridPoint low = points[edges[0].from], high = low;
    for (const Edge& edge : edges) {
        for (GridPoint p : {points[edge.from], points[edge.to]}) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        }
    }
    corner_ = low;
    side_ = std::clamp(static_cast<int>(std::sqrt(edges.size() / 2.0)), 1, 4096);
    perWidth_ = side_ / (high.x - low.x + 1);
    perHeight_ = side_ / (high.y - low.y + 1);
    starts_.assign(static_cast<size_t>(side_) * side_ + 2, 0);
    for (uint32_t e = 0; e < edges.size(); ++e) ForEachCell(e, [&](size_t cell) { ++starts_[cell + 2]; });
    for (size_t i = 2; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
    items_.resize(starts_.back());
    for (uint32_t e = 0; e < edges.size(); ++e) ForEachCell(e, [&](size_t cell) { items_[starts_[cell + 1]++] = e; });
}

template <class Visit>
void SideBelow::ForEachCell(uint32_t edge, Visit&& visit) const {
    const Line line = LineOf(edge);
    if (line.left.x == line.right.x) return;
    const int last = Column(line.right.x);
    for (int x = Column(line.left.x); x <= last; ++x) {
        const double y0 = HeightAt(edge, std::max(line.left.x, corner_.x + x / perWidth_ - 1));
        const double y1 = HeightAt(edge, std::min(line.right.x, corner_.x + (x + 1) / perWidth_ + 1));
        const int top = Row(std::max(y0, y1) + 1);
        for (int y = Row(std::min(y0, y1) - 1); y <= top; ++y) visit(static_cast<size_t>(x) * side_ + y);
    }
}

SideBelow::Line SideBelow::LineOf(uint32_t edge) const {
    const Edge& e = edges_[edge];
    const GridPoint a = points_[e.from], b = points_[e.to];
    return a.x <= b.x ? Line{a, b, e.from, e.to} : Line{b, a, e.to, e.from};
}

double SideBelow::HeightAt(uint32_t edge, double x) const {
    const Line line = LineOf(edge);
    return line.left.y + (line.right.y - line.left.y) * ((x - line.left.x) / (line.right.x - line.left.x));
}

bool SideBelow::IsBelow(uint32_t edge, GridPoint p) const {
    const Line line = LineOf(edge);
    return line.left.x <= p.x && p.x < line.right.x && Cross(line.right - line.left, p - line.left) > 0;
}

// Edges do not cross: whichever begins or ends beside the other decides. No node lies on a foreign
// edge, so the signs are sure.
bool SideBelow::IsAbove(uint32_t edge, uint32_t other) const {
    const Line a = LineOf(edge), b = LineOf(other);
    if (a.leftNode != b.leftNode) {
        return a.left.x >= b.left.x ? Cross(b.right - b.left, a.left - b.left) > 0 : Cross(a.right - a.left, b.left - a.left) < 0;
    }
    return Cross(b.right - b.left, a.right - a.left) > 0;
}

}  // namespace ZEPH::topology
