// Distances between geometries with heights.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH::operators {

// Both operands have places and one spatial reference. The points may be null.
HRESULT GiveDistanceInSpace(IGeometry& a, IGeometry& b, double* distance);
HRESULT GiveNearestInSpace(IGeometry& a, IGeometry& b, double limit, IPoint* onA, IPoint* onB, double* distance);

}  // namespace ZEPH::operators
