// Two vertices at one position may have different heights or measures: at the top and the foot of a shaft, or where a
// chainage starts anew.

#pragma once

#include <cmath>

#include "math/lines/VertexAttributes.h"

namespace ZEPH {

// Mask of the heights and measures that differ by more than their tolerances. A missing value never differs.
inline uint32_t JumpsBetween(const VertexAttributeRecord& a, const VertexAttributeRecord& b,
                             const Tolerances& tolerances) {
    const auto jumps = [&](VertexAttributeType type) {
        return std::abs(ValueOf(b, type) - ValueOf(a, type)) > std::fmax(tolerances.ForAttribute(type), 0);
    };
    return kVertexZ * jumps(kVertexZ) | kVertexM * jumps(kVertexM);
}

}  // namespace ZEPH
