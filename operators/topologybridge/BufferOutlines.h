// Outlines of buffers on their way back from the topology engine.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "topology/buffer/Buffer.h"

namespace ZEPH::operators {

// The outline with circular arcs in the place of the lines that stand for them.
//
// Nearly always, arcs end where the circles themselves cross. But where it took an arrangement to find the outline, the lines
// of two arcs have crossed, a little inside of the circles: then the ends move out to where these cross, by `reach` at most. An
// arc that cannot have such an end stays lines, and the result may not be simple.
PolycurveData WithTrueArcs(topology::BufferShape&& buffer, double tolerance, double reach);

}  // namespace ZEPH::operators
