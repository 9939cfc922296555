#include "math/curves/SegmentIntersections.h"

#include <utility>

#include "math/lines/LineConstructions.h"

namespace ZEPH {

void SegmentIntersections::RemoveDuplicates(const Tolerances& tolerances) {
    WKSPoint points[kMost];
    double parametersA[kMost], parametersB[kMost];
    const auto found = Found();
    for (size_t i = 0; i < found.size(); ++i) {
        points[i] = found[i].point;
        parametersA[i] = found[i].parameterA;
        parametersB[i] = found[i].parameterB;
    }
    const uint32_t word = RemoveDuplicateIntersections(Word(), {points, found.size()}, {parametersA, found.size()},
                                                       {parametersB, found.size()}, tolerances);
    const int kept = static_cast<int>(word & IntersectionWord::CountMask);
    for (int i = 0; i < kept; ++i) {
        found_[i] = {points[i], parametersA[i], parametersB[i], (word & IntersectionWord::Touch(i)) != 0};
    }
    count_ = count_ > kMost ? count_ - kMost + kept : kept;
}

SegmentIntersections SegmentIntersections::Exchanged() const {
    SegmentIntersections exchanged = *this;
    for (SegmentIntersection& intersection : exchanged.Found())
        std::swap(intersection.parameterA, intersection.parameterB);
    return exchanged;
}

uint32_t SegmentIntersections::Word() const {
    uint32_t word = static_cast<uint32_t>(Kept());
    // The word has room for the touches of 21 points.
    for (int i = 0; i < Kept() && i < 21; ++i) {
        if (found_[i].touches) word |= IntersectionWord::Touch(i);
    }
    return word | (overlap ? IntersectionWord::Overlap : 0) | (sameCarrier ? IntersectionWord::SameLine : 0);
}

}  // namespace ZEPH
