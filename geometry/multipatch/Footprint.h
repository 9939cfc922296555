// Areas joined to one, for what a surface covers. The operators define it.

#pragma once

#include <span>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// Each area may have holes, cross itself and overlap the others. The reference may be null. Failures have posted their
// texts for ITopologicalOperator, and leave as FailedCall.
PolycurveData UnionOf(std::span<const PolycurveData> areas, ISpatialReference* reference);

}  // namespace ZEPH::operators
