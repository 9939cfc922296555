// Buffers of polylines and polygons as plain values.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

// Of one operand, or the union of all: each at its own distance, or at one for all. With `style.arcs` it keeps its circular arcs.
PolycurveData TopologyBuffer(std::span<const topology::Operand> inputs, std::span<const double> distances,
                             ISpatialReference* reference, const topology::BufferStyle& style,
                             const topology::Progress& progress = TopologyProgress());

// For flat ends and single sides: curves as lines, but perhaps for circular arcs. Towards both ends of a path no line is longer
// than the way to there, down to the shortest: so the path leads there as its curves do.
enum class KeptCurves : uint8_t { None, CircularArcs };
PolycurveData LinesWithTrueEnds(const PolycurveView& paths, double maxDeviation, double shortest, KeptCurves kept);

}  // namespace ZEPH::operators
