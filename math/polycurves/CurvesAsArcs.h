// Bezier curves and elliptic arcs as chains of circular arcs.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Only those that begin or end within reach of an end of their part, along the way. The arcs stray by no more than the
// deviation, and lead the same way as the curve at its ends. Those no longer than the tolerance become lines. Without attributes.
PolycurveData WithArcsNearEnds(const PolycurveView& lines, double reach, double deviation, double tolerance);

// Which way a path leads at its start or its end, if one of those curves is there, or perhaps a circular arc. Else without a length.
WKSPoint DirectionOfEndCurve(const PolycurveView& path, bool isLast, double tolerance, bool alsoOfArcs);

}  // namespace ZEPH
