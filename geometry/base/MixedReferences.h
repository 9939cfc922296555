// Geometries of callers that may have another spatial reference than the one they are to work with. Each comes as itself, or
// as a projected copy; what has no image there is empty. Those without a reference are taken as they are. Throws FailedCall
// when the datum shift fails.

#pragma once

#include "runtime/GeometryAccess.h"
#include "zeph/ComPtr.h"
#include "zeph/Points.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class GeometryView;

WKSPoint PositionOf(IPoint* point, ISpatialReference* reference);
WKSPointZ PositionZOf(IPoint* point, ISpatialReference* reference);
GeometryView ViewOf(IGeometry& geometry, ISpatialReference* reference);
ComPtr<ISegment> SegmentIn(ISegment* segment, ISpatialReference* reference);

}  // namespace ZEPH
