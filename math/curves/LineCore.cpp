/*
 * Answers where a line crosses a rectangle's boundary and where it meets another line by calling
 * the kernels RelateLineEnvelope and IntersectLines, then repacks what they found into the result
 * types that all kinds of segment share.
 */
#include "math/curves/LineCore.h"

namespace ZEPH {

BoundaryCrossings LineCore::CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                          const Tolerances& tolerances) const {
    const EnvelopeCrossings found = RelateLineEnvelope(from, to, rectangle, keepsBoundary, tolerances);
    BoundaryCrossings crossings;
    for (int i = 0; i < found.count; ++i) crossings.Add(found.ratios[i], found.boundaryDistances[i]);
    crossings.sidesExceeded = found.sidesExceeded;
    return crossings;
}

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const LineCore& b, uint32_t extensionB,
                               const Tolerances& tolerances) {
    const LineIntersection found = IntersectLines(a.from, a.to, extensionA, b.from, b.to, extensionB, tolerances);
    SegmentIntersections intersections;
    intersections.overlap = found.word & IntersectionWord::Overlap;
    intersections.sameCarrier = found.word & IntersectionWord::SameLine;
    if (found.word & IntersectionWord::CountMask) {
        // One point at most is added, so its touch flag is number 0. The ratios go in as
        // parameters unchanged, because for a line the two are the same.
        intersections.Add({found.point, found.ratioA, found.ratioB, (found.word & IntersectionWord::Touch(0)) != 0});
    }
    return intersections;
}

}  // namespace ZEPH
