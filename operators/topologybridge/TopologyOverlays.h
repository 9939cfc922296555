// Unions, intersections and differences of polylines and polygons as plain values. Statuses of the topology engine leave as
// exceptions.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/operations/Overlay.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

struct TopologyOverlay {
    topology::Operation operation;  // unions and symmetric differences are of areas, or else of lines
    GeometryDimension dimension;    // of the result
    bool leaveCut = false;          // lines of the result end where the operands met, instead of being joined again
    uint32_t attributes = 0;        // of either operand
    uint32_t kept = 0;              // of these, what the result has
};

// Points come as one part. Where the result is of a lower dimension than areas, these count as the lines round them.
PolycurveData OverlayOf(const TopologyOverlay& overlay, ISpatialReference* reference, const topology::Operand& first,
                        const topology::Operand& second, const topology::Progress& progress = TopologyProgress());

// What two edits have made of lines, with the attributes of the first one. Its values count before those of the second.
PolycurveData MergedLines(ISpatialReference* reference, const topology::Operand& before, const topology::Operand& edit1,
                          const topology::Operand& edit2);

// Of any number of polygons.
PolycurveData UnionOf(std::span<const topology::Operand> polygons, ISpatialReference* reference, uint32_t attributes,
                      const topology::Progress& progress = TopologyProgress());

}  // namespace ZEPH::operators
