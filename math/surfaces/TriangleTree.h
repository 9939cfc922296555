// The triangles of a surface in space with an index over them: nearest points and rays without looking at every triangle.

#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "math/lines/Intersections3D.h"
#include "math/search/BoxTreeZ.h"
#include "zeph/Shapes.h"

namespace ZEPH {

inline Triangle3D CornersOf(const TriangleZ& t) { return {t.corners[0], t.corners[1], t.corners[2]}; }

class TriangleTree {
public:
    explicit TriangleTree(std::span<const TriangleZ> triangles);  // they have to stay where they are

    std::span<const TriangleZ> Triangles() const { return triangles_; }
    const BoxTreeZ& Boxes() const { return boxes_; }

private:
    std::span<const TriangleZ> triangles_;
    BoxTreeZ boxes_;
};

struct IndexedTriangles {
    explicit IndexedTriangles(std::vector<TriangleZ> made) : triangles(std::move(made)), tree(triangles) {}
    IndexedTriangles(const IndexedTriangles&) = delete;

    const std::vector<TriangleZ> triangles;
    const TriangleTree tree;
};

// The point of the surface that is nearest to a position; of equally near ones, that on the first triangle. `onFirst` is the
// point itself. None without triangles.
std::optional<Distance3D> NearestOn(const TriangleTree& surface, const WKSPointZ& position);
// The same as seen from above: heights count for nothing, and those of the answer are 0.
std::optional<Distance3D> NearestBelow(const TriangleTree& surface, const WKSPoint& position);

// Where a ray first meets the surface. The direction has length 1.
std::optional<WKSPointZ> FirstHit(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                                  const Tolerances& tolerances);
// All points where the ray meets the surface, triangle by triangle. One on a shared side comes twice.
std::vector<WKSPointZ> AllHits(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                               const Tolerances& tolerances);

// Of all edges the one that the ray misses least, as HitTestSegment tells it; none where all miss by more than the limit.
std::optional<RayHit> NearestEdge(const TriangleTree& surface, const WKSPointZ& origin, const WKSPointZ& direction,
                                  double maxMiss, const Tolerances& tolerances);

}  // namespace ZEPH
