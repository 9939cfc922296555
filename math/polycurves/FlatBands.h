// What lies beside a line, up to some distance on both sides, and no farther on than its ends: the points of its normals.
// Strips along lines in the place of an arc are only nearly square to it. On the inner side of one that bends more narrowly than
// the distance, they would moreover spread like a fan beyond its centre. So such arcs have bands of their own.

#pragma once

#include <vector>

#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

struct FlatBands {
    std::vector<PolycurveData> bands;  // beside the narrow arcs, and round the corners where these begin and end
    std::vector<PolycurveData> lines;  // all else, which has strips
};

// Without bands, the lines are as they were.
FlatBands BandsBesideArcs(const PolycurveView& lines, double distance, double narrowRadius, double tolerance);

}  // namespace ZEPH
