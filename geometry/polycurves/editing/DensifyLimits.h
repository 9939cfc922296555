// What callers mean by the limits that they give for densifying.

#pragma once

#include "math/curves/SegmentCore.h"

namespace ZEPH {

// However finely a curve is to be followed.
inline constexpr int kMostLinesOfCurve = 12000;

// Negative limits ask for the thread's defaults. Without any limit, curves stray from their lines by no more than a
// hundred times the XY tolerance, or turn by a tenth. `byAngle`: the deviation is the largest angle between tangents, in radians.
double SegmentLengthFor(double maxSegmentLength);
Fineness FinenessFor(double maxSegmentLength, double maxDeviation, bool byAngle, const Tolerances& tolerances);

}  // namespace ZEPH
