#include "geometry/segments/SegmentServices.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

std::optional<Division> DivideByLength(double length, double first, double step, bool asRatio, double tolerance) {
    if (tolerance >= length) return Division{1, 0, 1};
    if (!asRatio) {
        first /= length;
        step /= length;
    }
    const double shortest = tolerance / length;
    if (step < shortest) step = 0;
    if (step > 1 - shortest) step = 1;
    first = first > 1 - shortest ? 1 : first <= shortest ? step : first;
    step = std::min(step, 1 - first);
    if (first >= 1 || step >= 1) return Division{1, 0, 1};
    const double pieces = std::ceil((1 - shortest - first) / step) + 1;
    if (!(step > 0) || !(pieces <= std::numeric_limits<int>::max())) return std::nullopt;
    return Division{first, step, static_cast<int>(pieces)};
}

bool ShiftAcrossPeriod(std::span<WKSPoint> points, double longitude, double halfCircle) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    double east = kInfinity, west = -kInfinity;
    for (const WKSPoint& p : points) {
        if (p.x >= longitude) east = std::min(east, p.x);
        if (p.x < longitude) west = std::max(west, p.x);
    }
    if (east - west < halfCircle) return false;
    for (WKSPoint& p : points) {
        if (p.x < longitude) p.x += 2 * halfCircle;
    }
    return true;
}

}  // namespace ZEPH
