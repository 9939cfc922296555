// Unions, intersections and differences of polylines and polygons as plain values. Statuses of the planar core leave as
// exceptions.

#pragma once

#include "operators/enginebridge/EngineJob.h"
#include "zeph/Geometry.h"

namespace ZEPH::operators {

// The inputs are polygons. Areas that are created from two instead of being dissolved are what only one of them covers.
enum class AreaMode : uint8_t { Dissolve, Create };
PolycurveData EngineUnionPolygons(AreaMode mode, ISpatialReference* reference, std::span<const EngineOperand> polygons,
                                  uint32_t attributes);

enum class EngineOperation : uint8_t { Intersection, Difference, SymmetricDifference };

struct EngineOverlay {
    EngineOperation operation;
    GeometryDimension dimension;  // of the result
    bool leaveCut = false;        // lines of the result end where the operands met, instead of being joined again
    uint32_t attributes = 0;      // of either operand
    uint32_t kept = 0;            // of these, what the result has
};

// Points come as one part. Where the result is of a lower dimension than areas, these count as the lines round them.
PolycurveData EngineIntersect(const EngineOverlay& overlay, ISpatialReference* reference, const EngineOperand& first,
                              const EngineOperand& second);

}  // namespace ZEPH::operators
