// Lines smoothed into Bezier curves.

#pragma once

#include <span>
#include <vector>

#include "math/curves/BezierCore.h"

namespace ZEPH {

// Curves from the first to the last vertex of the line, which share their tangents where they join and stay within the
// deviation of every vertex and every edge. A closed line also runs smoothly through its first vertex. Where the line turns
// straight back, so do the curves. None when the line is a mere point, or when it takes more than so many curves.
std::vector<BezierCore> FitBezierCurves(std::span<const WKSPoint> line, double maxDeviation, bool isClosed,
                                        size_t mostCurves, const Tolerances& tolerances);

}  // namespace ZEPH
