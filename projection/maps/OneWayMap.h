// Maps that have formulas in one direction only. The way back is searched for, and so agrees with the way there
// to the last digits, which the published series for it do not.

#pragma once

#include "projection/maps/ArrayProjector.h"
#include "projection/base/Latitudes.h"

namespace ZEPH::projection {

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

    // Newton's steps, with slopes measured beside the point reached. A lane that has arrived stands still, so that
    // its result does not depend on its neighbours.
    template <class V>
    ZEPH_INLINE void Inverse(V& x, V& y) const {
        constexpr double kBeside = 1e-6, kArrived = 1e-12;
        V aside = x / radius, along = (y + origin) / radius;
        Mask<V> moving = V{} == 0;
        for (int step = 0; step < 16 && Any(moving); ++step) {
            const V inwards = -CopySign<V>(kBeside + V{}, along);  // never over a pole
            V x0 = aside, y0 = along, x1 = aside + kBeside, y1 = along, x2 = aside, y2 = along + inwards;
            ToMap(x0, y0);
            ToMap(x1, y1);
            ToMap(x2, y2);
            const V xAside = x1 - x0, yAside = y1 - y0, xAlong = x2 - x0, yAlong = y2 - y0;
            const V size = xAside * yAlong - xAlong * yAside, offX = x - x0, offY = y - y0;
            const V stepAside = moving ? (offX * yAlong - offY * xAlong) / size * kBeside : V{};
            const V stepAlong = moving ? (offY * xAside - offX * yAside) / size * inwards : V{};
            aside += stepAside;
            along += stepAlong;
            moving = Abs(stepAside) + Abs(stepAlong) > kArrived;
        }
        ToGeographic(aside, along);
        const V longitude = Abs(along) > kHalfPi - kArrived ? V{} : aside;
        x = ~moving & (Abs(longitude) <= farthest + 1e-9) ? longitude : NAN + V{};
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
