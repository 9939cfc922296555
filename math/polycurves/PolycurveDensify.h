// Polycurves of shorter lines.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Curves become lines that are fine enough. Straight segments are divided only for a greatest length. Heights and
// measures are interpolated.
PolycurveData WithoutCurves(const PolycurveView& view, const Fineness& fineness, const Tolerances& tolerances);

}  // namespace ZEPH
