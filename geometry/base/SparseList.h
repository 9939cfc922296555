// Entries for some places of a list, mostly few, in their order. An Entry has the `index` of its place.

#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <span>
#include <vector>

#include "geometry/base/Splice.h"

namespace ZEPH {

template <class Entry>
class SparseList {
public:
    bool IsEmpty() const { return entries_.empty(); }
    std::span<Entry> All() { return entries_; }
    std::span<const Entry> All() const { return entries_; }

    std::span<Entry> Within(size_t first, size_t end) {
        const auto from = std::ranges::lower_bound(entries_, first, {}, &Entry::index);
        return {from, std::ranges::lower_bound(from, entries_.end(), end, {}, &Entry::index)};
    }
    Entry* Find(size_t index) {
        if (entries_.empty()) return nullptr;
        const std::span<Entry> found = Within(index, index + 1);
        return found.empty() ? nullptr : &found[0];
    }

    const Entry* Find(size_t index) const { return const_cast<SparseList*>(this)->Find(index); }

    // Once there is room, to add an entry cannot fail.
    void MakeRoomFor(size_t more) { MakeRoom(entries_, entries_.size() + more); }
    Entry& Add(Entry entry) {
        const auto place = std::ranges::upper_bound(entries_, entry.index, {}, &Entry::index);
        return *entries_.insert(place, std::move(entry));
    }

    // Follows the list, where other elements have taken the place of some.
    void Replace(size_t first, size_t removed, size_t inserted) {
        if (entries_.empty()) return;
        const std::span<Entry> gone = Within(first, first + removed);
        const auto from = entries_.begin() + (gone.data() - entries_.data());
        for (auto later = entries_.erase(from, from + static_cast<std::ptrdiff_t>(gone.size()));
             later != entries_.end(); ++later) {
            later->index += inserted - removed;
        }
    }
    // The first place has become the last one.
    void Reverse(size_t lastIndex) {
        std::ranges::reverse(entries_);
        for (Entry& entry : entries_) entry.index = lastIndex - entry.index;
    }
    template <class Condition>
    void EraseIf(Condition&& condition) {
        std::erase_if(entries_, condition);
    }
    void Clear() { Release(entries_); }

    // For entries that are worth no more once others have let go of something, without telling. To look for them each time
    // that the list has doubled keeps them few, and costs next to nothing.
    bool IsDueForSweep() const { return entries_.size() >= 16 && std::has_single_bit(entries_.size()); }

    size_t BytesInUse() const { return entries_.capacity() * sizeof(Entry); }

private:
    std::vector<Entry> entries_;
};

}  // namespace ZEPH
