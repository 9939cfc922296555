// The half of GeoTransformationOperationSet that is about transformations with heights.

#include <algorithm>

#include "spatialref/datum/GeoTransformationOperationSet.h"
#include "spatialref/datum/HVCompositeDatumTransformation.h"

namespace ZEPH {

using projection::HeightSystem;

static bool AreSameHeights(const HeightSystem& a, const HeightSystem& b, bool inAnyUnit) {
    if (inAnyUnit && a.vertical && b.vertical) return SameSurface(*a.vertical, *b.vertical);
    return AreSame({nullptr, a.vertical}, {nullptr, b.vertical});
}

// A chain that says nothing of the geographic systems goes by the heights alone.
bool GeoTransformationOperationSet::HeightEntry::Serves(const HeightSystem& start, const HeightSystem& end,
                                                        bool inAnyUnit) const {
    const bool hasSystems = from.geographic && start.geographic;
    return AreSameHeights(from, start, inAnyUnit) && AreSameHeights(to, end, inAnyUnit) &&
           (!hasSystems || (AreSame({from.geographic, nullptr}, {start.geographic, nullptr}) &&
                            AreSame({to.geographic, nullptr}, {end.geographic, nullptr})));
}

GeoTransformationOperationSet::HeightEntry GeoTransformationOperationSet::EntryOf(
    TransformDirection direction, IHVCompositeDatumTransformation& transformation) {
    const HeightChain chain = ChainBehind(transformation);
    HeightEntry entry{{direction, &transformation}, chain.from.Definitions(), chain.to.Definitions()};
    if (!IsForward(direction)) std::swap(entry.from, entry.to);
    return entry;
}

size_t GeoTransformationOperationSet::IndexOf(const HeightSystem& from, const HeightSystem& to, bool inAnyUnit) const {
    const auto found = std::ranges::find_if(
        heightEntries_, [&](const HeightEntry& entry) { return entry.Serves(from, to, inAnyUnit); });
    return static_cast<size_t>(found - heightEntries_.begin());
}

// One that was chosen for heights in metres serves the same heights in feet, or as depths: projections convert them.
GeoTransformationOperationSet::HeightChoice GeoTransformationOperationSet::Find(const HeightSystem& from,
                                                                                const HeightSystem& to) const {
    size_t index = IndexOf(from, to);
    if (index == heightEntries_.size() && !AreSameHeights(from, to, true)) index = IndexOf(from, to, true);
    return index < heightEntries_.size() ? heightEntries_[index].choice : HeightChoice{};
}

void GeoTransformationOperationSet::Put(const HeightEntry& entry) {
    const size_t index = IndexOf(entry.from, entry.to);
    if (index < heightEntries_.size()) heightEntries_[index] = entry;
    else heightEntries_.push_back(entry);
}

HRESULT GeoTransformationOperationSet::Erase(const HeightSystem& from, const HeightSystem& to) {
    const size_t index = IndexOf(from, to);
    if (index == heightEntries_.size()) return S_FALSE;
    heightEntries_.erase(heightEntries_.begin() + static_cast<ptrdiff_t>(index));
    return S_OK;
}

HRESULT GeoTransformationOperationSet::SetHV(TransformDirection, IHVCompositeDatumTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        const HeightEntry there = EntryOf(TransformDirection::Forward, *transformation);
        const HeightEntry back = EntryOf(TransformDirection::Reverse, *transformation);
        if (!there.from.geographic && !there.from.vertical) return S_OK;  // what leads nowhere serves no pair
        heightEntries_.reserve(heightEntries_.size() + 2);                // both or none
        Put(there);
        Put(back);
        return S_OK;
    });
}

HRESULT GeoTransformationOperationSet::GetHV(ISpatialReference* from, ISpatialReference* to,
                                             TransformDirection* direction,
                                             IHVCompositeDatumTransformation** transformation) {
    if (!from || !to || !direction || !transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary([&] {
        HeightChoice found = Find(HeightSystemOf(from), HeightSystemOf(to));
        if (found.transformation) *direction = found.direction;
        *transformation = found.transformation.Detach();
        return S_OK;
    });
}

HRESULT GeoTransformationOperationSet::ContainsHV(TransformDirection direction,
                                                  IHVCompositeDatumTransformation* transformation,
                                                  VARIANT_BOOL* contained) {
    return AtBoundary([&] {
        const auto other = Query<IClone>(transformation);
        const auto isGiven = [&](const HeightEntry& entry) {
            const auto& [ownDirection, own] = entry.choice;
            if (ownDirection != direction) return false;
            VARIANT_BOOL equal = VARIANT_FALSE;
            if (own.Get() != transformation && other) other->IsEqual(Query<IClone>(own).Get(), &equal);
            return own.Get() == transformation || equal;
        };
        return AnswerOptional(contained, std::ranges::any_of(heightEntries_, isGiven));
    });
}

HRESULT GeoTransformationOperationSet::NextHV(TransformDirection* direction,
                                              IHVCompositeDatumTransformation** transformation) {
    if (!direction || !transformation) return E_POINTER;
    *transformation = nullptr;
    if (nextWithHeights_ >= heightEntries_.size()) return S_FALSE;
    const HeightChoice& next = heightEntries_[nextWithHeights_++].choice;
    *direction = next.direction;
    *transformation = ComPtr(next.transformation).Detach();
    return S_OK;
}

HRESULT GeoTransformationOperationSet::RemoveHV(TransformDirection direction,
                                                IHVCompositeDatumTransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        const HeightEntry entry = EntryOf(direction, *transformation);
        return Erase(entry.from, entry.to);
    });
}

HRESULT GeoTransformationOperationSet::RemoveHVByPair(ISpatialReference* from, ISpatialReference* to) {
    return AtBoundary([&] { return Erase(HeightSystemOf(from), HeightSystemOf(to)); });
}

}  // namespace ZEPH
