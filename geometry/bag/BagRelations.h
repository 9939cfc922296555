// Relations between all members of two bags at once. The operators define it.

#pragma once

#include <vector>

#include "zeph/Collections.h"
#include "zeph/ComPtr.h"

namespace ZEPH::operators {

// Pairs of indexes, by the first list and then by the second. The relation is none that is given as text.
std::vector<RelationPair> RelatedPairs(const std::vector<ComPtr<IGeometry>>& first,
                                       const std::vector<ComPtr<IGeometry>>& second, GeometryRelation relation);
std::vector<RelationPair> RelatedPairs(const std::vector<ComPtr<IGeometry>>& first,
                                       const std::vector<ComPtr<IGeometry>>& second, const char16_t* relation);

}  // namespace ZEPH::operators
