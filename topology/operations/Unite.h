// Unions of two lists and of raw curves, for the rest of the topology engine.

#pragma once

#include "topology/arrangement/Arrangement.h"

namespace ZEPH::topology {

// As `Unite` would of one list after the other.
Shape UniteBoth(const Frame&, std::span<const Feature> first, std::span<const Feature> second, const Progress&);

// Builds an arrangement of rings of its first operand, and answers with all that they wind round clockwise. The
// rings of one feature follow each other; they may cross. Where they wind the other way, that may take from others.
Shape UniteWindings(Arrangement&);

// The same for features that come in a row of neighbours and may all cross each other, like spokes.
Shape UniteRow(Arrangement&);

}  // namespace ZEPH::topology
