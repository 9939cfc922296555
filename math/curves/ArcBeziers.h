// Circular and elliptic arcs as cubic Bezier curves, for what knows no other curves.
//
// Equal pieces of the angle, each with its tangents at both ends and through the arc's own middle. The error falls with
// the sixth power of the angle: four curves come within 3e-4 of a circle's radius, sixteen within 7e-8.

#pragma once

#include <algorithm>
#include <vector>

#include "math/curves/EllipticArcCore.h"

namespace ZEPH {

// None lies farther from the arc than the deviation, as far as doubles allow. `radius`: the largest of the arc.
template <class Arc>
std::vector<BezierCore> BeziersAlong(const Arc& arc, double radius, double maxDeviation) {
    const double sweep = std::abs(arc.sweep), deviation = std::max(maxDeviation, 1e-16 * radius);
    const double fewest = std::ceil(2 * sweep / std::numbers::pi - 1e-9);
    const double needed = std::ceil(sweep / 4 * std::pow(4 * radius / (27 * deviation), 1 / 6.0));
    const auto count = static_cast<size_t>(std::clamp(needed, std::max(fewest, 1.0), 1000.0));
    const double angle = sweep / static_cast<double>(count);
    const double reach = sweep > 0 ? 4 * std::tan(angle / 4) / (3 * sweep) : 0;

    std::vector<BezierCore> curves(count);
    WKSPoint from = arc.from, fromVelocity = arc.VelocityAt(0);
    for (size_t i = 0; i < count; ++i) {
        const double end = static_cast<double>(i + 1) / static_cast<double>(count);
        const WKSPoint to = i + 1 == count ? arc.to : arc.PointAt(end), toVelocity = arc.VelocityAt(end);
        curves[i] = {from, from + reach * fromVelocity, to - reach * toVelocity, to};
        from = to;
        fromVelocity = toVelocity;
    }
    return curves;
}

inline std::vector<BezierCore> BeziersAlong(const CircularArcCore& arc, double maxDeviation) {
    return BeziersAlong(arc, arc.radius, maxDeviation);
}
inline std::vector<BezierCore> BeziersAlong(const EllipticArcCore& arc, double maxDeviation) {
    return BeziersAlong(arc, arc.ellipse.semiMajor, maxDeviation);
}

}  // namespace ZEPH
