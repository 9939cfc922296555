// Sorting where there is nearly always little to sort.

#pragma once

#include <algorithm>

namespace ZEPH::topology {

// Keeps the order of equal items.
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
