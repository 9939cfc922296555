#include "math/attributes/PassesByMs.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <numeric>

namespace ZEPH {

namespace {

struct Choice {
    std::vector<size_t> passes;  // by point
    size_t stepsBack;
};

// Walks from point to point in the order of the measures, with the line or against it.
class Walk {
public:
    Walk(std::span<const MeasuredPoint> points, double lineLength, double tolerance, bool isAgainst)
        : points_(points),
          lineLength_(lineLength),
          tolerance_(tolerance),
          isAgainst_(isAgainst),
          order_(points.size()),
          previous_(points.size()) {
        std::iota(order_.begin(), order_.end(), size_t{0});
        std::ranges::stable_sort(order_, {}, [&](size_t point) { return points[point].m; });
        const double range = points[order_.back()].m - points[order_.front()].m;
        scale_ = range > 0 ? lineLength / range : 0;
    }

    Choice Shortest() {
        const size_t first = order_.front(), last = order_.back();
        for (size_t pass = 0; pass < points_[first].passes.size(); ++pass)
            ways_.push_back({0, DistanceOf(first, pass)});
        for (size_t i = 1; i < order_.size(); ++i) GoOn(order_[i - 1], order_[i]);
        for (size_t pass = 0; pass < ways_.size(); ++pass) ways_[pass].length += lineLength_ - DistanceOf(last, pass);

        size_t pass = 0;
        for (size_t other = 1; other < ways_.size(); ++other) {
            if (IsShorter(ways_[other], ways_[pass])) pass = other;
        }
        Choice choice{std::vector<size_t>(points_.size()), ways_[pass].stepsBack};
        for (size_t i = order_.size(); i-- > 0;) {
            choice.passes[order_[i]] = pass;
            if (i > 0) pass = previous_[order_[i]][pass];
        }
        return choice;
    }

private:
    struct Way {
        size_t stepsBack;
        double length;  // of the graph of measures over distances, which is shortest where it is straight
    };

    double DistanceOf(size_t point, size_t pass) const {
        const double distance = points_[point].passes[pass];
        return isAgainst_ ? lineLength_ - distance : distance;
    }
    bool IsShorter(const Way& a, const Way& b) const {
        const double rounding = 1e-9 * lineLength_;
        return a.stepsBack != b.stepsBack ? a.stepsBack < b.stepsBack : a.length < b.length - rounding;
    }

    // From the shortest ways to all passes of one point to those of the next.
    void GoOn(size_t from, size_t to) {
        const double rise = scale_ * (points_[to].m - points_[from].m);
        std::vector<Way> longer;
        for (size_t pass = 0; pass < points_[to].passes.size(); ++pass) {
            Way shortest{SIZE_MAX, 0};
            size_t best = 0;
            for (size_t before = 0; before < ways_.size(); ++before) {
                const double step = DistanceOf(to, pass) - DistanceOf(from, before);
                const bool leadsBack = rise > 0 && step < -tolerance_;
                const Way way{ways_[before].stepsBack + leadsBack,
                              ways_[before].length + std::sqrt(step * step + rise * rise)};
                if (!IsShorter(way, shortest)) continue;
                shortest = way;
                best = before;
            }
            longer.push_back(shortest);
            previous_[to].push_back(best);
        }
        ways_ = std::move(longer);
    }

    const std::span<const MeasuredPoint> points_;
    const double lineLength_, tolerance_;
    const bool isAgainst_;
    double scale_;                               // of measures, so that they cover as much as the distances
    std::vector<size_t> order_;                  // of the points
    std::vector<Way> ways_;                      // to each pass of the point that the walk has reached
    std::vector<std::vector<size_t>> previous_;  // by point and pass, the pass that the shortest way comes from
};

}  // namespace

std::vector<size_t> PassesByMs(std::span<const MeasuredPoint> points, double lineLength, double tolerance) {
    const auto isRepeated = [](const MeasuredPoint& point) { return point.passes.size() > 1; };
    if (std::ranges::none_of(points, isRepeated)) return std::vector<size_t>(points.size());
    // A line out and back can be read both ways. Then measures rise along it, unless they fall in a list that follows it.
    const bool fall = std::ranges::is_sorted(points, std::greater(), &MeasuredPoint::m) &&
                      points.front().passes.front() <= points.back().passes.front();
    const Choice choice = Walk(points, lineLength, tolerance, fall).Shortest();
    if (choice.stepsBack == 0) return choice.passes;
    const Choice other = Walk(points, lineLength, tolerance, !fall).Shortest();
    return other.stepsBack < choice.stepsBack ? other.passes : choice.passes;
}

}  // namespace ZEPH
