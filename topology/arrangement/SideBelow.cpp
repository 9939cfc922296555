// The nodes are taken from left to right. Most edges reach past few of them and are held against each; the others are
// kept in order of height for as long as they last.

#include "topology/arrangement/SideBelow.h"

#include <numeric>
#include <set>

#include "topology/base/Buckets.h"

namespace ZEPH::topology {

namespace {

constexpr uint32_t kFew = 48;        // nodes that are quicker tried than an edge is put in order
constexpr size_t kCostOfChange = 8;  // in steps of a loop

// An edge from left to right.
struct Line {
    GridPoint left, right;
    uint32_t upperSide = kNone;
};

// Among lines and points that one upright line passes through. Edges do not cross: whichever begins beside the other
// decides, and of two that begin together the steeper. No node lies on a foreign edge, so the signs are sure.
struct IsAbove {
    using is_transparent = void;

    bool operator()(GridPoint p, const Line& line) const { return Cross(line.right - line.left, p - line.left) > 0; }
    bool operator()(const Line& a, const Line& b) const {
        if (a.left == b.left) return (*this)(a.right, b);
        return a.left.x >= b.left.x ? (*this)(a.left, b) : !(*this)(b.left, a);
    }
};

// A line, and the points that it passes above or below: just right of them, so that upright edges pass none.
struct Reach {
    Line line;
    uint32_t first, end;
};

void KeepIfNearer(Line& nearest, const Line& below) {
    if (nearest.upperSide == kNone || IsAbove()(below, nearest)) nearest = below;
}

void Sweep(std::span<const GridPoint> positions, std::span<const Reach> reaches, std::span<Line> nearest,
           const Watch& watch) {
    Buckets changes;  // by point
    changes.Fill(positions.size() + 1, [&](auto put) {
        for (uint32_t r = 0; r < reaches.size(); ++r) put(reaches[r].end, r);
        for (uint32_t r = 0; r < reaches.size(); ++r) put(reaches[r].first, r);
    });
    std::multiset<Line, IsAbove> passing;
    std::vector<decltype(passing)::iterator> entries(reaches.size());
    for (uint32_t position = 0; position < positions.size(); ++position) {
        watch.Spend(1 + kCostOfChange * changes[position].size());
        for (uint32_t r : changes[position]) {
            if (reaches[r].end == position) {
                passing.erase(entries[r]);
            } else {
                entries[r] = passing.insert(reaches[r].line);
            }
        }
        const auto below = passing.upper_bound(positions[position]);
        if (below != passing.end()) KeepIfNearer(nearest[position], *below);
    }
}

// For points from left to right.
std::vector<Line> LinesBelow(std::span<const GridPoint> points, std::span<const Edge> edges,
                             std::span<const GridPoint> positions, const Watch& watch) {
    std::vector<uint32_t> positionsLeftOf(points.size());
    std::ranges::transform(points, positionsLeftOf.begin(), [&](GridPoint p) {
        watch.Spend(1);
        return static_cast<uint32_t>(std::ranges::lower_bound(positions, p.x, {}, &GridPoint::x) - positions.begin());
    });
    std::vector<Line> nearest(positions.size());
    std::vector<Reach> far;
    for (uint32_t e = 0; e < edges.size(); ++e) {
        uint32_t left = edges[e].from, right = edges[e].to;
        watch.Spend(1);
        if (positionsLeftOf[left] == positionsLeftOf[right]) continue;
        const bool runsRight = positionsLeftOf[left] < positionsLeftOf[right];
        if (!runsRight) std::swap(left, right);
        const Reach reach{
            {points[left], points[right], 2 * e + runsRight}, positionsLeftOf[left], positionsLeftOf[right]};
        if (reach.end - reach.first > kFew) {
            far.push_back(reach);
            continue;
        }
        watch.Spend(reach.end - reach.first);
        for (uint32_t position = reach.first; position < reach.end; ++position) {
            if (IsAbove()(positions[position], reach.line)) KeepIfNearer(nearest[position], reach.line);
        }
    }
    if (!far.empty()) Sweep(positions, far, nearest, watch);
    return nearest;
}

}  // namespace

std::vector<uint32_t> SidesBelow(std::span<const GridPoint> points, std::span<const Edge> edges,
                                 std::span<const uint32_t> nodes, const Watch& watch) {
    std::vector<uint32_t> order(nodes.size()), sides(nodes.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](uint32_t i) { return points[nodes[i]].x; });
    std::vector<GridPoint> positions(nodes.size());
    std::ranges::transform(order, positions.begin(), [&](uint32_t i) { return points[nodes[i]]; });
    const std::vector<Line> lines = LinesBelow(points, edges, positions, watch);
    for (size_t i = 0; i < order.size(); ++i) sides[order[i]] = lines[i].upperSide;
    return sides;
}

}  // namespace ZEPH::topology
