#include "topology/base/Arrays.h"

#include <sys/mman.h>

#include <memory>

namespace ZEPH::topology {

// Mere advice: where the system refuses it, the pages stay small.
void AskForLargePages(void* block, size_t bytes) {
    constexpr size_t kLargePage = 2 << 20;
    if (std::align(kLargePage, kLargePage, block, bytes)) madvise(block, bytes - bytes % kLargePage, MADV_HUGEPAGE);
}

}  // namespace ZEPH::topology
