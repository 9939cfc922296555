// The elliptic arc as a plain value.
//
// An ellipse is a circle seen askew: its point at the angle u from the middle of the arc is
//
//     centre + cos u * outwards + sin u * onwards
//
// Counted from the chord instead of the centre, that stays exact for a piece of a huge ellipse, too. Angles are
// parametric, counted from the major axis; the parameter of a point is its share of the swept angle.

#pragma once

#include <numbers>
#include <optional>
#include <vector>

#include "math/curves/BezierCore.h"
#include "math/curves/CurveRelations.h"
#include "zeph/Segments.h"

namespace ZEPH {

struct Ellipse {
    WKSPoint center = kEmptyPoint;
    double semiMajor = 0;
    double ratio = 1;     // of the minor axis to the major one; 0 for a line that is run along to and fro
    double rotation = 0;  // of the major axis, in [0, 2 pi)

    double SemiMinor() const { return ratio * semiMajor; }
};

// Made by the functions below, which keep the fields in tune. Others read them.
struct EllipticArcCore {
    static constexpr GeometryTypeCode kType = GeometryTypeCode::EllipticArc;

    WKSPoint from = kEmptyPoint, to = kEmptyPoint;
    Ellipse ellipse;    // as it was given: ends that were snapped may lie a little beside it
    double middle = 0;  // angle at the middle of the arc
    double sweep = 0;   // counter-clockwise when positive; -0.0 is clockwise too

    WKSPoint axis{1, 0};      // of unit length, along the major axis
    WKSPoint outwards{0, 0};  // from the centre to the middle of the arc
    WKSPoint onwards{0, 0};   // how the point moves with the angle there
    WKSPoint drift{0, 0};     // by what the ellipse misses the to point, and the from point the other way
    double height = 0;        // from the middle of the chord to the middle of the arc, in units of `outwards`

    bool IsEmpty() const { return !HasValue(from.x); }
    bool IsPoint() const { return ellipse.semiMajor == 0 && !IsEmpty(); }
    bool IsLine() const { return ellipse.ratio == 0; }
    bool IsCounterClockwise() const { return !std::signbit(sweep); }
    bool IsMinor() const { return std::abs(sweep) <= std::numbers::pi; }
    bool IsFull() const { return std::abs(sweep) == 2 * std::numbers::pi; }
    bool IsCircular(const Tolerances& tolerances) const;
    double AngleAt(double parameter) const { return middle + (parameter - 0.5) * sweep; }

    double Length() const;
    double Size() const { return Distance(from, to) + height * ellipse.semiMajor; }
    WKSEnvelope Envelope() const { return EnvelopeOfTurns(*this); }
    ChordMoments Moments() const;
    bool IsClosed(const Tolerances& tolerances) const;
    bool IsNoLongerThan(double tolerance) const;
    bool Equals(const EllipticArcCore& other, const Tolerances& tolerances) const;

    double ParameterAt(double ratio) const;
    double RatioAt(double parameter) const;
    WKSPoint PointAt(double parameter) const;
    WKSPoint VelocityAt(double parameter) const;  // how the point moves with the parameter
    WKSPoint DirectionAt(double parameter) const;
    double CurvatureAt(double parameter) const;  // infinite where a line turns back
    SegmentTurns Turns(Axis axis) const;
    bool PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const;

    // As if the ellipse were the circle about (0, 0) with radius 1, and the middle of the arc lay at (1, 0). The power
    // of a point is its squared distance from there less 1.
    WKSPoint OnCircle(const WKSPoint& p) const;
    double PowerOf(const WKSPoint& p) const;

    // Angles from the middle of the arc, along the way there. Where the arc does not reach, it runs on from the end
    // that is nearer, or from the one that the extension lets; the parameter is NaN when neither may.
    double OnWay(double angle) const { return std::copysign(1.0, sweep) * (angle - middle); }
    double Reach(double angle, uint32_t extension = ExtendBothCurves) const;

    // EllipticArcNearest.cpp
    NearestPosition Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const;
    FarthestPoint FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double start, double end) const;
    // Of a point on the ellipse.
    double ParameterTowards(const WKSPoint& p, uint32_t extension = ExtendBothCurves) const;

