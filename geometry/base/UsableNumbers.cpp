/*
 * Checks the numbers of a move, a scaling or a turn for NaN and infinity: S_OK when all are
 * finite, otherwise a posted error.
 */
#include "geometry/base/UsableNumbers.h"

#include <cmath>
#include <iterator>

#include "runtime/ErrorReporter.h"
#include "zeph/Geometry.h"

namespace ZEPH {

HRESULT UsableSteps(double dx, double dy, double dz) {
    // One failure for each step, in the order of `steps`: with dx = 1 and dy = NaN the second is
    // posted, and dz is not looked at.
    static constexpr Failure kInvalid[] = {InvalidArgument(371), InvalidArgument(372), InvalidArgument(373)};
    const double steps[] = {dx, dy, dz};
    for (size_t i = 0; i < std::size(steps); ++i) {
        if (!std::isfinite(steps[i])) return PostOperatorError(ITransform3D::Id, kInvalid[i]);
    }
    return S_OK;
}

HRESULT UsableFactors(double sx, double sy, double sz) {
    const bool areUsable = std::isfinite(sx) && std::isfinite(sy) && std::isfinite(sz);
    return areUsable ? S_OK : PostOperatorError(ITransform2D::Id, kUnsuitableParameters);
}

HRESULT UsableAngle(double angle) {
    return std::isfinite(angle) ? S_OK : PostOperatorError(ITransform2D::Id, kInvalidAngle);
}

}  // namespace ZEPH
