// How the tangent of a Bezier curve turns, and where the curve comes back to itself.

#pragma once

#include <vector>

#include "math/curves/BezierCore.h"

namespace ZEPH {

// A stretch that turns to one side only, without a cusp.
struct BezierBend {
    BezierCore shape;
    double start, end;  // parameters on the whole curve
    double turn;        // in radians, positive to the left
};
struct BezierBends {
    int count = 0;
    BezierBend bends[3];

    std::span<const BezierBend> All() const { return {bends, static_cast<size_t>(count)}; }
    double TotalTurn() const;  // to either side
};
BezierBends BendsOf(const BezierCore& curve);

// The ends of lines along which the tangent turns by no more than the angle, and by the same within each bend. Where
// that takes too many lines, the angle grows; none when there are not even enough for the bends.
std::vector<SegmentPosition> PositionsAtEqualTurns(const BezierCore& curve, double maxTurn, int mostLines);

// Both parameters at which the curve passes the point where its loop closes, or none.
SegmentTurns SelfCrossingOf(const BezierCore& curve);

}  // namespace ZEPH
