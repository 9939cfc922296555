// Discs that do not show in a union, as others of their radius cover them: where many centres crowd, all but those at the edge
// of the crowd.

#pragma once

#include <vector>

#include "topology/curves/Operand.h"

namespace ZEPH::operators {

// The areas without covered discs, in the same order. Only discs of the first one's radius are looked at, in time that grows
// with their number, times the corners of a crowd's convex hull.
std::vector<topology::Operand> WithoutCoveredDiscs(std::span<const topology::Operand> areas);

}  // namespace ZEPH::operators
