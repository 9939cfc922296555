// Segments in other spatial references.

#pragma once

#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// Whether coordinates change on the way from one reference to the other.
bool ChangesCoordinates(ISpatialReference* from, ISpatialReference* to);

// The segment transforms itself from one reference into the other, by the points that stand for it. It does not change
// its reference. S_FALSE: one of the points has no position there, and the segment is as it was.
HRESULT ProjectSegment(ITransform2D& segment, ISpatialReference* from, ISpatialReference* to);

// The heights at both ends of a segment, where projections convert them. Throws FailedCall.
void ProjectHeights(const WKSPoint (&ends)[2], double (&heights)[2], ISpatialReference* from, ISpatialReference* to);

}  // namespace ZEPH
