// The rings round faces with the same label.

#pragma once

#include "platform/topology/ShapeBuilder.h"

namespace ZEPH::topology {

// One label for each face; 0 leaves a face out.
void TraceRings(const FaceGraph&, std::span<const uint32_t> labels, ShapeBuilder&);

}  // namespace ZEPH::topology
