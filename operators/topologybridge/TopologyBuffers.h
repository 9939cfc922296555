// Buffers of polylines and polygons as plain values.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

// Of one operand, or the union of all: each at its own distance, or at one for all. With `style.arcs` it keeps its circular arcs.
PolycurveData TopologyBuffer(std::span<const topology::Operand> inputs, std::span<const double> distances,
                             ISpatialReference* reference, const topology::BufferStyle& style,
                             const topology::Progress& progress = TopologyProgress());

}  // namespace ZEPH::operators
