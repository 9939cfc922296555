// Elliptic arcs from points, and how an arc follows when its ends are moved.

#pragma once

#include <span>

#include "math/curves/EllipticArcCore.h"

namespace ZEPH {

EllipticArcCore EllipticArcOf(const CircularArcCore& arc);

// Along an ellipse from outside, which may miss the ends or have its axes exchanged. Ends that are one make a full ellipse
// unless the arc is minor. What makes no ellipse through both ends is the line between them.
EllipticArcCore ArcOfGivenEllipse(const Ellipse& given, const WKSPoint& from, const WKSPoint& to,
                                  bool isCounterClockwise, bool isMinor, const Tolerances& tolerances);

// From the first point to the second, through the others, as far as one ellipse passes them. Five points tell it. Of
// the ellipses through four, one along the axes comes first, else a slanted one; three make a circle.
struct EllipticArcFit {
    static constexpr uint32_t kAlongAxes = 0x8000;  // found through four points

    EllipticArcCore arc;
    uint32_t points = 0;  // bit i: passes point i; bit 5 + i: another point lies at the same position
};
// `turnsLeft` decides what the points leave open. At most five points.
EllipticArcFit FitEllipticArc(std::span<const WKSPoint> points, bool isFull, bool turnsLeft);

// A quarter of an ellipse along the axes. Between points on one line along an axis, half of it becomes a line.
EllipticArcCore QuarterEllipse(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise, double tolerance);

// The ellipse inscribed in the rectangle, stretched along its axes or moved until it passes both points. In a rectangle
// without an area, the line between them may be all there is. Empty for an empty rectangle.
EllipticArcCore EllipticArcWithin(const WKSEnvelope& rectangle, const WKSPoint& from, const WKSPoint& to,
                                  ArcOrientation orientation, double tolerance);

// The end slides along the ellipse, or takes it along, scaled and stretched along its axes.
EllipticArcCore WithEndAt(const EllipticArcCore& arc, const WKSPoint& end, bool movesFrom, double tolerance);

// Turned and scaled with its chord. Where it opens or closes, it is stretched or scaled to its new ends.
EllipticArcCore WithEnds(const EllipticArcCore& arc, const WKSPoint& from, const WKSPoint& to, double tolerance = 0);

}  // namespace ZEPH
