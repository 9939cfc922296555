// The enumerator over the vertices of paths, polylines and polygons. What it puts changes the geometry.

#pragma once

#include "geometry/enumerators/CurveSource.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

ComPtr<IEnumVertex> EnumerateVertices(CurveSource& source);

}  // namespace ZEPH
