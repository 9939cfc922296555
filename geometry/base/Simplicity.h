// How much is known of whether a geometry is simple.

#pragma once

#include <cstdint>

namespace ZEPH {

// Operations that need a simple geometry take everything but Unknown. To be asked whether it is simple, and to make it so, the
// library relies on what somebody has looked at.
enum class Simplicity : uint8_t {
    Unknown,
    Assumed,   // files and well-known binary are taken to hold nothing else
    OfChains,  // each part of a polyline alone is a chain of segments, but parts may cross
    Seen,  // nothing crosses, as somebody has asked. To be made simple, it still is what it was: parts may be one chain
    Known,  // nothing crosses, and nothing is left to be made simple: the library has done it, or a caller has said so
};

}  // namespace ZEPH
