/*
 * Keeps chosen datum transformations in a list that is searched by the pair of systems they lead
 * between. Set stores two entries, one for each direction, and a later choice for the same pair
 * takes the place of the earlier one. The entries hold the caller's own objects, so a search asks
 * each for its ends anew and follows changes made after Set. Next walks the list by a position
 * kept in the object, which Reset, RemoveAll and a copy into the set put back to the start.
 * Transformations with heights have a list and a position of their own.
 */
#include "spatialref/datum/GeoTransformationOperationSet.h"

#include <algorithm>

#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kGeoTransformationOperationSetClass = RowOf<GeoTransformationOperationSet>();

GeoTransformationOperationSet::GeoTransformationOperationSet() = default;
GeoTransformationOperationSet::~GeoTransformationOperationSet() = default;

// An unknown system equals nothing, not even another unknown one, so an entry without ends cannot
// be found by its pair.
static bool Same(const GeogCSHandle& a, const GeogCSHandle& b) { return a && b && Equal(*a, *b); }

// The ends are read from the transformation at each call, turned by the entry's direction. An
// entry set for 4230 to 4326 answers for 4258 to 4326 once its transformation was given those
// systems; setFor counts only while the transformation has no start.
DatumEnds GeoTransformationOperationSet::Entry::Serves() const {
    const DatumEnds ends = DatumEndsOf(*choice.transformation).Going(choice.direction);
    return ends.from ? ends : setFor;
}

GeoTransformationOperationSet::Entry GeoTransformationOperationSet::EntryOf(TransformDirection direction,
                                                                            IGeoTransformation& transformation) {
    // setFor is turned along with the direction: for a transformation from 4230 to 4326 the
    // Reverse entry is set for 4326 to 4230.
    return {{direction, &transformation}, DatumEndsOf(transformation).Going(direction)};
}

size_t GeoTransformationOperationSet::IndexOf(const DatumEnds& systems) const {
    // Changed transformations can make two entries serve the same pair. The first in the list then
    // wins, here and in whatever builds on it: Find, Put and Erase.
    const auto found = std::ranges::find_if(entries_, [&](const Entry& entry) {
        const DatumEnds served = entry.Serves();
        return Same(served.from, systems.from) && Same(served.to, systems.to);
    });
    return static_cast<size_t>(found - entries_.begin());
}

DirectedTransformation GeoTransformationOperationSet::Find(const DatumEnds& systems) const {
    const size_t index = IndexOf(systems);
    return index < entries_.size() ? entries_[index].choice : DirectedTransformation{};
}

// Both systems must be given, as they are dereferenced without a check. The first entry on the two
// datums wins, even if a later one names the very systems.
DirectedTransformation GeoTransformationOperationSet::FindBetweenDatums(const DatumEnds& systems) const {
    for (const Entry& entry : entries_) {
        const DatumEnds served = entry.Serves();
        if (!served.from || !served.to) continue;
        if (OnSameDatum(*served.from, *systems.from) && OnSameDatum(*served.to, *systems.to)) return entry.choice;
    }
    return {};
}

void GeoTransformationOperationSet::Put(const Entry& entry) {
    const size_t index = IndexOf(entry.Serves());
    // Overwriting keeps the place in the list, so neither the count nor the position of Next
    // shifts.
    if (index < entries_.size()) entries_[index] = entry;
    else entries_.push_back(entry);
}

HRESULT GeoTransformationOperationSet::Erase(const DatumEnds& systems) {
    const size_t index = IndexOf(systems);
    if (index == entries_.size()) return S_FALSE;
    entries_.erase(entries_.begin() + static_cast<ptrdiff_t>(index));
    return S_OK;
}

// IGeoTransformationOperationSet

HRESULT GeoTransformationOperationSet::Set(TransformDirection, IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        // The direction that the caller passes has no effect: either value leads to the same two
        // entries.
        const Entry there = EntryOf(TransformDirection::Forward, *transformation);
        const Entry back = EntryOf(TransformDirection::Reverse, *transformation);
        if (!there.setFor.from) return S_OK;    // what leads nowhere serves no pair
        entries_.reserve(entries_.size() + 2);  // both or none
        Put(there);
        Put(back);
        return S_OK;
    });
}

