// The lines round an area, in a tree of boxes that follows its rings. It tells where long, thin pieces lie.

#pragma once

#include "topology/base/Box.h"

namespace ZEPH::topology {

class OutlineTree {
public:
    enum class Location : uint8_t { Inside, Outside, Across };

    // A piece may reach over the outline by the tolerance and still be inside or outside. The area has to stay.
    OutlineTree(const Shape& area, double tolerance);

    // The piece is convex and turns clockwise. The answer is quickest when its first side is a long one.
    Location Locate(std::span<const WKSPoint> piece) const;

private:
    using Points = std::span<const WKSPoint>;

    template <class IsNear, class Test>
    bool AnyLine(IsNear&&, Test&&, size_t depth = 0, size_t node = 0) const;
    bool AreApart(Points line, Points piece) const;
    bool Meets(Points piece) const;
    bool Holds(WKSPoint) const;

    const double tolerance_;
    std::vector<Points> leaves_;            // a few lines each
    std::vector<std::vector<Box>> levels_;  // from the few boxes that hold all down to one for each leaf
};

}  // namespace ZEPH::topology
