/*
 * Replaces the program's global new and delete so that a chosen allocation can fail. The state is
 * thread-local, so a fault armed on one thread leaves the others alone.
 */
#include "runtime/AllocationFaults.h"

#include <cstdlib>
#include <new>

namespace {

enum class State { Off, Waiting, Happened };
thread_local State state = State::Off;
thread_local size_t left = 0;

void* Allocate(size_t size) noexcept {
    // With 2 allowed, `left` is seen as 2, 1 and 0, and the third call fails.
    if (state == State::Waiting && left-- == 0) {
        state = State::Happened;
        return nullptr;
    }
    // malloc(0) may answer null, which would pass for a failure.
    return std::malloc(size ? size : 1);
}

}  // namespace

void* operator new(size_t size) {
    if (void* memory = Allocate(size)) return memory;
    throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace ZEPH {

AllocationFault::AllocationFault(size_t allowed) {
    left = allowed;
    state = State::Waiting;
}
AllocationFault::~AllocationFault() { state = State::Off; }
bool AllocationFault::Happened() const { return state == State::Happened; }

}  // namespace ZEPH
