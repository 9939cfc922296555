// Segments as plain values: what a kind of segment supplies, and what holds for all kinds alike.
//
// Each kind is a record with member functions, in a header of its own: LineCore, CircularArcCore, EllipticArcCore,
// BezierCore. They know no interface and no thread settings, allocate nothing and never fail: what cannot be computed
// is empty or NaN. The concept SegmentCore below lists what they must have.
//
// Two numbers tell a position on a segment. Both are 0 at the from point and 1 at the to point, and only grow between:
//   ratio        the share of the length; this is what callers speak of
//   parameter    what the mathematics of the kind runs on. For lines and circular arcs it is the ratio, for Bezier
//                curves t, for elliptic arcs the share of the swept parametric angle
// Outside of [0, 1] both continue the curve itself (a line, a circle, an ellipse).

#pragma once

#include <concepts>
#include <cstdint>
#include <limits>
#include <span>

#include "math/lines/LineConstructions.h"
#include "math/lines/LineKernels.h"
#include "math/base/Envelopes.h"
#include "math/transforms/Affine2.h"
#include "zeph/Geometry.h"

namespace ZEPH {

struct SegmentPosition {
    double parameter;
    WKSPoint point;
};

// Points strictly between the ends where the segment turns round along one axis, in order.
enum class Axis : uint8_t { X, Y };
struct SegmentTurns {
    int count = 0;
    SegmentPosition positions[2];
};

// Points of a segment whose tangents pass through a given point.
struct TangentPoints {
    int count = 0;
    SegmentPosition positions[4];
};

// For searches of what is nearest, however far that is.
inline constexpr double kNoLimit = std::numeric_limits<double>::infinity();

struct NearestPosition {
    WKSPoint point = kEmptyPoint;  // empty: there is no such point
    double parameter = kNoValue;
    double distance = kNoValue;
    bool right = false;  // the query point lies to the right of the way
};

// The area between the curve and its chord, positive where the curve lies to the left of the way from `from` to `to`,
// so that a clockwise ring sums up to a positive area; and its first moments about (0, 0).
struct ChordMoments {
    double area = 0, x = 0, y = 0;
};

struct FarthestPoint {
    double distance = 0;
    SegmentPosition position{0, kEmptyPoint};
};

// How finely lines must follow a curve. All that is set must hold; NaN asks for nothing.
struct Fineness {
    double maxLength = kNoValue;     // of a line
    double maxDeviation = kNoValue;  // of the curve from a line
    double maxTurn = kNoValue;       // of the tangent along a line, in radians
    int mostLines = 1 << 20;         // holds whatever the others ask for
};

// Where a segment crosses the boundary of a rectangle: ratios, and the ways along the boundary (see BoundaryDistance).
struct BoundaryCrossings {
    static constexpr int kMost = 16;
    int count = 0;
    double ratios[kMost], boundaryDistances[kMost];
    uint32_t sidesExceeded = 0;  // see SidesExceeded

