// Where a curve passes the boundary of a rectangle, told from all points where it may.

#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "math/curves/SegmentCore.h"

namespace ZEPH {

// `parameters` tells where the curve meets the lines of the boundary, in order; between two of them it stays
// on one side. The answer goes round the boundary.
template <class Curve>
BoundaryCrossings PassBoundary(const Curve& curve, std::span<const double> parameters, const WKSEnvelope& rectangle,
                               const Tolerances& tolerances) {
    const double tolerance = HasValue(tolerances.xy) ? tolerances.xy : 0;
    const WKSEnvelope inner = Expanded(rectangle, -tolerance), outer = Expanded(rectangle, tolerance);

    std::array<std::pair<double, double>, BoundaryCrossings::kMost> found;  // the way along the boundary, and the ratio
    size_t count = 0;
    bool isInside = Contains(inner, curve.from);
    const auto pass = [&](double parameter, bool nowInside) {
        if (nowInside != isInside && count < found.size()) {
            found[count++] = {BoundaryDistance(rectangle, curve.PointAt(parameter)), curve.RatioAt(parameter)};
        }
        isInside = nowInside;
    };
    double start = 0;
    for (size_t i = 0; i <= parameters.size(); ++i) {
        const double end = i < parameters.size() ? parameters[i] : 1;
        // What strays by no more than the tolerance stays where it was.
        const WKSPoint between = curve.PointAt((start + end) / 2);
        pass(start, Contains(inner, between) || (isInside && Contains(outer, between)));
        start = end;
    }
    pass(1, Contains(inner, curve.to));

    std::sort(found.begin(), found.begin() + count);
    BoundaryCrossings crossings;
    for (size_t i = 0; i < count; ++i) crossings.Add(found[i].second, found[i].first);
    return crossings;
}

}  // namespace ZEPH
