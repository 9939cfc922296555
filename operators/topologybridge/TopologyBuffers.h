// Buffers of polylines and polygons as plain values.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

// With `style.arcs` it keeps its circular arcs.
PolycurveData TopologyBuffer(const TopologyOperand& input, double distance, ISpatialReference* reference,
                             const topology::BufferStyle& style,
                             const topology::Progress& progress = TopologyProgress());

}  // namespace ZEPH::operators
