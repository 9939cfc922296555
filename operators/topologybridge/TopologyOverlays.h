// Unions, intersections and differences of polylines and polygons as plain values. Statuses of the topology engine leave as
// exceptions.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

// The inputs are polygons. Areas that are created from two instead of being dissolved are what only one of them covers.
enum class AreaMode : uint8_t { Dissolve, Create };
PolycurveData TopologyUnionPolygons(AreaMode mode, ISpatialReference* reference,
                                    std::span<const TopologyOperand> polygons, uint32_t attributes);

enum class TopologyOperation : uint8_t { Intersection, Difference, SymmetricDifference };

struct TopologyOverlay {
    TopologyOperation operation;
    GeometryDimension dimension;  // of the result
    bool leaveCut = false;        // lines of the result end where the operands met, instead of being joined again
    uint32_t attributes = 0;      // of either operand
    uint32_t kept = 0;            // of these, what the result has
};

// Points come as one part. Where the result is of a lower dimension than areas, these count as the lines round them.
PolycurveData TopologyIntersect(const TopologyOverlay& overlay, ISpatialReference* reference,
                                const TopologyOperand& first, const TopologyOperand& second);

}  // namespace ZEPH::operators
