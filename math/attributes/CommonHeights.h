// Heights for the corners that neighbouring areas have in common.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Gives each corner without a height the same one in all areas that come there. Heights change evenly along the lines between
// the areas, as if these lines had cut one after the other. Where nobody has a height, it is `otherwise`.
void FillCommonHeights(std::span<PolycurveData* const> areas, double otherwise);

}  // namespace ZEPH
