// The pairs of members of two bags that stand in a relation.

#pragma once

#include <span>
#include <vector>

#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/Collections.h"

namespace ZEPH {

class RelationResult final : public Object<RelationResult, IRelationResult> {
public:
    static constexpr ClassInfo kClass{CLSID_RelationResult, u"RelationResult", u"\"zeph.RelationResult\"",
                                      u"\"geometry.hlp\""};

    RelationResult() = default;
    explicit RelationResult(std::vector<RelationPair> pairs) : pairs_(std::move(pairs)) {}

    HRESULT GetCount(int32_t* count) override;
    HRESULT GetPair(int32_t index, int32_t* left, int32_t* right) override;
    HRESULT PutPair(int32_t index, int32_t left, int32_t right) override;
    HRESULT SetPairs(int32_t count, const RelationPair* pairs) override;
    HRESULT SortByRight() override;
    HRESULT SortByLeft() override;
    HRESULT Flip() override;
    HRESULT Subtract(IRelationResult* other) override;
    HRESULT Intersect(IRelationResult* other) override;
    HRESULT Union(IRelationResult* other) override;

private:
    void Sort(bool byLeft);
    template <class Combine>
    HRESULT CombineWith(IRelationResult* other, Combine&& combine);

    std::vector<RelationPair> pairs_;
    bool byLeft_ = true;  // the order that it is taken to have; pairs that callers put may stand otherwise
};

// Of any implementation.
std::vector<RelationPair> PairsOf(IRelationResult& result);

}  // namespace ZEPH
