// New polygons that lines close off against given ones.

#pragma once

#include "operators/topologybridge/TopologyJob.h"

namespace ZEPH::operators {

// The operands are the given polygons, then the lines. Statuses of the topology engine leave as exceptions.
std::vector<PolycurveData> AutoComplete(std::span<const topology::Operand> operands, size_t polygonCount,
                                        ISpatialReference* reference, uint32_t attributes);

}  // namespace ZEPH::operators
