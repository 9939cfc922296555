// The matrices of all pairs of two collections, read from one arrangement.

#pragma once

#include <optional>

#include "topology/arrangement/Arrangement.h"
#include "topology/operations/Relate.h"
#include "topology/base/Watch.h"

namespace ZEPH::topology {

inline constexpr size_t kFewPairs = 1024;  // that meet in one point

// The second collection begins at feature `split`. Answers with the pairs that are not disjoint, in no order; or with
// nothing for heaps of features, where the same pairs meet in very many points. The arrangement only lends its memory.
std::optional<std::vector<RelatedPair>> RelateInOneArrangement(Arrangement&, const Frame&, std::span<const Feature>,
                                                               uint32_t split, Watch);

}  // namespace ZEPH::topology
