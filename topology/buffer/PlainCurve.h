// Raw curves that are the outline of their buffer as they stand, which needs no arrangement then. Around parcels and
// smooth lines, at small distances, most of them are.

#pragma once

#include <span>
#include <vector>

#include "topology/base/Box.h"

namespace ZEPH::topology {

// Finds out in n log n steps, for curves that do not crowd, whether a closed ring comes near itself: a tree of boxes
// over its lines is held against itself. In a crowd it gives up early.
class PlainCurve {
public:
    // Whether the ring turns clockwise, and no two of its lines come within the clearance of each other unless one
    // follows the other. It ends with its first point.
    bool Is(std::span<const WKSPoint> ring, double clearance);

private:
    static constexpr size_t kLeaf = 4;  // lines

    bool IsApart(size_t node);
    bool AreApart(size_t node, size_t later);
    bool IsLineApart(size_t line, size_t first, size_t end);
    bool AreLinesApart(size_t line, size_t later) const;

    std::span<const WKSPoint> ring_;
    double clearance_ = 0;
    size_t leaves_ = 0;       // a power of two
    std::vector<Box> boxes_;  // of node 1, all; those of node n are 2n and 2n + 1, and leaves come last
    size_t testsLeft_ = 0;
};

}  // namespace ZEPH::topology
