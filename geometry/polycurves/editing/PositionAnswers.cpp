/*
 * Writes what is known of a nearest point to the places a caller has given, and skips those that
 * are null. Clear resets the two distances and the side but leaves the point alone; Tell fills
 * them, and the point with its interpolated attributes last.
 */
#include "geometry/polycurves/editing/PositionAnswers.h"

#include "geometry/segments/SegmentAttributes.h"

namespace ZEPH {

void NearestAnswers::Clear() const {
    // No value, rather than zero, marks a distance that is not known, as zero is a real answer.
    if (distanceAlong) *distanceAlong = kNoValue;
    if (distanceFrom) *distanceFrom = kNoValue;
    if (rightSide) *rightSide = VARIANT_FALSE;
}

HRESULT NearestAnswers::Tell(const PolycurveView& view, const NearestOnPolycurve& found, double unit,
                             ISpatialReference* reference) const {
    // Only the distance along is divided by the unit; the distance from the curve stays a length.
    if (distanceAlong) *distanceAlong = found.DistanceAlong() / unit;
    if (distanceFrom) *distanceFrom = found.distance;
    if (rightSide) *rightSide = ToVariantBool(found.right);
    if (!point) return S_OK;
    const auto values = Interpolate(AttributesOf(view, found.segment), found.ratio, view.Attributes());
    return PutResult(point, found.point, reference, values);
}

}  // namespace ZEPH
