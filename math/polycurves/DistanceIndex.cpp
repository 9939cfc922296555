#include "math/polycurves/DistanceIndex.h"

#include <algorithm>

namespace ZEPH {

DistanceIndex::DistanceIndex(const PolycurveView& view, const Tolerances& tolerances) {
    distances_.reserve(view.points.size());
    double before = 0;
    for (const PolySegment& segment : Segments(view)) {
        distances_.resize(segment.vertex + 1, before);  // with the end of the last part, and parts without segments
        before += LengthOf(view, segment, Measure::Plane, tolerances);
    }
    distances_.resize(view.points.size(), before);
}

PositionOnSegment DistanceIndex::PositionAt(const PolycurveView& view, double distance,
                                            const Tolerances& tolerances) const {
    // The first vertex that lies so far ends the segment. There is none beyond the end, and for NaN.
    const bool isWithin = distance <= distances_.back();
    const auto end = isWithin ? std::ranges::lower_bound(distances_, distance) : distances_.end();
    const auto segmentAt = [&] {
        if (end == distances_.begin()) return *Segments(view).begin();
        if (end != distances_.end()) return SegmentFrom(view, static_cast<size_t>(end - distances_.begin()) - 1);
        size_t part = view.PartCount() - 1;
        while (view.SegmentCountOfPart(part) == 0) --part;
        return SegmentAt(view, part, view.SegmentCountOfPart(part) - 1);
    };
    const PolySegment segment = segmentAt();
    return {segment, distance - distances_[segment.vertex], LengthOf(view, segment, Measure::Plane, tolerances)};
}

}  // namespace ZEPH
