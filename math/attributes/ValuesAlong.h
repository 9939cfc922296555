// Values of vertices (heights, measures, IDs) from those of other vertices along the way, in proportion to the distance.
// The gaps between parts count nothing.

#pragma once

#include <vector>

#include "math/polycurves/PolycurvePositions.h"
#include "zeph/VertexAttributes.h"

namespace ZEPH {

// One value for each vertex, missing ones as NaN.
std::vector<double> ValuesOf(const PolycurveView& view, VertexAttributeType type);
void PutValues(PolycurveData& data, VertexAttributeType type, std::span<const double> values);

// From the start of the polycurve to each vertex.
std::vector<double> DistancesOfVertices(const PolycurveView& view, Measure measure, const Tolerances& tolerances);

// What another polycurve has at the same share of its length, for each vertex. Where one of its parts ends and the next one
// begins, so do the values for parts that end and begin there. Both have vertices.
std::vector<VertexAttributeRecord> AttributesFrom(const PolycurveView& source, const PolycurveView& view,
                                                  const Tolerances& tolerances);

// Vertices between two that have a value.
void InterpolateBetween(std::span<double> values, std::span<const double> distances, size_t from, size_t to);
// All gaps from the first to the last that has a value.
void InterpolateGaps(std::span<double> values, std::span<const double> distances, size_t first, size_t last);
// Vertices before the first and after the second of two that have a value.
void ExtrapolateBeyond(std::span<double> values, std::span<const double> distances, size_t from, size_t to,
                       Extrapolation direction);

}  // namespace ZEPH
