// Buffers of polylines and polygons as plain values.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

// The union of the buffers, each at its own distance or all at one. With `style.arcs` it keeps its circular arcs.
PolycurveData TopologyBuffer(std::span<const topology::Operand> inputs, std::span<const double> distances,
                             ISpatialReference* reference, const topology::BufferStyle& style,
                             const topology::Progress& progress = {});

}  // namespace ZEPH::operators
