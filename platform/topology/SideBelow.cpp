#include "platform/topology/SideBelow.h"

namespace ZEPH::topology {

static constexpr double kMargin = 4;        // grid units, more than rounding can move a height

SideBelow::SideBelow(std::span<const GridPoint> points, std::span<const Edge> edges, size_t questions)
    : points_(points), edges_(edges),
      raster_(Box::Round(points, kMargin), static_cast<double>(1 + std::min(edges.size() / 2, 4 * questions)), 1) {
    cells_.Fill(raster_.Cells(), [&](auto put) {
        for (uint32_t e = 0; e < edges.size(); ++e) {
            raster_.ForEachCell(points[edges[e].from], points[edges[e].to], kMargin,
                                [&](size_t cell) { put(cell, e); });
        }
    });
}

SideBelow::Line SideBelow::LineOf(uint32_t edge) const {
    const GridPoint a = points_[edges_[edge].from], b = points_[edges_[edge].to];
    return a.x <= b.x ? Line{a, b} : Line{b, a};
}

double SideBelow::HeightAt(uint32_t edge, double x) const {
    const auto [left, right] = LineOf(edge);
    return left.y + (right.y - left.y) * ((x - left.x) / (right.x - left.x));
}

bool SideBelow::IsBelow(uint32_t edge, GridPoint p) const {
    const auto [left, right] = LineOf(edge);
    return left.x <= p.x && p.x < right.x && Cross(right - left, p - left) > 0;
}

// Edges do not cross: whichever begins beside the other decides, and of two that begin together the steeper. No
// node lies on a foreign edge, so the signs are sure.
bool SideBelow::IsAbove(uint32_t edge, uint32_t other) const {
    const Line a = LineOf(edge), b = LineOf(other);
    if (a.left == b.left) return Cross(b.right - b.left, a.right - a.left) > 0;
    if (a.left.x >= b.left.x) return Cross(b.right - b.left, a.left - b.left) > 0;
    return Cross(a.right - a.left, b.left - a.left) < 0;
}

}  // namespace ZEPH::topology
