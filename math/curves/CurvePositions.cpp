/*
 * Computes how a curve follows its ends when they move, and sorts boundary crossings held in two
 * parallel arrays.
 */
#include "math/curves/CurvePositions.h"

namespace ZEPH {

Affine2 SimilarityOf(const LineCore& line, const LineCore& image) {
    const WKSPoint before = line.to - line.from, after = image.to - image.from;
    const double squared = SquaredLength(before);
    // Both include the scale: from (2, 0) to (0, 4) they are 0 / 4 = 0 and 8 / 4 = 2, a left turn
    // at double size.
    const double cosine = squared > 0 ? Dot(before, after) / squared : 1;
    const double sine = squared > 0 ? Cross(before, after) / squared : 0;
    return Affine2::Move(-line.from.x, -line.from.y).Then({cosine, sine, -sine, cosine, image.from.x, image.from.y});
}

void Sort(BoundaryCrossings& crossings, CrossingOrder order) {
    const bool isAlong = order == CrossingOrder::AlongTheCurve;
    double* const first = isAlong ? crossings.ratios : crossings.boundaryDistances;
    double* const second = isAlong ? crossings.boundaryDistances : crossings.ratios;
    for (int i = 1; i < crossings.count; ++i) {
        // Strictly less, so equal crossings keep their order.
        for (int k = i; k > 0 && first[k] < first[k - 1]; --k) {
            std::swap(first[k], first[k - 1]);
            std::swap(second[k], second[k - 1]);
        }
    }
}

}  // namespace ZEPH
