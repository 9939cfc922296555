// What a surface is made of, as the geometry itself hands it out.

#pragma once

#include <vector>

#include "math/lines/Distances3D.h"
#include "zeph/Geometry.h"

namespace ZEPH {

// Throws FailedCall when it cannot.
std::vector<Triangle3D> TrianglesOf(IGeometry& surface);

}  // namespace ZEPH
