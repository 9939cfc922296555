// Douglas-Peucker for chains of lines: which vertices to keep so that every other one lies within an offset of the lines
// between them. Takes about n log n steps, also where the line sheds one vertex after the other.

#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "zeph/Coordinates.h"

namespace ZEPH {

// Both ends are kept, and of an open chain the same vertices whichever way it runs. A closed chain keeps at least a triangle,
// where it has one; of one that has no extent, nothing is left.
std::vector<uint32_t> KeptVertices(std::span<const WKSPoint> vertices, double maxOffset);

}  // namespace ZEPH
