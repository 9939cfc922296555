// Points and segments constructed from a line, and how a segment meets a rectangle.

#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "math/lines/LineKernels.h"
#include "math/base/Envelopes.h"

namespace ZEPH {

struct LineSegment {
    WKSPoint from, to;
};

// A tangent of the given length at a ratio of the line from a to b; empty when that line has no length.
LineSegment TangentAtRatio(const WKSPoint& a, const WKSPoint& b, double ratio, double length, uint32_t extension);
LineSegment TangentAtDistance(const WKSPoint& a, const WKSPoint& b, double distance, double length, uint32_t extension);

// The point at a distance from the vertex on the line that halves the angle p1, vertex, p2: inside the angle, or
// to the right of the way from p1 to p2. Empty when an arm has no length.
enum class BisectorSide { Right, Inside };
WKSPoint PointOnBisector(const WKSPoint& p1, const WKSPoint& vertex, const WKSPoint& p2, double distance,
                         BisectorSide side, const Tolerances& tolerances);

// On the other side of the line through a and b; through the point when both are one.
WKSPoint Reflect(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b);

// At a distance from a, in the direction that stands at the angle to the left of the way to b.
WKSPoint PointAtAngle(const WKSPoint& a, const WKSPoint& b, double distance, double radians);

struct ClippedLine {
    bool meets;
    WKSPoint from, to;  // a clipped end lies exactly on the boundary
    double ratioFrom, ratioTo;
};
ClippedLine ClipLineToEnvelope(const WKSPoint& p0, const WKSPoint& p1, uint32_t extension, const WKSEnvelope& envelope);

struct EnvelopeCrossings {
    int count = 0;  // 0, 1 or 2
    double ratios[2] = {kNoValue, kNoValue};
    double boundaryDistances[2] = {kNoValue, kNoValue};
    uint32_t sidesExceeded = 0;  // see SidesExceeded
};
// Where the segment crosses the boundary. Ends within the tolerance of the boundary count as outside. What runs along
// the boundary does not cross it, unless `keepsBoundary` says that the boundary belongs to the inside.
EnvelopeCrossings RelateLineEnvelope(const WKSPoint& p0, const WKSPoint& p1, const WKSEnvelope& envelope,
                                     bool keepsBoundary, const Tolerances& tolerances);

}  // namespace ZEPH
