// Rings whose sides miss each other by more than the tolerance, as whoever computes each side by itself may draw them. Such a
// ring keeps its segments, and has gaps for whoever asks for its length or whether it is simple. But it is one way round: for
// its area, and for all that is made of it, lines lead over the gaps.

#pragma once

#include <functional>

#include "geometry/polycurves/ViewOf.h"

namespace ZEPH {

class PathBase;
class PolyBase;

// Itself, or AsArea() where rings have gaps.
PolyBase& WithoutGaps(PolyBase& polycurve);
GeometryView ViewWithoutGaps(PathBase& path);

// Of a polygon: each ring ends where it begins.
PolycurveData WholeRings(PolyBase& polygon);

// For edits that leave no gaps: the lines become segments of the polygon.
void BridgeGaps(PolyBase& polycurve);
// For edits that can fail: they are made on a copy, which replaces the polygon when they succeed.
HRESULT EditWholeCopy(PolyBase& polygon, const std::function<HRESULT(PolyBase& whole)>& edit);

}  // namespace ZEPH
