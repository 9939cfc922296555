// A set of numbers from 0 up to a fixed size, one bit each.

#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace ZEPH {

class BitSet {
public:
    explicit BitSet(size_t size = 0) : size_(size), words_((size + 63) / 64) {}

    size_t Size() const { return size_; }

    // Numbers beyond the size are in no set.
    bool Has(size_t i) const { return i < size_ && (words_[i / 64] >> i % 64 & 1); }
    void Add(size_t i) { words_.at(i / 64) |= uint64_t{1} << i % 64; }
    void Remove(size_t i) { words_.at(i / 64) &= ~(uint64_t{1} << i % 64); }
    void Clear() { words_.assign(words_.size(), 0); }

    size_t Count() const {
        size_t count = 0;
        for (uint64_t word : words_) count += static_cast<size_t>(std::popcount(word));
        return count;
    }

    // Visits the members in ascending order.
    template <class Visit>
    void ForEach(Visit&& visit) const {
        for (size_t w = 0; w < words_.size(); ++w) {
            for (uint64_t word = words_[w]; word != 0; word &= word - 1) {
                visit(w * 64 + static_cast<size_t>(std::countr_zero(word)));
            }
        }
    }

private:
    size_t size_;
    std::vector<uint64_t> words_;
};

}  // namespace ZEPH
