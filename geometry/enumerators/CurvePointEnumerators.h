// Points along a curve that a search or a split has found, for callers to walk through.

#pragma once

#include <vector>

#include "zeph/ComPtr.h"
#include "zeph/Enumerators.h"
#include "zeph/Points.h"

namespace ZEPH {

struct FoundPoint {
    ComPtr<IPoint> point{};
    int32_t part = 0, segment = 0;
    double distanceAlong = 0;  // or the ratio, as the caller asked
    bool right = false;        // of the way along the curve
    bool marked = false;       // all up to the next point is just as near
};
ComPtr<IEnumPointAndDistance> EnumerateFoundPoints(std::vector<FoundPoint> positions);

struct SplitPoint {
    ComPtr<IPoint> point{};
    int32_t part = 0, vertex = 0;  // of the new vertex
    double distance = 0;           // along the curve
    VertexAttributeRecord attributes{};
};
// In the order of the splits.
ComPtr<IEnumSplitPoint> EnumerateSplitPoints(std::vector<SplitPoint> positions);

}  // namespace ZEPH
