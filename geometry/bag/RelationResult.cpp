/*
 * Keeps a list of pairs and does set arithmetic between it and the pairs of another result. The
 * set algorithms walk two lists side by side, so CombineWith first brings both into the order that
 * byLeft_ names, then replaces the list with what they produce. PutPair and SetPairs leave byLeft_
 * alone even if they disturb the order, which is why Sort looks at the pairs themselves.
 */
#include "geometry/bag/RelationResult.h"

#include <algorithm>
#include <iterator>

#include "platform/com/Give.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kRelationResultClass = RowOf<RelationResult>();

// Ties are broken by the other side, so only wholly equal pairs count as equivalent. Comparing
// left alone would make the set algorithms match (1, 2) with (1, 3).
static bool ByLeft(const RelationPair& a, const RelationPair& b) {
    return a.left != b.left ? a.left < b.left : a.right < b.right;
}
static bool ByRight(const RelationPair& a, const RelationPair& b) {
    return a.right != b.right ? a.right < b.right : a.left < b.left;
}

HRESULT RelationResult::GetCount(int32_t* count) { return Give(count, static_cast<int32_t>(pairs_.size())); }

HRESULT RelationResult::GetPair(int32_t index, int32_t* left, int32_t* right) {
    if (!left || !right) return E_POINTER;
    if (index < 0 || static_cast<size_t>(index) >= pairs_.size()) return Report<IRelationResult>(kBadIndexArgument);
    *left = pairs_[static_cast<size_t>(index)].left;
    *right = pairs_[static_cast<size_t>(index)].right;
    return S_OK;
}

HRESULT RelationResult::PutPair(int32_t index, int32_t left, int32_t right) {
    if (index < 0 || static_cast<size_t>(index) >= pairs_.size()) return Report<IRelationResult>(kBadIndexArgument);
    pairs_[static_cast<size_t>(index)] = {left, right};
    return S_OK;
}

HRESULT RelationResult::SetPairs(int32_t count, const RelationPair* pairs) {
    if (count < 0) return E_INVALIDARG;
    if (!pairs && count > 0) return E_POINTER;
    return AtBoundary([&] {
        // The new list is complete before it replaces the old one, so a failed allocation leaves
        // the result as it was.
        pairs_ = std::vector<RelationPair>(pairs, pairs + count);
        return S_OK;
    });
}

// Orders

void RelationResult::Sort(bool byLeft) {
    byLeft_ = byLeft;
    const auto order = byLeft ? ByLeft : ByRight;
    if (!std::ranges::is_sorted(pairs_, order)) std::ranges::sort(pairs_, order);
}

HRESULT RelationResult::SortByRight() {
    Sort(false);
    return S_OK;
}

HRESULT RelationResult::SortByLeft() {
    Sort(true);
    return S_OK;
}

HRESULT RelationResult::Flip() {
    for (RelationPair& pair : pairs_) std::swap(pair.left, pair.right);
    // Pairs ordered by left are now ordered by right, with no sorting: (1, 5), (2, 3) become (5,
    // 1), (3, 2).
    byLeft_ = !byLeft_;
    return S_OK;
}

// Sets. A pair that stands twice in one result has two partners in the other, or one of the two stays alone.

std::vector<RelationPair> PairsOf(IRelationResult& result) {
    int32_t count = 0;
    Check(result.GetCount(&count));
    // A negative count yields an empty list.
    std::vector<RelationPair> pairs(static_cast<size_t>(std::max(count, 0)));
    for (int32_t i = 0; i < count; ++i) {
        RelationPair& pair = pairs[static_cast<size_t>(i)];
        Check(result.GetPair(i, &pair.left, &pair.right));
    }
    return pairs;
}

template <class Combine>
HRESULT RelationResult::CombineWith(IRelationResult* other, Combine&& combine) {
    if (!other) return E_POINTER;
    return AtBoundary([&] {
        // Sorting this copy leaves the other result's order alone, and lets a result be combined
        // with itself. The output needs its own list because the algorithms may not write over
        // their input.
        std::vector<RelationPair> theirs = PairsOf(*other), combined;
        const auto order = byLeft_ ? ByLeft : ByRight;
        std::ranges::sort(theirs, order);
        Sort(byLeft_);
        combine(pairs_, theirs, std::back_inserter(combined), order);
        pairs_ = std::move(combined);
        return S_OK;
    });
}

// With a pair three times here and once in the other, Subtract leaves two, Intersect one and Union
// three.
HRESULT RelationResult::Subtract(IRelationResult* other) { return CombineWith(other, std::ranges::set_difference); }
HRESULT RelationResult::Intersect(IRelationResult* other) { return CombineWith(other, std::ranges::set_intersection); }
HRESULT RelationResult::Union(IRelationResult* other) {
    // The result takes over the other's order.
    if (auto* const own = Own<RelationResult>(other)) Sort(own->byLeft_);
    return CombineWith(other, std::ranges::set_union);
}

}  // namespace ZEPH
