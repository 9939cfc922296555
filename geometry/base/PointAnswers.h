// Answers that fill a caller's point.

#pragma once

#include "platform/com/Boundary.h"
#include "zeph/Points.h"

namespace ZEPH {

// The reference comes first: geometries in another one that hold the point go on with what it was.
inline void PutPosition(IPoint& point, const WKSPoint& position, ISpatialReference* reference) {
    Check(point.PutSpatialReference(reference));
    Check(point.PutCoords(position.x, position.y));
}

}  // namespace ZEPH
