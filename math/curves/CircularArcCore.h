// The circular arc as a plain value.
//
// Beside its ends it holds what every question starts from: the chord, and how the arc rises over it. From there, an
// arc that is nearly straight is as exact as any other, although its centre lies far out where numbers are coarse.

#pragma once

#include <numbers>

#include "math/curves/LineCore.h"

namespace ZEPH {

// Made by the functions below, which keep the fields in tune. Others read them.
struct CircularArcCore {
    static constexpr GeometryTypeCode kType = GeometryTypeCode::CircularArc;

    // Callers may make an arc of no more than two ends, or of a point that only knows its angles.
    enum class Form : uint8_t { Empty, Arc, Line, Point };

    WKSPoint from = kEmptyPoint, to = kEmptyPoint;
    WKSPoint center = kEmptyPoint;
    WKSPoint axis{0, 0};  // of unit length, from the centre to the middle of the arc
    double radius = 0;
    double height = 0;  // from the middle of the chord to the middle of the arc
    double sweep = 0;   // counter-clockwise when positive; -0.0 is clockwise too
    Form form = Form::Empty;
    // A point between its ends that it was stored with, or mapped by. Going by the same one again, a mapping that
    // distorts is undone by its inverse. Empty when there is none.
    WKSPoint interior = kEmptyPoint;

    bool IsEmpty() const { return form == Form::Empty || !HasValue(from.x); }
    bool IsCounterClockwise() const { return !std::signbit(sweep); }
    bool IsMinor() const { return std::abs(sweep) <= std::numbers::pi; }
    bool IsFullCircle() const;
    double FromAngle() const;  // both in (-pi, pi]
    double ToAngle() const;
    WKSPoint InteriorPoint() const { return HasValue(interior.x) ? interior : PointAt(0.5); }

    double Length() const { return form == Form::Line ? Distance(from, to) : std::abs(sweep) * radius; }
    double Size() const { return form == Form::Line ? Distance(from, to) : std::min(std::abs(sweep), 1.0) * radius; }
    WKSEnvelope Envelope() const;
    ChordMoments Moments() const;
    bool IsClosed(const Tolerances& tolerances) const;
    bool IsNoLongerThan(double tolerance) const;
    bool Equals(const CircularArcCore& other, const Tolerances& tolerances) const;

    double ParameterAt(double ratio) const { return ratio; }
    double RatioAt(double parameter) const { return parameter; }
    WKSPoint PointAt(double parameter) const;
    WKSPoint DirectionAt(double parameter) const;
    WKSPoint VelocityAt(double parameter) const { return Length() * DirectionAt(parameter); }
    double CurvatureAt(double) const { return form == Form::Line ? 0 : (IsCounterClockwise() ? 1 : -1) / radius; }
    NearestPosition Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const;
    double YAtX(const WKSPoint& p, const Tolerances& tolerances) const;
    SegmentTurns Turns(Axis axis) const;
    TangentPoints TangentsFrom(const WKSPoint& p, const Tolerances& tolerances) const;
    bool PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const;

    // Callers count from the first point, and leave the last one to what follows.
    FarthestPoint FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double start, double end) const;
    BoundaryCrossings CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                    const Tolerances& tolerances) const;
    int LineCount(const Fineness& fineness) const;

    CircularArcCore Stretch(const SegmentPosition& start, const SegmentPosition& end) const;
    void Reverse() {
        std::swap(from, to);
        sweep = -sweep;
    }
    void Complement() {  // the rest of the circle, from the same point to the same point
        axis = -1 * axis;
        height = 2 * radius - height;
        sweep = std::copysign(2 * std::numbers::pi - std::abs(sweep), -sweep);
        interior = kEmptyPoint;
    }
    void PutEnds(const WKSPoint& newFrom, const WKSPoint& newTo) {  // that differ by no more than rounding
        from = newFrom;
        to = newTo;
    }
    void InheritInterior(const CircularArcCore& older);  // its nearest point, unless that is an end
    void Move(double dx, double dy);
    void Map(const Affine2& mapping);

    static constexpr uint32_t kRecordKind = 1, kRecordSize = 24;
    void WriteRecord(uint8_t* record) const { WriteRecord(record, false); }
    void WriteRecord(uint8_t* record, bool withInteriorPoint) const;  // in place of the centre
    static CircularArcCore FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t* record,
                                      const Tolerances& tolerances);

    NearestPosition NearestOnCircle(const WKSPoint& p, uint32_t extension, double tolerance) const;  // tangents apart

    // For what meets the circle that the arc lies on. The power of a point is its squared distance from the centre less
    // that of the circle; both are negative inside.
    WKSPoint FromCenter(const WKSPoint& p) const;  // along the chord, and along the axis
    double PowerOf(const WKSPoint& p) const;
    double DistanceFromCircle(const WKSPoint& p) const;
    // In a direction from the centre.
    bool Faces(const WKSPoint& direction) const;              // the arc passes it
    double ParameterFacing(const WKSPoint& direction) const;  // on the whole circle
    WKSPoint PointFacing(const WKSPoint& direction) const;
    // The point in the direction of p from the centre. Where the arc does not reach, it runs on from the end that is
    // nearer, or from the one that the extension lets; NaN when neither may.
    double ParameterTowards(const WKSPoint& p, uint32_t extension = ExtendBothCurves) const;
    CircularArcCore Whole() const;  // the circle from its own start on
};

