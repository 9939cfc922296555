// What lies beside a polycurve or beyond its ends is told by the segments that meet or end there. One without a length has no
// direction: a vertex that is given twice, or nearly so, must not change the answers.

#pragma once

#include "math/polycurves/PolycurvePositions.h"

namespace ZEPH {

// Where the way begins, or ends: the first or last segment that is longer than the tolerance. It is the one that goes on beyond
// there. Where none is, the first with a length, or the first. There are segments.
PolySegment OuterSegment(const PolycurveView& view, bool atEnd, Measure measure, const Tolerances& tolerances);

// A position at an end of the way, or beyond it, on the segment that leads there; all others stay where they are. A line is led to
// the very end, whose values come along.
struct PositionAtEnd {
    PositionOnSegment position;
    SegmentAttributeBlock values;
};
PositionAtEnd LedToEnd(const PolycurveView& view, const PositionOnSegment& position, Measure measure,
                       const Tolerances& tolerances);

// To which side a way turns that comes back nearly along itself: the sine of the turn, positive to the left. At the cusp itself
// rounding decides, and the two segments may even cross. So they are compared where they have parted by the width, or half way
// along the shorter one. 0 where all of that comes back within the tolerance.
double TurnAtCusp(const PolySegment& arriving, const PolySegment& leaving, double width, double tolerance,
                  const Tolerances& tolerances);

// The side of the whole way on which a point lies, with the position on a segment that is nearest to it. At a vertex, two
// segments may disagree. Then the point lies beyond the outside of a turn: to the right of a left turn.
bool IsRightOf(const PolycurveView& view, const PolySegment& segment, const NearestPosition& nearest, const WKSPoint& p,
               const Tolerances& tolerances);

}  // namespace ZEPH
