// Sets that are joined two at a time, by union-find.

#pragma once

#include <cstdint>
#include <numeric>
#include <vector>

namespace ZEPH {

class UnionFind {
public:
    UnionFind() = default;
    explicit UnionFind(size_t elements) { Reset(elements); }

    // Each element is a set by itself.
    void Reset(size_t elements) {
        next_.resize(elements);
        std::iota(next_.begin(), next_.end(), 0);
    }

    // The joined set goes by the element that the other's has gone by.
    void Join(uint32_t element, uint32_t other) { next_[Of(element)] = Of(other); }

    // The one element that stands for its set.
    uint32_t Of(uint32_t element) {
        while (next_[element] != element) element = next_[element] = next_[next_[element]];
        return element;
    }

private:
    std::vector<uint32_t> next_;  // by element: another one of the same set, or itself
};

}  // namespace ZEPH
