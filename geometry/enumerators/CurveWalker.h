// A position that moves along a path or a polyline, and cuts stretches out of it. Going forward it never looks back, so
// that a division into many pieces takes one pass.

#pragma once

#include "geometry/enumerators/CurveSource.h"
#include "zeph/Enumerators.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

ComPtr<IEnumCurve> WalkAlong(CurveSource& source);

// How near to a vertex a point counts as the vertex: the tolerance of the reference, else what rounding leaves of the
// length.
double WalkTolerance(ISpatialReference* reference, double length);

}  // namespace ZEPH
