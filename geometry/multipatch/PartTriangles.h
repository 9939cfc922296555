// The triangles of a surface, and to which part each belongs.

#pragma once

#include <span>
#include <vector>

#include "geometry/base/VertexArrays.h"
#include "geometry/multipatch/PatchColumns.h"
#include "zeph/Shapes.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

struct PartTriangles {
    std::vector<TriangleZ> all;
    std::vector<size_t> firsts;  // of each part; inner and following rings have theirs in the ring before
    bool areComplete = true;     // else they lack faces whose rings cross and cannot be disentangled

    std::span<const TriangleZ> Of(size_t part) const {
        const size_t end = part + 1 < firsts.size() ? firsts[part + 1] : all.size();
        return std::span(all).subspan(firsts[part], end - firsts[part]);
    }
};

// Those of a face of rings turn the way its first ring does. The reference may be null.
PartTriangles TrianglesOf(const VertexArrays& vertices, const PatchColumns& columns, ISpatialReference* reference);

}  // namespace ZEPH
