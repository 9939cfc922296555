// The nearest places of two sets of segments on an ellipsoid, without looking at all pairs.
//
// Each segment has a box in geocentric space that holds the whole curve between its ends. No way on the surface is shorter
// than the straight line between two boxes, so that most pairs drop out; what remains is measured exactly. With n segments
// on each side it takes about n log n steps.

#pragma once

#include <limits>
#include <vector>

#include "math/lines/Distances3D.h"
#include "spatialref/systems/GeodeticNearest.h"

namespace ZEPH {

class GeodesicTree {
public:
    // Points are segments whose ends are one.
    GeodesicTree(const projection::Ellipsoid& ellipsoid, std::vector<GeodeticSegment> segments);

    struct Node {
        WKSEnvelopeZ box;
        uint32_t first;  // child, or segment
        uint16_t count;
        bool isLeaf;
    };

    bool IsEmpty() const { return nodes_.empty(); }
    const Node& Root() const { return nodes_.back(); }
    std::span<const Node> Children(const Node& node) const { return {nodes_.data() + node.first, node.count}; }
    const GeodeticSegment& Segment(uint32_t i) const { return segments_[i]; }
    const WKSEnvelopeZ& BoxOf(uint32_t i) const { return boxes_[i]; }

private:
    std::vector<GeodeticSegment> segments_;
    std::vector<WKSEnvelopeZ> boxes_;  // of the segments
    std::vector<Node> nodes_;          // the root stands last
};

// Within the limit; else the distance is infinite. `way` is the curve between the two places.
NearestPoints NearestOnEllipsoid(const projection::Ellipsoid& ellipsoid, const GeodesicTree& a, const GeodesicTree& b,
                                 projection::CurveType way, double limit = std::numeric_limits<double>::infinity());

}  // namespace ZEPH
