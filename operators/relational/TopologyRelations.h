// Relations that the topology engine settles: all in which interiors and boundaries of lines and areas have a part.

#pragma once

#include <deque>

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

// Members without a point have no relations; the others keep their numbers. Throws FailedCall for members that are bags.
struct MemberList {
    explicit MemberList(const std::vector<ComPtr<IGeometry>>& members);

    std::vector<Operand*> operands;
    std::vector<int32_t> indexes;

private:
    std::deque<Operand> held_;
};

// Throws FailedCall unless there is one for all.
CommonReference ReferenceOf(const MemberList& a, const MemberList& b);

// Of all pairs that are not disjoint, by their positions among the operands.
std::vector<topology::RelatedPair> TopologyMatrices(std::span<Operand* const> a, std::span<Operand* const> b,
                                                    ISpatialReference* reference);

// Of two that are disjoint, from what each is by itself: its matrix with nothing at all.
topology::Matrix MatrixWithNothing(Operand& operand, ISpatialReference* reference);
topology::Matrix DisjointMatrix(const topology::Matrix& first, const topology::Matrix& second);

}  // namespace ZEPH::operators
