// Clustering can turn a sliver inside out. It then winds the wrong way, and cuts a hairline into what covers it.

#pragma once

#include "platform/topology/ArrangementState.h"

namespace ZEPH::topology {

// Of the faces that are not marked, marks the hairlines that lie well inside one of the features as they were given.
// Those are all areas, read by the odd rule.
void MarkFalseHairlines(const Arrangement::State&, std::span<uint32_t> faces, const Watch&);

}  // namespace ZEPH::topology
