// Heights for vertices that have none.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Between two vertices with heights they change evenly along the way; rings are closed ways, and beyond the last height
// of a path that one goes on. Parts without any height get `otherwise`.
void FillMissingHeights(PolycurveData& data, double otherwise);

double LowestHeight(std::span<const double> zs);  // NaN where there is none

}  // namespace ZEPH
