// Buffers of lines with curves that end square at the ends of the line.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

// Of one path with curves, on both sides: what lies beside it, and so on one of its normals or about an outer corner. That is the
// round buffer less what lies beyond the ends, unless it is beside another stretch. With true arcs.
PolycurveData FlatBuffer(const PolycurveView& path, double distance, ISpatialReference* reference,
                         const topology::BufferStyle& style, const topology::Progress& progress);

}  // namespace ZEPH::operators
