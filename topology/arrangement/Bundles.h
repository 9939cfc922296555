// Separates long edges that run side by side, as in a hatch or a fan. No raster can, as they pass through the same cells;
// a cut along one of them does.

#pragma once

#include "topology/arrangement/Net.h"

namespace ZEPH::topology {

using BundleVisit = std::function<void(std::span<const uint32_t> edges, std::span<const uint32_t> nodes, const Watch&)>;

// Visits bundles of the edges `numbers`, each in their order. Two edges that cross are together in at least one. So are
// an edge and an end of another within the tolerance of it: that end comes with an edge of its own, or among the nodes.
// Edges that cross a lot stay in large bundles.
void ForEachBundle(const Net&, std::span<const uint32_t> numbers, double tolerance, const Watch&, const BundleVisit&);

}  // namespace ZEPH::topology
