// Polycurves for those who know no arcs.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Circular and elliptic arcs become chains of Bezier curves that stray from them by no more than the deviation, which is
// above 0; an arc that is flatter than a quarter of that becomes a line. Lines and Bezier curves stay.
PolycurveData ArcsAsBeziers(const PolycurveView& view, double deviation, const Tolerances& tolerances = {});

}  // namespace ZEPH