// x - sin x, without the cancellation that small angles bring: twice the area between arc and chord.
double OverSine(double x);
// The moment of that area about the chord, for half the sweep and a radius of 1.
double MomentFactor(double h);

// Ways to an arc. Without room for a circle they answer with a line or a point.

CircularArcCore StraightArc(const WKSPoint& from, const WKSPoint& to);
CircularArcCore PointArc(const WKSPoint& p, double fromAngle, double sweep);

// A centre that is not equally far from both ends moves to where it is. `isMinor` tells whether ends that are one make
// no way at all or a full circle; otherwise the centre tells. Without a centre, the arc is a line.
CircularArcCore ArcAbout(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                         bool isMinor);
CircularArcCore ArcOfAngles(const WKSPoint& center, double radius, double fromAngle, double sweep);
CircularArcCore FullCircle(const WKSPoint& center, const WKSPoint& start, bool isCounterClockwise);
inline CircularArcCore CircularArcCore::Whole() const {
    return form == Form::Arc ? FullCircle(center, from, IsCounterClockwise()) : *this;
}

// Between two different ends.
CircularArcCore ArcOverChord(const WKSPoint& from, const WKSPoint& to, double sweep);
// `depth`: how far behind the chord the centre lies; before it for a major arc.
CircularArcCore ArcOfDepth(const WKSPoint& from, const WKSPoint& to, double depth, bool isCounterClockwise);
// A line when the point is in line with the ends, within the tolerance.
CircularArcCore ArcThrough(const WKSPoint& from, const WKSPoint& middle, const WKSPoint& to,
                           const Tolerances& tolerances = {});
// The same, and the point stays its interior point.
CircularArcCore ArcKeeping(const WKSPoint& from, const WKSPoint& interior, const WKSPoint& to,
                           const Tolerances& tolerances = {});
// A line when the end lies on the tangent, within the tolerance. The direction has unit length.
CircularArcCore ArcLeavingAlong(const WKSPoint& direction, const WKSPoint& from, const WKSPoint& to,
                                double tolerance = 0);

static_assert(SegmentCore<CircularArcCore>);

// Tangents before the start point away from the arc.
inline PointAndDirection TangentAtRatio(const CircularArcCore& arc, double ratio, uint32_t extension) {
    PointAndDirection tangent = PositionAtRatio(arc, ratio, extension);
    if (ratio < 0 && extension & ExtendTangentAtStart && arc.form != CircularArcCore::Form::Line) {
        tangent.direction = -1 * tangent.direction;
    }
    return tangent;
}

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const CircularArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);
SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const CircularArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances);

SegmentDistance DistanceBetween(const LineCore& a, const CircularArcCore& b, const Tolerances& tolerances);
SegmentDistance DistanceBetween(const CircularArcCore& a, const CircularArcCore& b, const Tolerances& tolerances);
// From the area of the rectangle: 0 when the arc meets it, or lies within.
SegmentDistance DistanceBetween(const WKSEnvelope& a, const CircularArcCore& b, const Tolerances& tolerances);
bool Disjoint(const WKSEnvelope& a, const CircularArcCore& b, const Tolerances& tolerances);

// Of two segments that start at one point and run towards greater x without turning back: 1 when a lies above b, -1
// below, 0 when they cannot be told apart.
int OrderFromCommonStart(const LineCore& a, const CircularArcCore& b, const Tolerances& tolerances);
int OrderFromCommonStart(const CircularArcCore& a, const CircularArcCore& b, const Tolerances& tolerances);

}  // namespace ZEPH
