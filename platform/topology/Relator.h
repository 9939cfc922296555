// The matrices of all pairs of two collections, read from one arrangement.

#pragma once

#include "platform/topology/Arrangement.h"
#include "platform/topology/Relate.h"
#include "platform/topology/Watch.h"

namespace ZEPH::topology {

// The second collection begins at feature `split`. Answers with the pairs that are not disjoint, in no order. The
// arrangement only lends its memory.
std::vector<RelatedPair> RelateInOneArrangement(Arrangement&, const Frame&, std::span<const Feature>, uint32_t split,
                                                Watch);

}  // namespace ZEPH::topology
