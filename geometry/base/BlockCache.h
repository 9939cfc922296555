// Memory for objects that come and go by the thousand: each thread keeps blocks that it has released, up to half a
// megabyte, and hands them out again. Any thread may release what another has allocated.

#pragma once

#include <cstddef>
#include <new>

namespace ZEPH {

template <size_t kSize>
class BlockCache {
public:
    static void* Take() {
        Block* const block = kept_.first;
        if (!block) return ::operator new(kSize);
        kept_.first = block->next;
        --kept_.count;
        return block;
    }

    static void Give(void* memory) noexcept {
        if (kept_.count >= kMost) return ::operator delete(memory);
        if (!kept_.first) (void)&keeper_;  // from now on, the thread's end has something to free
        kept_.first = new (memory) Block{kept_.first};
        ++kept_.count;
    }

private:
    static constexpr size_t kMost = (512 << 10) / kSize;

    struct Block {
        Block* next;
    };
    // Needs no destructor, so that objects which outlive the thread's other variables can still be released.
    struct Kept {
        Block* first = nullptr;
        size_t count = 0;
    };
    struct Keeper {
        ~Keeper() {
            while (kept_.first) ::operator delete(Take());
            kept_.count = kMost;
        }
    };

    static constinit thread_local inline Kept kept_{};
    static thread_local inline Keeper keeper_{};
};

}  // namespace ZEPH
