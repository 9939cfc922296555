/*
 * Tells whether a single factor about the first point explains all pairs, and how much error
 * rounding may cause in points of a given size and position. ImageTolerance builds on
 * FitTolerance: to that of the images it adds that of the sources, enlarged by the ratio of the
 * two extents.
 */
#include "math/transforms/ControlPoints.h"

#include <algorithm>

#include "math/base/Envelopes.h"

namespace ZEPH {

std::optional<double> ControlPointScale(std::span<const WKSPoint> from, std::span<const WKSPoint> to) {
    constexpr double kEpsilon = 1e-13;
    const auto everyPair = [&](auto&& holds) {
        for (size_t i = 1; i < from.size(); ++i) {
            const WKSPoint a = from[i] - from[0], b = to[i] - to[0];
            if (!holds(a.x, b.x) || !holds(a.y, b.y)) return false;
        }
        return true;
    };
    const bool areEqual =
        everyPair([](double a, double b) { return std::abs(b - a) <= kEpsilon * std::max(std::abs(a), std::abs(b)); });
    if (areEqual) return 1;
    double greatest = 0, scaled = 0;
    everyPair([&](double a, double b) {
        // The longest difference suffers least from rounding. Differences of (3, -4) and (-6, 8)
        // leave -4 and 8 here, so the scale is -2.
        if (std::abs(a) > std::abs(greatest)) {
            greatest = a;
            scaled = b;
        }
        return true;
    });
    if (greatest == 0 || scaled == 0) return std::nullopt;
    const double scale = scaled / greatest;
    const bool fits = everyPair([&](double a, double b) {
        const bool noA = std::abs(a) <= kEpsilon, noB = std::abs(b) <= kEpsilon;
        return noA || noB ? noA && noB : std::abs(a * scale - b) <= std::abs(b) * kEpsilon;
    });
    return fits ? std::optional(scale) : std::nullopt;
}

double FitTolerance(std::span<const WKSPoint> points) {
    // A square of side 100 at the origin gets about 2e-8; with its lower left corner at (1e6,
    // 1e6), its coordinates add 4e-8.
    const WKSEnvelope e = EnvelopeOf(points);
    return (std::abs(e.xMin) + std::abs(e.yMin) + std::abs(e.xMax) + std::abs(e.yMax)) * 1e-14 +
           (Width(e) + Height(e)) * 1e-10;
}

double ImageTolerance(std::span<const WKSPoint> sources, std::span<const WKSPoint> images) {
    const double sourceSize = MaxDimension(EnvelopeOf(sources));
    // Sources that all coincide have no extent to divide by, and add nothing.
    const double scale = sourceSize > 0 ? MaxDimension(EnvelopeOf(images)) / sourceSize : 0;
    return FitTolerance(images) + scale * FitTolerance(sources);
}

}  // namespace ZEPH
