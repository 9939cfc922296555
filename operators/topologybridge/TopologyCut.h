// The pieces into which lines divide a polygon, and those that they add to it.

#pragma once

#include "operators/topologybridge/TopologyJob.h"

namespace ZEPH::operators {

// Parts that no line divides stay together in one piece.
std::vector<PolycurveData> TopologyCutPolygonWithLines(const TopologyOperand& polygon, const TopologyOperand& cutter,
                                                       ISpatialReference* reference, uint32_t attributes);

// The new polygons that lines close off against given ones. The operands are these polygons, then the lines.
std::vector<PolycurveData> TopologyAutoComplete(std::span<const TopologyOperand> operands, size_t polygonCount,
                                                ISpatialReference* reference, uint32_t attributes);

}  // namespace ZEPH::operators
