/*
 * Keeps the ordered list of members, and with it the rules that the rest of the bag relies on.
 * Methods that add from outside turn their arguments into a position and a list and end in Insert,
 * which checks the new members and fits them to the bag before the list changes. Extents and the
 * union are derived from the list, so changes to it must be followed by ForgetSummaries. Failures
 * inside are thrown as FailedCall and become HRESULTs at the public methods. Copying goes deep,
 * and Undo records the state that a failed change can return to.
 */
#include "geometry/bag/GeometryBag.h"

#include "geometry/base/ElementRange.h"
#include "geometry/base/MixedReferences.h"
#include "runtime/ClassTable.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

const ClassRow kGeometryBagClass = RowOf<GeometryBag>();

GeometryBag::GeometryBag(ISpatialReference* reference) : reference_(reference) {}
GeometryBag::~GeometryBag() = default;

// All of these are derived from the members. unionContent_ describes union_, so the two are reset
// together.
void GeometryBag::ForgetSummaries() {
    extent_.reset();
    boxes_.clear();
    union_ = nullptr;
    unionContent_ = UnionContent::None;
}

// Takes the member as it is, without the checks and adjustments of Insert. The caller answers for
// its not being null, not containing this bag, and already being in the right reference.
void GeometryBag::Adopt(ComPtr<IGeometry> member) {
    members_.push_back(std::move(member));
    ForgetSummaries();
}

// Whether the object is the bag itself, or lies in it at any depth: a bag in itself would have no end.
static bool Reaches(IUnknown* from, IUnknown* target) {
    // Compares IUnknown pointers, the only ones that identify a COM object, so the target must be
    // passed as its IUnknown too. What is not a bag of this class ends the descent.
    if (Query<IUnknown>(from).Get() == target) return true;
    const auto* const bag = Own<GeometryBag>(from);
    return bag && std::ranges::any_of(bag->All(), [&](const auto& member) { return Reaches(member.Get(), target); });
}

bool GeometryBag::Holds(IUnknown* object) const {
    // The cast names one base, because several of them lead to IUnknown; the query then gives the
    // pointer that stands for the object's identity.
    const auto self = Query<IUnknown>(static_cast<IGeometryBag*>(const_cast<GeometryBag*>(this)));
    return Own<GeometryBag>(object) && Reaches(object, self.Get());
}

// New members come into the bag's spatial reference if it has one, or none does. They share its permission to build indexes.
void GeometryBag::Insert(size_t position, Members added) {
    // All new members are checked before any is changed. A geometry that is already in the bag is
    // not refused; only one that holds the bag is.
    for (const ComPtr<IGeometry>& member : added) {
        if (!member) throw FailedCall{E_POINTER};
        if (Holds(member.Get())) throw FailedCall{E_INVALIDARG};
    }
    const size_t count = members_.size() + added.size();
    // Room is made before the new members are touched, so running out of memory leaves them as
    // they were. Doubling keeps repeated adding cheap: a full bag of capacity 8 that gets one more
    // member reserves 16, not 9.
    if (count > members_.capacity()) members_.reserve(std::max(count, 2 * members_.capacity()));
    // Works on the list itself, so what is inserted below are the entries as this call leaves
    // them.
    if (reference_) BringOrCopyInto(reference_.Get(), added);
    for (const ComPtr<IGeometry>& member : added) {
        if (const auto index = Query<ISpatialIndex>(member)) index->PutAllowIndexing(ToVariantBool(allowsIndexing_));
    }
    members_.insert(members_.begin() + static_cast<ptrdiff_t>(position), std::make_move_iterator(added.begin()),
                    std::make_move_iterator(added.end()));
    ForgetSummaries();
}

