// What a bag is to another geometry: most questions are true when they are true of any member.

#include "geometry/bag/BagRelations.h"

#include "geometry/bag/GeometryBag.h"
#include "geometry/bag/RelationResult.h"
#include "geometry/base/OperatorBodies.h"
#include "math/base/Envelopes.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

// IRelationalOperator. Where indexing is allowed, members that lie far from the other geometry are not asked.

// While each member of a bag asks another bag, that one's members stay as they are, and it may keep their extents.
class GeometryBag::TurnsOfQuestion {
public:
    // Only the outermost scope takes hold of the asked bag. A nested one finds the flag already
    // set, keeps null, and so its destructor leaves the flag to the scope that set it.
    explicit TurnsOfQuestion(GeometryBag* asked) : asked_(asked && !asked->isAskedInTurn_ ? asked : nullptr) {
        if (asked_) asked_->isAskedInTurn_ = true;
    }
    ~TurnsOfQuestion() {
        if (!asked_) return;
        asked_->isAskedInTurn_ = false;
        // Without permission to index, the boxes hold only while the questions last; members may
        // change afterwards without the bag being told. With permission they stay for the next
        // question.
        if (!asked_->allowsIndexing_) asked_->boxes_.clear();
    }
    // A copy would clear the flag when it ends, while the first scope still relies on it.
    TurnsOfQuestion(const TurnsOfQuestion&) = delete;

private:
    GeometryBag* const asked_;
};

// Asks the members in turn until one settles the question. Any looks for a first TRUE, All for a
// first FALSE. When indexing is allowed or the bag is being asked in turn, members whose boxes lie
// apart from the other geometry are skipped.
template <class Test>
HRESULT GeometryBag::TestMembers(Quantifier quantifier, IGeometry* other, VARIANT_BOOL* result, Test&& test) {
    if (!other || !result) return E_POINTER;
    // The answer that leaves the question open is also the result when no member objects. So a bag
    // without members is disjoint from everything and touches nothing.
    const VARIANT_BOOL goesOn = ToVariantBool(quantifier == Quantifier::All);
    *result = goesOn;
    return AtBoundary([&]() -> HRESULT {
        // Has to live until the loop is over, so that the boxes the other bag builds at the first
        // member's turn serve the later turns. For a geometry that is no bag of this kind it does
        // nothing.
        const TurnsOfQuestion turns(Own<GeometryBag>(other));
        WKSEnvelope reach = kEmptyEnvelope;
        // With a single member, a box would save nothing over asking it directly.
        if ((allowsIndexing_ || isAskedInTurn_) && members_.size() > 1) {
            // Only the number of boxes tells whether they are current. Replacing a member by
            // another leaves that number the same, so whoever changes members must clear boxes_,
            // as ForgetSummaries does.
            if (boxes_.size() != members_.size()) {
                boxes_.clear();
                for (const ComPtr<IGeometry>& member : members_) boxes_.push_back(ExtentOf(member.Get()));
                const auto isAsFirst = [first = members_[0].Get()](const ComPtr<IGeometry>& member) {
                    return SpatialReferencesMatch(first, member.Get());
                };
                // Found together with the boxes and valid exactly as long as they are.
                sharesReference_ = std::ranges::all_of(members_, isAsFirst);
            }
            // A member in another reference than the geometry refuses to answer, wherever it lies.
            if (sharesReference_ && SpatialReferencesMatch(members_[0].Get(), other)) {
                const ToleranceScope tolerances(This(), other);
                // Geometries a little apart can still meet within the tolerance, so the box is
                // widened before anything is ruled out. With a tolerance of 0.001, a box ending at
                // x = 10 reaches to 10.002, and a member starting at 10.0015 is still asked.
                reach = Expanded(ExtentOf(other), 2 * tolerances.XYInForceOr(0));
            }
        }
        for (size_t i = 0; i < members_.size(); ++i) {
            // An empty reach means that nothing may be ruled out, and boxes_ is then not read.
            // Skipping a member counts as the open answer: what lies far away is disjoint, and
            // neither touches, contains, crosses nor overlaps.
            if (!ZEPH::IsEmpty(reach) && ZEPH::Disjoint(boxes_[i], reach)) continue;
            if (IsEmptyGeometry(*members_[i])) continue;  // by itself it lies within everything
            VARIANT_BOOL one = VARIANT_FALSE;
            Check(test(members_[i].Get(), &one));
            // One differing answer settles it for the whole bag, so the remaining members are not
            // asked.
            if (one != goesOn) {
                *result = one;
                break;
            }
        }
        // S_FALSE is a success code in COM: callers who look only at the HRESULT can still read
        // the answer from it.
        return *result ? S_OK : S_FALSE;
    });
}

