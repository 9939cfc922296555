// Relations of geometries with heights.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH::operators {

// Both operands have points and one spatial reference.
HRESULT AnswerDisjointInSpace(IGeometry& a, IGeometry& b, VARIANT_BOOL* result);
HRESULT AnswerWithinInSpace(IGeometry& a, IGeometry& b, double distance, VARIANT_BOOL* result);

}  // namespace ZEPH::operators
