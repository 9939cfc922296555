#pragma once

#include "topology/base/Records.h"

namespace ZEPH::topology {

// Puts the rings of an area in the order of results, each shell before its holes, and marks the holes: they turn
// counterclockwise. Attributes are dropped. False, and nothing is changed, when a hole has no shell.
bool PutHolesBehindShells(Shape& area);

// Turns all rings round, so that shells are holes and holes are shells, and their parts follow in reverse. Attributes stay
// behind.
void TurnRingsRound(Shape& area);

}  // namespace ZEPH::topology
