// New vertices in a polycurve, and new parts that begin there.

#pragma once

#include <optional>
#include <vector>

#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

struct SplitRequest {
    size_t part, segment;  // within the part
    double distance;       // along the segment
    double length;         // of the segment
};

struct SplitResult {
    bool happened = false;  // there is a new vertex or a new part
    uint32_t part, vertex;  // where the point is now; a new part begins there
};

// Splits at all points in one pass. Those within the tolerance of a vertex count as the vertex. The answers come in the
// order of the points.
std::vector<SplitResult> SplitAt(PolycurveData& data, std::vector<SplitRequest> positions, bool createParts,
                                 double tolerance, const Tolerances& tolerances);

}  // namespace ZEPH
