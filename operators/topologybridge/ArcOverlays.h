// Overlays of polygons whose circular arcs stay whole.

#pragma once

#include <optional>

#include "math/polycurves/PolycurveData.h"
#include "operators/topologybridge/TopologyOperand.h"
#include "topology/operations/Overlay.h"

namespace ZEPH::operators {

// Each list counts as its union. The result has no attributes, and its rings are in no order; see InRingOrder. Nothing where
// lines have to take the place of arcs: for polygons that are not known to be simple, or have other curves, or come so near
// to each other that more than a common point or stretch is at stake.
std::optional<PolycurveData> OverlayWithArcs(const topology::Frame& frame, topology::Operation operation,
                                             std::span<const TopologyOperand> first,
                                             std::span<const TopologyOperand> second);

// Each exterior ring before its holes.
PolycurveData InRingOrder(PolycurveData&& areas);

}  // namespace ZEPH::operators
