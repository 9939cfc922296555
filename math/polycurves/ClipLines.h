// The stretches of paths that lie in a rectangle.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Heights and measures are interpolated where a path is cut. What stays within the tolerance of the boundary is inside only if
// asked.
PolycurveData ClipLines(const PolycurveView& paths, const WKSEnvelope& rectangle, bool keepsBoundary,
                        const Tolerances& tolerances);

}  // namespace ZEPH
