// How callers name elements of a collection: index -1 is the last one, and count -1 reaches to the end. What lies outside
// of it ends the call with GEOMETRY_E_INDEX.

#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/com/Boundary.h"
#include "zeph/Errors.h"

namespace ZEPH {

struct VARIANT;

struct ElementRange {
    size_t first, count;
};

inline ElementRange RangeOf(int64_t index, int64_t count, size_t size) {
    if (index < 0 || count < 0 || index + count > static_cast<int64_t>(size)) throw FailedCall{GEOMETRY_E_INDEX};
    return {static_cast<size_t>(index), static_cast<size_t>(count)};
}
inline int64_t PositionToRead(int32_t index, size_t size) {
    return index == -1 ? static_cast<int64_t>(size) - 1 : index;
}
inline size_t IndexOf(int32_t index, size_t size) { return RangeOf(PositionToRead(index, size), 1, size).first; }

// Other negative counts are none.
inline ElementRange RangeToRead(int32_t index, int32_t count, size_t size) {
    const int64_t first = PositionToRead(index, size);
    return RangeOf(first, count == -1 ? static_cast<int64_t>(size) - first : count < 0 ? 0 : count, size);
}

// For others to take their place: here index -1 is the end.
inline ElementRange RangeToReplace(int32_t index, int32_t count, size_t size) {
    const int64_t first = index == -1 ? static_cast<int64_t>(size) : index;
    return RangeOf(first, count == -1 ? static_cast<int64_t>(size) - first : count, size);
}

// Where a new element goes, told by a neighbour's index. Each may be null or VT_ERROR; without either it is the end.
size_t PositionToAdd(const VARIANT* before, const VARIANT* after, size_t size);

}  // namespace ZEPH
