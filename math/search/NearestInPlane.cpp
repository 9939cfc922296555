/*
 * Answers nearest-point and nearest-vertex questions about one polycurve through the tree that the
 * TreeSlot gives for the view. The search settles which segment or vertex is nearest, and the
 * details are then worked out for that one alone. Distances along the curve are read from the
 * DistanceIndex where there is one, and otherwise come with the segment's own answer.
 */
#include "math/search/NearestInPlane.h"

#include "math/search/IndexedShape.h"

namespace ZEPH {

NearestOnPolycurve NearestInPlane(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances,
                                  const WKSPoint& p, bool wantsDistanceAlong, const Tolerances& tolerances) {
    const IndexedShape shape(view, index.For(view, tolerances), IndexedShape::Kind::Curves);
    const uint32_t nearest = FindNearest(shape, p, kNoLimit, tolerances).element;
    // Null also where no distance index comes back, and NearestPointOnSegment then has to work out
    // the way by itself.
    const DistanceIndex* const along = wantsDistanceAlong ? distances.Index(view, Measure::Plane, tolerances) : nullptr;
    NearestOnPolycurve found = NearestPointOnSegment(view, nearest, p, wantsDistanceAlong && !along, tolerances);
    if (along) {
        found.span = {along->OfVertex(nearest), along->OfVertex(nearest + 1),
                      LengthOf(view, found.segment, Measure::Plane, tolerances)};
    }
    return found;
}

std::optional<uint32_t> NearestVertexInPlane(const PolycurveView& view, TreeSlot& index, const WKSPoint& p,
                                             double radius, const Tolerances& tolerances) {
    // Nearly every vertex starts a segment, and so is an element of the index.
    const IndexedShape starts(view, index.For(view, tolerances), IndexedShape::Kind::Points);
    std::optional<uint32_t> nearest;
    if (const NearestElement start = FindNearest(starts, p, radius, tolerances)) nearest = start.element;
    // The last vertex of a part starts no segment, so each is compared here by hand.
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.PartStart(part) == view.PartEnd(part)) continue;
        const auto last = static_cast<uint32_t>(view.PartEnd(part) - 1);
        const double distance = Distance(view.points[last], p);
        if (!(distance <= radius)) continue;
        const double least = nearest ? Distance(view.points[*nearest], p) : kNoLimit;
        if (distance < least || (distance == least && last < *nearest)) nearest = last;
    }
    return nearest;
}

}  // namespace ZEPH
