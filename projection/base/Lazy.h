// A value that is made when it is first asked for and then shared, without a lock.

#pragma once

#include <atomic>
#include <memory>
#include <utility>

namespace ZEPH::projection {

// Threads that ask at the same moment may each make one; all get the one that came first.
// When making fails with an exception, the next call tries again.
template <class T>
class Lazy {
public:
    Lazy() = default;
    Lazy(const Lazy&) {}  // whoever copies the owner makes its own
    Lazy& operator=(const Lazy&) = delete;
    ~Lazy() { delete value_.load(std::memory_order_relaxed); }

    template <class Make>
    const T& Get(Make&& make) const {
        if (const T* value = value_.load(std::memory_order_acquire)) return *value;
        auto made = std::make_unique<const T>(std::forward<Make>(make)());
        const T* first = nullptr;
        if (!value_.compare_exchange_strong(first, made.get(), std::memory_order_acq_rel)) return *first;
        return *made.release();
    }

    // It is made anew when it is next asked for. Not while others ask.
    void Reset() { delete value_.exchange(nullptr, std::memory_order_relaxed); }

private:
    mutable std::atomic<const T*> value_ = nullptr;
};

}  // namespace ZEPH::projection
