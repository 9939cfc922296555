/*
 * Turns a neighbour's index into the position for a new element: before 2 gives 2, after 2 gives
 * 3. Position size is allowed and appends.
 */
#include "geometry/base/ElementRange.h"

#include "spatialref/components/Arguments.h"

namespace ZEPH {

size_t PositionToAdd(const VARIANT* before, const VARIANT* after, size_t size) {
    const bool isBefore = Arguments::IsGiven(before), isAfter = Arguments::IsGiven(after);
    if (isBefore && isAfter) throw FailedCall{DISP_E_BADPARAMCOUNT};
    if (!isBefore && !isAfter) return size;
    // Widened before the addition, so the largest 32-bit index cannot overflow.
    const int64_t position = isBefore ? VariantToInteger(*before) : int64_t{VariantToInteger(*after)} + 1;
    if (position == -1) return size;
    if (position < 0 || position > static_cast<int64_t>(size)) throw FailedCall{GEOMETRY_E_INDEX};
    return static_cast<size_t>(position);
}

}  // namespace ZEPH
