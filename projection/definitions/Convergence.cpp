#include "projection/definitions/Convergence.h"

#include <algorithm>
#include <numbers>

namespace ZEPH::projection {

double ConvergenceAngle(const ProjCS& system, WKSPoint point) {
    if (Inverse(system, {&point, 1}) != 1) return kNoValue;
    // A good hundred metres of the meridian, with the point in the middle, or ending there next to a pole.
    const double unit = system.geographic->unit->factor, step = 1e-5 / unit, pole = std::numbers::pi / 2 / unit;
    WKSPoint ends[] = {{point.x, std::max(point.y - step, -pole)}, {point.x, std::min(point.y + step, pole)}};
    if (Forward(system, ends) != 2) return kNoValue;
    return std::atan2(ends[0].x - ends[1].x, ends[1].y - ends[0].y);
}

}  // namespace ZEPH::projection
