// What a projection checks of a polyline or polygon that has the coordinates of its target.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH::operators {

// Signed, of each ring.
std::vector<double> RingAreas(const PolycurveView& polygon);

// Sides stay straight where a map bends them, so a shallow ring beside a long side can come out beyond it, and runs the other
// way round than before. One that has become as thin as a line has no direction.
bool HasOverturned(const PolycurveView& polygon, std::span<const double> areasBefore, ISpatialReference& target);

// Whether all vertices are one, in the plane as in their heights and measures, by the target's tolerances.
bool HasCollapsed(const PolycurveData& data, ISpatialReference& target);

// What the target's grid can hold, and a little less: results must still fit after rounding.
WKSEnvelope DomainOf(ISpatialReference& target);
void ClipToDomain(PolycurveData& data, ISpatialReference& target);

}  // namespace ZEPH::operators
