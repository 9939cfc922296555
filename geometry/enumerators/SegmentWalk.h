// The enumerators over the segments of paths, polylines and polygons.
//
// They follow the geometry through its changes, as far as the point where they stand still exists. Where a geometry has
// no segment objects, the one just handed out is overwritten by the next step.

#pragma once

#include <vector>

#include "geometry/enumerators/CurveSource.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

ComPtr<IEnumSegment> EnumerateSegments(CurveSource& source);

// Those with the given part and index, in this order.
struct SegmentIndexPair {
    int32_t part, segment;
};
ComPtr<IEnumSegment> EnumerateSegments(CurveSource& source, std::vector<SegmentIndexPair> segments);

}  // namespace ZEPH
