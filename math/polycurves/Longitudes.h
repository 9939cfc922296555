// Polycurves on the globe, whose longitudes may lie one turn away from where they are wanted.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Longitudes below the cut grow by a full turn, so that all lie within one turn from there. False when a segment runs
// across the cut the short way: then nothing has changed.
bool RaiseLongitudes(PolycurveData& data, double cut, double halfCircle, const Tolerances& tolerances);

}  // namespace ZEPH
