// Where two curves meet, whatever they are made of: for all pairs of kinds that have no closed form.
//
//     SegmentIntersections Intersect(const BezierCore& a, uint32_t extensionA, const EllipticArcCore& b, ...) {
//         return IntersectCurves(a, extensionA, b, extensionB, tolerances);
//     }
//
// Of SegmentCore, it asks a curve for from, to, Length, Size, PointAt, DirectionAt, Nearest and Turns. A kind whose
// parameter is not the ratio also has
//     VelocityAt(parameter)      the derivative of PointAt
// and one that can turn from left to right has
//     Inflections()              where it does, as Turns answers
// A curve that runs on along itself (a circle, an ellipse) is to be given whole; see WholeCurve.

#pragma once

#include <algorithm>

#include "geometry/SegmentCore.h"
#include "geometry/SegmentIntersections.h"

namespace ZEPH {

// A curve without its kind.
struct CurveView {
    struct Place {
        WKSPoint point, velocity;
    };

    template <class Curve>
    explicit CurveView(const Curve& curve)
        : curve_(&curve), placeAt_(&PlaceOf<Curve>), nearest_(&NearestOf<Curve>), from(curve.from), to(curve.to), size(curve.Size()) {
        AddBreaks(curve.Turns(Axis::X));
        AddBreaks(curve.Turns(Axis::Y));
        if constexpr (requires { curve.Inflections(); }) AddBreaks(curve.Inflections());
        breaks[breakCount++] = 1;
        std::sort(breaks, breaks + breakCount);
    }

    Place At(double parameter) const { return placeAt_(curve_, parameter); }
    NearestPlace Nearest(const WKSPoint& p, const Tolerances& tolerances) const { return nearest_(curve_, p, tolerances); }

private:
    template <class Curve>
    static Place PlaceOf(const void* view, double parameter) {
        const Curve& curve = *static_cast<const Curve*>(view);
        if constexpr (requires { curve.VelocityAt(parameter); }) {
            return {curve.PointAt(parameter), curve.VelocityAt(parameter)};
        } else {
            return {curve.PointAt(parameter), curve.Length() * curve.DirectionAt(parameter)};
        }
    }
    template <class Curve>
    static NearestPlace NearestOf(const void* view, const WKSPoint& p, const Tolerances& tolerances) {
        return static_cast<const Curve*>(view)->Nearest(p, Extension::None, tolerances);
    }
    void AddBreaks(const SegmentTurns& turns) {
        for (int i = 0; i < turns.count; ++i) breaks[breakCount++] = turns.places[i].parameter;
    }

    const void* curve_;
    Place (*placeAt_)(const void*, double);
    NearestPlace (*nearest_)(const void*, const WKSPoint&, const Tolerances&);

public:
    WKSPoint from, to;
    double size;
    // From 0 to 1. From one to the next, the curve only rises or only falls along both axes, and turns to one side only.
    double breaks[8] = {0};
    int breakCount = 1;
};

// The curves as they are, without extensions. In order along the first one.
SegmentIntersections IntersectCurves(const CurveView& a, const CurveView& b, const Tolerances& tolerances);

}  // namespace ZEPH
