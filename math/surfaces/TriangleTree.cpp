#include "math/surfaces/TriangleTree.h"

#include <algorithm>
#include <numeric>

#include "math/lines/Intersections3D.h"

namespace ZEPH {

WKSEnvelopeZ BoxOf(const TriangleZ& triangle) {
    const auto& [a, b, c] = triangle.corners;
    return {std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}), std::min({a.z, b.z, c.z}),
            std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y}), std::max({a.z, b.z, c.z})};
}

static WKSEnvelopeZ Both(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) {
    return {std::min(a.xMin, b.xMin), std::min(a.yMin, b.yMin), std::min(a.zMin, b.zMin),
            std::max(a.xMax, b.xMax), std::max(a.yMax, b.yMax), std::max(a.zMax, b.zMax)};
}

double BoxGap(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b) {
    const auto gap = [](double aMin, double aMax, double bMin, double bMax) {
        return std::max({0.0, bMin - aMax, aMin - bMax});
    };
    return Length(WKSPointZ{gap(a.xMin, a.xMax, b.xMin, b.xMax), gap(a.yMin, a.yMax, b.yMin, b.yMax),
                            gap(a.zMin, a.zMax, b.zMin, b.zMax)});
}

TriangleTree::TriangleTree(std::span<const TriangleZ> triangles) : triangles_(triangles), order_(triangles.size()) {
    if (triangles.empty()) return;
    std::iota(order_.begin(), order_.end(), 0u);
    std::vector<WKSPointZ> centers;
    centers.reserve(triangles.size());
    for (const auto& [corners] : triangles) centers.push_back(corners[0] + corners[1] + corners[2]);
    nodes_.reserve(triangles.size());
    nodes_.emplace_back();
    Build(0, 0, static_cast<uint32_t>(triangles.size()), centers);
}

// Halves the triangles along the longest side of the box.
void TriangleTree::Build(uint32_t node, uint32_t first, uint32_t end, std::vector<WKSPointZ>& centers) {
    WKSEnvelopeZ box = BoxOf(triangles_[order_[first]]);
    for (uint32_t i = first + 1; i < end; ++i) box = Both(box, BoxOf(triangles_[order_[i]]));
    nodes_[node] = {box, first, end - first};
    if (end - first <= kLeafSize) return;

    const double width = box.xMax - box.xMin, depth = box.yMax - box.yMin, height = box.zMax - box.zMin;
    const auto side = width >= depth && width >= height ? &WKSPointZ::x
                      : depth >= height                 ? &WKSPointZ::y
                                                        : &WKSPointZ::z;
    const uint32_t middle = first + (end - first) / 2;
    std::nth_element(order_.begin() + first, order_.begin() + middle, order_.begin() + end,
                     [&](uint32_t a, uint32_t b) { return centers[a].*side < centers[b].*side; });
    const auto children = static_cast<uint32_t>(nodes_.size());
    nodes_[node].first = children;
    nodes_[node].count = 0;
    nodes_.resize(children + 2);
    Build(children, first, middle, centers);
    Build(children + 1, middle, end, centers);
}

// Whether the ray comes through the box, by the slabs between its sides.
static bool Passes(const WKSEnvelopeZ& box, const WKSPointZ& origin, const WKSPointZ& direction, double margin) {
    double from = 0, to = std::numeric_limits<double>::infinity();
    const auto cut = [&](double start, double step, double low, double high) {
        low -= margin;
        high += margin;
        if (step == 0) return start >= low && start <= high;
        const double a = (low - start) / step, b = (high - start) / step;
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
        return from <= to;
    };
    return cut(origin.x, direction.x, box.xMin, box.xMax) && cut(origin.y, direction.y, box.yMin, box.yMax) &&
           cut(origin.z, direction.z, box.zMin, box.zMax);
}

std::vector<WKSPointZ> AllHits(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                               const Tolerances& tolerances) {
    // The second point of a ray gives its direction: far from zero a short step would lose it to rounding.
    const WKSPointZ ahead = origin + (Length(origin) + 1) * direction;
    const double margin =
        1e-12 * (Length(origin) + 1) + (tolerances.xy > 0 ? tolerances.xy : 0) + (tolerances.z > 0 ? tolerances.z : 0);
    std::vector<std::pair<uint32_t, WKSPointZ>> hits;
    surface.ForEach([&](const WKSEnvelopeZ& box) { return Passes(box, origin, direction, margin); },
                    [&](uint32_t i) {
                        const Triangle3D corners = CornersOf(surface.Triangles()[i]);
                        const auto met = IntersectSegmentTriangle(origin, ahead, corners, true, tolerances);
                        if (met) hits.push_back({i, *met});
                    });
    std::ranges::sort(hits, {}, [](const auto& hit) { return hit.first; });
    std::vector<WKSPointZ> places;
    for (const auto& hit : hits) places.push_back(hit.second);
    return places;
}

std::optional<WKSPointZ> FirstHit(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                                  const Tolerances& tolerances) {
    const std::vector<WKSPointZ> hits = AllHits(surface, origin, direction, tolerances);
    if (hits.empty()) return std::nullopt;
    return *std::ranges::min_element(hits, {}, [&](const WKSPointZ& p) { return SquaredDistance(origin, p); });
}

Distance3D DistanceBetween(const TriangleTree& first, const TriangleTree& second, const Tolerances& tolerances) {
    const bool swaps = first.Triangles().size() > second.Triangles().size();
    const TriangleTree &few = swaps ? second : first, &many = swaps ? first : second;
    Distance3D nearest{std::numeric_limits<double>::infinity(), kEmptyPointZ, kEmptyPointZ};
    for (const TriangleZ& triangle : few.Triangles()) {
        const Triangle3D corners = CornersOf(triangle);
        const WKSEnvelopeZ box = BoxOf(triangle);
        const auto found = many.FindNearest(
            [&](const WKSEnvelopeZ& other) { return BoxGap(box, other); },
            [&](const Triangle3D& other) { return DistanceTriangles(corners, other, tolerances); }, nearest.distance);
        if (found.found.distance < nearest.distance) nearest = found.found;
        if (nearest.distance == 0) break;
    }
    if (swaps) std::swap(nearest.onFirst, nearest.onSecond);
    return nearest;
}

}  // namespace ZEPH
