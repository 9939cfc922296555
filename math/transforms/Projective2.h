// Projective mappings of the plane, as between a photo and a map, as plain values.

#pragma once

#include <optional>
#include <span>

#include "math/transforms/ControlPoints.h"

namespace ZEPH {

// x' = (a x + b y + c) / w and y' = (d x + e y + f) / w with w = g x + h y + i. The horizon is where w is 0: its
// points, and those that come closer to it than the tolerance, map to empty points. So do empty points.
struct Projective2 {
    double a = 1, b = 0, c = 0;
    double d = 0, e = 1, f = 0;
    double g = 0, h = 0, i = 1;  // i is 1, unless the origin maps to infinity
    double horizonTolerance = 0;

    WKSPoint Map(const WKSPoint& p) const {
        const double w = g * p.x + h * p.y + i;
        if (!((std::abs(g) + std::abs(h)) * horizonTolerance < std::abs(w))) return kEmptyPoint;
        return {(a * p.x + b * p.y + c) / w, (d * p.x + e * p.y + f) / w};
    }
    void Map(std::span<WKSPoint> points) const {
        for (WKSPoint& p : points) p = Map(p);
    }

    // This mapping first, then the other. The horizon's tolerance is not handed on.
    Projective2 Then(const Projective2& next) const;
    std::optional<Projective2> Inverse() const;

    friend bool operator==(const Projective2&, const Projective2&) = default;
};

// By least squares of the distances over four pairs or more; four must be met.
Fit<Projective2> FitProjective(std::span<const WKSPoint> from, std::span<const WKSPoint> to);

}  // namespace ZEPH
