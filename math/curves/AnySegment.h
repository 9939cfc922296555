// A segment of any kind as one value, for what is asked of two segments at once and for walks along mixed curves.
//
//     std::visit([&](const auto& segment) { return segment.Length(); }, any);

#pragma once

#include <variant>

#include "math/curves/EllipticArcCore.h"

namespace ZEPH {

using AnySegment = std::variant<LineCore, CircularArcCore, BezierCore, EllipticArcCore>;
using LineOrArc = std::variant<LineCore, CircularArcCore>;

inline bool IsEmpty(const AnySegment& segment) {
    return std::visit([](const auto& core) { return core.IsEmpty(); }, segment);
}

// Where two segments meet that are each one of several kinds. See SegmentIntersections.h.
template <class... Cores>
SegmentIntersections IntersectAny(const std::variant<Cores...>& a, uint32_t extensionA, const std::variant<Cores...>& b,
                                  uint32_t extensionB, const Tolerances& tolerances) {
    return std::visit(
        [&](const auto& first, const auto& second) {
            if constexpr (requires { Intersect(first, extensionA, second, extensionB, tolerances); }) {
                return Intersect(first, extensionA, second, extensionB, tolerances);
            } else {
                return Intersect(second, extensionB, first, extensionA, tolerances).Exchanged();
            }
        },
        a, b);
}

}  // namespace ZEPH
