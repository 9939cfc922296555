// Measures of paths and rings over packed vertices.

#pragma once

#include <span>

#include "math/base/Points.h"

namespace ZEPH {

struct RingMomentSums {
    double area = 0, x = 0, y = 0;
};

double PathLength(std::span<const WKSPoint> path);

// Rings may repeat their first vertex at the end or not.

// Signed: clockwise is positive.
double RingArea(std::span<const WKSPoint> ring);

// The area with its first moments about `origin`, which should lie near.
RingMomentSums RingMoments(std::span<const WKSPoint> ring, const WKSPoint& origin);

// The centre of gravity of what a ring surrounds; empty when it surrounds nothing.
WKSPoint RingCentroid(std::span<const WKSPoint> ring);

// Whether the way from a to b crosses the ray that runs from p to the right. A vertex at the height of the ray
// counts for the side above it only, so that a closed ring is crossed an odd number of times exactly from inside.
inline bool CrossesRay(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b) {
    if ((a.y > p.y) == (b.y > p.y)) return false;
    if (a.x < p.x && b.x < p.x) return false;
    if (a.x > p.x && b.x > p.x) return true;
    return Orientation(a, b, p) == (b.y > a.y ? 1 : -1);
}

// Exactly, without any tolerance. A ring that crosses itself has its inside where an odd number of its sides is
// crossed on the way out. An empty point is outside.
enum class RingSide { Outside, Border, Inside };
RingSide LocateInRing(const WKSPoint& p, std::span<const WKSPoint> ring);

}  // namespace ZEPH
