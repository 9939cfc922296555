// Maps that have formulas in one direction only. The way back is searched for, and so agrees with the way there
// to the last digits, which the published series for it do not.

#pragma once

#include "projection/maps/ArrayProjector.h"
#include "projection/base/Latitudes.h"

namespace ZEPH::projection {

// Newton's steps back to the two angles that toMap(a, b) brings to (x, y), from a first guess at them. Slopes are measured
// beside the angles reached, never over a pole. A lane that has arrived stands still, so that its result does not depend on
// its neighbours. Answers which lanes have.
template <class V, class ToMap>
ZEPH_INLINE Mask<V> SearchAngles(const V& x, const V& y, V& a, V& b, const ToMap& toMap) {
    constexpr double kBeside = 1e-6, kArrived = 1e-12;
    Mask<V> moving = V{} == 0;
    for (int step = 0; step < 16 && Any(moving); ++step) {
        const V inwards = -CopySign<V>(kBeside + V{}, b);
        V x0 = a, y0 = b, x1 = a + kBeside, y1 = b, x2 = a, y2 = b + inwards;
        toMap(x0, y0);
        toMap(x1, y1);
        toMap(x2, y2);
        const V xByA = x1 - x0, yByA = y1 - y0, xByB = x2 - x0, yByB = y2 - y0;
        const V size = xByA * yByB - xByB * yByA, offX = x - x0, offY = y - y0;
        const V stepA = moving ? (offX * yByB - offY * xByB) / size * kBeside : V{};
        const V stepB = moving ? (offY * xByA - offX * yByA) / size * inwards : V{};
        a += stepA;
        b += stepB;
        moving = Abs(stepA) + Abs(stepB) > kArrived;
    }
    return ~moving;
}

// `Formula` has the Forward of a map that is about true to scale along its central meridian.
template <class Formula>
struct OneWayMap {
    static constexpr FarSide kFarSide = FarSide::Folds;

    Formula formula;
    double radius;    // of the circle with the meridian's length
    double origin;    // distance of the northing's origin from the equator
    double farthest;  // longitude up to which the formula means something

    template <class V>
    ZEPH_INLINE void Forward(V& x, V& y) const {
        x = Abs(x) <= farthest + 1e-12 ? x : NAN + V{};
        formula.Forward(x, y);
    }

    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        V aside = x / radius, along = (y + origin) / radius;
        const Mask<V> found = SearchAngles(
            x, y, aside, along, [this](V & a, V & b) __attribute__((always_inline)) { ToMap(a, b); });
        ToGeographic(aside, along);
        const V longitude = Abs(along) > kHalfPi - 1e-12 ? V{} : aside;
        x = found & (Abs(longitude) <= farthest + 1e-9) ? longitude : NAN + V{};
        y = along;
    }

private:
    // The search runs in angles aside from the central meridian and along it: unlike longitude and latitude, they
    // have nothing special at the poles.
    template <class V>
    ZEPH_INLINE static void ToGeographic(V& x, V& y) {
        V east, rest, s, c;
        SinCos(x, east, rest);
        SinCos(y, s, c);
        const V across = rest * c;
        x = Atan2(east, across);
        y = Atan2<V>(rest * s, Sqrt<V>(east * east + across * across));
    }

    template <class V>
    ZEPH_INLINE void ToMap(V& x, V& y) const {
        ToGeographic(x, y);
        formula.Forward(x, y);
    }
};

template <class Formula>
std::shared_ptr<const Projector> ProjectedOneWay(const Formula& formula, const Ellipsoid& ellipsoid,
                                                 const ParameterValues& parameters,
                                                 double farthestLongitude = kHalfPi) {
    const Meridian meridian(ellipsoid);
    const double origin = meridian.Length(parameters[kLatitudeOfOrigin]);
    return Projected(OneWayMap<Formula>{formula, meridian.radius, origin, farthestLongitude}, FrameOf(parameters));
}

}  // namespace ZEPH::projection