    void Add(double ratio, double boundaryDistance) {
        if (count == kMost) return;
        ratios[count] = ratio;
        boundaryDistances[count++] = boundaryDistance;
    }
};

// What a kind supplies. `from` and `to` are the ends as they were given, bit for bit; a default-made record is empty.
template <class S>
concept SegmentCore = std::default_initializable<S> && std::copyable<S> &&
    requires(const S s, S changed, double parameter, double ratio, uint32_t extension, const WKSPoint& p,
             const SegmentPosition& position, const WKSEnvelope& rectangle, const Tolerances& tolerances,
             uint8_t* record, const Affine2& mapping) {
    { S::kType } -> std::convertible_to<GeometryTypeCode>;
    { s.from } -> std::convertible_to<WKSPoint>;
    { s.to } -> std::convertible_to<WKSPoint>;
    { s.IsEmpty() } -> std::same_as<bool>;

    // Measures. Size is a cheap length of the same order, from which a tolerance can be derived.
    { s.Length() } -> std::same_as<double>;
    { s.Size() } -> std::same_as<double>;
    { s.Envelope() } -> std::same_as<WKSEnvelope>;  // EnvelopeOfTurns(*this) will do
    { s.Moments() } -> std::same_as<ChordMoments>;
    { s.IsClosed(tolerances) } -> std::same_as<bool>;
    { s.IsNoLongerThan(ratio) } -> std::same_as<bool>;  // degenerate, for that tolerance
    { s.Equals(s, tolerances) } -> std::same_as<bool>;  // the same way within the tolerance

    // Points. The ends come back bit for bit at 0 and 1. The direction has unit length.
    { s.ParameterAt(ratio) } -> std::same_as<double>;
    { s.RatioAt(parameter) } -> std::same_as<double>;
    { s.PointAt(parameter) } -> std::same_as<WKSPoint>;
    { s.DirectionAt(parameter) } -> std::same_as<WKSPoint>;
    { s.CurvatureAt(parameter) } -> std::same_as<double>;  // positive for a left turn
    { s.Nearest(p, extension, tolerances) } -> std::same_as<NearestPosition>;
    { s.YAtX(p, tolerances) } -> std::same_as<double>;  // infinite where there is none
    { s.Turns(Axis::X) } -> std::same_as<SegmentTurns>;
    { s.TangentsFrom(p, tolerances) } -> std::same_as<TangentPoints>;  // in the order that callers get them in

    // For the ray rule below: p is level with the inside of a stretch that only rises or only falls. Whether the
    // stretch passes p on the side of greater x.
    { s.PassesRightOf(p, position, position) } -> std::same_as<bool>;

    // How far the segment strays, between two parameters, from the line that joins two points.
    { s.FarthestFromLine(p, p, parameter, parameter) } -> std::same_as<FarthestPoint>;
    // `keepsBoundary`: what runs along the boundary counts as inside.
    { s.CrossBoundary(rectangle, true, tolerances) } -> std::same_as<BoundaryCrossings>;
    // Equal steps of the parameter that are fine enough, from 1 to mostLines.
    { s.LineCount(Fineness{}) } -> std::same_as<int>;

    // The stretch between two positions, whose points become its ends bit for bit; from a later to an earlier position
    // it runs backwards.
    { s.Stretch(position, position) } -> std::same_as<S>;
    { changed.Reverse() } -> std::same_as<void>;
    { changed.Move(ratio, ratio) } -> std::same_as<void>;
    { changed.Map(mapping) } -> std::same_as<void>;  // what is not of this kind afterwards becomes the nearest

    // The record of the kind in shape buffers beside its two ends: a 32-bit kind number, then what only this kind
    // has. It may lie at any address; one that makes no segment is read as an empty one.
    { S::kRecordKind } -> std::convertible_to<uint32_t>;
    { S::kRecordSize } -> std::convertible_to<uint32_t>;
    { s.WriteRecord(record) } -> std::same_as<void>;
    { S::FromRecord(p, p, record, tolerances) } -> std::same_as<S>;
};
// How it meets the other kinds stands in SegmentIntersections.h.

// Points, with extensions

// Where the segment does not run on, what lies beyond an end lies at the end.
inline double HeldBack(double ratio, uint32_t extension) {
    if (ratio < 0 && !ExtendsAtStart(extension)) return 0;
    if (ratio > 1 && !ExtendsAtEnd(extension)) return 1;
    return ratio;
}

// A distance from the from point as a ratio. NaN for a distance along a segment without length.
template <class S>
double RatioOf(const S& s, double distance, bool asRatio) {
    if (asRatio || distance == 0) return distance;
    const double length = s.Length();
    return length > 0 ? distance / length : kNoValue;
}

struct PointAndDirection {
    WKSPoint point, direction;
};

// The point at a ratio. Where both the tangent and the curve may continue the segment, the tangent does.
template <class S>
PointAndDirection PositionAtRatio(const S& s, double ratio, uint32_t extension) {
    if (!HasValue(ratio)) return {kEmptyPoint, kEmptyPoint};
    ratio = HeldBack(ratio, extension);
    const bool before = ratio < 0;
    if (before || ratio > 1) {
        const double end = before ? 0 : 1;
        if (extension & (before ? ExtendTangentAtStart : ExtendTangentAtEnd)) {
            const WKSPoint direction = s.DirectionAt(end);
            return {(before ? s.from : s.to) + (ratio - end) * s.Length() * direction, direction};
        }
    }
    const double parameter = s.ParameterAt(ratio);
    return {s.PointAt(parameter), s.DirectionAt(parameter)};
}

// The same for tangents, which point along the way on unless a kind has it otherwise.
template <class S>
PointAndDirection TangentAtRatio(const S& s, double ratio, uint32_t extension) {
    return PositionAtRatio(s, ratio, extension);
}

template <class S>
WKSPoint PointAtRatio(const S& s, double ratio, uint32_t extension = ExtendNowhere) {
    if (ratio >= 0 && ratio <= 1) return s.PointAt(s.ParameterAt(ratio));
    return PositionAtRatio(s, ratio, extension).point;
}

// Rectangles and pieces

template <class S>
WKSEnvelope EnvelopeOfTurns(const S& s) {
    if (s.IsEmpty()) return kEmptyEnvelope;
    WKSEnvelope e = EnvelopeOf(s.from, s.to);
    for (const Axis axis : {Axis::X, Axis::Y}) {
        const SegmentTurns turns = s.Turns(axis);
        for (int i = 0; i < turns.count; ++i) e = Union(e, turns.positions[i].point);
    }
    return e;
}

// Calls visit(start, end) for each stretch that only rises or only falls along the axis, in order. Neighbours share
// their position bit for bit.
template <class S, class Visit>
void ForEachMonotoneStretch(const S& s, Axis axis, Visit&& visit) {
    const SegmentTurns turns = s.Turns(axis);
    SegmentPosition start{0, s.from};
    for (int i = 0; i < turns.count; ++i) {
        visit(start, turns.positions[i]);
        start = turns.positions[i];
    }
    visit(start, SegmentPosition{1, s.to});
}

// Rays

struct RayCrossings {
    int count = 0;
    bool onSegment = false;  // the point itself lies on the segment
};

// How often the ray from p towards greater x crosses the segment. An odd sum over a closed ring, of whatever kinds,
// means that p lies inside.
//
// One rule makes that hold when the ray passes an end, a turning point or a tangent: every point of a segment is above
// the ray or it is not, and what is level with the ray is not. A stretch that only rises or only falls crosses the
// ray's line when just one of its ends is above. As neighbours share their ends bit for bit, they agree.
template <class S>
RayCrossings CrossRay(const S& s, const WKSPoint& p, const Tolerances& tolerances) {
    RayCrossings result;
    if (s.IsEmpty()) return result;
    const double tolerance = tolerances.XYInForceOr(s.Size() * 1e-8);
    const WKSEnvelope extent = s.Envelope();
    if (Contains(Expanded(extent, tolerance), p)) {
        result.onSegment = tolerance >= s.Nearest(p, ExtendNowhere, tolerances).distance;
    }
    if (p.x > extent.xMax || p.y < extent.yMin || p.y > extent.yMax) return result;
    ForEachMonotoneStretch(s, Axis::Y, [&](const SegmentPosition& start, const SegmentPosition& end) {
        const bool crosses = (start.point.y > p.y) != (end.point.y > p.y);
        if (crosses && (p.x < extent.xMin || s.PassesRightOf(p, start, end))) ++result.count;
    });
    return result;
}

// Lines

// Calls visit(point) for the ends of lines that follow the segment, `from` and `to` among them.
template <class S, class Visit>
void Densify(const S& s, const Fineness& fineness, Visit&& visit) {
    const int lines = s.LineCount(fineness);
    visit(SegmentPosition{0, s.from});
    for (int i = 1; i < lines; ++i) {
        const double parameter = static_cast<double>(i) / lines;
        visit(SegmentPosition{parameter, s.PointAt(parameter)});
    }
    visit(SegmentPosition{1, s.to});
}

}  // namespace ZEPH