HRESULT GeometryBag::Touches(IGeometry* other, VARIANT_BOOL* result) {
    return TestMembers(Quantifier::Any, other, result,
                       [&](IGeometry* member, VARIANT_BOOL* one) { return operators::Touches(member, other, one); });
}
HRESULT GeometryBag::Contains(IGeometry* other, VARIANT_BOOL* result) {
    // One member must contain the other geometry by itself. Two squares side by side do not
    // contain a line that runs through both, even though together they cover it.
    return TestMembers(Quantifier::Any, other, result, [&](IGeometry* member, VARIANT_BOOL* one) {
        return operators::Contains(member, other, ContainsMode::Interior, one);
    });
}
HRESULT GeometryBag::Within(IGeometry* other, VARIANT_BOOL* result) {
    return TestMembers(Quantifier::Any, other, result, [&](IGeometry* member, VARIANT_BOOL* one) {
        // Within is asked as Contains with the two sides exchanged. One member that lies within is
        // enough; the others may lie outside.
        return operators::Contains(other, member, ContainsMode::Interior, one);
    });
}
HRESULT GeometryBag::Disjoint(IGeometry* other, VARIANT_BOOL* result) {
    // The one question here that needs all members: if nine of ten lie apart and one does not, the
    // answer is FALSE.
    return TestMembers(Quantifier::All, other, result, [&](IGeometry* member, VARIANT_BOOL* one) {
        return operators::Disjoint(member, other, operators::Space::Plane, one);
    });
}
HRESULT GeometryBag::Crosses(IGeometry* other, VARIANT_BOOL* result) {
    return TestMembers(Quantifier::Any, other, result,
                       [&](IGeometry* member, VARIANT_BOOL* one) { return operators::Crosses(member, other, one); });
}
HRESULT GeometryBag::Overlaps(IGeometry* other, VARIANT_BOOL* result) {
    return TestMembers(Quantifier::Any, other, result,
                       [&](IGeometry* member, VARIANT_BOOL* one) { return operators::Overlaps(member, other, one); });
}

