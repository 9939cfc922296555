// The cubic Bezier curve as a plain value. A stretch of it has the controls that de Casteljau's construction gives.

#pragma once

#include "math/curves/CircularArcCore.h"

namespace ZEPH {

// It does not run on along itself: points beyond an end are held back there. Only tangents lead on, and on them the
// parameter goes on as the ratio does.
struct BezierCore {
    static constexpr GeometryTypeCode kType = GeometryTypeCode::BezierCurve;

    WKSPoint from = kEmptyPoint, fromControl = kEmptyPoint, toControl = kEmptyPoint, to = kEmptyPoint;
    bool keepsFromTangent = false, keepsToTangent = false;  // notes of callers, for when they smooth a path

    static BezierCore Straight(const WKSPoint& from, const WKSPoint& to) {
        const WKSPoint third = (1 / 3.0) * (to - from);
        return {from, from + third, to - third, to};
    }
    static BezierCore AtPoint(const WKSPoint& p) { return {p, p, p, p}; }

    bool IsEmpty() const { return !HasValue(from.x); }

    // BezierLength.cpp
    double Length() const;
    double Length(double start, double end) const;  // between two parameters; negative backwards
    double ParameterAt(double ratio) const;
    double RatioAt(double parameter) const;

    // That of the control polygon, which is never shorter than the curve.
    double Size() const {
        return Distance(from, fromControl) + Distance(fromControl, toControl) + Distance(toControl, to);
    }
    WKSEnvelope Envelope() const { return EnvelopeOfTurns(*this); }
    ChordMoments Moments() const;
    bool IsClosed(const Tolerances& tolerances) const {
        return tolerances.xy >= Distance(from, to) && Size() > tolerances.xy;
    }
    bool IsNoLongerThan(double tolerance) const { return tolerance >= Size(); }
    bool Equals(const BezierCore& other, const Tolerances& tolerances) const;

    WKSPoint PointAt(double parameter) const;
    WKSPoint VelocityAt(double parameter) const;  // how the point moves with the parameter
    WKSPoint DirectionAt(double parameter) const;
    double CurvatureAt(double parameter) const;  // infinite at a cusp
    NearestPosition Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const;
    double YAtX(const WKSPoint& p, const Tolerances& tolerances) const;  // of an end, else of the first point there
    TangentPoints TangentsFrom(const WKSPoint& p, const Tolerances& tolerances) const;
    SegmentTurns Turns(Axis axis) const { return TurnsAcross(axis == Axis::X ? WKSPoint{1, 0} : WKSPoint{0, 1}); }
    // Where it neither advances nor falls back along the direction.
    SegmentTurns TurnsAcross(const WKSPoint& direction) const;
    SegmentTurns Inflections() const;  // where a left turn becomes a right one, or the other way
    bool PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const;

    FarthestPoint FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double start, double end) const;
    BoundaryCrossings CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                    const Tolerances& tolerances) const;
    int LineCount(const Fineness& fineness) const;

    BezierCore Stretch(const SegmentPosition& start, const SegmentPosition& end) const;
    void Reverse() {
        std::swap(from, to);
        std::swap(fromControl, toControl);
        std::swap(keepsFromTangent, keepsToTangent);
    }
    void Move(double dx, double dy);
    void Map(const Affine2& mapping);

    // It leads from one point to another along their line, without turning back.
    bool IsStraight(const Tolerances& tolerances) const;
    // Controls on the line of its chord come to lie in order between the ends.
    void Straighten(const Tolerances& tolerances);
    // Beside that, ends within the tolerance become one; and a curve that is no larger, or that only runs out and back
    // along a line, becomes a point.
    void Settle(const Tolerances& tolerances);

    static constexpr uint32_t kRecordKind = 4, kRecordSize = 36;
    void WriteRecord(uint8_t* record) const;
    static BezierCore FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t* record,
                                 const Tolerances& tolerances);

    friend bool operator==(const BezierCore&, const BezierCore&) = default;
};

static_assert(SegmentCore<BezierCore>);

// In order along the Bezier curve; of two, along the first.
SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);
SegmentIntersections Intersect(const CircularArcCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);
SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const BezierCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);

SegmentDistance DistanceBetween(const LineCore& a, const BezierCore& b, const Tolerances& tolerances,
                                double limit = kNoLimit);
SegmentDistance DistanceBetween(const CircularArcCore& a, const BezierCore& b, const Tolerances& tolerances,
                                double limit = kNoLimit);
SegmentDistance DistanceBetween(const BezierCore& a, const BezierCore& b, const Tolerances& tolerances,
                                double limit = kNoLimit);

// See CircularArcCore.h.
int OrderFromCommonStart(const LineCore& a, const BezierCore& b, const Tolerances& tolerances);
int OrderFromCommonStart(const CircularArcCore& a, const BezierCore& b, const Tolerances& tolerances);
int OrderFromCommonStart(const BezierCore& a, const BezierCore& b, const Tolerances& tolerances);

}  // namespace ZEPH
