// Areas of device points cut into trapezoids with two upright sides, for devices that fill these faster than a polygon.
//
// A sweep line runs from left to right over the sides. Together the trapezoids cover what an odd number of the rings
// encloses, to within a unit or two of the device: where sides cross or a trapezoid ends within a side, its corners are
// the nearest integers. With e distinct x among the corners and crossings, and a sides above each other, it takes about
// e a steps.

#pragma once

#include <span>
#include <vector>

#include "geometry/segments/CurveDrawing.h"

namespace ZEPH {

struct Trapezoid {
    DevicePoint corners[4];  // two on each upright side
};

// One ring after the other; each closes itself.
std::vector<Trapezoid> DiceIntoTrapezoids(std::span<const DevicePoint> points, std::span<const uint32_t> ringSizes);

}  // namespace ZEPH
