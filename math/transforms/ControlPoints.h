// What all fits of transformations to control points share: pairs of points, each from the one plane or space and
// where it should go in the other.

#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "math/base/Points.h"

namespace ZEPH {

enum class FitStatus { Good, TooFewPoints, Degenerate };

// How far each point ends from where it should, in both directions, and the root mean squares.
struct ControlPointErrors {
    std::vector<double> forward, inverse;
    double forwardRms = 0, inverseRms = 0;
};

template <class Transformation>
struct Fit {
    FitStatus status;
    Transformation forward{}, inverse{};
    ControlPointErrors errors{};
};

// What stands against any fit that needs so many pairs. An empty point fixes nothing.
template <class Point>
FitStatus CheckPairs(size_t needed, std::span<const Point> from, std::span<const Point> to) {
    if (from.size() < needed || to.size() != from.size()) return FitStatus::TooFewPoints;
    const auto isPosition = [](const Point& p) { return std::isfinite(SquaredLength(p)); };
    const bool arePositions = std::ranges::all_of(from, isPosition) && std::ranges::all_of(to, isPosition);
    return arePositions ? FitStatus::Good : FitStatus::Degenerate;
}

// The factor by which the second set is the first one scaled about its first point, wherever that lies; 1 for sets
// that only differ by a move, negative for a reflection through the point. Nothing when no single factor fits.
std::optional<double> ControlPointScale(std::span<const WKSPoint> from, std::span<const WKSPoint> to);

// How exactly an exactly determined fit must meet points like these: what rounding takes from their coordinates, and
// a little of their extent.
double FitTolerance(std::span<const WKSPoint> points);

// The same for the images of such points: what rounding takes from the sources grows with the scale.
double ImageTolerance(std::span<const WKSPoint> sources, std::span<const WKSPoint> images);

template <class Transformation, class Point>
double MeasureErrors(const Transformation& transformation, std::span<const Point> from, std::span<const Point> to,
                     std::vector<double>& errors) {
    double squares = 0;
    errors.resize(from.size());
    for (size_t i = 0; i < from.size(); ++i) {
        errors[i] = Distance(transformation.Map(from[i]), to[i]);
        squares += errors[i] * errors[i];
    }
    return std::sqrt(squares / static_cast<double>(from.size()));
}

inline constexpr double kAnyError = std::numeric_limits<double>::infinity();

// Completes a fit whose forward transformation is solved. The mean errors may not exceed the tolerances.
template <class Transformation, class Point>
Fit<Transformation> CompleteFit(const Transformation& forward, std::span<const Point> from, std::span<const Point> to,
                                double toleranceFrom = kAnyError, double toleranceTo = kAnyError) {
    const std::optional<Transformation> inverse = forward.Inverse();
    if (!inverse) return {FitStatus::Degenerate};
    Fit<Transformation> fit{FitStatus::Good, forward, *inverse};
    fit.errors.forwardRms = MeasureErrors(forward, from, to, fit.errors.forward);
    fit.errors.inverseRms = MeasureErrors(*inverse, to, from, fit.errors.inverse);
    const bool isGood = fit.errors.forwardRms <= toleranceTo && fit.errors.inverseRms <= toleranceFrom;
    return isGood ? fit : Fit<Transformation>{FitStatus::Degenerate};
}

}  // namespace ZEPH
