// Where true curves meet other segments. The topology engine sees lines in the place of curves, and lines that follow two
// curves would cross beside the point where the curves do. A vertex there beforehand makes both agree.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveView.h"

namespace ZEPH::operators {

struct CurveBreak {
    uint32_t vertex;  // where the segment starts that gets a new vertex
    double parameter;
    WKSPoint point;

    std::pair<uint32_t, double> Position() const { return {vertex, parameter}; }
};

struct CurveBreaks {
    std::vector<std::vector<CurveBreak>> byView;

    // So far may lines stray from the curves that they follow without meeting what these do not. 0 is not known.
    double leeway = 0;
};

// In order along each view, and none within the tolerance of another one or of an end of its segment. Elliptic arcs are
// left out: the lines that follow them decide.
CurveBreaks FindCurveBreaks(std::span<const PolycurveView> views, double tolerance);

}  // namespace ZEPH::operators
