// Relations that the topology engine settles: all in which interiors and borders of lines and areas have a part.

#pragma once

#include "operators/relational/Operand.h"
#include "topology/operations/Relate.h"
#include "runtime/ErrorReporter.h"
#include "zeph/GeometryEnvironment.h"

namespace ZEPH::operators {

// Work under this answers for the relational operators: whatever nobody foresaw is reported as an internal error.
template <class Work>
HRESULT AtRelationBoundary(Work&& work) {
    return AtBoundary(std::forward<Work>(work),
                      [] { return PostOperatorError(IRelationalOperatorImpl::Id, kInternalError); });
}

// The reference may be null. Ends as soon as the answer is certain.
bool TopologyRelates(topology::Relation relation, Operand& a, Operand& b, ISpatialReference* reference);

topology::Matrix TopologyMatrix(Operand& a, Operand& b, ISpatialReference* reference);

}  // namespace ZEPH::operators
