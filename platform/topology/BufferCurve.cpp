/*
 * Spreads directions evenly round the circle, so many that chords stay within the deviation,
 * unless the cap on steps is reached.
 */
#include "platform/topology/BufferCurve.h"

#include <algorithm>

namespace ZEPH::topology {

ArcSteps::ArcSteps(double radius, double deviation) {
    constexpr double kMostSteps = 1 << 14;      // in a quarter, however small the deviation is
    const double widest = 4 * std::asin(std::sqrt(std::clamp(deviation / (2 * radius), 0.0, 0.5)));
    // Between drops points close to an end, so a chord may span 1.1 steps. With a deviation of
    // radius / 1000, 1.728 / 0.0894 gives 20 steps.
    const double needed = std::ceil((1 + 2 * kClose) * std::numbers::pi / 2 / widest);
    const auto quarter = static_cast<size_t>(std::clamp(needed, 1.0, kMostSteps));
    const double step = std::numbers::pi / 2 / static_cast<double>(quarter);
    steps_.resize(4 * quarter);
    for (size_t i = 0; i < quarter; ++i) steps_[i] = {std::cos(step * i), std::sin(step * i)};
    // Reads the quarter before, so the order matters.
    for (size_t i = quarter; i < steps_.size(); ++i) steps_[i] = LeftNormal(steps_[i - quarter]);
    halfCosine_ = std::cos(step / 2);
    sag_ = 1 - std::cos(step * (0.5 + kClose));
}

}  // namespace ZEPH::topology
