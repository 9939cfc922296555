/*
 * Gathers the points that have coordinates, each with its index, builds their hull in two chains
 * and rearranges the caller's arrays so that its vertices come first. HullOf gives the strict
 * hull, Flatten then cuts it to two ends or one point when the tolerance allows, and ConvexHull
 * puts the other points, empty ones included, behind it in their former order. The work is done on
 * copies, so the input is overwritten only once the new sequence is complete.
 */
#include "math/base/ConvexHull.h"

#include <algorithm>
#include <vector>

#include "math/base/Points.h"

namespace ZEPH {

namespace {

struct IndexedPoint {
    WKSPoint point;
    int32_t index;
};

// The vertices of the hull, clockwise from the leftmost; points on its edges are no vertices.
std::vector<IndexedPoint> HullOf(std::vector<IndexedPoint>& points) {
    std::sort(points.begin(), points.end(), [](const IndexedPoint& a, const IndexedPoint& b) {
        if (a.point.x != b.point.x) return a.point.x < b.point.x;
        if (a.point.y != b.point.y) return a.point.y < b.point.y;
        return a.index < b.index;  // of equal points the first stands for all
    });
    points.erase(
        std::unique(points.begin(), points.end(), [](const auto& a, const auto& b) { return a.point == b.point; }),
        points.end());
    if (points.size() < 3) return points;

    std::vector<IndexedPoint> hull;
    // Each chain keeps only clockwise turns: while the last two points and the next one go
    // straight on or turn the other way, the last is dropped. `first` is where the chain starts,
    // so the second pass cannot remove vertices of the first.
    const auto add = [&](const IndexedPoint& next, size_t first) {
        while (hull.size() >= first + 2 &&
               Orientation(hull[hull.size() - 2].point, hull.back().point, next.point) >= 0) {
            hull.pop_back();
        }
        hull.push_back(next);
    };
    for (size_t i = 0; i < points.size(); ++i) add(points[i], 0);
    const size_t rightmost = hull.size() - 1;
    for (size_t i = points.size() - 1; i-- > 0;) add(points[i], rightmost);
    hull.pop_back();  // the leftmost again
    return hull;
}

// When all vertices lie along a line, or at one point, only the ends stay.
void Flatten(std::vector<IndexedPoint>& hull, double tolerance) {
    const auto farthestFrom = [&](const WKSPoint& from) {
        return *std::max_element(hull.begin(), hull.end(), [&](const IndexedPoint& a, const IndexedPoint& b) {
            return SquaredDistance(from, a.point) < SquaredDistance(from, b.point);
        });
    };
    const IndexedPoint last = farthestFrom(hull[0].point), first = farthestFrom(last.point);
    const bool flat = std::all_of(hull.begin(), hull.end(), [&](const IndexedPoint& vertex) {
        return tolerance * tolerance >= ProjectOnLine(vertex.point, first.point, last.point).squaredDistance;
    });
    // A hull of two goes on even so, since its ends may still lie within the tolerance of each
    // other.
    if (hull.size() > 2 && !flat) return;
    if (tolerance >= Distance(first.point, last.point)) {
        hull = {first};
    } else {
        hull = {first, last};
    }
}

}  // namespace

size_t ConvexHull(std::span<WKSPoint> points, std::span<int32_t> order, double tolerance) {
    std::vector<IndexedPoint> candidates;
    candidates.reserve(points.size());
    for (size_t i = 0; i < points.size(); ++i) {
        // NaN would break the strict order that std::sort needs in HullOf.
        if (!IsEmpty(points[i])) candidates.push_back({points[i], static_cast<int32_t>(i)});
    }
    if (candidates.empty()) {
        for (size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int32_t>(i);
        return 0;
    }
    // Taken before HullOf sorts the candidates: of (1, 0) and (0, 0), in this order and with a
    // tolerance of 5, (1, 0) stays.
    const IndexedPoint foremost = candidates.front();
    std::vector<IndexedPoint> hull = HullOf(candidates);
    if (hull.size() > 1) Flatten(hull, tolerance);
    if (hull.size() == 1) hull = {foremost};

    const size_t count = hull.size();
    std::vector<bool> isVertex(points.size());
    for (const IndexedPoint& vertex : hull) isVertex[vertex.index] = true;
    hull.reserve(points.size());
    for (size_t i = 0; i < points.size(); ++i) {
        if (!isVertex[i]) hull.push_back({points[i], static_cast<int32_t>(i)});
    }
    for (size_t i = 0; i < points.size(); ++i) points[i] = hull[i].point;
    for (size_t i = 0; i < order.size(); ++i) order[i] = hull[i].index;
    return count;
}

}  // namespace ZEPH
