// Parts long edges that run side by side, as in a hatch or a fan. No raster can, as they pass through the same cells;
// a cut along one of them does.

#pragma once

#include "platform/topology/Net.h"

namespace ZEPH::topology {

using BundleVisit = std::function<void(std::span<const uint32_t> edges, const Watch&)>;

// Visits bundles of the edges `numbers`, each in their order. Two edges that come within the tolerance of each other,
// other than at a common node, are together in at least one. Edges that cross a lot stay in large bundles.
void ForEachBundle(const Net&, std::span<const uint32_t> numbers, double tolerance, const Watch&, const BundleVisit&);

}  // namespace ZEPH::topology
