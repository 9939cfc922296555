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

void AskForLargePages(void* block, size_t bytes);

// Empties the vector and makes room for so many items and some more. A large job touches most of its memory just
// once or twice, and with small pages would spend half its time on getting them.
template <class T>
void MakeRoom(std::vector<T>& items, size_t size) {
    items.clear();
    if (size <= items.capacity()) return;
    Release(items);
    items.reserve(size + size / 8);
    AskForLargePages(items.data(), items.capacity() * sizeof(T));
}

// For arrays that had room for nearly all, and should not double for the rest.
template <class T>
inline void Append(std::vector<T>& items, const T& item) {
    if (items.size() == items.capacity()) [[unlikely]]
        items.reserve(items.size() + items.size() / 4 + 16);
    items.push_back(item);
}

// `size` items whose old values do not matter. Growing a vector as it stands would copy them and double its room.
template <class T>
void SetSize(std::vector<T>& items, size_t size) {
    if (size > items.capacity()) MakeRoom(items, size);
    items.resize(size);
}

template <class T>
void SetAll(std::vector<T>& items, size_t size, const T& value) {
    MakeRoom(items, size);
    items.assign(size, value);
}

template <class T>
void SortUnique(std::vector<T>& items) {
    std::ranges::sort(items);
    items.erase(std::unique(items.begin(), items.end()), items.end());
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
