// The triangles of a surface.

#pragma once

#include <vector>

#include "geometry/base/VertexArrays.h"
#include "geometry/multipatch/PatchColumns.h"
#include "zeph/Shapes.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// Those of a face of rings turn the way its first ring does. The reference may be null. Throws FailedCall where rings cross and
// cannot be disentangled.
std::vector<TriangleZ> TrianglesOf(const VertexArrays& vertices, const PatchColumns& columns,
                                   ISpatialReference* reference);

}  // namespace ZEPH
