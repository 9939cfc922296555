// Rectangles that are compared by the million.

#pragma once

#include <emmintrin.h>

#include "topology/base/Grid.h"

namespace ZEPH::topology {

struct alignas(16) Box {
    double x0, y0, x1, y1;

    static Box Empty() { return {HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL}; }

    static Box Round(GridPoint a, GridPoint b, double margin) {
        const __m128d first = _mm_set_pd(a.y, a.x), second = _mm_set_pd(b.y, b.x), more = _mm_set1_pd(margin);
        return From(_mm_min_pd(first, second) - more, _mm_max_pd(first, second) + more);
    }

    static Box Round(std::span<const GridPoint> points, double margin) {
        Box box = Empty();
        for (const GridPoint& p : points) box.Add(Round(p, p, margin));
        return box;
    }

    void Add(const Box& other) { *this = From(_mm_min_pd(Low(), other.Low()), _mm_max_pd(High(), other.High())); }

    // Upside down where the two do not meet.
    Box CommonWith(const Box& other) const {
        return From(_mm_max_pd(Low(), other.Low()), _mm_min_pd(High(), other.High()));
    }

    // Both directions at a time and without a branch on either: which of them fails cannot be foreseen.
    bool Meets(const Box& other) const {
        return _mm_movemask_pd(_mm_and_pd(_mm_cmple_pd(Low(), other.High()), _mm_cmple_pd(other.Low(), High()))) == 3;
    }

    // Half open, so that of neighbouring boxes just one holds a point.
    bool Holds(GridPoint p) const { return x0 <= p.x && p.x < x1 && y0 <= p.y && p.y < y1; }

private:
    __m128d Low() const { return _mm_load_pd(&x0); }
    __m128d High() const { return _mm_load_pd(&x1); }
    static Box From(__m128d low, __m128d high) {
        Box box;
        _mm_store_pd(&box.x0, low);
        _mm_store_pd(&box.x1, high);
        return box;
    }
};

}  // namespace ZEPH::topology
