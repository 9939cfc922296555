// Other elements in the place of some, for lists that must stay as they are when memory runs out: make room in all of
// them first, then nothing fails.

#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <vector>

namespace ZEPH {

// At least twice as much as before, so that lists which grow one by one are seldom moved.
template <class T>
void MakeRoom(std::vector<T>& list, size_t count) {
    if (list.capacity() < count) list.reserve(std::max(count, 2 * list.capacity()));
}

// Unlike clearing, this gives the memory back.
template <class T>
void Release(std::vector<T>& list) {
    list = std::vector<T>();
}

template <class T>
void Splice(std::vector<T>& list, size_t first, size_t removed, std::vector<T> inserted) {
    const size_t both = std::min(removed, inserted.size());
    const auto rest = inserted.begin() + static_cast<std::ptrdiff_t>(both);
    const auto at = std::move(inserted.begin(), rest, list.begin() + static_cast<std::ptrdiff_t>(first));
    const auto gap = list.erase(at, at + static_cast<std::ptrdiff_t>(removed - both));
    list.insert(gap, std::move_iterator(rest), std::move_iterator(inserted.end()));
}

}  // namespace ZEPH
