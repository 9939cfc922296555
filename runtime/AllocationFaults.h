// For tests: lets chosen allocations of the calling thread fail.

#pragma once

#include <cstddef>

namespace ZEPH {

// From the construction on, the allocation after `allowed` successful ones fails, and all after it succeed.
class AllocationFault {
public:
    explicit AllocationFault(size_t allowed);
    ~AllocationFault();
    AllocationFault(const AllocationFault&) = delete;

    bool Happened() const;
};

// Runs `work` again and again, with the first, the second, ... of its allocations failing, until none is left.
template <class Work>
void FailEachAllocationInTurn(Work&& work) {
    for (size_t allowed = 0;; ++allowed) {
        AllocationFault fault(allowed);
        work();
        if (!fault.Happened()) return;
    }
}

}  // namespace ZEPH
