/*
 * Turns two arrays of objects into lists of points for a fit, throwing for arrays of the wrong
 * shape.
 */
#include "transform/TransformationObject.h"

namespace ZEPH {

static std::vector<ComPtr<IPoint>> FirstPoints(const SAFEARRAY& array, uint32_t count) {
    constexpr uint16_t kHoldsObjects = 0x0200;
    const bool fits = array.dimensions == 1 && array.features & kHoldsObjects && array.data && array.elements >= count;
    if (!fits) throw FailedCall{E_INVALIDARG};
    std::vector<ComPtr<IPoint>> points;
    for (IUnknown* const element : std::span(static_cast<IUnknown**>(array.data), count)) {
        points.push_back(Query<IPoint>(element));
    }
    return points;
}

std::array<std::vector<ComPtr<IPoint>>, 2> PointPairsIn(SAFEARRAY** from, SAFEARRAY** to) {
    if (!from || !to || !*from || !*to) throw FailedCall{E_POINTER};
    // The first array sets the count for both: 3 and 5 elements give three pairs, 3 and 2 throw.
    return {FirstPoints(**from, (*from)->elements), FirstPoints(**to, (*from)->elements)};
}

}  // namespace ZEPH
