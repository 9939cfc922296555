#include "math/attributes/MeasureIndex.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ZEPH {

// std::fmin and std::fmax pass over what is missing.
static bool HasMeasureWithin(std::span<const double> ms, size_t segment, double low, double high) {
    const double a = ms[segment], b = ms[segment + 1];
    return std::fmin(a, b) <= high && std::fmax(a, b) >= low;
}

MeasureIndex::MeasureIndex(std::span<const double> ms) {
    constexpr Range kNothing{std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity()};
    const size_t segments = ms.empty() ? 0 : ms.size() - 1;
    std::vector<Range> level((segments + kFanOut - 1) / kFanOut, kNothing);
    for (size_t i = 0; i < segments; ++i) {
        const double a = ms[i], b = ms[i + 1];
        Range& range = level[i / kFanOut];
        range = {std::fmin(range.low, std::fmin(a, b)), std::fmax(range.high, std::fmax(a, b))};
    }
    while (!level.empty()) {
        levels_.push_back(std::move(level));
        const std::vector<Range>& below = levels_.back();
        if (below.size() == 1) break;
        level.assign((below.size() + kFanOut - 1) / kFanOut, kNothing);
        for (size_t i = 0; i < below.size(); ++i) {
            Range& range = level[i / kFanOut];
            range = {std::min(range.low, below[i].low), std::max(range.high, below[i].high)};
        }
    }
}

std::vector<size_t> MeasureIndex::SegmentsWithin(std::span<const double> ms, double low, double high) const {
    std::vector<size_t> found;
    const auto visit = [&](const auto& self, size_t level, size_t first, size_t end) -> void {
        for (size_t i = first; i < end; ++i) {
            if (!levels_[level][i].Meets(low, high)) continue;
            if (level > 0) {
                self(self, level - 1, i * kFanOut, std::min((i + 1) * kFanOut, levels_[level - 1].size()));
                continue;
            }
            for (size_t s = i * kFanOut; s < std::min((i + 1) * kFanOut, ms.size() - 1); ++s) {
                if (HasMeasureWithin(ms, s, low, high)) found.push_back(s);
            }
        }
    };
    if (!levels_.empty()) visit(visit, levels_.size() - 1, 0, levels_.back().size());
    return found;
}

std::vector<size_t> SegmentsWithin(std::span<const double> ms, double low, double high) {
    std::vector<size_t> found;
    for (size_t i = 0; i + 1 < ms.size(); ++i) {
        if (HasMeasureWithin(ms, i, low, high)) found.push_back(i);
    }
    return found;
}

}  // namespace ZEPH
