// The straight segment as a plain value.

#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "math/curves/SegmentCore.h"
#include "math/curves/SegmentIntersections.h"

namespace ZEPH {

// A line is its two ends and nothing else. Ratio and parameter are one number here, so ParameterAt
// and RatioAt hand back their argument, and what only a bent segment can have comes out as zero or
// empty.
struct LineCore {
    static constexpr GeometryTypeCode kType = GeometryTypeCode::Line;

    WKSPoint from{kNoValue, 0}, to{0, 0};  // the first number alone tells that a line is empty

    bool IsEmpty() const { return !HasValue(from.x); }

    double Length() const { return Distance(from, to); }
    double Size() const { return Length(); }
    WKSEnvelope Envelope() const { return IsEmpty() ? kEmptyEnvelope : EnvelopeOf(from, to); }
    ChordMoments Moments() const { return {}; }
    bool IsClosed(const Tolerances&) const { return false; }
    bool IsNoLongerThan(double tolerance) const { return tolerance >= Length(); }
    // The ends are compared in order, so a line and its reverse differ unless the line is within
    // the tolerance itself. An empty line equals nothing, not even another empty one, since a
    // comparison with NaN is false.
    bool Equals(const LineCore& other, const Tolerances& tolerances) const {
        return tolerances.xy >= Distance(from, other.from) && tolerances.xy >= Distance(to, other.to);
    }

    double ParameterAt(double ratio) const { return ratio; }
    double RatioAt(double parameter) const { return parameter; }
    // Both extensions are on, so a parameter outside 0 to 1 runs on along the line: 1.5 on (0, 0)
    // to (2, 0) gives (3, 0).
    WKSPoint PointAt(double parameter) const { return PointAtRatio(from, to, parameter, ExtendBothCurves); }
    WKSPoint DirectionAt(double) const { return Unit(to - from); }
    double CurvatureAt(double) const { return 0; }
    NearestPosition Nearest(const WKSPoint& p, uint32_t extension, const Tolerances& tolerances) const {
        const NearestOnLine nearest = ProjectPointOnLine(p, from, to, extension, tolerances);
        return {nearest.point, nearest.ratio, std::sqrt(nearest.squaredDistance), nearest.right};
    }
    double YAtX(const WKSPoint& p, const Tolerances& tolerances) const { return LineYAtX(from, to, p, tolerances); }
    SegmentTurns Turns(Axis) const { return {}; }
    TangentPoints TangentsFrom(const WKSPoint&, const Tolerances&) const { return {}; }

    bool PassesRightOf(const WKSPoint& p, const SegmentPosition& start, const SegmentPosition& end) const {
        // The orientation is taken from the lower end to the upper one, so that a point on the
        // left has the line at greater x whichever way the line runs.
        return start.point.y < end.point.y ? Orientation(start.point, end.point, p) > 0
                                           : Orientation(end.point, start.point, p) > 0;
    }

    // Seen from the whole line: it strays most at an end, and callers count from the first.
    FarthestPoint FarthestFromLine(const WKSPoint& a, const WKSPoint& b, double, double) const {
        if (IsEmpty()) return {};
        // The two parameters go unused. The distance is to the piece between a and b, so a point
        // beyond that piece is measured to its nearer end.
        return {std::sqrt(ProjectPointOnLine(from, a, b, ExtendNowhere, {}).squaredDistance), {0, from}};
    }
    BoundaryCrossings CrossBoundary(const WKSEnvelope& rectangle, bool keepsBoundary,
                                    const Tolerances& tolerances) const;
    int LineCount(const Fineness& fineness) const {
        const double lines = std::ceil(Length() / fineness.maxLength);  // NaN when nothing is asked for
        // A length of 10 with maxLength 3 gives 4 lines. The limit is compared before the cast, so
        // a huge or infinite quotient never reaches the int, and NaN fails both comparisons and
        // gives 1.
        return lines >= fineness.mostLines ? fineness.mostLines : lines >= 1 ? static_cast<int>(lines) : 1;
    }

    LineCore Stretch(const SegmentPosition& start, const SegmentPosition& end) const {
        return {start.point, end.point};
    }
    void Reverse() {
        // Only from.x marks a line as empty. Swapping would move that mark to the other end and
        // turn an empty line into one with a value.
        if (!IsEmpty()) std::swap(from, to);
    }
    void Move(double dx, double dy) {
        from = from + WKSPoint{dx, dy};
        to = to + WKSPoint{dx, dy};
    }
    void Map(const Affine2& mapping) {
        from = mapping.Map(from);
        to = mapping.Map(to);
    }

    static constexpr uint32_t kRecordKind = 2, kRecordSize = 4;
    // The kind number is the whole record, as the two ends are stored beside it. Copying bytes
    // works at an unaligned address too.
    void WriteRecord(uint8_t* record) const { std::memcpy(record, &kRecordKind, sizeof kRecordKind); }
    static LineCore FromRecord(const WKSPoint& from, const WKSPoint& to, const uint8_t*, const Tolerances&) {
        return {from, to};
    }
};

static_assert(SegmentCore<LineCore>);

// The hot case of the rule for all segments, without its detours.
inline RayCrossings CrossRay(const LineCore& line, const WKSPoint& p, const Tolerances& tolerances) {
    const auto& [a, b] = line;
    // Without a tolerance in force, one is derived from the extent: (0, 0) to (300, 400) gives
    // 1e-8 * 700 = 7e-6.
    const double tolerance = tolerances.xyInForce ? tolerances.xy : 1e-8 * (std::abs(b.x - a.x) + std::abs(b.y - a.y));
    const auto [xMin, xMax] = std::minmax(a.x, b.x);
    const auto [yMin, yMax] = std::minmax(a.y, b.y);
    // The cheap test of the widened box spares most distant points the projection below.
    const bool near =
        p.y >= yMin - tolerance && p.y <= yMax + tolerance && p.x >= xMin - tolerance && p.x <= xMax + tolerance;
    // Left of both ends, the ray surely meets the line; the orientation is needed only between
    // xMin and xMax.
    const bool crosses =
        (a.y > p.y) != (b.y > p.y) && p.x <= xMax && (p.x < xMin || line.PassesRightOf(p, {0, a}, {1, b}));
    return {crosses,
            near && tolerance * tolerance >= ProjectPointOnLine(p, a, b, ExtendNowhere, tolerances).squaredDistance};
}

SegmentIntersections Intersect(const LineCore& a, uint32_t extensionA, const LineCore& b, uint32_t extensionB,
                               const Tolerances& tolerances);

}  // namespace ZEPH
