// How deep records may lie within records when they come from outside.

#pragma once

#include "platform/com/Boundary.h"

namespace ZEPH {

// A local of every function that may call itself for a record within a record.
class DepthLimit {
public:
    static constexpr int kDeepest = 100;

    DepthLimit() {
        if (depth >= kDeepest) throw FailedCall{E_FAIL};
        ++depth;
    }
    ~DepthLimit() { --depth; }
    DepthLimit(const DepthLimit&) = delete;

private:
    static inline constinit thread_local int depth = 0;
};

}  // namespace ZEPH
