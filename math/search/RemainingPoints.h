// Points of which the nearest is asked for again and again, while fewer and fewer are left. A query looks from its position to
// both sides until all others are farther off in one coordinate alone: of n scattered points, that is some multiple of their
// square root. It is the coordinate in which they lie farther apart, so that columns take no longer than rows.

#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "math/base/Envelopes.h"
#include "math/base/Points.h"

namespace ZEPH {

class RemainingPoints {
public:
    static constexpr size_t kNone = SIZE_MAX;

    // Each has a number to be known by. Empty ones are never found.
    void Add(const WKSPoint& point, size_t number) {
        if (!IsEmpty(point)) points_.push_back({point, number});
        isSorted_ = false;
    }

    // The number of the nearest point that is left; the smallest of several, or none. Who is gone stays away.
    template <class IsLeft>
    size_t Nearest(const WKSPoint& p, IsLeft&& isLeft) {
        if (!isSorted_) Sort();
        const double here = isUpright_ ? p.y : p.x;
        const auto along = [&](const Numbered& point) { return isUpright_ ? point.position.y : point.position.x; };
        auto right = std::ranges::lower_bound(points_, here, {}, along);
        auto left = right;
        std::pair<double, size_t> nearest{INFINITY, kNone};
        size_t gone = 0, seen = 0;
        while (left != points_.begin() || right != points_.end()) {
            const bool hasLeft = left != points_.begin(), hasRight = right != points_.end();
            const double toLeft = hasLeft ? here - along(left[-1]) : INFINITY;
            const double toRight = hasRight ? along(*right) - here : INFINITY;
            const double aside = std::min(toLeft, toRight);
            if (aside * aside > nearest.first) break;
            const Numbered& point = !hasRight || (hasLeft && toLeft < toRight) ? *--left : *right++;
            ++seen;
            if (isLeft(point.number)) nearest = std::min(nearest, {SquaredDistance(point.position, p), point.number});
            else ++gone;
        }
        // Those that are gone would be passed over each time.
        if (gone > seen / 2 + 50) std::erase_if(points_, [&](const Numbered& point) { return !isLeft(point.number); });
        return nearest.second;
    }

private:
    struct Numbered {
        WKSPoint position;
        size_t number;
    };

    void Sort() {
        WKSEnvelope extent = kEmptyEnvelope;
        for (const Numbered& point : points_) extent = Union(extent, point.position);
        isUpright_ = Height(extent) > Width(extent);
        std::ranges::sort(points_, {},
                          [&](const Numbered& point) { return isUpright_ ? point.position.y : point.position.x; });
        isSorted_ = true;
    }

    std::vector<Numbered> points_;  // by x, or upright by y
    bool isSorted_ = true, isUpright_ = false;
};

}  // namespace ZEPH
