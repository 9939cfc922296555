// Rectangles that are compared by the million.

#pragma once

#include <emmintrin.h>

#include "platform/topology/Grid.h"

namespace ZEPH::topology {

struct alignas(16) Box {
    double x0, y0, x1, y1;

    static Box Round(GridPoint a, GridPoint b, double margin) {
        return {std::min(a.x, b.x) - margin, std::min(a.y, b.y) - margin, std::max(a.x, b.x) + margin, std::max(a.y, b.y) + margin};
    }

    // Both directions at a time and without a branch on either: which of them fails cannot be foreseen.
    bool Meets(const Box& other) const {
        const __m128d low = _mm_load_pd(&x0), high = _mm_load_pd(&x1), otherLow = _mm_load_pd(&other.x0), otherHigh = _mm_load_pd(&other.x1);
        return _mm_movemask_pd(_mm_and_pd(_mm_cmple_pd(low, otherHigh), _mm_cmple_pd(otherLow, high))) == 3;
    }

    // Half open, so that of neighbouring boxes just one holds a point.
    bool Holds(GridPoint p) const { return x0 <= p.x && p.x < x1 && y0 <= p.y && p.y < y1; }
};

}  // namespace ZEPH::topology
