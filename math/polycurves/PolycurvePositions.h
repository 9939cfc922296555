// Positions along a polycurve: at a distance from its start, nearest to a point, and the stretch between two of them.
//
// A polycurve counts as one curve through its parts in order. From the end of one part to the start of the next there
// is no way.

#pragma once

#include <optional>

#include "math/lines/VertexAttributes.h"
#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// How lengths are measured. In space, every segment is a line between two heights.
enum class Measure : uint8_t { Plane, Space };

double LengthOf(const PolycurveView& view, const PolySegment& segment, Measure measure, const Tolerances& tolerances);

// Where a segment lies along a polycurve. All distances are sums over the segments in their order, so that the end of one is
// the start of the next, and that of the last one is the length, to the last bit.
struct SegmentSpan {
    double start = 0, end = 0;
    double length = 0;  // which hardly is the difference

    double At(double ratio) const {  // before the start or beyond the end on an extension
        if (ratio == 0) return start;
        return ratio < 1 ? std::min(start + ratio * length, end) : end + (ratio - 1) * length;
    }
};
SegmentSpan SpanOf(const PolycurveView& view, const PolySegment& segment, Measure measure,
                   const Tolerances& tolerances);

struct PositionOnSegment {
    PolySegment segment;
    double distance;  // along the segment; before its start or beyond its end outside of the polycurve
    double length;    // of the segment
};
// The first segment that reaches so far, or the last one. None without segments.
std::optional<PositionOnSegment> PositionAtDistance(const PolycurveView& view, double distance, Measure measure,
                                                    const Tolerances& tolerances);

struct NearestOnPolycurve {
    PolySegment segment;
    WKSPoint point;
    double ratio;      // along the segment
    SegmentSpan span;  // of the segment
    double distance;   // from the query point
    bool right;        // the query point lies to the right of the way

    double DistanceAlong() const { return span.At(ratio); }
};
// The first of several that are equally near. Only the outer ends of the polycurve extend. Where the way turns at the
// nearest point, the side is that of the turn as a whole. None without segments.
std::optional<NearestOnPolycurve> NearestPointOn(const PolycurveView& view, const WKSPointZ& p, uint32_t extension,
                                                 Measure measure, const Tolerances& tolerances);

// The same without extensions, for a caller who knows the nearest segment, by the vertex that it starts at. Without
// `wantsDistanceAlong` that stays 0, which saves the walk from the start.
NearestOnPolycurve NearestPointOnSegment(const PolycurveView& view, size_t vertex, const WKSPointZ& p, Measure measure,
                                         bool wantsDistanceAlong, const Tolerances& tolerances);

// Cuts a stretch out of segments that are brought one by one, in order along the way.
class StretchCutter {
public:
    // From one distance to a later one. Ends snap to vertices within the tolerance, and what would be left of a segment there
    // stays out if it is no longer than that.
    StretchCutter(double from, double to, double tolerance, uint32_t attributes)
        : from_(from), to_(to), tolerance_(tolerance), result_{.attributes = attributes} {}

    // `start` is the distance of the segment's start. False when the stretch ends before it.
    bool Add(const AnySegment& shape, const SegmentAttributeBlock& attributes, size_t part, double start, double length,
             const Tolerances& tolerances);
    PolycurveData Result() { return std::move(result_); }

private:
    double from_, to_, tolerance_;
    size_t openPart_ = SIZE_MAX;
    PolycurveData result_;
};

// From one distance to a later one, with a part for each part that is touched.
PolycurveData Subcurve(const PolycurveView& view, double from, double to, Measure measure, double tolerance,
                       const Tolerances& tolerances);

// Goes on with the first part of another polycurve, which starts where the last part ends.
void ContinueWith(PolycurveData& data, const PolycurveView& next);

}  // namespace ZEPH
