// How near two geometries come to each other, and where: one walk through both trees for all questions of contact and
// distance in the plane (branch and bound over two R-trees).

#pragma once

#include "math/search/IndexedShape.h"

namespace ZEPH {

template <class Point>
struct ApproachOf {
    static constexpr uint32_t kNoElement = 0xFFFFFFFF;

    double distance = kNoLimit;  // kNoLimit: nothing lies within the limit
    Point onA = Nowhere(), onB = Nowhere();
    uint32_t elementA = kNoElement, elementB = kNoElement;  // none where one lies inside the other

    explicit operator bool() const { return distance < kNoLimit; }
    ApproachOf Exchanged() const { return {distance, onB, onA, elementB, elementA}; }

    static constexpr Point Nowhere() {
        if constexpr (std::is_same_v<Point, WKSPoint>) return kEmptyPoint;
        else return kEmptyPointZ;
    }
};
using Approach = ApproachOf<WKSPoint>;
using ApproachZ = ApproachOf<WKSPointZ>;

struct ApproachGoal {
    double limit = kNoLimit;   // farther points need not be found
    bool firstWithin = false;  // any two points within the limit will do
    bool anyNearest = false;   // any of several pairs that are equally near, which spares the look at all of them
};

// Areas count with their insides. Of points equally near to each other, the last ones count: first by a's order, then by
// b's; where points are asked, the first ones. Where the geometries meet, it is any position that they share.
//
// With n segments on each side it takes n log n steps, and mostly far fewer.
Approach ClosestApproach(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal,
                         const Tolerances& tolerances);

// The same in space, for points and lines with heights. A unit of height is worth `tolerances.zToXYRatio` units of x and
// y, also in the distance. With `firstWithin`, what lies beyond the limit by no more than the tolerance of its direction
// is within it.
ApproachZ ClosestApproachInSpace(const IndexedShape& a, const IndexedShape& b, const ApproachGoal& goal,
                                 const Tolerances& tolerances);

// The same for the points of two views alone. It needs no index, and measures each pair.
ApproachZ ClosestPointsInSpace(const PolycurveView& a, const PolycurveView& b, const ApproachGoal& goal,
                               const Tolerances& tolerances);

// Whether they have a point in common, or come within the tolerance of each other.
inline bool Meet(const IndexedShape& a, const IndexedShape& b, const Tolerances& tolerances) {
    return bool(ClosestApproach(a, b, {tolerances.XYInForceOr(0), true}, tolerances));
}

// Of two segments; without a length they are points. Beyond the limit, any distance that is beyond it will do.
SegmentDistance DistanceOfSegments(const PolySegment& a, const PolySegment& b, const Tolerances& tolerances,
                                   double limit = kNoLimit);

}  // namespace ZEPH
