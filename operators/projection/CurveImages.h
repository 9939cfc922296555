// True curves of a polycurve in other coordinates: each keeps its kind, and goes by the images of the points that stand
// for it.

#pragma once

#include "math/polycurves/PolycurveData.h"

namespace ZEPH::operators {

class CurveImages {
public:
    CurveImages(const PolycurveView& view, const Tolerances& tolerances);

    // The points that stand for the curves beside their ends; to be mapped as the vertices are.
    std::vector<WKSPoint>& Points() { return points_; }

    // Curves between the mapped vertices, of which there must be as many as before.
    std::vector<CurveRecord> Between(std::span<const WKSPoint> vertices, const Tolerances& tolerances) const;

private:
    struct Curve {
        AnySegment core;
        size_t vertex, firstPoint;
    };
    std::vector<Curve> curves_;
    std::vector<WKSPoint> points_;
};

}  // namespace ZEPH::operators
