// The nearest point of a line segment, with a distance that is right to its last digits. It comes from the vectors between
// the points and not from the foot, which is rounded: in coordinates of millions that would cost a billionth of a unit.

#pragma once

#include "math/lines/LineKernels.h"

namespace ZEPH {

inline NearestOnLine NearestOnSide(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b,
                                   const Tolerances& tolerances) {
    NearestOnLine nearest = ProjectPointOnLine(p, a, b, ExtendNowhere, tolerances);
    // The nearest point may be an end that lies within the tolerance. The side itself is nearer.
    const WKSPoint along = b - a;
    const double advance = Dot(p - a, along), squaredLength = SquaredLength(along);
    if (advance > 0 && advance < squaredLength) {
        const double across = Cross(along, p - a);
        nearest.squaredDistance = across * across / squaredLength;
    }
    return nearest;
}

}  // namespace ZEPH
