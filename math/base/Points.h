// Points as vectors, in the plane and in space, and what can be asked of a set of points.

#pragma once

#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

#include "zeph/Coordinates.h"

namespace ZEPH {

constexpr WKSPoint operator+(const WKSPoint& a, const WKSPoint& b) { return {a.x + b.x, a.y + b.y}; }
constexpr WKSPoint operator-(const WKSPoint& a, const WKSPoint& b) { return {a.x - b.x, a.y - b.y}; }
constexpr WKSPoint operator*(double factor, const WKSPoint& v) { return {factor * v.x, factor * v.y}; }

inline bool IsFinite(const WKSPoint& p) { return std::isfinite(p.x) && std::isfinite(p.y); }

constexpr double Dot(const WKSPoint& a, const WKSPoint& b) { return a.x * b.x + a.y * b.y; }
// Positive when b points to the left of a.
constexpr double Cross(const WKSPoint& a, const WKSPoint& b) { return a.x * b.y - a.y * b.x; }

constexpr double SquaredLength(const WKSPoint& v) { return v.x * v.x + v.y * v.y; }
inline double Length(const WKSPoint& v) { return std::sqrt(SquaredLength(v)); }
constexpr double SquaredDistance(const WKSPoint& a, const WKSPoint& b) { return SquaredLength(a - b); }
inline double Distance(const WKSPoint& a, const WKSPoint& b) { return Length(a - b); }

// The vector of the given length in the same direction. A zero vector has no direction and stays as it is.
inline WKSPoint Scale(const WKSPoint& v, double length) {
    const double present = Length(v);
    return present == 0 ? v : (length / present) * v;
}
inline WKSPoint Unit(const WKSPoint& v) {
    const double length = Length(v);
    return length == 0 ? v : WKSPoint{v.x / length, v.y / length};
}

constexpr WKSPoint RightNormal(const WKSPoint& v) { return {v.y, -v.x}; }
constexpr WKSPoint LeftNormal(const WKSPoint& v) { return {-v.y, v.x}; }

// Counter-clockwise from the x axis, in (-pi, pi].
inline double Angle(const WKSPoint& v) { return std::atan2(v.y, v.x); }

// Counter-clockwise about the origin.
inline WKSPoint Rotate(const WKSPoint& v, double radians) {
    const double c = std::cos(radians), s = std::sin(radians);
    return {c * v.x - s * v.y, s * v.x + c * v.y};
}

constexpr WKSPoint Midpoint(const WKSPoint& a, const WKSPoint& b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

struct Projection {
    WKSPoint point;
    double ratio;  // 0 at a, 1 at b
    double squaredDistance;
    bool right;  // p lies to the right of the way from a to b
};

// The foot of the perpendicular from p to the line through a and b, which does not end there. A line
// without length is its point a, at ratio 0.
inline Projection ProjectOnLine(const WKSPoint& p, const WKSPoint& a, const WKSPoint& b) {
    const WKSPoint along = b - a, to = p - a;
    const double squaredLength = SquaredLength(along);
    const double ratio = squaredLength == 0 ? 0 : Dot(to, along) / squaredLength;
    const WKSPoint foot = a + ratio * along;
    return {foot, ratio, SquaredDistance(p, foot), Cross(along, to) < 0};
}

// By x, then by y, NaN last: a strict order, fit for sorting.
bool LexicographicLess(const WKSPoint& a, const WKSPoint& b);

// Exactly the sign of the turn a, b, c: 1 to the left, -1 to the right, 0 on one line.
int Orientation(const WKSPoint& a, const WKSPoint& b, const WKSPoint& c);

// Cuts the way from a to b into equal pieces no longer than `step`: a, the points between, b.
// A step that is not positive adds none.
std::vector<WKSPoint> Densify(const WKSPoint& a, const WKSPoint& b, double step);

// In space

constexpr WKSPointZ operator+(const WKSPointZ& a, const WKSPointZ& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr WKSPointZ operator-(const WKSPointZ& a, const WKSPointZ& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr WKSPointZ operator*(double f, const WKSPointZ& v) { return {f * v.x, f * v.y, f * v.z}; }

constexpr double Dot(const WKSPointZ& a, const WKSPointZ& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr WKSPointZ Cross(const WKSPointZ& a, const WKSPointZ& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr double SquaredLength(const WKSPointZ& v) { return Dot(v, v); }
inline double Length(const WKSPointZ& v) { return std::sqrt(SquaredLength(v)); }
constexpr double SquaredDistance(const WKSPointZ& a, const WKSPointZ& b) { return SquaredLength(a - b); }
inline double Distance(const WKSPointZ& a, const WKSPointZ& b) { return Length(a - b); }
inline WKSPointZ Scale(const WKSPointZ& v, double length) {
    const double present = Length(v);
    return present == 0 ? v : (length / present) * v;
}
inline WKSPointZ Unit(const WKSPointZ& v) {
    const double length = Length(v);
    return length == 0 ? v : WKSPointZ{v.x / length, v.y / length, v.z / length};
}
constexpr WKSPointZ Midpoint(const WKSPointZ& a, const WKSPointZ& b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2};
}

// The tolerance that holds in the direction of v: the radius there of the ellipsoid with the half axes
// xy, xy and z. A tolerance of NaN counts as 0.
double DirectionalTolerance(const WKSPointZ& v, double xy, double z);

}  // namespace ZEPH
