// Polygons on a globe, cut open along a meridian.
//
// On the globe a ring can run once round a pole. In longitude and latitude it then ends one turn beside its beginning,
// and the polygon needs sides along the antimeridian and the pole as well. Each ring by itself would not tell which of them is
// whose hole. So all rings are cut where they cross the meridian, and their pieces joined along the edges of the world: the way
// in which polygons are clipped to a rectangle, only that the rectangle meets itself.

#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "math/base/Rings.h"
#include "math/polycurves/PolycurveData.h"

namespace ZEPH::operators {

// Longitudes run on along each ring; one that runs round a pole ends as many turns beside its beginning. The polygon
// lies to the right of its rings. It comes into the turn that begins at `west`, with the rings as long as they were but
// for the vertices where they are cut. `southPole` tells on which side of the polygon that pole lies; the boundary
// where it is not known. Nothing where rings cross or turn the wrong way. The work is linear, but for sorting the
// places that are cut.
//
// `placeOnSide` tells where the side from a vertex to the next one meets a meridian: the ratio of the way, and the latitude.
// Without it, sides are straight in longitude and latitude.
using PlaceOnSide = std::function<std::pair<double, double>(size_t vertex, double longitude)>;
std::optional<PolycurveData> CutOpen(const PolycurveView& rings, double west, double turn, RingSide southPole,
                                     const PlaceOnSide& placeOnSide = {});

}  // namespace ZEPH::operators
