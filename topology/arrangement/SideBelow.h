// Finds the edges that lie straight below some nodes, by a sweep line: so holes find the faces that they lie in.

#pragma once

#include "topology/arrangement/Net.h"

namespace ZEPH::topology {

// For each of the nodes the side that faces up to it, or kNone. The edges are those of a settled net; a node's own do
// not count.
std::vector<uint32_t> SidesBelow(std::span<const GridPoint> points, std::span<const Edge> edges,
                                 std::span<const uint32_t> nodes, const Watch&);

}  // namespace ZEPH::topology
