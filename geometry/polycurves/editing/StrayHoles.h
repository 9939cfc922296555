// Holes keep to their shells where the rings of a polygon have been changed one by one.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// A shell may have given up the place where a hole lies, and the hole would then count as land. It goes, and one that crosses its
// shell is cut off there. `sources`: by ring, the one before that it was made from. Failures leave as FailedCall.
void CutStrayHoles(const PolycurveView& before, std::span<const uint32_t> sources, PolycurveData& rings,
                   ISpatialReference* reference, const Tolerances& tolerances);

}  // namespace ZEPH