// A relation may hold for what lies far apart, so every member is asked.
HRESULT GeometryBag::Relation(IGeometry* other, const char16_t* relation, VARIANT_BOOL* result) {
    if (!other || !relation || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    for (const ComPtr<IGeometry>& member : members_) {
        // Each member writes its answer straight into the result, and the loop ends at the first
        // TRUE. When it runs out, the result holds the last member's FALSE, or the one set above
        // if there were no members.
        const HRESULT asked = operators::Relation(member.Get(), other, relation, result);
        if (Failed(asked)) return asked;
        if (*result) return S_OK;
    }
    return S_FALSE;
}

// IRelationalOperatorNxM

HRESULT GeometryBag::Relate(IGeometryBag* other, GeometryRelation relation, IRelationResult** pairs, bool exchanged) {
    if (!other) return E_POINTER;
    return GiveMade(pairs, [&]() -> ComPtr<IRelationResult> {
        // Tested before the relation is, so with an empty bag on either side even an unsupported
        // relation gives an empty list of pairs.
        if (IsEmptyGeometry(*This()) || IsEmptyGeometry(*other)) return Create<RelationResult>();
        // Only the relations from Disjoint up to, but not including, Relation are worked out here.
        // One given as text goes through RelationNxM.
        if (relation < GeometryRelation::Disjoint || relation >= GeometryRelation::Relation)
            throw FailedCall{E_NOTIMPL};
        const Members theirs = MembersOf(*RequiredInterface<IGeometryCollection>(other));
        if (!exchanged) return Create<RelationResult>(operators::RelatedPairs(members_, theirs, relation));
        // With the lists exchanged, the pairs come as (theirs, mine) in the order of theirs. Flip
        // puts this bag back on the left, and sorting restores the order: (0,2), (1,0) become
        // (2,0), (0,1) and then (0,1), (2,0).
        auto result = Create<RelationResult>(operators::RelatedPairs(theirs, members_, relation));
        result->Flip();
        result->SortByLeft();
        return result;
    });
}

HRESULT GeometryBag::TouchesNxM(IGeometryBag* other, IRelationResult** pairs) {
    return Relate(other, GeometryRelation::Touch, pairs);
}
HRESULT GeometryBag::ContainsNxM(IGeometryBag* other, IRelationResult** pairs) {
    // That a member contains one of theirs is the same as theirs lying in it, so this is the In
    // relation with the lists exchanged.
    return Relate(other, GeometryRelation::In, pairs, true);
}
HRESULT GeometryBag::WithinNxM(IGeometryBag* other, IRelationResult** pairs) {
    return Relate(other, GeometryRelation::In, pairs);
}
HRESULT GeometryBag::DisjointNxM(IGeometryBag* other, IRelationResult** pairs) {
    return Relate(other, GeometryRelation::Disjoint, pairs);
}
HRESULT GeometryBag::IntersectsNxM(IGeometryBag* other, IRelationResult** pairs) {
    return Relate(other, GeometryRelation::Intersection, pairs);
}
HRESULT GeometryBag::CrossesNxM(IGeometryBag* other, IRelationResult** pairs) {
    return Relate(other, GeometryRelation::Cross, pairs);
}
HRESULT GeometryBag::OverlapsNxM(IGeometryBag* other, IRelationResult** pairs) {
    return Relate(other, GeometryRelation::Overlap, pairs);
}
HRESULT GeometryBag::RelateNxM(IGeometryBag* other, GeometryRelation relation, IRelationResult** pairs) {
    return Relate(other, relation, pairs);
}

HRESULT GeometryBag::RelationNxM(IGeometryBag* other, const char16_t* relation, IRelationResult** pairs) {
    if (!other || !relation) return E_POINTER;
    return GiveMade(pairs, [&]() -> ComPtr<IRelationResult> {
        // Unlike Relate, this has no early answer for empty bags; the text goes to the operator
        // with whatever members there are.
        const Members theirs = MembersOf(*RequiredInterface<IGeometryCollection>(other));
        return Create<RelationResult>(operators::RelatedPairs(members_, theirs, relation));
    });
}

// Keeps the members that occur on the chosen side of the pairs, and renumbers that side to match
// the shortened bag. The other side keeps its indexes.
HRESULT GeometryBag::KeepRelatedElements(IRelationResult* pairs, VARIANT_BOOL asLeft) {
    if (!pairs) return E_POINTER;
    return AtBoundary([&] {
        constexpr int32_t kDropped = -1;
        // Pointers to the two fields let the code below serve both sides without being written
        // twice.
        int32_t RelationPair::*const side = asLeft ? &RelationPair::left : &RelationPair::right;
        int32_t RelationPair::*const otherSide = asLeft ? &RelationPair::right : &RelationPair::left;
        std::vector<RelationPair> related = PairsOf(*pairs);
        // Starts with all members dropped; a 0 first marks a member as wanted and is then replaced
        // by its new index. For five members and pairs naming 1, 3 and 3, the list goes from -1,
        // 0, -1, 0, -1 to -1, 0, -1, 1, -1, and the pairs then name 0, 1 and 1.
        std::vector<int32_t> newIndexes(members_.size(), kDropped);
        for (const RelationPair& pair : related) {
            // Indexes come from the caller and are checked while bag and pairs are still
            // unchanged. The next step uses them to write into the list.
            if (pair.*side < 0 || static_cast<size_t>(pair.*side) >= members_.size()) {
                return Report<IRelationalOperatorNxM>(kBadIndexArgument);
            }
            newIndexes[static_cast<size_t>(pair.*side)] = 0;
        }
        Members kept;
        for (size_t i = 0; i < members_.size(); ++i) {
            if (newIndexes[i] == kDropped) continue;
            newIndexes[i] = static_cast<int32_t>(kept.size());
            kept.push_back(members_[i]);
        }
        for (RelationPair& pair : related) pair.*side = newIndexes[static_cast<size_t>(pair.*side)];
        // Ties on the chosen side are ordered by the other one, so the order of the pairs is fully
        // determined.
        std::ranges::sort(related, [&](const RelationPair& a, const RelationPair& b) {
            return a.*side != b.*side ? a.*side < b.*side : a.*otherSide < b.*otherSide;
        });
        asLeft ? pairs->SortByLeft() : pairs->SortByRight();
        // Check throws if the pairs are refused, and the members are replaced only afterwards, so
        // the bag does not shrink without them.
        Check(pairs->SetPairs(static_cast<int32_t>(related.size()), related.data()));
        members_ = std::move(kept);
        ForgetSummaries();
        return S_OK;
    });
}

// ISpatialIndex

HRESULT GeometryBag::PutAllowIndexing(VARIANT_BOOL allow) {
    // Insert hands the same permission to members added later, so bag and members agree. The boxes
    // go in either case, to be built again when a question next needs them.
    allowsIndexing_ = allow != VARIANT_FALSE;
    boxes_.clear();
    return ForEach<ISpatialIndex>([&](ISpatialIndex& member) { return member.PutAllowIndexing(allow); });
}

HRESULT GeometryBag::Invalidate() {
    // Drops the boxes but keeps the extent and the union; RefreshEnvelopeCache is the one that
    // drops the extent as well.
    boxes_.clear();
    return ForEach<ISpatialIndex>([](ISpatialIndex& member) { return member.Invalidate(); });
}

// IInternalGeometryMethods

HRESULT GeometryBag::QueryRasterHit(IGeometry* geometry, int32_t* hit) {
    constexpr int32_t kOutside = 0, kCannotTell = -1;
    if (!geometry || !hit) return E_POINTER;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This(), geometry);
        // Widened by twice the tolerance, as in TestMembers, so that a near miss within the
        // tolerance is not called outside.
        const WKSEnvelope reach = Expanded(ExtentOf(geometry), 2 * tolerances.XYInForceOr(0));
        return Give(hit, ZEPH::Disjoint(Extent(), reach) ? kOutside : kCannotTell);
    });
}

HRESULT GeometryBag::RefreshEnvelopeCache() {
    extent_.reset();
    boxes_.clear();
    return S_OK;
}

}  // namespace ZEPH
