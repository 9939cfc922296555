// The parts of a polyline as routes, which meet where one of them ends. Two that only pass through the same vertex do
// not meet there.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct JoinedRoutes {
    PolycurveData data;
    std::vector<uint32_t> vertices;  // where those of before are now
};

// Routes that end within the tolerance of another one share a vertex with it afterwards.
JoinedRoutes JoinAtEnds(const PolycurveView& routes, const Tolerances& tolerances);

// All vertices at points where a route ends, sorted by point.
std::vector<uint32_t> VerticesAtJoints(const PolycurveView& routes);

}  // namespace ZEPH
