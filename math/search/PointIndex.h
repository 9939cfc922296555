// Finds points by their position. A question costs about the logarithm of their number, and what it finds.

#pragma once

#include <algorithm>

#include "math/search/IndexedShape.h"

namespace ZEPH {

class PointIndex {
public:
    // The points have to stay where they are.
    explicit PointIndex(std::span<const WKSPoint> points) : tree_(points) { view_.points = points; }

    // Answers are indexes of points, in order.
    std::vector<uint32_t> In(const WKSEnvelope& window) const { return ElementsNear(Shape(), window); }
    std::vector<uint32_t> Within(double distance, const WKSPoint& p) const {
        std::vector<uint32_t> found = In(Expanded(EnvelopeOf(p, p), distance));
        std::erase_if(found, [&](uint32_t i) { return !(distance >= Distance(p, view_.points[i])); });
        return found;
    }
    uint32_t NearestTo(const WKSPoint& p) const { return FindNearest(Shape(), p, kNoLimit, {}).element; }

private:
    IndexedShape Shape() const { return {view_, tree_, IndexedShape::Kind::Points}; }

    PolycurveView view_;
    SegmentTree tree_;
};

}  // namespace ZEPH
