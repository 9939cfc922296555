#include "topology/base/Grid.h"

namespace ZEPH::topology {

// Grid units that bring the length just below 2 to the power of `bits`. A power of two leaves digits as they are.
static double UnitsFor(double length, int bits) {
    int exponent = 0;
    if (std::isfinite(length)) std::frexp(length, &exponent);
    return std::ldexp(1.0, std::clamp(bits - exponent, -1000, 1000));
}

static double FarthestIn(const WKSEnvelope& extent) {
    return std::max({-extent.xMin, -extent.yMin, extent.xMax, extent.yMax});
}
static double SizeOf(const WKSEnvelope& extent) {
    return std::max(extent.xMax - extent.xMin, extent.yMax - extent.yMin);
}

// Points that others have computed lie some last places beside the lines that they belong to, and the tolerance
// has to cover that.
Frame FrameFor(const WKSEnvelope& extent) {
    const double units = UnitsFor(FarthestIn(extent), 50);
    return {0, 0, units, 4 / units};
}

Frame FrameFor(const WKSEnvelope& extent, double tolerance) {
    constexpr int kWideBits = 41;  // below kWide, with room for what grows out of the extent
    const double finest = std::min(UnitsFor(FarthestIn(extent), 51), UnitsFor(SizeOf(extent), kWideBits));
    return {0, 0, std::max(finest, 2 / tolerance), tolerance};
}

Frame ExactFrameFor(const WKSEnvelope& extent) {
    const double units = UnitsFor(SizeOf(extent), 52);
    return {extent.xMin, extent.yMin, units, 2 / units};
}

}  // namespace ZEPH::topology
