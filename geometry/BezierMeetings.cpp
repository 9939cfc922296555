#include "geometry/BezierCore.h"
#include "geometry/CurveIntersections.h"

namespace ZEPH {

SegmentIntersections Intersect(const LineCore& a, uint32_t, const BezierCore& b, uint32_t, const Tolerances& tolerances) {
    return IntersectCurves(CurveView(a), CurveView(b), tolerances);
}
SegmentIntersections Intersect(const BezierCore& a, uint32_t, const BezierCore& b, uint32_t, const Tolerances& tolerances) {
    return IntersectCurves(CurveView(a), CurveView(b), tolerances);
}

BorderCrossings BezierCore::CrossBorder(const WKSEnvelope&, bool, const Tolerances&) const { return {}; }

}  // namespace ZEPH
