// The nearest point of a polycurve that is asked again and again.

#pragma once

#include "math/polycurves/DistanceIndex.h"
#include "math/search/TreeSlot.h"

namespace ZEPH {

// As NearestPointOn in the plane, without extensions. There are segments. Without `wantsDistanceAlong` that stays 0.
NearestOnPolycurve NearestInPlane(const PolycurveView& view, TreeSlot& index, DistancesAlong& distances,
                                  const WKSPoint& p, bool wantsDistanceAlong, const Tolerances& tolerances);

}  // namespace ZEPH
