// The lines that take the place of true curves in the topology engine.
//
// Lines and curves have to meet alike. So segments get a common vertex where a curve meets them; and the lines that follow a
// curve are divided until no end of another line lies between them and the curve: then all lines lie to each other as the
// curves do. Where nothing else is near, sixteen lines do for a circle. Two circles that touch cost some dozen lines more, on
// either side of the point where they do. Curves that run beside each other get vertices side by side, however little there
// is between them.

#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "math/curves/CircularArcCore.h"
#include "topology/base/Watch.h"
#include "topology/curves/Operand.h"

namespace ZEPH::topology {

// A new vertex between the ends of a segment.
struct CurveVertex {
    uint32_t segment;  // the vertex that the segment starts at
    double parameter;
    WKSPoint point;
    bool isBreak;  // another segment meets this one here

    std::pair<uint32_t, double> Position() const { return {segment, parameter}; }
};

// By operand, and in order along each.
using CurveVertices = std::vector<std::vector<CurveVertex>>;

// Where true curves meet other segments elsewhere than at common vertices; none within the tolerance of another one or of
// an end of its segment.
CurveVertices FindCurveBreaks(const Frame& frame, std::span<const Operand> operands, const Watch& watch);

// Whether a caller can follow an arc itself. The centre of one that is nearly straight lies so far out that its digits are too
// coarse. Others are followed at any tolerance, as this can be finer than the digits of the coordinates.
inline bool CanBeFollowed(const CircularArcCore& arc, double tolerance) {
    constexpr double kFarthest = 0x1p45;  // tolerances
    constexpr double kBent = 1000;        // lengths
    return arc.form == CircularArcCore::Form::Arc && arc.radius < std::max(kFarthest * tolerance, kBent * arc.Length());
}

// Of a stretch nearly all round an arc's circle, whose ends have been moved beside it: as one arc it would swing round them by
// more than the tolerance. Its halves hardly move.
bool IsBetterHalved(const CircularArcCore& arc, const SegmentPosition& start, const SegmentPosition& end,
                    double tolerance);

// The breaks, and the ends of all lines in the place of curves. No line strays farther from its curve than `mostDeviation`. A
// hundred times as much will do for circular arcs of a radius above `followedFrom`, which the caller follows where it can.
CurveVertices DivideCurves(const Frame& frame, std::span<const Operand> operands, const Watch& watch,
                           double mostDeviation = HUGE_VAL, double followedFrom = HUGE_VAL);

// Beyond the size of the Earth, curves are followed to a share of their own size. Else one that reaches out to 1e15 would
// become a billion lines.
inline constexpr double kLeastShare = 1e-10;

// How far a segment may be from the line between two of its positions.
double StrayOf(const AnySegment& segment, const SegmentPosition& start, const SegmentPosition& end);

// Whether two lines cross or come within the reach of each other. The sides that their ends lie on decide, which rounding
// leaves alone even where one is a thousand million times as long as the other.
bool AreLinesWithin(double reach, const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1);

}  // namespace ZEPH::topology
