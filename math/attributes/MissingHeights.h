// Heights for vertices that have none.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Between two vertices with heights they change evenly along the way; rings are closed ways, and beyond the last height
// of a path that one goes on. Parts without any height get `otherwise`.
void FillMissingHeights(PolycurveData& data, double otherwise);

// Only those within reach of the source's lines: they get the height that these have there, their own gaps filled in the same
// way. A cut through a slope with such a gap has no height of its own, and without this its pieces would lie flat.
void FillMissingHeightsFrom(const PolycurveView& source, double reach, PolycurveData& data);

double LowestHeight(std::span<const double> zs);  // NaN where there is none

}  // namespace ZEPH
