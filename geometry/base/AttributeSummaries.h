// Which values the vertices of a polycurve have, as VertexArrays.h has it for lists of points.

#pragma once

#include "geometry/base/VertexArrays.h"
#include "math/polycurves/PolycurveView.h"

namespace ZEPH {

AttributeSummary Summarize(const PolycurveView& view);

}  // namespace ZEPH
