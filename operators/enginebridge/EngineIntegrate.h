// Polylines and polygons that meet exactly where they come within the tolerance of each other.

#pragma once

#include "operators/enginebridge/EngineJob.h"

namespace ZEPH::operators {

struct IntegratedOperand {
    size_t operand;
    PolycurveData data;
};

// Those that have changed. True curves stay curves, and get a vertex where another operand meets them.
std::vector<IntegratedOperand> EngineIntegrate(std::span<const EngineOperand> operands, ISpatialReference* reference);

}  // namespace ZEPH::operators
