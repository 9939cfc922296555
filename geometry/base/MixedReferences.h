// Geometries of callers that may have another spatial reference than the one they are to work with. Each comes as itself, or
// as a projected copy; what has no image there is empty. Those without a reference are taken as they are. Throws FailedCall
// when the datum shift fails.

#pragma once

#include <initializer_list>

#include "runtime/GeometryAccess.h"
#include "zeph/ComPtr.h"
#include "zeph/Points.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class GeometryView;

// What something made from these points counts in: its own reference, or while it has none, that of the first point with one.
// Points may be null.
ComPtr<ISpatialReference> ReferenceFor(ISpatialReference* own, std::initializer_list<IPoint*> points);

WKSPoint PositionOf(IPoint* point, ISpatialReference* reference);
WKSPointZ PositionZOf(IPoint* point, ISpatialReference* reference);
GeometryView ViewOf(IGeometry& geometry, ISpatialReference* reference);
ComPtr<ISegment> SegmentIn(ISegment* segment, ISpatialReference* reference);

}  // namespace ZEPH
