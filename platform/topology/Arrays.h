// Small helpers for arrays that are used again and again.

#pragma once

#include <algorithm>
#include <vector>

namespace ZEPH::topology {

// Clearing a vector, or assigning `{}`, would keep its memory.
template <class T>
void Release(std::vector<T>& items) {
    std::vector<T>().swap(items);
}

// `size` items whose old values do not matter. Growing a vector as it stands would copy them and double
// its room.
template <class T>
void SetSize(std::vector<T>& items, size_t size) {
    if (size > items.capacity()) {
        Release(items);
        items.reserve(size + size / 8);
    }
    items.resize(size);
}

// For what nearly always has little to sort. Equal items keep their order.
template <class Iterator, class Less>
void SortFew(Iterator first, Iterator last, Less&& less) {
    if (last - first > 16) return std::stable_sort(first, last, less);
    for (Iterator i = first; i != last; ++i) {
        auto item = *i;
        Iterator k = i;
        for (; k != first && less(item, *(k - 1)); --k) *k = *(k - 1);
        *k = item;
    }
}

}  // namespace ZEPH::topology
