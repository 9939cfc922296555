// Heights that a program's surface has at some positions.

#pragma once

#include <span>
#include <vector>

#include "zeph/Surfaces.h"

namespace ZEPH {

// One for each position, NaN where the surface has none. The reference is that of the positions and may be null. Throws
// FailedCall with what the surface fails with, and when it does not tell heights.
std::vector<double> HeightsOn(IUnknown* surface, ISpatialReference* reference, std::span<const WKSPoint> positions);

}  // namespace ZEPH
