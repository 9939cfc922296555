// A point well inside a polygon, to put a label on.

#pragma once

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

// In the middle of the widest stretch of a level line: of that halfway up the largest ring, unless its middle lies near
// the boundary. The inside of rings that cross is read by the odd rule. Empty when the polygon surrounds nothing. Curves
// count as their chords.
WKSPoint InnerPoint(const PolycurveView& view);

}  // namespace ZEPH
