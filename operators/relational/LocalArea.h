// What a large area is to something small: where its boundary keeps away, a few lines say as much as its thousands. So each of many
// parcels can be held against one coast without a look at all of it.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "operators/relational/Operand.h"

namespace ZEPH::operators {

// An area of a few lines that covers the same of a place and its surroundings as a given one does. Nothing where the boundary comes
// near the place, where there are curves or a tolerance that depends on the extent of both, and for small areas.
std::optional<PolycurveData> LocalAreaOf(Operand& area, const WKSEnvelope& place, ISpatialReference* reference);

}  // namespace ZEPH::operators
