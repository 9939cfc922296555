// Coordinates as the topology engine computes with them: whole numbers of grid units, held in doubles and
// counted from a corner of the job, so that products of their differences stay exact or nearly so.

#pragma once

#include <algorithm>
#include <bit>
#include <cmath>

#include "math/base/GridAxis.h"
#include "math/base/Points.h"
#include "topology/base/Records.h"

namespace ZEPH::topology {

using GridPoint = WKSPoint;

inline constexpr double kFarthest = 0x1p53;  // from the corner, so that every point is exact
inline constexpr double kWide = 0x1p42;      // from this extent on the products of doubles lose whole units

inline bool LeftOf(GridPoint a, GridPoint b) { return a.x < b.x || (a.x == b.x && a.y < b.y); }

// The nearest whole number. The library's own function is a call on plain x86-64, and this stands in
// the innermost loops.
inline double Round(double v) {
    constexpr double kWhole = 0x1p52;  // from here on every double is whole
    const double shift = std::copysign(kWhole, v);
    return std::fabs(v) < kWhole ? (v + shift) - shift : v;
}

// Where the way from a to b crosses a line, from how far its ends lie on either side of that.
inline GridPoint CrossingOf(GridPoint a, GridPoint b, long double sideA, long double sideB) {
    const long double t = sideA / (sideA - sideB);
    return {static_cast<double>(a.x + t * (b.x - a.x)), static_cast<double>(a.y + t * (b.y - a.y))};
}

class Grid {
public:
    Grid() = default;
    explicit Grid(const Frame& frame) : frame_(frame), tolerance_(std::max(2.0, frame.tolerance * frame.units)) {
        if (!(frame.units > 0 && std::isfinite(frame.units) && std::isfinite(tolerance_) && std::isfinite(frame.x0) &&
              std::isfinite(frame.y0)))
            throw kOutOfBounds;
    }

    void SetCorner(WKSPoint p) { corner_ = FromOrigin(p); }

    GridPoint ToGrid(WKSPoint p) const { return FromOrigin(p) - corner_; }
    // The very doubles that snapping to the grid gives, so that decimal coordinates have no tails of noughts and a digit.
    WKSPoint FromGrid(GridPoint p) const {
        const auto near = [&](double origin, double units) { return origin + units / frame_.units; };
        return {GridAxis(frame_.x0, frame_.units).Snap(near(frame_.x0, p.x + corner_.x)),
                GridAxis(frame_.y0, frame_.units).Snap(near(frame_.y0, p.y + corner_.y))};
    }

    // In grid units.
    double Tolerance() const { return tolerance_; }
    // What is farther apart than that as given still is when it has been rounded to the grid.
    double Clearance() const { return tolerance_ + 1.5; }

private:
    GridPoint FromOrigin(WKSPoint p) const {
        return {Round((p.x - frame_.x0) * frame_.units), Round((p.y - frame_.y0) * frame_.units)};
    }

    Frame frame_{};
    GridPoint corner_{};
    double tolerance_ = 0;
};

}  // namespace ZEPH::topology
