// Where two segments of any kinds meet.
//
// Each pair of kinds has one function, with the kinds in the order line, circular arc, Bezier curve, elliptic arc:
//
//     SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const CircularArcCore& b,
//                                    uint32_t extensionB, const Tolerances& tolerances);
//
// Every point that is returned lies on both within the tolerance. The operands are never changed.

#pragma once

#include <algorithm>
#include <span>

#include "math/lines/LineKernels.h"

namespace ZEPH {

struct SegmentIntersection {
    WKSPoint point;
    double parameterA, parameterB;  // of the kinds; RatioAt turns them into ratios
    bool touches;                   // they meet here without crossing
};

// At most 31 points are kept, as many as the packed form can tell. The count is the true one.
class SegmentIntersections {
public:
    static constexpr int kMost = 31;

    SegmentIntersections() {}  // the room for points need not be cleared
    SegmentIntersections(const SegmentIntersections& other) { *this = other; }
    SegmentIntersections& operator=(const SegmentIntersections& other) {
        overlap = other.overlap;
        sameCarrier = other.sameCarrier;
        count_ = other.count_;
        std::copy_n(other.found_, other.Kept(), found_);
        return *this;
    }

    void Add(const SegmentIntersection& intersection) {
        if (count_ < kMost) found_[count_] = intersection;
        ++count_;
    }

    void RemovePoints() { count_ = 0; }

    int Count() const { return count_; }
    std::span<SegmentIntersection> Found() { return {found_, static_cast<size_t>(Kept())}; }
    std::span<const SegmentIntersection> Found() const { return {found_, static_cast<size_t>(Kept())}; }

    // For operands that were exchanged.
    SegmentIntersections Exchanged() const;

    // See IntersectionWord.
    uint32_t Word() const;

    bool overlap = false;      // they have a stretch in common; unless both are lines, its ends are points
    bool sameCarrier = false;  // they lie on one line, circle or ellipse

private:
    int Kept() const { return count_ < kMost ? count_ : kMost; }

    int count_ = 0;
    SegmentIntersection found_[kMost];
};

}  // namespace ZEPH
