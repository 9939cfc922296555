/*
 * Answers nearest-point and ray questions about a surface of triangles through a tree of their
 * boxes. A cheap test on each box decides which triangles are measured exactly, so it must never
 * judge a box farther off than what lies in it. The nearest searches hand the tree a limit that
 * shrinks with better finds, while the ray hits are gathered first and chosen from afterwards.
 */
#include "math/surfaces/TriangleTree.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

// Box i belongs to triangle i, with none left out, since the searches use the index of a box to
// fetch its triangle.
static std::vector<WKSEnvelopeZ> BoxesOf(std::span<const TriangleZ> triangles) {
    std::vector<WKSEnvelopeZ> boxes;
    boxes.reserve(triangles.size());
    for (const auto& [corners] : triangles) boxes.push_back(EnvelopeOf(corners));
    return boxes;
}

TriangleTree::TriangleTree(std::span<const TriangleZ> triangles) : triangles_(triangles), boxes_(BoxesOf(triangles)) {}

// Nearest points

template <class DistanceOf, class Measure>
static std::optional<Distance3D> NearestOf(const TriangleTree& surface, DistanceOf&& distanceOf, Measure&& measure) {
    // No distance is below a negative limit, so once a triangle is found at distance 0 no other
    // can replace it.
    constexpr double kEnough = -1;
    std::optional<Distance3D> nearest;
    uint32_t nearestTriangle = 0;
    surface.Boxes().VisitNear(std::numeric_limits<double>::infinity(), distanceOf, [&](uint32_t i, double limit) {
        const Distance3D found = measure(surface.Triangles()[i]);
        // An equal distance replaces the find when its index is lower, as when the nearest point
        // lies on a side of two triangles.
        const bool isFirst = found.distance == limit && i < nearestTriangle;
        if (!(found.distance < limit) && !isFirst) return limit;
        nearest = found;
        nearestTriangle = i;
        return found.distance > 0 ? found.distance : kEnough;
    });
    return nearest;
}

std::optional<Distance3D> NearestOn(const TriangleTree& surface, const WKSPointZ& position) {
    const WKSEnvelopeZ box{position.x, position.y, position.z, position.x, position.y, position.z};
    return NearestOf(
        surface, [&](const WKSEnvelopeZ& other) { return Distance(box, other); },
        [&](const TriangleZ& triangle) { return DistancePointTriangle(position, CornersOf(triangle)); });
}

// Heights are dropped from boxes and triangles alike, so the distance is horizontal and a box is
// never farther than its triangle. Over or under a triangle it is 0, whatever the height.
std::optional<Distance3D> NearestBelow(const TriangleTree& surface, const WKSPoint& position) {
    const auto flat = [](const WKSPointZ& p) { return WKSPointZ{p.x, p.y, 0}; };
    return NearestOf(
        surface, [&](const WKSEnvelopeZ& box) { return Distance(InPlane(box), position); },
        [&](const TriangleZ& triangle) {
            const auto& [a, b, c] = triangle.corners;
            return DistancePointTriangle({position.x, position.y, 0}, {flat(a), flat(b), flat(c)});
        });
}

// Rays

// Whether the ray comes through the box, by the slabs between its sides.
static bool Passes(const WKSEnvelopeZ& box, const WKSPointZ& origin, const WKSPointZ& direction, double margin) {
    // The stretch of the ray that is inside the slabs so far, in multiples of the direction. It
    // starts at 0 because nothing behind the origin counts.
    double from = 0, to = std::numeric_limits<double>::infinity();
    const auto cut = [&](double start, double step, double low, double high) {
        low -= margin;
        high += margin;
        // A ray parallel to the slab is in or out for its whole length, and the division could
        // give NaN.
        if (step == 0) return start >= low && start <= high;
        // From 0 with a step of 2, a widened slab from 4 to 6 gives 2 and 3. A negative step swaps
        // the two, hence the min and max below.
        const double a = (low - start) / step, b = (high - start) / step;
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
        return from <= to;
    };
    return cut(origin.x, direction.x, box.xMin, box.xMax) && cut(origin.y, direction.y, box.yMin, box.yMax) &&
           cut(origin.z, direction.z, box.zMin, box.zMax);
}

