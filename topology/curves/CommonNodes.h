// Where two segments get common nodes.
//
// Where a line passes a bend beside its tangent, the two stay within the tolerance of each other for a while. All of that is
// one place. With a node at the crossing and another at an end that lies there, or at a second crossing, what is between them
// would seem to be a stretch in common. Lines are noded at such an end alone, and so are curves.

#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "math/curves/AnySegment.h"
#include "topology/base/Grid.h"

namespace ZEPH::topology {

// A distance of just the tolerance counts, as it does between vertices on the grid. Corners in whole centimetres are often a
// centimetre apart, and the last digits of their coordinates must not decide.
inline Tolerances TolerancesOfCurves(const Frame& frame) {
    constexpr double kLastDigits = 1.0 / 64;  // in grid units
    return {.xy = (Grid(frame).Tolerance() + kLastDigits) / frame.units, .xyInForce = true};
}

template <class Segment>
SegmentIntersections CommonNodes(const Segment& a, const Segment& b, const Tolerances& tolerances) {
    SegmentIntersections found = IntersectAny(a, ExtendNowhere, b, ExtendNowhere, tolerances);
    const auto isCrossing = [](const SegmentIntersection& node) {
        const auto isBetweenEnds = [](double parameter) { return parameter > 0 && parameter < 1; };
        return isBetweenEnds(node.parameterA) && isBetweenEnds(node.parameterB);
    };
    if (std::ranges::none_of(found.Found(), isCrossing)) return found;

    const auto pointOn = [](const Segment& segment, double parameter) {
        return std::visit([&](const auto& core) { return core.PointAt(parameter); }, segment);
    };
    const auto nearestOn = [&](const Segment& segment, const WKSPoint& p) {
        return std::visit([&](const auto& core) { return core.Nearest(p, ExtendNowhere, tolerances); }, segment);
    };
    // Curves that bend together on the way from one node to another do have a stretch in common. Others stay near a straight line.
    const auto isStraight = [&](const WKSPoint& from, const WKSPoint& middle, const WKSPoint& to) {
        return 2 * tolerances.xy * Distance(from, to) >= std::fabs(Cross(to - from, middle - from));
    };
    const auto areOnePlace = [&](const SegmentIntersection& p, const SegmentIntersection& q) {
        const auto between = [&](double part) { return pointOn(a, std::lerp(p.parameterA, q.parameterA, part)); };
        return isStraight(p.point, between(0.5), q.point) &&
               std::ranges::all_of(std::array{0.5, 0.25, 0.75},
                                   [&](double part) { return tolerances.xy >= nearestOn(b, between(part)).distance; });
    };
    SegmentIntersections ends, nodes;
    for (const double end : {0.0, 1.0}) {
        const NearestPosition onB = nearestOn(b, pointOn(a, end)), onA = nearestOn(a, pointOn(b, end));
        if (tolerances.xy >= onB.distance) ends.Add({onB.point, end, onB.parameter, true});
        if (tolerances.xy >= onA.distance) ends.Add({onA.point, onA.parameter, end, true});
    }
    const auto findAt = [&](SegmentIntersections& some, const SegmentIntersection& node) {
        const auto known = std::ranges::find_if(some.Found(), [&](const auto& one) { return areOnePlace(one, node); });
        return known != some.Found().end() ? &*known : nullptr;
    };
    for (const SegmentIntersection& node : found.Found()) {
        if (!isCrossing(node)) nodes.Add(node);
    }
    for (const SegmentIntersection& crossing : found.Found()) {
        if (!isCrossing(crossing)) continue;
        if (const SegmentIntersection* const end = findAt(ends, crossing)) {
            if (!findAt(nodes, *end)) nodes.Add(*end);
        } else if (SegmentIntersection* const other = findAt(nodes, crossing)) {
            const double onA = std::midpoint(other->parameterA, crossing.parameterA);
            const NearestPosition onB = nearestOn(b, pointOn(a, onA));
            *other = {onB.point, onA, onB.parameter, true};
        } else {
            nodes.Add(crossing);
        }
    }
    return nodes;
}

}  // namespace ZEPH::topology
