/*
 * Turns the points where two segments meet into other forms: with the operands exchanged, or
 * packed into one word.
 */
#include "math/curves/SegmentIntersections.h"

#include <utility>

namespace ZEPH {

SegmentIntersections SegmentIntersections::Exchanged() const {
    SegmentIntersections exchanged = *this;
    for (SegmentIntersection& intersection : exchanged.Found())
        std::swap(intersection.parameterA, intersection.parameterB);
    return exchanged;
}

uint32_t SegmentIntersections::Word() const {
    // The kept count goes in, not the true one, as more than 31 would not fit its place in the
    // word.
    uint32_t word = static_cast<uint32_t>(Kept());
    // The word has room for the touches of 21 points.
    for (int i = 0; i < Kept() && i < 21; ++i) {
        if (found_[i].touches) word |= IntersectionWord::Touch(i);
    }
    return word | (overlap ? IntersectionWord::Overlap : 0) | (sameCarrier ? IntersectionWord::SameLine : 0);
}

}  // namespace ZEPH
