// A shared value that can be put in and taken out while others use it.

#pragma once

#include <atomic>
#include <memory>
#include <thread>

namespace ZEPH::projection {

// Readers never wait, as they would for the lock inside std::atomic<std::shared_ptr>. They are counted while they
// copy the handle, and whoever replaces it waits for that moment to pass.
template <class T>
class SharedSlot {
public:
    using Handle = std::shared_ptr<const T>;

    SharedSlot() = default;
    SharedSlot(const SharedSlot&) {}  // whoever copies the owner fills its own
    SharedSlot& operator=(const SharedSlot&) = delete;
    ~SharedSlot() { delete handle_.load(); }

    Handle Get() const {
        ++readers_;
        const Handle* handle = handle_.load();
        Handle copy = handle ? *handle : nullptr;
        --readers_;
        return copy;
    }

    void Set(Handle value) const {
        const std::unique_ptr<const Handle> old(handle_.exchange(value ? new Handle(std::move(value)) : nullptr));
        while (old && readers_ > 0) std::this_thread::yield();
    }

private:
    mutable std::atomic<const Handle*> handle_ = nullptr;
    mutable std::atomic<int> readers_ = 0;
};

}  // namespace ZEPH::projection
