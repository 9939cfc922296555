// Other elements in the place of some, for lists that must stay as they are when memory runs out: make room in all of
// them first, then nothing fails.

#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <vector>

namespace ZEPH {

// Half as much again, so that lists which grow one by one are not moved at every step.
template <class T>
void MakeRoom(std::vector<T>& list, size_t count) {
    if (list.capacity() < count) list.reserve(std::max(count, list.capacity() + list.capacity() / 2));
}

template <class T>
void Splice(std::vector<T>& list, size_t first, size_t removed, std::vector<T> inserted) {
    const auto both = static_cast<std::ptrdiff_t>(std::min(removed, inserted.size()));
    const auto at = std::move(inserted.begin(), inserted.begin() + both, list.begin() + static_cast<std::ptrdiff_t>(first));
    if (removed > inserted.size()) list.erase(at, at + static_cast<std::ptrdiff_t>(removed) - both);
    else list.insert(at, std::move_iterator(inserted.begin() + both), std::move_iterator(inserted.end()));
}

}  // namespace ZEPH
