// Which points lie on a polyline or in a polygon.

#pragma once

#include "math/polycurves/PolycurveView.h"
#include "operators/topological/PointSets.h"

namespace ZEPH::operators {

// Those on the shape, boundary included. With `asOfShape` they take their attributes from it: on a line, those of its
// point there, and inside an area its lowest height.
PointSet PointsOn(const PolycurveView& shape, const PointSet& points, uint32_t shapeAwareness, bool asOfShape,
                  const Tolerances& tolerances);

PointSet PointsBeside(const PolycurveView& shape, const PointSet& points, const Tolerances& tolerances);

}  // namespace ZEPH::operators