HRESULT GeoTransformationOperationSet::Get(ISpatialReference* from, ISpatialReference* to,
                                           TransformDirection* direction, IGeoTransformation** transformation) {
    if (!from || !to || !direction || !transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary([&] {
        // Finding nothing is no error: the answer is S_OK with a null transformation, and the
        // caller's direction stays as it was.
        DirectedTransformation found = Find(SystemsBelow(from, to));
        if (found.transformation) *direction = found.direction;
        *transformation = found.transformation.Detach();
        return S_OK;
    });
}

HRESULT GeoTransformationOperationSet::Contains(TransformDirection direction, IGeoTransformation* transformation,
                                                VARIANT_BOOL* contained) {
    return AtBoundary([&] {
        const auto isGiven = [&](const Entry& entry) {
            const auto& [ownDirection, own] = entry.choice;
            if (ownDirection != direction) return false;
            // The same object matches at once; another one matches if it is equal in content. Null
            // matches nothing, since Set lets no null in.
            return own.Get() == transformation || (transformation && AreEqual(transformation, own.Get()));
        };
        return AnswerOptional(contained, std::ranges::any_of(entries_, isGiven));
    });
}

HRESULT GeoTransformationOperationSet::Remove(TransformDirection direction, IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    // The pair of systems decides, not the transformation itself: given one from 4230 to 4326,
    // this takes out whichever choice serves that pair. The entry for the other direction stays.
    return AtBoundary([&] { return Erase(DatumEndsOf(*transformation).Going(direction)); });
}

HRESULT GeoTransformationOperationSet::RemoveByPair(ISpatialReference* from, ISpatialReference* to) {
    return AtBoundary([&] { return Erase(SystemsBelow(from, to)); });
}

HRESULT GeoTransformationOperationSet::Next(TransformDirection* direction, IGeoTransformation** transformation) {
    if (!direction || !transformation) return E_POINTER;
    *transformation = nullptr;
    // At the end the answer is S_FALSE with a null transformation, and it stays so until Reset or
    // until entries are added.
    if (next_ >= entries_.size()) return S_FALSE;
    const DirectedTransformation& next = entries_[next_++].choice;
    *direction = next.direction;
    *transformation = ComPtr(next.transformation).Detach();
    return S_OK;
}

HRESULT GeoTransformationOperationSet::Reset() {
    next_ = nextWithHeights_ = 0;
    return S_OK;
}

HRESULT GeoTransformationOperationSet::RemoveAll() {
    entries_.clear();
    heightEntries_.clear();
    return Reset();
}

// IGeoTransformationOperationSet2

// The target gets exactly these entries, beside those that it has: a direction that was removed here stays out.
HRESULT GeoTransformationOperationSet::CopyTo(IGeoTransformationOperationSet2* target) {
    if (!target) return E_POINTER;
    return AtBoundary([&] {
        if (auto* const own = Own<GeoTransformationOperationSet>(target)) {
            // Without this the loops below would write to the lists that they walk.
            if (own == this) return S_OK;
            own->entries_.reserve(own->entries_.size() + entries_.size());
            own->heightEntries_.reserve(own->heightEntries_.size() + heightEntries_.size());
            for (const Entry& entry : entries_) own->Put(entry);
            for (const HeightEntry& entry : heightEntries_) own->Put(entry);
            return own->Reset();
        }
        Check(target->Reset());
        for (const Entry& entry : entries_) {
            const auto& [direction, transformation] = entry.choice;
            Check(target->Set(direction, transformation.Get()));
            // Set on a foreign target is taken to serve both ways, as it does here. If only 4230
            // to 4326 is left in this set, the way back from 4326 to 4230 must be taken out of the
            // target again.
            const bool servesBothWays = IndexOf(entry.Serves().Going(TransformDirection::Reverse)) < entries_.size();
            if (!servesBothWays) Check(target->Remove(Opposite(direction), transformation.Get()));
        }
        for (const auto& [choice, from, to] : heightEntries_) {
            Check(target->SetHV(choice.direction, choice.transformation.Get()));
            // The same for heights: the pair is looked up turned round, and the number of entries
            // as the answer means that there is no way back.
            if (IndexOf(to, from) == heightEntries_.size()) {
                Check(target->RemoveHV(Opposite(choice.direction), choice.transformation.Get()));
            }
        }
        return S_OK;
    });
}

}  // namespace ZEPH
