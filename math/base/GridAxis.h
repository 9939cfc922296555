// One axis of the grid on which coordinates are stored.
//
// A grid point is known by its index, a whole number held in a double, and is always one and the same double: the one
// nearest to its true position. So all coordinates of one cell become equal, and snapping twice changes nothing.

#pragma once

#include <cmath>
#include <span>

#include "zeph/Coordinates.h"

namespace ZEPH {

// Points at base + index / scale. Indexes reach 2^53, where a rounded difference or product would name a neighbour:
// sums and products are taken together with what rounding cuts off.
struct GridLine {
    double base, scale;
    double step;  // 1 / scale

    [[gnu::always_inline]] double IndexOf(double value) const {
        const double distance = value - base;
        const double shift = distance - value;
        const double lost = (value - (distance - shift)) - (base + shift);
        const double index = std::rint(distance * scale);
        return index + std::rint(std::fma(distance, scale, -index) + lost * scale);
    }

    [[gnu::always_inline]] double At(double index) const {
        const double distance = index / scale;
        const double value = base + distance;
        const double shift = value - base;
        const double lost = (base - (value - shift)) + (distance - shift);
        return value + (lost + std::fma(-distance, scale, index) * step);
    }
};

class GridAxis {
public:
    // How many steps an axis has in high and in low precision.
    static constexpr double kHighRange = 9007199254740990, kLowRange = 2147483645;

    // `scale` steps per unit, finite and above 0, from the origin on.
    GridAxis(double origin, double scale, double range = kHighRange);

    // The nearest grid point. Indexes count from zero when it is one, else from the origin. NaN stays NaN.
    double IndexOf(double value) const { return line_.IndexOf(value); }
    double At(double index) const { return line_.At(index); }
    double Snap(double value) const { return At(IndexOf(value)); }

    // Whether the nearest grid point lies within the range. NaN has none.
    bool Covers(double value) const {
        const double index = IndexOf(value);
        return first_ <= index && index <= last_;
    }

    const GridLine& Line() const { return line_; }

private:
    GridLine line_;
    double first_, last_;
};

// Whole arrays at once. NaN is passed over.
bool Cover(const GridAxis& x, const GridAxis& y, std::span<const WKSPoint> points);
bool Cover(const GridAxis& axis, std::span<const double> values);
void Snap(const GridAxis& x, const GridAxis& y, std::span<WKSPoint> points);
void Snap(const GridAxis& axis, std::span<double> values);

}  // namespace ZEPH
