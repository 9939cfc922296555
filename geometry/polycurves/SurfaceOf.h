// Any geometry with faces as triangles: polygons, multipatches, and the surfaces of others.

#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "geometry/base/SightLine.h"
#include "math/surfaces/TriangleTree.h"

namespace ZEPH {

// Missing heights count as 0, and curves as lines. Throws FailedCall for geometries without faces.
std::vector<TriangleZ> SurfaceOf(IGeometry& geometry);

// The same with the index over its triangles. Multipatches, and polygons without curves, keep theirs for the questions to
// come. The geometry must stay as it is meanwhile.
class IndexedSurface {
public:
    explicit IndexedSurface(IGeometry& geometry);
    IndexedSurface(const IndexedSurface&) = delete;

    const TriangleTree& Tree() const { return *tree_; }

private:
    std::unique_ptr<const IndexedTriangles> made_;
    const TriangleTree* tree_ = nullptr;
};

// Where the ray first meets the surface, and how far away; or else the point on an edge that lies least aside, as the
// tangent of its angle from the line of sight. The index means nothing.
std::optional<Sighting> SeeSurface(const SightLine& line, double maxAngle, const TriangleTree& surface,
                                   const Tolerances& tolerances);

}  // namespace ZEPH
