#include "topology/buffer/BufferCurve.h"

#include <algorithm>

#include "topology/base/Box.h"

namespace ZEPH::topology {

double ArcSteps::WidestStep(double radius, double deviation) {
    // However small the deviation is. However large it is, a circle has eight lines: with four, the ends of lines would lose
    // theirs.
    constexpr double kLeast = std::numbers::pi / (1 << 15), kMost = std::numbers::pi / 4;
    return std::clamp(4 * std::asin(std::sqrt(std::clamp(deviation / (2 * radius), 0.0, 0.5))), kLeast, kMost);
}

ArcSteps::ArcSteps(double radius, double deviation, double leastDip, bool areWhole)
    : areWhole_(areWhole), radius_(radius), deviation_(deviation) {
    const double needed = std::ceil((1 + 2 * kClose) * std::numbers::pi / 2 / WidestStep(radius, deviation));
    const double step = std::numbers::pi / 2 / std::max(needed, 1.0);
    const size_t quarter = areWhole ? 1 : static_cast<size_t>(std::max(needed, 1.0));
    steps_.resize(4 * quarter);
    for (size_t i = 0; i < quarter; ++i) steps_[i] = {std::cos(step * i), std::sin(step * i)};
    for (size_t i = quarter; i < steps_.size(); ++i) steps_[i] = LeftNormal(steps_[i - quarter]);
    halfCosine_ = std::cos(step / 2);
    close_ = 1 - std::cos(step);
    sag_ = 1 - std::cos(step * (0.5 + kClose));
    dip_ = std::max(2 * sag_, std::min(leastDip / radius, 0.1));
}

namespace {

struct Ground {
    Box box = Box::Empty();
    double length = 0;  // along the axes
    bool hasTangle = false;
};

double WidthAndHeight(const Box& box) { return box.x1 - box.x0 + box.y1 - box.y0; }

Ground GroundOf(std::span<const WKSPoint> curve) {
    constexpr size_t kFewPoints = 64;
    constexpr double kMostCrossings = 0.6;  // for each point; from here on halving was found to pay
    Ground ground;
    if (curve.size() > kFewPoints) {
        const Ground first = GroundOf(curve.first(curve.size() / 2 + 1));
        ground = GroundOf(curve.subspan(curve.size() / 2));
        ground.box.Add(first.box);
        ground.length += first.length;
        ground.hasTangle |= first.hasTangle;
    } else {
        for (size_t i = 1; i < curve.size(); ++i) {
            const Box line = Box::Round(curve[i - 1], curve[i], 0);
            ground.box.Add(line);
            ground.length += WidthAndHeight(line);
        }
    }
    // Each way across the box may cross each other one.
    const double ways = ground.length / WidthAndHeight(ground.box);
    ground.hasTangle |= ways * ways > kMostCrossings * static_cast<double>(curve.size());
    return ground;
}

}  // namespace

bool IsTangle(std::span<const WKSPoint> curve) { return GroundOf(curve).hasTangle; }

}  // namespace ZEPH::topology