// For members that nobody else holds.
void GeometryBag::Become(Members members, ComPtr<ISpatialReference> reference, bool allowsIndexing) {
    // The new reference and permission must be in place before Insert runs, since it fits the
    // members to them. The old state is set aside to be put back.
    Members oldMembers = std::exchange(members_, {});
    ComPtr<ISpatialReference> oldReference = std::exchange(reference_, std::move(reference));
    const bool allowedIndexing = std::exchange(allowsIndexing_, allowsIndexing);
    try {
        Insert(0, std::move(members));
    } catch (...) {
        // Insert drops the summaries only once it has succeeded, so after a failure those still
        // kept match the members restored here.
        members_ = std::move(oldMembers);
        reference_ = std::move(oldReference);
        allowsIndexing_ = allowedIndexing;
        throw;
    }
}

// IGeometryCollection

template <class Work>
static HRESULT WithIndexes(const ClassInfo& info, Work&& work) {
    return AtBoundary([&]() -> HRESULT {
        try {
            work();
            return S_OK;
        } catch (const FailedCall& call) {
            if (call.result == GEOMETRY_E_INDEX) return PostError(info, IGeometryCollection::Id, kIndexOutOfRange);
            if (call.result == DISP_E_BADPARAMCOUNT) return PostError(info, IGeometryCollection::Id, kBeforeAndAfter);
            throw;
        }
    });
}

HRESULT GeometryBag::GetGeometry(int32_t index, IGeometry** geometry) {
    if (!geometry) return E_POINTER;
    *geometry = nullptr;
    // Hands out the member itself with a counted reference, not a copy, so changes made through it
    // are changes to the bag's member.
    return WithIndexes(kClass,
                       [&] { *geometry = ComPtr<IGeometry>(members_[IndexOf(index, members_.size())]).Detach(); });
}

HRESULT GeometryBag::QueryGeometries(int32_t index, int32_t count, IGeometry** geometries) {
    if (!geometries) return E_POINTER;
    return WithIndexes(kClass, [&] {
        // The range is settled before the first write, so a bad one leaves the caller's array
        // alone. Each pointer written carries a reference that the caller must release.
        const auto [first, size] = RangeToRead(index, count, members_.size());
        for (size_t i = 0; i < size; ++i) geometries[i] = ComPtr<IGeometry>(members_[first + i]).Detach();
    });
}

HRESULT GeometryBag::AddGeometry(IGeometry* geometry, const VARIANT* before, const VARIANT* after) {
    if (!geometry) return E_POINTER;
    return WithIndexes(kClass, [&] {
        const size_t position = PositionToAdd(before, after, members_.size());
        Insert(position, {ComPtr<IGeometry>(geometry)});
    });
}

HRESULT GeometryBag::AddGeometries(int32_t count, IGeometry* const* geometries) {
    return InsertGeometries(-1, count, geometries);
}

HRESULT GeometryBag::InsertGeometries(int32_t index, int32_t count, IGeometry* const* geometries) {
    // A null array is fine as long as nothing is to be read from it. A negative count is refused
    // before it can enter the pointer arithmetic below.
    if (!geometries && count != 0) return E_POINTER;
    if (count < 0) return E_INVALIDARG;
    return WithIndexes(kClass, [&] {
        const size_t position = RangeToReplace(index, 0, members_.size()).first;
        Insert(position, Members(geometries, geometries + count));
    });
}

GeometryBag::Members GeometryBag::MembersOf(IGeometryCollection& source) {
    int32_t count = 0;
    Check(source.GeometryCount(&count));
    // A negative count would turn into a huge size when converted, so it is read as 0.
    Members members(static_cast<size_t>(std::max(count, 0)));
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry>& member = members[static_cast<size_t>(i)];
        Check(source.GetGeometry(i, member.Receive()));
        if (!member) throw FailedCall{E_POINTER};  // collections of callers may have gaps
    }
    return members;
}

HRESULT GeometryBag::AddGeometryCollection(IGeometryCollection* geometries) {
    return InsertGeometryCollection(-1, geometries);
}

