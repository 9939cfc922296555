/*
 * Remembers which transformation a program wants between two geographic systems, and in which
 * direction it is to run. Entries lie in a vector, at most one for each ordered pair: Set files a
 * transformation under both of its directions, and Put replaces the choice of a pair that is there
 * already. Lookups and removals all go through FindEntry, which compares systems by content. Next
 * walks the entries by the index next_, which Reset puts back to the start. CopyTo carries the
 * entries over to another set, including the absence of a direction that was removed.
 */
#include "transform/GeoTransformationOperationSet.h"

#include "runtime/ClassTable.h"
#include "spatialref/CoordinateSystem.h"

namespace ZEPH {

const ClassRow kGeoTransformationOperationSetClass = RowOf<GeoTransformationOperationSet>();

static GeogCSHandle SystemOf(ISpatialReference* reference) { return GeographicOf(SystemsOf(reference)); }

// A missing system equals nothing, not even another missing one, so a lookup with an empty handle
// finds no entry.
static bool Same(const GeogCSHandle& a, const GeogCSHandle& b) { return a && b && Equal(*a, *b); }

GeoTransformationOperationSet::Entry GeoTransformationOperationSet::EntryOf(TransformDirection direction,
                                                                            IGeoTransformation* transformation) {
    ComPtr<ISpatialReference> from, to;
    Check(transformation->GetSpatialReferences(from.Receive(), to.Receive()));
    // The entry names the systems as they are served, not as the transformation defines them. One
    // defined from A to B gives the pair B, A in reverse.
    if (direction == TransformDirection::Reverse) std::swap(from, to);
    return {SystemOf(from.Get()), SystemOf(to.Get()), {direction, transformation}};
}

GeoTransformationOperationSet::Entries::iterator GeoTransformationOperationSet::FindEntry(const GeogCSHandle& from,
                                                                                          const GeogCSHandle& to) {
    return std::ranges::find_if(entries_,
                                [&](const Entry& entry) { return Same(entry.from, from) && Same(entry.to, to); });
}

const DirectedTransformation* GeoTransformationOperationSet::Find(const GeogCSHandle& from,
                                                                  const GeogCSHandle& to) const {
    // The cast only borrows the search that is not const; nothing is changed. The pointer returned
    // leads into the vector, so it holds only until entries are added or removed.
    const auto found = const_cast<GeoTransformationOperationSet*>(this)->FindEntry(from, to);
    return found == entries_.end() ? nullptr : &found->choice;
}

void GeoTransformationOperationSet::Put(const Entry& entry) {
    const auto found = FindEntry(entry.from, entry.to);
    if (found == entries_.end()) {
        entries_.push_back(entry);
    } else {
        // Only the choice changes, so the entry keeps its place in the order that Next follows.
        found->choice = entry.choice;
    }
}

HRESULT GeoTransformationOperationSet::Erase(Entries::iterator entry) {
    if (entry == entries_.end()) return S_FALSE;
    entries_.erase(entry);
    return S_OK;
}

// IGeoTransformationOperationSet

HRESULT GeoTransformationOperationSet::Set(TransformDirection, IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        // The direction passed in plays no part, since both are stored: one from A to B is filed
        // as A to B forward and as B to A reverse. Both entries are made before the set is
        // touched, because reading the systems can fail.
        const Entry there = EntryOf(TransformDirection::Forward, transformation);
        const Entry back = EntryOf(TransformDirection::Reverse, transformation);
        if (!there.from || !there.to) return S_OK;    // an empty chain leads nowhere
        entries_.reserve(entries_.size() + 2);    // both or none
        Put(there);
        Put(back);
        return S_OK;
    });
}

HRESULT GeoTransformationOperationSet::Get(ISpatialReference* from, ISpatialReference* to,
                                           TransformDirection* direction, IGeoTransformation** transformation) {
    if (!from || !to || !direction || !transformation) return E_POINTER;
    *transformation = nullptr;
    // A pair without an entry is no failure: the result is S_OK with a null transformation and the
    // direction left as it was, so callers must test the pointer.
    return AtBoundary([&] {
        if (const auto* found = Find(SystemOf(from), SystemOf(to))) {
            *direction = found->direction;
            *transformation = ComPtr(found->transformation).Detach();
        }
        return S_OK;
    });
}

HRESULT GeoTransformationOperationSet::Contains(TransformDirection direction, IGeoTransformation* transformation,
                                                VARIANT_BOOL* contained) {
    return AtBoundary([&] {
        const auto other = Query<IClone>(transformation);
        // The same object counts, and so does another one that its IsEqual finds equal, but only
        // if the stored direction matches as well.
        return AnswerOptional(contained, std::ranges::any_of(entries_, [&](const Entry& entry) {
            const auto& [ownDirection, own] = entry.choice;
            return ownDirection == direction &&
                   (own.Get() == transformation || (other && other->IsEqual(Query<IClone>(own).Get(), nullptr) == S_OK));
        }));
    });
}

HRESULT GeoTransformationOperationSet::Remove(TransformDirection direction, IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        // Removal goes by the pair that is served in this direction, whichever transformation is
        // stored for it. The opposite direction stays.
        const Entry served = EntryOf(direction, transformation);
        return Erase(FindEntry(served.from, served.to));
    });
}

HRESULT GeoTransformationOperationSet::RemoveByPair(ISpatialReference* from, ISpatialReference* to) {
    return AtBoundary([&] { return Erase(FindEntry(SystemOf(from), SystemOf(to))); });
}

HRESULT GeoTransformationOperationSet::Next(TransformDirection* direction, IGeoTransformation** transformation) {
    if (!direction || !transformation) return E_POINTER;
    *transformation = nullptr;
    // At the end the index stays there, and further calls give S_FALSE until Reset.
    if (next_ >= entries_.size()) return S_FALSE;
    const DirectedTransformation& next = entries_[next_++].choice;
    *direction = next.direction;
    *transformation = ComPtr(next.transformation).Detach();
    return S_OK;
}

HRESULT GeoTransformationOperationSet::Reset() {
    next_ = 0;
    return S_OK;
}

HRESULT GeoTransformationOperationSet::RemoveAll() {
    entries_.clear();
    return S_OK;
}

// IGeoTransformationOperationSet2

// The target gets exactly these entries, beside those that it has: a direction that was removed here stays out.
HRESULT GeoTransformationOperationSet::CopyTo(IGeoTransformationOperationSet2* target) {
    if (!target) return E_POINTER;
    return AtBoundary([&] {
        if (auto* const own = Own<GeoTransformationOperationSet>(target)) {
            if (own == this) return S_OK;
            // Room for the case that no pair is shared; where one is, Put replaces the target's
            // choice and less is used.
            own->entries_.reserve(own->entries_.size() + entries_.size());
            for (const Entry& entry : entries_) own->Put(entry);
            return own->Reset();
        }
        Check(target->Reset());
        for (const Entry& entry : entries_) {
            const auto& [direction, transformation] = entry.choice;
            Check(target->Set(direction, transformation.Get()));
            // Set fills both directions, so one that is missing here has to be taken out again. If
            // only A to B forward is left, Set adds B to A too and Remove with Reverse deletes it.
            if (!Find(entry.to, entry.from)) Check(target->Remove(Opposite(direction), transformation.Get()));
        }
        return S_OK;
    });
}

}  // namespace ZEPH
