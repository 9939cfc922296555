// How many objects are alive: while there are any, the library cannot be unloaded.

#pragma once

#include <atomic>
#include <cstdint>

namespace ZEPH {

// Threads count in different places, or each would wait for all others whenever it makes an object.
class LiveObjects {
public:
    void Begin() { OfThread().begun.fetch_add(1); }
    void End() { OfThread().ended.fetch_add(1); }

    // Ends are read first: while others go on, the answer may be too high, but never too low.
    operator int32_t() const {
        uint32_t count = 0;
        for (const Tally& tally : tallies_) count -= tally.ended;
        for (const Tally& tally : tallies_) count += tally.begun;
        return static_cast<int32_t>(count);
    }

private:
    static constexpr uint32_t kTallies = 64;

    struct alignas(64) Tally {  // a cache line for each
        std::atomic<uint32_t> begun{0}, ended{0};
    };

    Tally& OfThread() {
        static constinit thread_local Tally* own = nullptr;
        if (!own) own = &tallies_[threads_++ % kTallies];
        return *own;
    }

    Tally tallies_[kTallies];
    std::atomic<uint32_t> threads_{0};
};

inline constinit LiveObjects liveObjects;

}  // namespace ZEPH
