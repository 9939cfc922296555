// The ways that the lines of a cutter take through a polygon.

#pragma once

#include <span>
#include <vector>

#include "topology/arrangement/Arrangement.h"

namespace ZEPH::operators {

using Sides = std::vector<uint32_t>;  // of an arrangement

class CutterWays {
public:
    // The walks of the arrangement from `firstWalk` on are stretches of the cutter, and `paths` tells of which path each.
    CutterWays(const topology::Arrangement& graph, std::span<const uint8_t> isInside, std::span<const size_t> paths,
               size_t firstWalk);

    Sides All() const;
    // Where a path comes back to where it has been, it leads on from there as if it had not been away.
    Sides WithoutLoops() const;

private:
    using Ways = std::vector<Sides>;  // of one path, between two visits to the border
    struct Visit {
        size_t way = 0, step = 0;
    };
    struct Rest {
        Ways ways{};
        double widestGap = 0;  // between where a loop leaves the polygon and where it comes back
    };

    uint32_t EndOf(uint32_t side) const { return graph_.Origin(side ^ 1); }
    double LengthOf(const Ways& ways) const;
    Rest WithoutLoops(const Ways& ways, bool mayLeave, std::vector<Visit>& visits) const;

    const topology::Arrangement& graph_;
    std::vector<uint8_t> isOnBorder_;  // by node
    std::vector<Ways> paths_;
};

}  // namespace ZEPH::operators