// The second point of a ray gives its direction: far from zero a short step would lose it to rounding.
static WKSPointZ PointAhead(const WKSPointZ& origin, const WKSPointZ& direction) {
    return origin + (Length(origin) + 1) * direction;
}

std::vector<WKSPointZ> AllHits(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                               const Tolerances& tolerances) {
    const WKSPointZ ahead = PointAhead(origin, direction);
    // Boxes grow by the tolerances because a triangle may count as hit that far outside its box.
    // The first term allows for rounding and grows with the coordinates: about 1e-6 at a distance
    // of 1e6.
    const double margin =
        1e-12 * (Length(origin) + 1) + (tolerances.xy > 0 ? tolerances.xy : 0) + (tolerances.z > 0 ? tolerances.z : 0);
    std::vector<std::pair<uint32_t, WKSPointZ>> hits;
    surface.Boxes().ForEach([&](const WKSEnvelopeZ& box) { return Passes(box, origin, direction, margin); },
                            [&](uint32_t i) {
                                const Triangle3D corners = CornersOf(surface.Triangles()[i]);
                                const auto met = IntersectSegmentTriangle(origin, ahead, corners, true, tolerances);
                                if (met) hits.push_back({i, *met});
                            });
    // By triangle index, whatever order the tree visits them in. This is not the order along the
    // ray, and a point met in two triangles stays in twice.
    std::ranges::sort(hits, {}, [](const auto& hit) { return hit.first; });
    std::vector<WKSPointZ> positions;
    for (const auto& hit : hits) positions.push_back(hit.second);
    return positions;
}

std::optional<WKSPointZ> FirstHit(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                                  const Tolerances& tolerances) {
    const std::vector<WKSPointZ> hits = AllHits(surface, origin, direction, tolerances);
    if (hits.empty()) return std::nullopt;
    // Of equal distances the first counts, which is the one with the lowest triangle index.
    return *std::ranges::min_element(hits, {}, [&](const WKSPointZ& p) { return SquaredDistance(origin, p); });
}

// No more than the ray misses anything in the box by: it is the tangent of the angle at the origin, and a sphere round the
// box is seen under no smaller one.
static double LeastMiss(const WKSEnvelopeZ& box, const WKSPointZ& origin, const WKSPointZ& direction) {
    const WKSPointZ low{box.xMin, box.yMin, box.zMin}, high{box.xMax, box.yMax, box.zMax};
    const WKSPointZ sight = 0.5 * (low + high) - origin;
    const double radius = Distance(low, high) / 2, distance = Length(sight);
    // From inside the sphere the box may lie in any direction, and asin below could get more than
    // 1.
    if (distance <= radius) return 0;
    const double angle = std::atan2(Length(Cross(sight, direction)), Dot(sight, direction));
    // With the centre 2 away and 75 degrees off the ray, a radius of 1 takes off 30 degrees, which
    // leaves 45 and a tangent of 1. The last term keeps rounding from raising the bound.
    const double least = angle - std::asin(radius / distance) - 1e-12;
    constexpr double kRightAngle = 1.5707963267948966;
    // From a right angle on, nothing in the box is ahead of the origin, and the tangent would turn
    // negative.
    return least <= 0 ? 0 : least < kRightAngle ? std::tan(least) : std::numeric_limits<double>::infinity();
}

std::optional<RayHit> NearestEdge(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                                  double maxMiss, const Tolerances& tolerances) {
    const WKSPointZ ahead = PointAhead(origin, direction);
    std::optional<RayHit> best;
    uint32_t bestTriangle = 0;
    surface.Boxes().VisitNear(
        maxMiss, [&](const WKSEnvelopeZ& box) { return LeastMiss(box, origin, direction); },
        [&](uint32_t i, double limit) {
            const auto& corners = surface.Triangles()[i].corners;
            for (size_t k = 0; k < 3; ++k) {
                const auto seen = HitTestSegment(corners[k], corners[(k + 1) % 3], origin, ahead, tolerances);
                // A miss equal to maxMiss still counts, and NaN is refused.
                if (!seen || !(seen->miss <= limit)) continue;
                // Of equal misses the lower triangle index wins, and within one triangle the first
                // side stays.
                if (best && seen->miss == best->miss && i >= bestTriangle) continue;
                best = seen;
                bestTriangle = i;
                limit = seen->miss;
            }
            return limit;
        });
    return best;
}

}  // namespace ZEPH
