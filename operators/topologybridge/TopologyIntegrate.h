// Polylines and polygons that meet exactly where they come within the tolerance of each other.

#pragma once

#include "operators/topologybridge/TopologyJob.h"

namespace ZEPH::operators {

struct IntegratedOperand {
    size_t operand;
    PolycurveData data;
};

// Those that have changed. True curves stay curves, and get a vertex where another operand meets them.
std::vector<IntegratedOperand> TopologyIntegrate(std::span<const TopologyOperand> operands,
                                                 ISpatialReference* reference);

}  // namespace ZEPH::operators
