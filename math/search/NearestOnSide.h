// The nearest point of a line segment, with a distance that is right to its last digits. It comes from the vectors between
// the points and not from the foot, which is rounded: in coordinates of millions that would cost a billionth of a unit.

#pragma once

#include "math/lines/LineKernels.h"

namespace ZEPH {

inline NearestOnLine NearestOnSide(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b,
                                   const Tolerances& tolerances) {
    NearestOnLine nearest = ProjectPointOnLine(p, a, b, ExtendNowhere, tolerances);
    if (nearest.ratio > 0 && nearest.ratio < 1) {
        const double across = Cross(b - a, p - a);
        nearest.squaredDistance = across * across / SquaredLength(b - a);
    }
    return nearest;
}

}  // namespace ZEPH
