// The part of a polygon that lies in a rectangle.

#pragma once

#include "operators/topologybridge/TopologyJob.h"

namespace ZEPH::operators {

// What runs along the rectangle lies exactly on its sides. With a greatest length, the lines there are divided.
PolycurveData TopologyClipArea(const PolycurveView& polygon, const WKSEnvelope& rectangle, double maxSegmentLength,
                               ISpatialReference* reference);

}  // namespace ZEPH::operators