HRESULT GeometryBag::InsertGeometryCollection(int32_t index, IGeometryCollection* geometries) {
    if (!geometries) return E_POINTER;
    return WithIndexes(kClass, [&] {
        const size_t position = RangeToReplace(index, 0, members_.size()).first;
        // The source is read completely before anything is inserted, so it may be this bag itself.
        Insert(position, MembersOf(*geometries));
    });
}

HRESULT GeometryBag::SetGeometries(int32_t count, IGeometry* const* geometries) {
    if (!geometries && count != 0) return E_POINTER;
    if (count < 0) return E_INVALIDARG;
    return WithIndexes(kClass, [&] {
        const size_t old = members_.size();
        // The new members go in behind the old, which are erased only after that has worked. With
        // three old and two new ones the list grows to five and then loses its first three; if
        // Insert throws, the old three remain.
        Insert(old, Members(geometries, geometries + count));
        members_.erase(members_.begin(), members_.begin() + static_cast<ptrdiff_t>(old));
    });
}

HRESULT GeometryBag::SetGeometryCollection(IGeometryCollection* geometries) {
    if (!geometries) return E_POINTER;
    return WithIndexes(kClass, [&] {
        const size_t old = members_.size();
        // Replaces in the same order as SetGeometries. Since the source is read first, a bag can
        // also be set from itself.
        Insert(old, MembersOf(*geometries));
        members_.erase(members_.begin(), members_.begin() + static_cast<ptrdiff_t>(old));
    });
}

HRESULT GeometryBag::RemoveGeometries(int32_t index, int32_t count) {
    // Removing nothing succeeds without a look at the index.
    if (count == 0) return S_OK;
    return WithIndexes(kClass, [&] {
        // A count of -1 means up to the end: from index 2 in a bag of five, that is three members.
        const int64_t from = PositionToRead(index, members_.size()),
                      wanted = count == -1 ? static_cast<int64_t>(members_.size()) - from : count;
        const auto [first, size] = RangeOf(from, wanted, members_.size());
        const auto start = members_.begin() + static_cast<ptrdiff_t>(first);
        members_.erase(start, start + static_cast<ptrdiff_t>(size));
        ForgetSummaries();
    });
}

HRESULT GeometryBag::GeometriesChanged() {
    return ChangeEach<IGeometryCollection>([](IGeometryCollection& member) { return member.GeometriesChanged(); });
}

// IEnumGeometry

HRESULT GeometryBag::Next(IGeometry** geometry) {
    if (!geometry) return E_POINTER;
    *geometry = next_ < members_.size() ? ComPtr<IGeometry>(members_[next_++]).Detach() : nullptr;
    return *geometry ? S_OK : S_FALSE;
}

HRESULT GeometryBag::Reset() {
    next_ = 0;
    return S_OK;
}

// IClone

static ComPtr<IGeometry> CopyOf(IGeometry& geometry) {
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&geometry)->Clone(copy.Receive()));
    return RequiredInterface<IGeometry>(copy);
}

// Takes down the present state and returns a function that puts it back. It covers the members'
// contents, the list and the reference, but not the permission to index. It holds a bare pointer
// to this bag, so it must not outlive it.
std::function<void()> GeometryBag::Undo() {
    std::vector<std::function<void()>> ofMembers;
    for (const ComPtr<IGeometry>& member : members_) {
        // A nested bag restores its own list and members in place. The copied list below keeps it
        // alive until then.
        if (auto* const bag = Own<GeometryBag>(member)) {
            ofMembers.push_back(bag->Undo());
        } else if (const auto changed = Query<IClone>(member)) {
            // The copy is taken now and later assigned back into the same object, so others who
            // hold the member see the old shape again.
            ofMembers.push_back(
                [changed, before = Query<IClone>(CopyOf(*member))] { Check(changed->Assign(before.Get())); });
        }
    }
    return [this, ofMembers, members = members_, reference = reference_] {
        for (const auto& undo : ofMembers) undo();
        members_ = members;
        reference_ = reference;
        ForgetSummaries();
    };
}

