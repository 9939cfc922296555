#include "platform/topology/Grid.h"

namespace ZEPH::topology {

// A power of two leaves coordinates as they are. Points that others have computed lie some last places
// beside the lines that they belong to, and the tolerance has to cover that.
Frame FrameFor(const WKSEnvelope& extent) {
    const double farthest = std::max({std::fabs(extent.xMin), std::fabs(extent.yMin), std::fabs(extent.xMax), std::fabs(extent.yMax)});
    int exponent = 0;
    if (std::isfinite(farthest)) std::frexp(farthest, &exponent);
    const double units = std::ldexp(1.0, std::clamp(50 - exponent, -1000, 1000));
    return {0, 0, units, 4 / units};
}

}  // namespace ZEPH::topology
