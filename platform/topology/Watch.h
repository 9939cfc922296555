// Reports how far a piece of work has come, as a part of a larger one, and stops it when asked to.

#pragma once

#include "platform/topology/Records.h"

namespace ZEPH::topology {

class Watch {
public:
    Watch() = default;
    explicit Watch(const Progress& progress) : progress_(progress ? &progress : nullptr) {}

    // The part of the work between two fractions of this one.
    Watch Part(double from, double to) const {
        Watch part = *this;
        part.from_ = from_ + from * (to_ - from_);
        part.to_ = from_ + to * (to_ - from_);
        return part;
    }

    void At(double done) const {
        if (progress_ && !(*progress_)(from_ + done * (to_ - from_))) throw kCancelled;
    }

    // In a loop over many things: tells a few times.
    void Step(size_t done, size_t all) const {
        if (progress_ && done % (all / kSteps + 1) == 0) At(static_cast<double>(done) / static_cast<double>(all));
    }

private:
    static constexpr size_t kSteps = 16;

    const Progress* progress_ = nullptr;
    double from_ = 0, to_ = 1;
};

// For work in very many parts: passes on only the steps that are worth telling. `progress` has to stay.
inline Progress Throttled(const Progress& progress) {
    constexpr double kLeastStep = 0.005;
    if (!progress) return {};
    return [&progress, told = -1.0](double done) mutable { return done < told + kLeastStep || progress(told = done); };
}

}  // namespace ZEPH::topology
