// A stretch of one curve that takes the place of a stretch of another.

#pragma once

#include "math/polycurves/PolycurveSplits.h"

namespace ZEPH {

// Between two points of one part, from the earlier to the later one.
PolycurveData StretchBetween(const PolycurveView& view, const SplitRequest& from, const SplitRequest& to,
                             double tolerance, const Tolerances& tolerances);

// Moves one end of a part, attributes included, onto a vertex of another polycurve.
void MoveEndTo(PolycurveData& part, bool atTo, const PolycurveView& other, size_t vertex);

}  // namespace ZEPH
