// The order in which a sweep towards greater x meets two segments.

#include "geometry/segments/AnySegment.h"
#include "platform/com/Boundary.h"
#include "platform/com/Give.h"
#include "operators/environment/EnvironmentBodies.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH::operators {

// 1 when the first lies above the second, -1 when it lies below, 0 when they cannot be told apart.
template <class A, class B>
static int32_t OrderOf(const A& a, const B& b, const Tolerances& tolerances) {
    if constexpr (std::is_same_v<A, LineCore> && std::is_same_v<B, LineCore>) {
        return CompareLinesVertically(a.from, a.to, b.from, b.to, tolerances);
    } else {
        constexpr int32_t kEndsMeet = -2;
        const double tolerance = tolerances.XYInForceOr(1e-10 * (a.Size() + b.Size()));
        if (tolerance >= Distance(a.from, b.to)) return kEndsMeet;
        const double height = b.YAtX(a.from, tolerances);
        if (std::isfinite(height) && std::abs(height - a.from.y) > tolerance) return height > a.from.y ? -1 : 1;
        if constexpr (requires { OrderFromCommonStart(a, b, tolerances); }) {
            return OrderFromCommonStart(a, b, tolerances);
        } else {
            return -OrderFromCommonStart(b, a, tolerances);
        }
    }
}

HRESULT OrderSegments(ISegment* a, ISegment* b, int32_t* order) {
    if (!a || !b || !order) return E_POINTER;
    return AtBoundary([&] {
        const auto first = ReadSegment(a), second = ReadSegment(b);
        if (!first || !second) return E_NOTIMPL;
        const ToleranceScope tolerances(a, b);
        return Give(order, std::visit([&](const auto& x, const auto& y) { return OrderOf(x, y, tolerances); }, *first,
                                      *second));
    });
}

}  // namespace ZEPH::operators
