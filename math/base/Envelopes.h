// Rectangles along the axes, in the plane and in space.
//
// An inverted rectangle, as shrinking can leave, contains nothing and meets nothing. Corners and sides count
// clockwise: corner 0 is the lower left, 1 the upper left; side 0 runs from corner 0 up to corner 1.

#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "math/base/Points.h"

namespace ZEPH {

constexpr double Width(const WKSEnvelope& e) { return e.xMax - e.xMin; }
constexpr double Height(const WKSEnvelope& e) { return e.yMax - e.yMin; }
constexpr double Area(const WKSEnvelope& e) { return Width(e) * Height(e); }
constexpr double MinDimension(const WKSEnvelope& e) { return Width(e) < Height(e) ? Width(e) : Height(e); }
constexpr double MaxDimension(const WKSEnvelope& e) { return Width(e) > Height(e) ? Width(e) : Height(e); }
constexpr WKSPoint Center(const WKSEnvelope& e) { return {(e.xMin + e.xMax) / 2, (e.yMin + e.yMax) / 2}; }

// Making rectangles

constexpr WKSEnvelope EnvelopeOf(const WKSPoint& a, const WKSPoint& b) {
    return {a.x < b.x ? a.x : b.x, a.y < b.y ? a.y : b.y, a.x < b.x ? b.x : a.x, a.y < b.y ? b.y : a.y};
}
WKSEnvelope EnvelopeOf(std::span<const WKSPoint> points);  // passes over empty points
constexpr WKSEnvelope EnvelopeAbout(const WKSPoint& center, double width, double height) {
    return {center.x - width / 2, center.y - height / 2, center.x + width / 2, center.y + height / 2};
}

// Swaps a minimum that stands above its maximum.
constexpr WKSEnvelope Normalized(const WKSEnvelope& e) { return EnvelopeOf({e.xMin, e.yMin}, {e.xMax, e.yMax}); }

constexpr WKSEnvelope Moved(const WKSEnvelope& e, double dx, double dy) {
    return {e.xMin + dx, e.yMin + dy, e.xMax + dx, e.yMax + dy};
}
// Adds the distances on every side; negative ones shrink.
constexpr WKSEnvelope Expanded(const WKSEnvelope& e, double dx, double dy) {
    return {e.xMin - dx, e.yMin - dy, e.xMax + dx, e.yMax + dy};
}
constexpr WKSEnvelope Expanded(const WKSEnvelope& e, double distance) { return Expanded(e, distance, distance); }
// Makes width and height that many times as large about the centre.
constexpr WKSEnvelope ExpandedByRatio(const WKSEnvelope& e, double x, double y) {
    return Expanded(e, (x - 1) / 2 * Width(e), (y - 1) / 2 * Height(e));
}

// The rectangle of both. An empty one adds nothing.
constexpr WKSEnvelope Union(const WKSEnvelope& a, const WKSEnvelope& b) {
    if (IsEmpty(a)) return b;
    if (IsEmpty(b)) return a;
    return {a.xMin < b.xMin ? a.xMin : b.xMin, a.yMin < b.yMin ? a.yMin : b.yMin, a.xMax > b.xMax ? a.xMax : b.xMax,
            a.yMax > b.yMax ? a.yMax : b.yMax};
}
constexpr WKSEnvelope Union(const WKSEnvelope& e, const WKSPoint& p) {
    return IsEmpty(p) ? e : Union(e, {p.x, p.y, p.x, p.y});
}

// Asking

constexpr bool IsInverted(const WKSEnvelope& e) { return e.xMin > e.xMax || e.yMin > e.yMax; }

// Whether they have a point in common, be it one of their boundaries.
constexpr bool Intersects(const WKSEnvelope& a, const WKSEnvelope& b) {
    return b.xMax >= a.xMin && a.xMax >= b.xMin && b.yMax >= a.yMin && a.yMax >= b.yMin && !IsInverted(a) &&
           !IsInverted(b);
}
constexpr bool Disjoint(const WKSEnvelope& a, const WKSEnvelope& b) { return !Intersects(a, b); }

// What both cover, empty when they do not meet.
constexpr WKSEnvelope Intersection(const WKSEnvelope& a, const WKSEnvelope& b) {
    if (!Intersects(a, b)) return kEmptyEnvelope;
    return {a.xMin > b.xMin ? a.xMin : b.xMin, a.yMin > b.yMin ? a.yMin : b.yMin, a.xMax < b.xMax ? a.xMax : b.xMax,
            a.yMax < b.yMax ? a.yMax : b.yMax};
}

// The boundary belongs to the rectangle.
constexpr bool Contains(const WKSEnvelope& e, const WKSPoint& p) {
    return e.xMin <= p.x && p.x <= e.xMax && e.yMin <= p.y && p.y <= e.yMax;
}
constexpr bool Contains(const WKSEnvelope& a, const WKSEnvelope& b) {
    return a.xMin <= b.xMin && b.xMax <= a.xMax && a.yMin <= b.yMin && b.yMax <= a.yMax && !IsInverted(a) &&
           !IsInverted(b);
}
// The boundary does not.
constexpr bool ProperlyContains(const WKSEnvelope& e, const WKSPoint& p) {
    return e.xMin < p.x && p.x < e.xMax && e.yMin < p.y && p.y < e.yMax;
}

bool Touches(const WKSEnvelope& a, const WKSEnvelope& b);   // they meet, but not with their insides
bool Overlaps(const WKSEnvelope& a, const WKSEnvelope& b);  // insides meet, and neither contains the other

// Over which sides of the window the box reaches, bit k for side k: 0 when it lies within, 15 when it
// reaches over all of them or is empty.
constexpr uint32_t SidesExceeded(const WKSEnvelope& box, const WKSEnvelope& window) {
    return (box.xMin >= window.xMin ? 0 : 1) | (box.yMax <= window.yMax ? 0 : 2) | (box.xMax <= window.xMax ? 0 : 4) |
           (box.yMin >= window.yMin ? 0 : 8);
}

// 0 inside. NaN when either is empty.
double Distance(const WKSEnvelope& e, const WKSPoint& p);
double Distance(const WKSEnvelope& a, const WKSEnvelope& b);

// Corners and boundary

constexpr WKSPoint Corner(const WKSEnvelope& e, int index) {
    return {index & 2 ? e.xMax : e.xMin, (index + 1) & 2 ? e.yMax : e.yMin};
}
constexpr std::array<WKSPoint, 4> Corners(const WKSEnvelope& e) {
    return {Corner(e, 0), Corner(e, 1), Corner(e, 2), Corner(e, 3)};
}
constexpr std::array<WKSPoint, 5> CornerRing(const WKSEnvelope& e) {
    return {Corner(e, 0), Corner(e, 1), Corner(e, 2), Corner(e, 3), Corner(e, 0)};
}

// The nearest point of the boundary, also for a point inside.
WKSPoint ProjectToBoundary(const WKSEnvelope& e, const WKSPoint& p);

// The way along the boundary, clockwise from corner 0, to the boundary point that is nearest to p.
double BoundaryDistance(const WKSEnvelope& e, const WKSPoint& p);

struct BoundaryPoint {
    WKSPoint point;
    int side;  // a corner belongs to the side that starts there
};
// The other way round; one full turn counts as 0.
BoundaryPoint BoundaryPointAt(const WKSEnvelope& e, double distance);

struct EnvelopeHit {
    WKSPoint point;
    double distance;
    int index;  // of the corner, or of the side counted from the bottom one: 0 bottom, 1 left; 0 for the centre
};
// The nearest point of a part (HitPart), when it is nearer than the radius. Of several parts, the first of boundary,
// midpoints, vertices and centroid counts.
std::optional<EnvelopeHit> HitTest(const WKSEnvelope& e, const WKSPoint& p, double radius, uint32_t parts);

// The closed clockwise ring, with its level and its upright sides cut into so many equal pieces.
std::vector<WKSPoint> Densify(const WKSEnvelope& e, int levelPieces, int uprightPieces);

// Unites the two rectangles that waste least, as long as there are more than `most` or the waste is at most
// `ratio` times `area`. Waste is what their union covers and they do not.
void Combine(std::vector<WKSEnvelope>& envelopes, double area, double ratio, size_t most);

// In space. Corners 0 to 3 are those of the plane at zMin, 4 to 7 the same at zMax.

constexpr WKSEnvelope InPlane(const WKSEnvelopeZ& e) { return {e.xMin, e.yMin, e.xMax, e.yMax}; }
constexpr WKSEnvelopeZ WithHeights(const WKSEnvelope& e, double zMin, double zMax) {
    return {e.xMin, e.yMin, zMin, e.xMax, e.yMax, zMax};
}
constexpr WKSPointZ Corner(const WKSEnvelopeZ& e, int index) {
    const WKSPoint p = Corner(InPlane(e), index & 3);
    return {p.x, p.y, index & 4 ? e.zMax : e.zMin};
}

WKSEnvelopeZ EnvelopeOf(std::span<const WKSPointZ> points);  // passes over empty points and missing heights
WKSEnvelopeZ Union(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b);
WKSEnvelopeZ Intersection(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b);
double Distance(const WKSEnvelopeZ& a, const WKSEnvelopeZ& b);

}  // namespace ZEPH
