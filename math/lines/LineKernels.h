// Questions about straight segments in the plane: positions, nearest points, sides, turns and crossings.
//
// A ratio is a position along a segment: 0 at its start, 1 at its end.

#pragma once

#include <cstdint>

#include "math/base/Tolerances.h"
#include "math/base/Points.h"

namespace ZEPH {

// Extensions are masks of CurveExtension. For a straight segment its tangent and the curve itself are one.
constexpr bool ExtendsAtStart(uint32_t extension) { return extension & (ExtendTangentAtStart | ExtendCurveAtStart); }
constexpr bool ExtendsAtEnd(uint32_t extension) { return extension & (ExtendTangentAtEnd | ExtendCurveAtEnd); }

// Where a point lies, seen from a segment.
namespace LineLocation {
inline constexpr uint32_t OnLine = 1, Left = 2, Right = 4;                // one of these
inline constexpr uint32_t Within = 8, BeyondEnd = 64, BeforeStart = 128;  // where its projection falls
inline constexpr uint32_t AtStart = 16, AtEnd = 32;                       // that end is the nearest point
inline constexpr uint32_t PointLike = 256;                                // the segment has no length
}  // namespace LineLocation

// What every intersection of two segments of any kind answers: the number of common points in the lowest five
// bits, a bit for each of them that is a mere touch, and how the segments run.
namespace IntersectionWord {
inline constexpr uint32_t CountMask = 31, TouchMask = 0x3FFFFE0, Overlap = 0x4000000, SameLine = 0x8000000;

// There is room for 21 touches.
constexpr uint32_t Touch(int index) { return 0x20u << index & TouchMask; }
}  // namespace IntersectionWord

template <class Point>
struct FootOnLine {
    Point point;
    double ratio;
};
// The nearest point of a segment in the plane or in space. It is an end itself when that lies within the tolerance,
// whose square `squaredTolerance` gives for the vector along the segment.
template <class Point, class SquaredTolerance>
[[gnu::always_inline]] inline FootOnLine<Point> NearestFoot(const Point& p, const Point& a, const Point& b,
                                                            uint32_t extension, SquaredTolerance squaredTolerance) {
    const Point along = b - a;
    const double advance = Dot(p - a, along), squaredLength = SquaredLength(along);
    if (squaredLength == 0 || (advance <= 0 && !ExtendsAtStart(extension))) return {a, 0};
    if (advance >= squaredLength && !ExtendsAtEnd(extension)) return {b, 1};
    const double ratio = advance / squaredLength, reach = squaredTolerance(along);
    const Point foot = (1 - ratio) * a + ratio * b;
    if (reach >= SquaredDistance(foot, a)) return {a, 0};
    if (reach >= SquaredDistance(foot, b)) return {b, 1};
    return {foot, ratio};
}

struct NearestOnLine {
    WKSPoint point;
    double squaredDistance;
    double ratio;
    bool right;  // the query point lies to the right of the way from a to b
};
// With the tolerance in force, else within the rounding of the length.
inline NearestOnLine ProjectPointOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                                        const Tolerances& tolerances) {
    const auto [nearest, ratio] = NearestFoot(p, a, b, extension, [&](const WKSPoint& along) {
        constexpr double kRounding = 1 / 9007199254740990.0;
        return tolerances.xyInForce ? tolerances.xy * tolerances.xy : SquaredLength(along) * (kRounding * kRounding);
    });
    return {nearest, SquaredDistance(p, nearest), ratio, Cross(b - a, p - a) < 0};
}

// The point at a ratio or a distance, held back at an end where the segment does not run on. Empty for a
// distance along a segment without length.
WKSPoint PointAtRatio(const WKSPoint& a, const WKSPoint& b, double ratio, uint32_t extension = ExtendNowhere);
WKSPoint PointAtDistance(const WKSPoint& a, const WKSPoint& b, double distance, uint32_t extension = ExtendNowhere);

// The distance from the nearest point of the segment, and where the point lies: with the tolerance in force, else
// exactly.
struct DistanceToLine {
    double distance;
    uint32_t location;  // LineLocation
    NearestOnLine nearest;
};
DistanceToLine DistancePointToLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                                   const Tolerances& tolerances);

// The ratio of a point that is known to lie on the segment's line.
double RatioOfPointOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b, uint32_t extension,
                          const Tolerances& tolerances);

SegmentTurn ClassifyTurn(const WKSPoint& from, const WKSPoint& vertex, const WKSPoint& to,
                         const Tolerances& tolerances);

struct LineIntersection {
    uint32_t word;          // IntersectionWord
    WKSPoint point;         // empty without a single common point
    double ratioA, ratioB;  // with an overlap: those of one common point; without contact NaN
};
// Answers 0, 1, SameLine, SameLine with one touching point, or SameLine with Overlap.
LineIntersection IntersectLines(const WKSPoint& a0, const WKSPoint& a1, uint32_t extensionA, const WKSPoint& b0,
                                const WKSPoint& b1, uint32_t extensionB, const Tolerances& tolerances);

struct SegmentDistance {
    double distance;
    WKSPoint onA, onB;
};
SegmentDistance DistanceLineSegments(const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1,
                                     const Tolerances& tolerances);

// The height of the line through a and b at p.x; infinite for an upright line. On a steep line p itself is
// the answer when it lies on it.
double LineYAtX(const WKSPoint& a, const WKSPoint& b, const WKSPoint& p, const Tolerances& tolerances);

// The order of two segments that a sweep from left to right meets: 1 when a lies above b, -1 below, 0 when they
// touch or cross, -2 when a starts where b ends.
int CompareLinesVertically(const WKSPoint& a0, const WKSPoint& a1, const WKSPoint& b0, const WKSPoint& b1,
                           const Tolerances& tolerances);

}  // namespace ZEPH
