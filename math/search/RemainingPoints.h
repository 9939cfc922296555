// Points of which the nearest is asked for again and again, while fewer and fewer are left. A query looks from its position to
// both sides until all others are farther off in x alone: of n scattered points, that is some multiple of their square root.

#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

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
        if (!isSorted_) std::ranges::sort(points_, {}, [](const Numbered& point) { return point.position.x; });
        isSorted_ = true;
        auto right = std::ranges::lower_bound(points_, p.x, {}, [](const Numbered& point) { return point.position.x; });
        auto left = right;
        std::pair<double, size_t> nearest{INFINITY, kNone};
        size_t gone = 0, seen = 0;
        while (left != points_.begin() || right != points_.end()) {
            const double toLeft = left != points_.begin() ? p.x - left[-1].position.x : INFINITY;
            const double toRight = right != points_.end() ? right->position.x - p.x : INFINITY;
            const double inX = std::min(toLeft, toRight);
            if (inX * inX > nearest.first) break;
            const Numbered& point = toLeft < toRight ? *--left : *right++;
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
    std::vector<Numbered> points_;  // by x
    bool isSorted_ = true;
};

}  // namespace ZEPH
