// Heights for vertices that have none.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Between two vertices with heights they change evenly along the way; rings are closed ways, and beyond the last height
// of a path that one goes on. Parts without any height get `otherwise`.
void FillMissingHeights(PolycurveData& data, double otherwise);

// A copy with the heights that its parts tell: for operands, before anything is cut. None where no vertex lacks one.
std::optional<PolycurveData> WithHeightsFilled(const PolycurveView& view);

double LowestHeight(std::span<const double> zs);  // NaN where there is none

}  // namespace ZEPH
