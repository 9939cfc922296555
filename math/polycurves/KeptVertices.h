// Douglas-Peucker for chains of lines: which vertices to keep so that every other one lies within an offset of the lines
// between them. Takes n log n steps on most lines, and n * n at worst.

#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "zeph/Coordinates.h"

namespace ZEPH {

// Both ends are kept. A closed chain keeps at least a triangle, where it has one; of one that has no extent, nothing is
// left.
std::vector<uint32_t> KeptVertices(std::span<const WKSPoint> chain, double maxOffset);

}  // namespace ZEPH
