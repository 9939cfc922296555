// Faces a few tolerances wide at most, which clustering may have made or left.

#pragma once

#include "topology/arrangement/ArrangementState.h"

namespace ZEPH::topology {

// A line that has been moved or bent one way may have lost a vertex that it had within the tolerance on the other.
// These are the cracks, as a net takes them, that close the slivers between the two.
std::vector<uint64_t> CracksInHairlines(const Arrangement::State&, const Watch&);

// A sliver that has been turned inside out winds the wrong way, and cuts a hairline into what covers it. Of the faces
// that are not marked, marks the hairlines that lie well inside one of the features as they were given. Those are all
// areas, read by the odd rule.
void MarkFalseHairlines(const Arrangement::State&, std::span<uint32_t> faces, const Watch&);

}  // namespace ZEPH::topology
