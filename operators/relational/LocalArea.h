// What a large area is to something small: where its boundary keeps away, a few segments say as much as its thousands. So each of
// many parcels can be held against one coast, or one buffer, without a look at all of it.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "operators/relational/Operand.h"

namespace ZEPH::operators {

// A simple area of a few segments that covers the same as a given one where the other operand lies, and near it. Nothing where the
// boundary comes near, where the tolerance depends on the extent of both, for small areas, and beside curves.
std::optional<PolycurveData> LocalAreaOf(Operand& area, Operand& other, ISpatialReference* reference);

}  // namespace ZEPH::operators
