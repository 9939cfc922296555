/*
 * Finds where two operands come nearest in the plane by the cheapest method that fits them. Two
 * envelopes are solved axis by axis, small point sets by trying each pair, points against other
 * shapes by one index search per point, and the rest goes to ClosestApproach. A default Approach
 * means that nothing lies within the limit.
 */
#include "operators/proximity/NearestPointPairs.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace ZEPH::operators {

// For each point in order, within what has been found so far.
static Approach FromPoints(Operand& points, Operand& other, double limit, const Tolerances& tolerances,
                           bool anyNearest) {
    Approach best;
    const Choice choice = other.ArePoints() ? Choice::Nearest : Choice::LastNearest;
    const IndexedShape shape = other.Shape(tolerances);
    for (uint32_t i = 0; i < points.Points().size(); ++i) {
        const WKSPoint& p = points.Points()[i];
        // A repeat of the best point so far can come no nearer, so its search is saved.
        if (anyNearest && best && p == best.onA) continue;
        // A point inside an area may be far from the outline, so this comes before the index
        // search and gives distance 0 at once.
        if (other.AreAreas() && other.Covers(p, tolerances)) return {0, p, p, i, Approach::kNoElement};
        const NearestElement found = FindNearest(shape, p, limit, tolerances, choice);
        if (!found || (other.ArePoints() && best && found.distance == best.distance)) continue;
        best = {found.distance, p, found.point, i, found.element};
        limit = found.distance;
        if (limit == 0) break;
    }
    return best;
}

// A few points need no index of the others.
static Approach BetweenPoints(std::span<const WKSPoint> a, std::span<const WKSPoint> b, double limit) {
    Approach best;
    double least = limit * limit;
    for (uint32_t i = 0; i < a.size(); ++i) {
        for (uint32_t k = 0; k < b.size(); ++k) {
            const double squared = SquaredDistance(a[i], b[k]);
            // The first pair may lie just at the limit, later ones must be nearer: with limit 5,
            // an offset of (3, 4) gives 25 <= 25 and is kept, a second such pair is not.
            if (!(best ? squared < least : squared <= least)) continue;
            least = squared;
            best = {std::sqrt(squared), a[i], b[k], i, k};
        }
    }
    return best;
}

std::pair<double, double> NearestInRanges(double aMin, double aMax, double bMin, double bMax) {
    // Ranges 0..4 and 6..9 give 4 and 6; 0..4 and 2..9 share 2..4 and give 3 twice.
    if (aMin > bMax) return {aMin, bMax};
    if (bMin > aMax) return {aMax, bMin};
    const double middle = (std::max(aMin, bMin) + std::min(aMax, bMax)) / 2;
    return {middle, middle};
}

static Approach BetweenBoxes(const WKSEnvelope& a, const WKSEnvelope& b) {
    Approach result;
    std::tie(result.onA.x, result.onB.x) = NearestInRanges(a.xMin, a.xMax, b.xMin, b.xMax);
    std::tie(result.onA.y, result.onB.y) = NearestInRanges(a.yMin, a.yMax, b.yMin, b.yMax);
    result.distance = Distance(result.onA, result.onB);
    return result;
}

Approach NearestPointPairs(Operand& a, Operand& b, double limit, const Tolerances& tolerances, bool anyNearest) {
    if (a.IsEnvelope() && b.IsEnvelope()) {
        const Approach found = BetweenBoxes(a.Extent(), b.Extent());
        return found.distance <= limit ? found : Approach();
    }
    if (a.ArePoints() && b.ArePoints() && std::min(a.Points().size(), b.Points().size()) < kFewPoints) {
        return BetweenPoints(a.Points(), b.Points(), limit);
    }
    if (a.ArePoints()) return FromPoints(a, b, limit, tolerances, anyNearest);
    // The points must come first in FromPoints, so the result is turned round to fit a and b
    // again.
    if (b.ArePoints()) return FromPoints(b, a, limit, tolerances, anyNearest).Exchanged();
    return ClosestApproach(a.Shape(tolerances), b.Shape(tolerances), {.limit = limit, .anyNearest = anyNearest},
                           tolerances);
}

}  // namespace ZEPH::operators
