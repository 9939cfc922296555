// Points of curves on a screen.

#pragma once

#include <cstring>
#include <span>

#include "platform/com/Boundary.h"
#include "math/base/Numbers.h"
#include "transform/CoordinateArrays.h"

namespace ZEPH {

struct DevicePoint {
    int32_t x, y;

    friend bool operator==(const DevicePoint&, const DevicePoint&) = default;
};

// Lines from point to point.
template <int32_t Count>
struct LinesRecord {
    int32_t kind = 2, count = Count;
    DevicePoint points[Count];
};

// A part of the ellipse in an upright rectangle.
struct PieRecord {
    enum Kind : int32_t { Clockwise = 6, CounterClockwise = 7 } kind;
    DevicePoint points[4];  // opposite corners, then the ends
};

// Without a display, the nearest integers. Throws what the display fails with.
inline void PutOnDevice(ITransformation* display, std::span<const WKSPoint> points, DevicePoint* out) {
    if (display) {
        RequirePlane(*display);
        const int32_t count = static_cast<int32_t>(points.size());
        Check(display->TransformToDevicePoints(TransformDirection::Forward, count, &points[0].x, &out->x));
        return;
    }
    const auto nearest = [](double value) { return ToInt32(Clamp(std::round(value), INT32_MIN, INT32_MAX)); };
    for (const WKSPoint& p : points) *out++ = {nearest(p.x), nearest(p.y)};
}

// Fills the caller's buffer, which may lie at any address.
template <class Record>
HRESULT GiveDrawing(const Record& record, uint32_t* size, uint8_t* buffer) {
    std::memcpy(buffer, &record, sizeof record);
    *size = sizeof record;
    return S_OK;
}

}  // namespace ZEPH
