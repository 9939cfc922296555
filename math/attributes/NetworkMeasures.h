// Measures through a network of routes, as somebody takes them who goes along each route in turn. He starts at a loose end
// and follows the first route. Where others branch off, they go on from the measure there. When all that hangs together is
// done, he jumps from the farthest loose end to the nearest one that is left. So measures grow evenly along every route, even
// if there is a shorter way round.

#pragma once

#include <functional>
#include <vector>

#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

// By vertex, counted from the loose end that is nearest to the origin. Routes that meet have a vertex in common: see
// JoinAtEnds. Steps: how long the way is from each vertex to the next of its route. `gap` tells it for a jump between two
// vertices.
std::vector<double> MeasuresThroughNetwork(const PolycurveView& routes, std::span<const double> steps,
                                           const WKSPoint& origin, const std::function<double(size_t, size_t)>& gap);

}  // namespace ZEPH
