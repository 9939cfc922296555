// What lies beside a path of lines and arcs, up to some distance on both sides, and no farther on than its ends: the points of its
// normals, and those about its outer corners. Beyond the centre of a narrow arc, its normals spread like a fan.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct FlatBands {
    std::vector<PolycurveData> bands;  // beside the arcs, and round the corners where these begin and end
    std::vector<PolycurveData> lines;  // straight runs, which have strips
};

FlatBands BandsBesideArcs(const PolycurveView& lines, double distance, double tolerance);

}  // namespace ZEPH
