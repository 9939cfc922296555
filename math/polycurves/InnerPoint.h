// A point well inside a polygon, to put a label on.

#pragma once

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

// In the middle of the widest stretch of a level line about halfway up the largest ring. The inside of rings that cross is
// read by the odd rule. Empty when the polygon surrounds nothing. Curves count as their chords.
WKSPoint InnerPoint(const PolycurveView& view);

}  // namespace ZEPH
