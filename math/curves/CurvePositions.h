// Searches that several kinds of curves share: for points on their tangents, on lines along the axes, and on the
// boundary of a rectangle; and how they follow their ends. Beside what SegmentCore asks for, a kind has
// VelocityAt(parameter), the derivative of PointAt.

#pragma once

#include <algorithm>
#include <array>

#include "math/curves/BoundaryPassing.h"
#include "math/curves/LineCore.h"
#include "math/base/NumericSolvers.h"

namespace ZEPH {

// The nearest point of the curve itself, or a nearer one on a tangent that it runs on along. There the parameter goes
// on as the ratio does.
template <class Curve>
NearestPosition OrOnTangents(NearestPosition nearest, const Curve& curve, const WKSPoint& p, uint32_t extension) {
    for (const bool atStart : {true, false}) {
        if (!(extension & (atStart ? ExtendTangentAtStart : ExtendTangentAtEnd))) continue;
        const double end = atStart ? 0 : 1;
        const WKSPoint endPoint = curve.PointAt(end), direction = curve.DirectionAt(end);
        const double along = Dot(p - endPoint, direction);
        const WKSPoint foot = endPoint + along * direction;
        if ((atStart ? along < 0 : along > 0) && Distance(p, foot) < nearest.distance) {
            nearest = {foot, end + along / curve.Length(), Distance(p, foot), Cross(direction, p - endPoint) < 0};
        }
    }
    return nearest;
}

// Turns, scales and moves one line onto the other. A line without length is only moved.
Affine2 SimilarityOf(const LineCore& line, const LineCore& image);

// Where to cut a curve: strictly between its ends, in order.
struct CurveCuts {
    int count = 0;
    SegmentPosition positions[4];
};
// Of two lists of positions, either of which may be empty, those that leave no piece shorter than the tolerance.
template <class Curve>
CurveCuts CutsApart(const Curve& curve, const std::array<SegmentTurns, 2>& lists, double tolerance) {
    SegmentPosition wanted[4];
    const SegmentPosition* const end =
        std::ranges::merge(std::span(lists[0].positions, lists[0].count), std::span(lists[1].positions, lists[1].count),
                           wanted, {}, &SegmentPosition::parameter, &SegmentPosition::parameter)
            .out;
    CurveCuts cuts;
    SegmentPosition last{0, curve.from};
    for (const SegmentPosition* position = wanted; position != end; ++position) {
        const double before = curve.Stretch(last, *position).Size(),
                     after = curve.Stretch(*position, {1, curve.to}).Size();
        if (before > tolerance && after > tolerance) last = cuts.positions[cuts.count++] = *position;
    }
    return cuts;
}

// Lines along the axes

constexpr double CoordinateOf(const WKSPoint& p, Axis axis) { return axis == Axis::X ? p.x : p.y; }

// Calls visit(point) wherever the coordinate of the curve has the value, in order. Ends and turns need only come within
// the tolerance of it. These are four points at most.
template <class Curve, class Visit>
void ForEachPositionAt(const Curve& curve, Axis axis, double value, double tolerance, Visit&& visit) {
    const auto beyond = [&](const WKSPoint& p) { return CoordinateOf(p, axis) - value; };
    const auto isThere = [&](const WKSPoint& p) { return tolerance >= std::abs(beyond(p)); };
    if (isThere(curve.from)) visit(SegmentPosition{0, curve.from});
    ForEachMonotoneStretch(curve, axis, [&](const SegmentPosition& start, const SegmentPosition& end) {
        const bool rises = beyond(end.point) > 0;
        if (isThere(end.point)) {
            visit(end);
        } else if (!isThere(start.point) && (beyond(start.point) > 0) != rises) {
            const double parameter = SolveBracketed(start.parameter, end.parameter, rises, [&](double t) {
                return ValueAndSlope{beyond(curve.PointAt(t)), CoordinateOf(curve.VelocityAt(t), axis)};
            });
            visit(SegmentPosition{parameter, curve.PointAt(parameter)});
        }
    });
}

// Rectangles

constexpr std::array<std::pair<Axis, double>, 4> BoundaryLinesOf(const WKSEnvelope& e) {
    return {{{Axis::X, e.xMin}, {Axis::X, e.xMax}, {Axis::Y, e.yMin}, {Axis::Y, e.yMax}}};
}

// Whether no point of the curve lies in the rectangle or within the tolerance of its sides.
template <class Curve>
bool Disjoint(const WKSEnvelope& rectangle, const Curve& curve, const Tolerances& tolerances) {
    const WKSEnvelope reach = Expanded(rectangle, tolerances.XYInForceOr(0));
    if (curve.IsEmpty() || Disjoint(curve.Envelope(), reach)) return true;
    bool meets = Contains(reach, curve.from);
    for (const auto& [axis, value] : BoundaryLinesOf(reach)) {
        ForEachPositionAt(curve, axis, value, 0, [&](SegmentPosition position) {
            (axis == Axis::X ? position.point.x : position.point.y) = value;  // not a rounding beside it
            meets |= Contains(reach, position.point);
        });
    }
    return !meets;
}

// A curve that touches a side from within leaves the rectangle there and enters it again.
template <class Curve>
void AddTouchesFromWithin(BoundaryCrossings& crossings, const Curve& curve, Axis axis, const WKSEnvelope& rectangle,
                          double tolerance) {
    const WKSEnvelope inner = Expanded(rectangle, -tolerance), outer = Expanded(rectangle, tolerance);
    const double middle = CoordinateOf(Center(rectangle), axis);
    ForEachMonotoneStretch(curve, axis, [&](const SegmentPosition& start, const SegmentPosition& turn) {
        if (turn.parameter == 1 || Contains(inner, turn.point) || !Contains(outer, turn.point)) return;
        const double before = CoordinateOf(start.point, axis), there = CoordinateOf(turn.point, axis);
        const WKSPoint across = axis == Axis::X ? WKSPoint{middle, turn.point.y} : WKSPoint{turn.point.x, middle};
        const bool comesFromWithin = (there - before) * (there - middle) > 0 && std::abs(there - before) > tolerance;
        if (!comesFromWithin || !Contains(inner, across)) return;
        const double ratio = curve.RatioAt(turn.parameter), boundaryDistance = BoundaryDistance(rectangle, turn.point);
        crossings.Add(ratio, boundaryDistance);
        crossings.Add(ratio, boundaryDistance);
    });
}

enum class CrossingOrder : uint8_t { RoundTheBoundary, AlongTheCurve };
void Sort(BoundaryCrossings& crossings, CrossingOrder order);

// See CrossBoundary in SegmentCore.h.
template <class Curve>
BoundaryCrossings CrossBoundaryOf(const Curve& curve, const WKSEnvelope& rectangle, bool keepsBoundary,
                                  CrossingOrder order, const Tolerances& tolerances) {
    const double tolerance = HasValue(tolerances.xy) ? tolerances.xy : 0;
    const WKSEnvelope inner = Expanded(rectangle, -tolerance), extent = curve.Envelope();
    BoundaryCrossings crossings;
    if (!Disjoint(extent, inner) && !Contains(inner, extent)) {
        // With the turns among them, no stretch between two points only touches the boundary halfway.
        std::array<double, 4 * 4 + 4> positions;
        size_t count = 0;
        for (const auto& [axis, value] : BoundaryLinesOf(rectangle)) {
            ForEachPositionAt(curve, axis, value, 0,
                              [&](const SegmentPosition& at) { positions[count++] = at.parameter; });
        }
        for (const SegmentTurns& turns : {curve.Turns(Axis::X), curve.Turns(Axis::Y)}) {
            for (int i = 0; i < turns.count; ++i) positions[count++] = turns.positions[i].parameter;
        }
        std::sort(positions.begin(), positions.begin() + count);
        crossings = PassBoundary(curve, {positions.data(), count}, rectangle, tolerances);
        for (const Axis axis : {Axis::X, Axis::Y}) AddTouchesFromWithin(crossings, curve, axis, rectangle, tolerance);
        Sort(crossings, order);
    }
    crossings.sidesExceeded = SidesExceeded(extent, keepsBoundary ? rectangle : inner);
    return crossings;
}

}  // namespace ZEPH