    // EllipticArcIntersections.cpp
    double YAtX(const WKSPoint& p, const Tolerances& tolerances) const;  // the lowest
    TangentPoints TangentsFrom(const WKSPoint& p, const Tolerances& tolerances) const;
    BoundaryCrossings CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                    const Tolerances& tolerances) const;

    int LineCount(const Fineness& fineness) const;  // a turn is one of the parametric angle

    // EllipticArcShapes.cpp
    EllipticArcCore Whole() const;  // the full ellipse from the from point on
    EllipticArcCore Stretch(const SegmentPosition& start, const SegmentPosition& end) const;
    void PutEnds(const WKSPoint& newFrom, const WKSPoint& newTo);  // that differ by no more than a tolerance
    void Complement();                                             // the rest of the ellipse, the other way round
    void Reverse();
    void Move(double dx, double dy);
    void Map(const Affine2& mapping);                                   // stays an ellipse, exactly
    std::pair<WKSPoint, WKSPoint> ImagesOfAxes(Affine2 mapping) const;  // as ways from the centre, the major first

    static constexpr uint32_t kRecordKind = 5, kRecordSize = 48;
    void WriteRecord(uint8_t* record) const;
    static EllipticArcCore FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t* record,
                                      const Tolerances& tolerances);
};

static_assert(SegmentCore<EllipticArcCore>);

// Where both may continue the arc, the ellipse does, not the tangent.
inline PointAndDirection PositionAtRatio(const EllipticArcCore& arc, double ratio, uint32_t extension) {
    const uint32_t tangentsBesideCurves = (extension & ExtendBothCurves) >> 1;
    return PositionAtRatio<EllipticArcCore>(arc, ratio, extension & ~tangentsBesideCurves);
}

// Questions to a whole ellipse.
double AngleOfNearest(const Ellipse& ellipse, const WKSPoint& p);
double DistanceFromEllipse(const Ellipse& ellipse, const WKSPoint& p);
double RoundingOf(const Ellipse& ellipse);  // what lies nearer is one point
WKSPoint PointOnEllipse(const Ellipse& ellipse, double angle);

// The ends of lines that stay within the deviation of the arc. They are chosen among those of `mostLines` equal steps
// of the angle: a stretch is halved until its chord will do.
std::vector<SegmentPosition> PointsWithin(const EllipticArcCore& arc, double maxDeviation, int mostLines);

// Ways to an arc

EllipticArcCore ArcOfEllipse(const Ellipse& ellipse, double fromAngle, double sweep);

constexpr ArcOrientation OrientationOf(bool isCounterClockwise) {
    return isCounterClockwise ? ArcOrientation::CounterClockwise : ArcOrientation::Clockwise;
}
// Between two points of the ellipse. Ends that are one make a full ellipse, unless the minor arc is asked for.
EllipticArcCore ArcOfEllipse(const Ellipse& ellipse, const WKSPoint& from, const WKSPoint& to,
                             ArcOrientation orientation);

// The line from end to end, as an ellipse without a minor axis.
EllipticArcCore StraightEllipticArc(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise);

// The ellipse about the centre that passes both points within the tolerance. If the given ratio does not lead there,
// another one or the other axis may; none when nothing does.
std::optional<Ellipse> EllipseThrough(const WKSPoint& center, const WKSPoint& a, const WKSPoint& b, double rotation,
                                      double ratio, double tolerance);

// In order along the first one.
SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const EllipticArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);
SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const EllipticArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances);
SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const EllipticArcCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);
SegmentIntersections Intersect(const EllipticArcCore& a, uint32_t extensionA, const EllipticArcCore& b,
                               uint32_t extensionB, const Tolerances& tolerances);

template <SegmentCore A>
SegmentDistance DistanceBetween(const A& a, const EllipticArcCore& b, const Tolerances& tolerances,
                                double limit = kNoLimit) {
    return DistanceBetweenCurves(a, b, tolerances, limit);
}
template <SegmentCore A>
int OrderFromCommonStart(const A& a, const EllipticArcCore& b, const Tolerances& tolerances) {
    return OrderCurvesFromCommonStart(a, b, tolerances);
}

}  // namespace ZEPH
