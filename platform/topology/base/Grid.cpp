#include "platform/topology/base/Grid.h"

namespace ZEPH::topology {

// Grid units that bring the length just below 2 to the power of `bits`. A power of two leaves digits as they are.
static double UnitsFor(double length, int bits) {
    int exponent = 0;
    if (std::isfinite(length)) std::frexp(length, &exponent);
    return std::ldexp(1.0, std::clamp(bits - exponent, -1000, 1000));
}

// Points that others have computed lie some last places beside the lines that they belong to, and the tolerance
// has to cover that.
Frame FrameFor(const WKSEnvelope& extent) {
    const double units = UnitsFor(std::max({-extent.xMin, -extent.yMin, extent.xMax, extent.yMax}), 50);
    return {0, 0, units, 4 / units};
}

Frame ExactFrameFor(const WKSEnvelope& extent) {
    const double units = UnitsFor(std::max(extent.xMax - extent.xMin, extent.yMax - extent.yMin), 52);
    return {extent.xMin, extent.yMin, units, 2 / units};
}

}  // namespace ZEPH::topology
