// Which points of a polycurve with true curves can be corners of its convex hull.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// The vertices, and those of lines that follow the curves, but without most that lie inside the convex hull: thousands of
// long arcs could have more than memory holds.
PolycurveData CandidatesForHull(const PolycurveView& view, double maxDeviation, const Tolerances& tolerances);

}  // namespace ZEPH
