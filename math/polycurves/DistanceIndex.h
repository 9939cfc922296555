// The distances of all vertices along a polycurve, for who asks again and again: a position is found without a walk from the
// start, and is the same to the last bit. Making the index takes linear time, a question logarithmic time.

#pragma once

#include <memory>
#include <vector>

#include "math/polycurves/CurveLengths.h"
#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

class DistanceIndex {
public:
    DistanceIndex(const PolycurveView& view, Measure measure, const Tolerances& tolerances);

    double OfVertex(size_t vertex) const { return distances_[vertex]; }
    void Insert(size_t vertex, size_t count, double distance) {
        distances_.insert(distances_.begin() + static_cast<std::ptrdiff_t>(vertex), count, distance);
    }
    // As PositionAtDistance and Subcurve, of a view with segments.
    PositionOnSegment PositionAt(const PolycurveView& view, double distance, const Tolerances& tolerances) const;
    PolycurveData Subcurve(const PolycurveView& view, double from, double to, double tolerance,
                           const Tolerances& tolerances) const;

private:
    Measure measure_;
    std::vector<double> distances_;
};

// The same questions for somebody who keeps a polycurve: the answers are prepared once they are worth it, until he says that
// the polycurve has changed.
class DistancesAlong {
public:
    double Length(const PolycurveView& view, Measure measure, const Tolerances& tolerances);
    // Null where a walk is as quick.
    const DistanceIndex* Index(const PolycurveView& view, Measure measure, const Tolerances& tolerances);
    PositionOnSegment PositionAt(const PolycurveView& view, double distance, Measure measure,
                                 const Tolerances& tolerances);
    PolycurveData Subcurve(const PolycurveView& view, double from, double to, Measure measure, double tolerance,
                           const Tolerances& tolerances);

    void Forget(Measure measure) {
        if (measure == Measure::Plane) inPlane_ = {};
        else inSpace_.reset();
    }
    // Instead, where all that has changed is new vertices at one distance, or without one at that of the vertex before them.
    // What the other measure knows is forgotten.
    void Insert(Measure measure, size_t vertex, size_t count, double distance);

private:
    struct Known {
        double length = kNoValue;
        std::unique_ptr<DistanceIndex> index;
    };
    Known& Of(Measure measure);

    Known inPlane_;
    std::unique_ptr<Known> inSpace_;              // which few are asked about
    std::unique_ptr<CurveLengths> curveLengths_;  // of many curves, and kept through changes
};

}  // namespace ZEPH
