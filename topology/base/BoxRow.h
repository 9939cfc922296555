// A few dozen boxes, all of which are held against one after another: four at a time, and in single precision.
// Rounding keeps the order of numbers, so that boxes which meet still do; some that nearly meet do so too.

#pragma once

#include <limits>

#include "topology/base/Box.h"

namespace ZEPH::topology {

class BoxRow {
public:
    // The caller then sets each of them.
    void Resize(size_t boxes) {
        const __m128 nowhere = _mm_set1_ps(std::numeric_limits<float>::quiet_NaN());
        fours_.resize((boxes + 3) / 4);
        if (boxes > 0) fours_.back().x0 = nowhere;
    }

    void Set(size_t number, const Box& box) {
        const __m128 sides = SidesOf(box);
        Four& four = fours_[number / 4];
        four.x0[number % 4] = sides[0];
        four.y0[number % 4] = sides[1];
        four.x1[number % 4] = sides[2];
        four.y1[number % 4] = sides[3];
    }

    // Whether `test(number)` holds for all that meet the box. They are asked in order, from `first` on.
    template <class Test>
    bool AllThatMeet(const Box& box, Test&& test, uint32_t first = 0) const {
        const __m128 sides = SidesOf(box);
        const Four own{_mm_set1_ps(sides[0]), _mm_set1_ps(sides[1]), _mm_set1_ps(sides[2]), _mm_set1_ps(sides[3])};
        for (uint32_t four = first / 4; four < fours_.size();) {
            // Gathered as bits, as a branch on each cannot be foreseen.
            const uint32_t start = 4 * four;
            uint64_t intersection = 0;
            for (int bit = 0; bit < 64 && four < fours_.size(); bit += 4)
                intersection |= own.Meets(fours_[four++]) << bit;
            if (start < first) intersection &= ~uint64_t{0} << (first - start);
            for (; intersection; intersection &= intersection - 1) {
                if (!test(start + std::countr_zero(intersection))) return false;
            }
        }
        return true;
    }

private:
    struct Four {
        __m128 x0, y0, x1, y1;

        uint64_t Meets(const Four& other) const {  // a bit for each
            const __m128 inX = _mm_and_ps(_mm_cmple_ps(x0, other.x1), _mm_cmple_ps(other.x0, x1));
            const __m128 inY = _mm_and_ps(_mm_cmple_ps(y0, other.y1), _mm_cmple_ps(other.y0, y1));
            return _mm_movemask_ps(_mm_and_ps(inX, inY));
        }
    };

    static __m128 SidesOf(const Box& box) {
        return _mm_movelh_ps(_mm_cvtpd_ps(_mm_load_pd(&box.x0)), _mm_cvtpd_ps(_mm_load_pd(&box.x1)));
    }

    std::vector<Four> fours_;
};

}  // namespace ZEPH::topology
