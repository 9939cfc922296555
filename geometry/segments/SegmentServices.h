// What the shells of segments share beside the template: reading foreign segments, regular cuts, and the shift of
// longitudes.

#pragma once

#include <optional>
#include <span>

#include "math/curves/SegmentCore.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"

namespace ZEPH {

// The shape of a segment of any implementation; false when it is of another kind.
template <SegmentCore S>
bool ReadSegment(ISegment* segment, S& core) {
    GeometryTypeCode type{};
    if (Failed(segment->GeometryType(&type)) || type != S::kType) return false;
    const auto recorder = Query<IZEPHSegment>(segment);
    VARIANT_BOOL isEmpty = VARIANT_FALSE;
    uint8_t record[256];
    uint32_t size = 0;
    WKSPoint from, to;
    if (!recorder || Failed(segment->IsEmpty(&isEmpty))) return false;
    if (isEmpty) {
        core = {};
        return true;
    }
    if (Failed(segment->QueryFromWKSPoint(&from)) || Failed(segment->QueryToWKSPoint(&to))) return false;
    if (Failed(recorder->QueryCurveRecord(record, &size)) || size != S::kRecordSize) return false;
    core = S::FromRecord(from, to, record, {});
    return true;
}

// Where to cut a segment first at a distance and then every step, as ratios. None when the steps lead nowhere or there
// are too many of them to count. Cuts closer to an end than the tolerance are left out.
struct Division {
    double first, step;
    int count;  // of pieces
};
std::optional<Division> DivideByLength(double length, double first, double step, bool asRatio, double tolerance);

// Moves the points west of the longitude east by a full circle. False, with nothing moved, when the points lie on both
// sides without a gap of half a circle: that would tear the segment.
bool ShiftAcrossPeriod(std::span<WKSPoint> points, double longitude, double halfCircle);

}  // namespace ZEPH
