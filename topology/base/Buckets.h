// Numbers sorted into numbered buckets, in two flat arrays that keep their memory from one filling to the next.

#pragma once

#include <cstdint>
#include <new>
#include <numeric>
#include <span>

#include "topology/base/Arrays.h"

namespace ZEPH::topology {

class Buckets {
public:
    // `forEach(put)` calls put(bucket, item) for all items. It runs twice, to count and to place them; within a
    // bucket they keep their order.
    template <class ForEach>
    void Fill(size_t buckets, ForEach&& forEach) {
        Count(buckets, forEach);
        Place(forEach);
    }

    // The two steps of filling, for whoever wants to know in between how many pairs share a bucket.
    template <class ForEach>
    void Count(size_t buckets, ForEach&& forEach) {
        SetAll(starts_, buckets + 2, 0u);
        forEach([&](size_t bucket, uint32_t) { ++starts_[bucket + 2]; });
    }

    size_t Counted() const { return std::reduce(starts_.begin(), starts_.end(), size_t{0}); }
    double Pairs() const {
        double pairs = 0;
        for (double count : starts_) pairs += count * count / 2;
        return pairs;
    }

    template <class ForEach>
    void Place(ForEach&& forEach) {
        size_t total = 0;
        for (uint32_t& start : starts_) start = static_cast<uint32_t>(total += start);
        if (total > UINT32_MAX) throw std::bad_alloc();
        SetSize(items_, total);
        forEach([&](size_t bucket, uint32_t item) { items_[starts_[bucket + 1]++] = item; });
    }

    std::span<uint32_t> operator[](size_t i) { return {items_.data() + starts_[i], items_.data() + starts_[i + 1]}; }
    std::span<const uint32_t> operator[](size_t i) const {
        return {items_.data() + starts_[i], items_.data() + starts_[i + 1]};
    }

private:
    std::vector<uint32_t> starts_, items_;
};

}  // namespace ZEPH::topology
