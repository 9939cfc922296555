#pragma once

#include "topology/base/Records.h"

namespace ZEPH::topology {

// Puts the rings of an area in the order of results, each shell before its holes, and marks the holes: they turn
// counterclockwise. Attributes are dropped. False, and nothing is changed, when a hole has no shell.
bool PutHolesBehindShells(Shape& area);

}  // namespace ZEPH::topology
