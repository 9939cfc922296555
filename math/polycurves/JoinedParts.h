// Parts that go on in each other, joined.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Parts become one where the ends of just two lie within the tolerance of each other, with the same attributes, and no
// path has another vertex there. Sides of areas do so whatever their attributes. The first of the two keeps its direction
// if it can. Linear, but for sorting the ends.
PolycurveData WithPartsJoined(const PolycurveView& view, const Tolerances& tolerances);

}  // namespace ZEPH
