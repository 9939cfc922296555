// The way back for maps that have formulas in one direction only.

#pragma once

#include "platform/projection/Lanes.h"

namespace ZEPH::projection {

// Finds the longitude and latitude that `forward` takes to (x, y), starting from those given and
// following slopes measured beside them. NaN where the steps do not end.
template <class V, class Forward>
ZEPH_INLINE void SolveInverse(const Forward& forward, V& x, V& y, const V& firstLongitude, const V& firstLatitude) {
    constexpr double kBeside = 1e-6;
    V longitude = firstLongitude, latitude = firstLatitude, step{};
    for (int i = 0; i < 9; ++i) {
        V x0 = longitude, y0 = latitude;
        V x1 = longitude + kBeside, y1 = latitude;
        V x2 = longitude, y2 = latitude + kBeside;
        forward(x0, y0);
        forward(x1, y1);
        forward(x2, y2);
        const V xEast = (x1 - x0) / kBeside, yEast = (y1 - y0) / kBeside;
        const V xNorth = (x2 - x0) / kBeside, yNorth = (y2 - y0) / kBeside;
        const V size = xEast * yNorth - xNorth * yEast, offX = x - x0, offY = y - y0;
        const V east = (offX * yNorth - offY * xNorth) / size, north = (offY * xEast - offX * yEast) / size;
        longitude += east;
        latitude += north;
        step = Abs(east) + Abs(north);
    }
    x = step < 1e-12 ? longitude : __builtin_nan("") + V{};
    y = latitude;
}

}  // namespace ZEPH::projection
