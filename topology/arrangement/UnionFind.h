// Faces that are joined two at a time, by union-find.

#pragma once

#include <cstdint>
#include <numeric>
#include <vector>

namespace ZEPH::topology {

class UnionFind {
public:
    // Each face is one by itself.
    void Reset(uint32_t faces) {
        next_.resize(faces);
        std::iota(next_.begin(), next_.end(), 0);
    }

    void Join(uint32_t face, uint32_t other) { next_[Of(face)] = Of(other); }

    // The one face that stands for its region.
    uint32_t Of(uint32_t face) {
        while (next_[face] != face) face = next_[face] = next_[next_[face]];
        return face;
    }

private:
    std::vector<uint32_t> next_;  // by face: another one of the same region, or itself
};

}  // namespace ZEPH::topology
