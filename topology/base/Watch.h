// Reports how far a piece of work has come, as a part of a larger one, and stops it when asked to.

#pragma once

#include <algorithm>
#include <memory>
#include <utility>

#include "topology/base/Records.h"

namespace ZEPH::topology {

// Work is told in steps of at least this size.
inline constexpr double kLeastStep = 0.005;

class Watch {
public:
    Watch() = default;
    explicit Watch(const Progress& progress) : teller_(progress ? std::make_shared<Teller>(&progress) : nullptr) {}

    // The part of the work between two fractions of this one.
    Watch Part(double from, double to) const {
        Watch part = *this;
        part.from_ = from_ + from * (to_ - from_);
        part.to_ = from_ + to * (to_ - from_);
        return part;
    }

    void At(double done) const {
        if (!teller_) return;
        const double ofAll = from_ + done * (to_ - from_);
        if (ofAll >= teller_->told + kLeastStep) teller_->Tell(ofAll);
    }

    // In a loop over many things: tells that so many are done, and answers with the part for the next one.
    Watch Step(size_t done, size_t all) const {
        if (!teller_) return {};
        const double share = 1 / static_cast<double>(all), from = static_cast<double>(done) * share;
        At(from);
        return Part(from, from + share);
    }

    // How long a part takes is often not known beforehand. So much work, counted in edges handled, has been done:
    // if that goes on for long, the last figure is told again, so that the caller can stop it.
    void Spend(size_t work) const {
        if (teller_ && (teller_->untoldWork += work) > kMostUntoldWork) teller_->Tell(std::max(teller_->told, 0.0));
    }

private:
    static constexpr size_t kMostUntoldWork = 1 << 20;  // some hundredths of a second

    struct Teller {
        const Progress* progress;
        double told = -1;
        size_t untoldWork = 0;

        void Tell(double done) {
            told = done;
            untoldWork = 0;
            if (!(*progress)(done)) throw kCancelled;
        }
    };

    std::shared_ptr<Teller> teller_;  // of all parts
    double from_ = 0, to_ = 1;
};

// Sorting some millions takes long enough to be worth telling.
template <class T, class Less = std::less<>>
void SortWatched(std::vector<T>& items, const Watch& watch, Less less = {}) {
    constexpr size_t kLarge = 1 << 20;
    if (items.size() < kLarge) return std::sort(items.begin(), items.end(), less);
    const auto tellingLess = [&](const T& a, const T& b) {
        watch.Spend(1);
        return less(a, b);
    };
    std::sort(items.begin(), items.end(), tellingLess);
}

// For very many pieces of work in a row, each with a watch of its own: passes on only the steps that are worth telling,
// and a figure that is told again. `progress` has to stay.
inline Progress Throttled(const Progress& progress) {
    if (!progress) return {};
    return [&progress, told = -1.0, heard = -1.0](double done) mutable {
        const bool isRepeated = std::exchange(heard, done) == done;
        return (done < told + kLeastStep && !isRepeated) || progress(told = done);
    };
}

}  // namespace ZEPH::topology
