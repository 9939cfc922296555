// A geometry as the searches see it, and what they can tell of it alone.

#pragma once

#include "math/curves/SegmentCore.h"
#include "math/search/SegmentTree.h"

namespace ZEPH {

// It refers to a view and to the tree that was built from it.
struct IndexedShape {
    enum class Kind : uint8_t { Points, Curves, Areas };

    const PolycurveView& view;
    const SegmentTree& tree;
    Kind kind;

    IndexedShape(const PolycurveView& view, const SegmentTree& tree)
        : IndexedShape(view, tree, view.areas ? Kind::Areas : Kind::Curves) {}
    // Areas can count as the lines round them.
    IndexedShape(const PolycurveView& view, const SegmentTree& tree, Kind kind) : view(view), tree(tree), kind(kind) {}

    // A point is a segment without length.
    PolySegment Element(uint32_t element) const {
        if (kind == Kind::Points) return {view.points[element], view.points[element], nullptr, element};
        return {view.points[element], view.points[element + 1], view.HasCurves() ? view.CurveAt(element) : nullptr,
                element};
    }
};

enum class Location : uint8_t { Exterior, Boundary, Interior };

// Where a point lies, seen from the areas. What comes within the tolerance of a side lies on the boundary; the inside is
// what an odd number of rings encloses. Costs about the logarithm of the number of vertices.
Location Locate(const IndexedShape& areas, const WKSPoint& p, const Tolerances& tolerances);

struct NearestElement {
    double distance = kNoLimit;  // kNoLimit: none lies within the limit
    WKSPoint point = kEmptyPoint;
    uint32_t element = 0;
    double parameter = 0;  // along the segment

    explicit operator bool() const { return distance < kNoLimit; }
};

// On one segment.
NearestPosition NearestOn(const PolySegment& segment, const WKSPoint& p, const Tolerances& tolerances);

// Which of several elements within the limit counts. `First`: the first one, however near the others are.
enum class Choice : uint8_t { Nearest, LastNearest, First };
NearestElement FindNearest(const IndexedShape& shape, const WKSPoint& p, double limit, const Tolerances& tolerances,
                           Choice choice = Choice::Nearest);

// Elements whose boxes meet the window, in order.
std::vector<uint32_t> ElementsNear(const IndexedShape& shape, const WKSEnvelope& window);

}  // namespace ZEPH
