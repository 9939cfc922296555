// The tolerances that a kernel works with, taken from the thread's settings once per call.

#pragma once

#include <cstdint>

#include "zeph/Coordinates.h"

namespace ZEPH {

// NaN is "none": no distance lies within it. Write `tolerance >= distance`, so that it stays so.
struct Tolerances {
    double xy = kNoValue;
    bool xyInForce = false;  // an operation has set `xy` for its own duration
    double z = kNoValue;
    double m = kNoValue;
    uint32_t attributes = 0;  // mask of VertexAttributeType: whose values are compared within a tolerance
    bool snapsM = false;      // snapping moves measures in place of heights
    double zToXYRatio = 1;    // one unit of z in units of x and y

    // For questions that have a good answer without any tolerance set.
    double XYInForceOr(double relative) const { return xyInForce ? xy : relative; }

    // For a space whose heights are scaled by the factor.
    Tolerances WithScaledZ(double factor) const {
        Tolerances scaled = *this;
        scaled.z *= factor;
        return scaled;
    }

    // How far two values of an attribute may differ and still count as equal.
    double ForAttribute(VertexAttributeType type) const {
        if (!(attributes & type)) return 0;
        return type == kVertexZ ? z : type == kVertexM ? m : 0;
    }
};

}  // namespace ZEPH
