// The pieces into which lines divide a polygon.

#pragma once

#include "operators/enginebridge/EngineJob.h"

namespace ZEPH::operators {

// Parts that no line divides stay together in one piece.
std::vector<PolycurveData> EngineCutPolygonWithLines(const EngineOperand& polygon, const EngineOperand& cutter,
                                                     ISpatialReference* reference, uint32_t attributes);

}  // namespace ZEPH::operators
