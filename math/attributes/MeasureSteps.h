// What the measures (Ms) along a polycurve do from vertex to vertex.

#pragma once

#include <span>

#include "math/lines/VertexAttributes.h"

namespace ZEPH {

struct MeasureSteps {
    uint32_t monotonicity = 0;  // mask of Monotonicity
    double first = kNoValue, last = kNoValue;
};
// Over all vertices in order, across the gaps between parts too. Vertices without a measure are passed over.
MeasureSteps StepsOf(std::span<const double> ms, double tolerance);

}  // namespace ZEPH
