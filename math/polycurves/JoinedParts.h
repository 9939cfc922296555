// Parts that go on in each other, joined.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Parts become one where the ends of just two lie within the tolerance of each other, with the same attributes, and no
// path has another vertex there, unless at another height or measure. Sides of areas do so whatever their attributes. The
// first of the two keeps its direction if it can. A round tour begins where the first of its parts does, and runs as that one.
// Linear, but for sorting the ends.
PolycurveData WithPartsJoined(const PolycurveView& view, const Tolerances& tolerances);

// The ring that somebody has drawn in several runs of segments, closed. Runs that meet are joined whichever way they were
// drawn. Over each gap that is left a line leads to the next run, in their order, or if the gap is short, the side before it
// turns a little to end there. What is closed by itself stays a ring of its own.
PolycurveData RingOfRuns(const PolycurveView& runs, const Tolerances& tolerances);

}  // namespace ZEPH
