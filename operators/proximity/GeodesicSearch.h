// The nearest points of two sets of segments on an ellipsoid, without looking at all pairs.
//
// Each segment has a box in geocentric space that holds the whole curve between its ends. No way on the surface is shorter than
// the one that their boxes leave room for, so that most pairs drop out; the rest is measured. With n segments on each side it
// takes about n log n steps.

#pragma once

#include <limits>
#include <vector>

#include "math/search/BoxTreeZ.h"
#include "spatialref/systems/GeodeticNearest.h"

namespace ZEPH {

class GeodesicTree {
public:
    // Points are segments whose ends are one.
    GeodesicTree(const projection::Ellipsoid& ellipsoid, std::vector<GeodeticSegment> segments);

    size_t BytesInUse() const {  // nearly
        return segments_.size() * (sizeof(GeodeticSegment) + sizeof(WKSEnvelopeZ) + sizeof(BoxTreeZ::Node));
    }

    const BoxTreeZ& Boxes() const { return boxes_; }
    const GeodeticSegment& Segment(uint32_t i) const { return segments_[i]; }

private:
    std::vector<GeodeticSegment> segments_;
    BoxTreeZ boxes_;
};

// Within the limit; else the distance is infinite. `way` is the curve between the two points.
NearestPoints NearestOnEllipsoid(const projection::Ellipsoid& ellipsoid, const GeodesicTree& a, const GeodesicTree& b,
                                 projection::CurveType way, double limit = std::numeric_limits<double>::infinity());

}  // namespace ZEPH
