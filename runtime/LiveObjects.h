// How many objects are alive: while there are any, the library cannot be unloaded.

#pragma once

#include <atomic>
#include <cstdint>

namespace ZEPH {

inline constinit std::atomic<int32_t> liveObjects{0};

}  // namespace ZEPH
