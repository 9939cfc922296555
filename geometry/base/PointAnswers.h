// Answers that fill a caller's point.

#pragma once

#include "platform/com/Boundary.h"
#include "zeph/Points.h"

namespace ZEPH {

// The place may lie in another reference than the point. A point without a place goes there from nowhere, so that geometries
// that hold it follow, as when it is moved: one that is taken to another reference leaves them.
inline void PutPosition(IPoint& point, const WKSPoint& position, ISpatialReference* reference) {
    Check(point.PutCoords(kNoValue, kNoValue));
    Check(point.PutSpatialReference(reference));
    Check(point.PutCoords(position.x, position.y));
}

}  // namespace ZEPH
