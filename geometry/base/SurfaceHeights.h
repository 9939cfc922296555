// Heights that a program's surface has at some places.

#pragma once

#include <span>
#include <vector>

#include "zeph/Surfaces.h"

namespace ZEPH {

// One for each place, NaN where the surface has none. The reference is that of the places and may be null. Throws
// FailedCall with what the surface fails with, and when it does not tell heights.
std::vector<double> HeightsOn(IUnknown* surface, ISpatialReference* reference, std::span<const WKSPoint> places);

}  // namespace ZEPH
