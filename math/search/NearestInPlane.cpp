#include "math/search/NearestInPlane.h"

#include "math/search/IndexedShape.h"

namespace ZEPH {

NearestOnPolycurve NearestInPlane(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances,
                                  const WKSPoint& p, bool wantsDistanceAlong, const Tolerances& tolerances) {
    const IndexedShape shape(view, index.For(view, tolerances), IndexedShape::Kind::Curves);
    const uint32_t nearest = FindNearest(shape, p, kNoLimit, tolerances).element;
    const DistanceIndex* const along = wantsDistanceAlong ? distances.Index(view, Measure::Plane, tolerances) : nullptr;
    NearestOnPolycurve found = NearestPointOnSegment(view, nearest, p, wantsDistanceAlong && !along, tolerances);
    if (along) found.distanceAlong = along->OfVertex(nearest);
    return found;
}

}  // namespace ZEPH
