#include "RequestBudget.h"

#include <malloc.h>

#include <algorithm>
#include <cstdlib>
#include <new>
#include <pugixml.hpp>

namespace {

constexpr int64_t kUnlimited = INT64_MAX / 2;      // memory that other threads took may be given back here
constexpr int64_t kBytesBetweenLooks = 256 << 10;  // at the clock

struct Budget {
    int64_t bytesLeft = kUnlimited, leastLeft = kUnlimited;
    int64_t untilLook = kUnlimited;
    RequestBudget::Clock::time_point end;
};
constinit thread_local Budget budget;

void* Allocate(size_t size) noexcept {
    if (static_cast<int64_t>(size) > budget.bytesLeft || size > INT64_MAX) return nullptr;
    void* const memory = std::malloc(size ? size : 1);
    if (memory) budget.bytesLeft -= static_cast<int64_t>(malloc_usable_size(memory));
    budget.leastLeft = std::min(budget.leastLeft, budget.bytesLeft);
    return memory;
}

void Free(void* memory) noexcept {
    budget.bytesLeft += static_cast<int64_t>(malloc_usable_size(memory));
    std::free(memory);
}

// What is allocated and freed again counts here: whoever works for long without asking the clock allocates on the way.
bool IsTimeUp(size_t size) {
    budget.untilLook -= static_cast<int64_t>(std::min<size_t>(size, kBytesBetweenLooks));
    if (budget.untilLook > 0) return false;
    budget.untilLook = kBytesBetweenLooks;
    return RequestBudget::Clock::now() > budget.end;
}

}  // namespace

void* operator new(size_t size) {
    void* const memory = IsTimeUp(size) ? nullptr : Allocate(size);
    if (!memory) throw std::bad_alloc();
    return memory;
}
void* operator new(size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void operator delete(void* memory) noexcept { Free(memory); }
void operator delete(void* memory, size_t) noexcept { Free(memory); }

RequestBudget::RequestBudget(int64_t bytes, double seconds) {
    const auto time = std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
    budget = {bytes, bytes, kBytesBetweenLooks, Clock::now() + time};
}

// What a large request took goes back to the system, instead of waiting for another one on the same thread.
RequestBudget::~RequestBudget() {
    constexpr int64_t kLarge = 64 << 20;
    const bool wasLarge = budget.bytesLeft - budget.leastLeft > kLarge;
    budget = {};
    if (wasLarge) malloc_trim(0);
}

void RequestBudget::CountXml() { pugi::set_memory_management_functions(Allocate, Free); }
