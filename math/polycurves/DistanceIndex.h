// The distances of all vertices along a polycurve in the plane, for who asks again and again: a position is found without a
// walk from the start, and is the same to the last bit. Making the index takes linear time, a question logarithmic time.

#pragma once

#include <vector>

#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

class DistanceIndex {
public:
    DistanceIndex(const PolycurveView& view, const Tolerances& tolerances);

    double OfVertex(size_t vertex) const { return distances_[vertex]; }
    // As PositionAtDistance, of a view with segments.
    PositionOnSegment PositionAt(const PolycurveView& view, double distance, const Tolerances& tolerances) const;

private:
    std::vector<double> distances_;
};

}  // namespace ZEPH