HRESULT GeometryBag::Clone(IClone** copy) {
    return GiveMade(copy, [&]() -> ComPtr<IClone> {
        auto made = Create<GeometryBag>(reference_.Get());
        made->allowsIndexing_ = allowsIndexing_;
        // The copies go in directly: they come from members that already passed Insert's checks,
        // and no one else holds them.
        for (const ComPtr<IGeometry>& member : members_) made->members_.push_back(CopyOf(*member));
        return made;
    });
}

HRESULT GeometryBag::Assign(IClone* source) {
    if (!source) return E_POINTER;
    if (source == static_cast<IClone*>(this)) return S_OK;
    return AtBoundary([&] {
        const auto collection = Query<IGeometryCollection>(source);
        if (!collection) return E_POINTER;
        Members copies = MembersOf(*collection);
        // The list first holds the source's own members. Copying each one leaves the two bags
        // sharing none, as Become requires.
        for (ComPtr<IGeometry>& member : copies) member = CopyOf(*member);
        // Stays FALSE when the source has no ISpatialIndex to ask.
        VARIANT_BOOL allows = VARIANT_FALSE;
        if (const auto index = Query<ISpatialIndex>(source)) index->GetAllowIndexing(&allows);
        const auto reference = SpatialReferenceOf(*RequiredInterface<IGeometry>(source));
        Become(std::move(copies), reference, allows != VARIANT_FALSE);
        return S_OK;
    });
}

HRESULT GeometryBag::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    // The answer may be left out by passing null. It is set to FALSE first, so the early exits
    // below need only return S_FALSE.
    if (equal) *equal = VARIANT_FALSE;
    if (!other) return S_FALSE;
    return AtBoundary([&]() -> HRESULT {
        if (Query<IUnknown>(other).Get() == Query<IUnknown>(This()).Get()) return AnswerOptional(equal, true);
        const auto collection = Query<IGeometryCollection>(other);
        if (!Query<IGeometryBag>(other) || !collection) return S_FALSE;
        const Members theirs = MembersOf(*collection);
        if (theirs.size() != members_.size()) return S_FALSE;
        // Members are compared place by place, so the same geometries in another order make a
        // different bag.
        for (size_t i = 0; i < theirs.size(); ++i) {
            const auto mine = Query<IClone>(members_[i]), their = Query<IClone>(theirs[i]);
            VARIANT_BOOL same = VARIANT_FALSE;
            // If either member cannot be asked for IClone, same stays FALSE and the bags count as
            // different.
            if (mine && their) Check(mine->IsEqual(their.Get(), &same));
            if (same == VARIANT_FALSE) return S_FALSE;
        }
        const auto reference = SpatialReferenceOf(*RequiredInterface<IGeometry>(other));
        return AnswerOptional(equal, SpatialReferencesEqual(reference_.Get(), reference.Get(), kVerticalSystem));
    });
}

HRESULT GeometryBag::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    return other ? Answer(identical, other == static_cast<IClone*>(this)) : E_POINTER;
}

// IGeometryMemoryEstimatorImpl

HRESULT GeometryBag::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    if (!bytes) return E_POINTER;
    uint64_t total = kBytesAlone;
    const auto add = [&](IGeometryMemoryEstimatorImpl& estimator, VARIANT_BOOL without) {
        uint64_t one = 0;
        const HRESULT result = estimator.EstimateMemory(without, 0, &one);
        total += one;
        return result;
    };
    const auto reference = withoutSpatialReference ? nullptr : Query<IGeometryMemoryEstimatorImpl>(reference_);
    // The reference is counted once for the bag, and the members are asked to leave theirs out. A
    // failure here is not returned; only the result of asking the members is.
    if (reference) add(*reference, VARIANT_FALSE);
    const HRESULT result =
        ForEach<IGeometryMemoryEstimatorImpl>([&](auto& estimator) { return add(estimator, VARIANT_TRUE); });
    *bytes = total;
    return result;
}

}  // namespace ZEPH
