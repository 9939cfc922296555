// Neighbouring areas that stand side by side in one polygon and were never united: the side between them is inside.

#pragma once

#include "math/search/IndexedShape.h"

namespace ZEPH {

// Whether a point on a side has nothing but the inside around it. A wedge that is thinner than the tolerance wherever its sides
// run beside each other counts as closed. Costs a look at the sides near the point.
bool IsOnInnerSide(const IndexedShape& areas, const WKSPoint& p, const Tolerances& tolerances);

}  // namespace ZEPH
