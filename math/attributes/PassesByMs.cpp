#include "math/attributes/PassesByMs.h"

#include <algorithm>
#include <numeric>

namespace ZEPH {

namespace {

// To a pass of some point, from pass to pass of those before it.
struct Way {
    size_t stepsBack = 0;
    double distances = 0;  // of the points from the line
    size_t pass = 0;       // where it ends
    size_t before = 0;     // the pass of the point before
};

struct Choice {
    std::vector<size_t> passes;
    size_t stepsBack;
};

class Search {
public:
    Search(std::span<const MeasuredPoint> points, double tolerance) : points_(points), tolerance_(tolerance) {
        // Points at a halt may share a pass. Where all are at one position, they are the start and the finish of a tour.
        const auto isAtFirst = [&](const MeasuredPoint& point) { return point.passes == points[0].passes; };
        leastStep_ = std::ranges::all_of(points, isAtFirst) ? tolerance : -tolerance;
    }

    bool IsBetter(const Way& a, const Way& b) const {
        if (a.stepsBack != b.stepsBack) return a.stepsBack < b.stepsBack;
        return a.distances < b.distances - tolerance_;
    }

    // For points that follow each other in this order.
    Choice Best(std::span<const size_t> order) const {
        std::vector<std::vector<Way>> ways;  // by point, to each of its passes
        for (const size_t point : order) {
            const size_t previous = order[ways.empty() ? 0 : ways.size() - 1];
            ways.push_back(ways.empty() ? FirstWays(point) : GoOn(ways.back(), previous, point));
        }
        const Way& best = *BestOf(ways.back());
        Choice choice{std::vector<size_t>(points_.size()), best.stepsBack};
        size_t pass = best.pass;
        for (size_t i = order.size(); i-- > 0; pass = ways[i][pass].before) choice.passes[order[i]] = pass;
        return choice;
    }

private:
    std::vector<Way> FirstWays(size_t point) const {
        std::vector<Way> ways;
        for (const auto& [along, distance] : points_[point].passes) ways.push_back({0, distance, ways.size(), 0});
        return ways;
    }

    std::vector<Way>::const_iterator BestOf(const std::vector<Way>& ways) const {
        return std::ranges::min_element(ways, [this](const Way& a, const Way& b) { return IsBetter(a, b); });
    }

    // From the best ways to all passes of one point to those of the next. Points with the same measure may come in any order.
    std::vector<Way> GoOn(const std::vector<Way>& ways, size_t from, size_t to) const {
        const auto& starts = points_[from].passes;
        Way back = *BestOf(ways);
        back.stepsBack += points_[from].m != points_[to].m;
        std::vector<Way> longer;
        const Way* onwards = nullptr;  // the best of those that end before the pass at hand
        size_t next = 0;
        for (const auto& [along, distance] : points_[to].passes) {
            for (; next < starts.size() && starts[next].along + leastStep_ <= along; ++next) {
                if (!onwards || IsBetter(ways[next], *onwards)) onwards = &ways[next];
            }
            const Way& way = onwards && !IsBetter(back, *onwards) ? *onwards : back;
            longer.push_back({way.stepsBack, way.distances + distance, longer.size(), way.pass});
        }
        return longer;
    }

    const std::span<const MeasuredPoint> points_;
    const double tolerance_;
    double leastStep_;  // along the line
};

}  // namespace

std::vector<size_t> PassesByMs(std::span<const MeasuredPoint> points, double tolerance) {
    if (points.empty()) return {};
    std::vector<size_t> order(points.size());
    std::iota(order.begin(), order.end(), size_t{0});
    std::ranges::stable_sort(order, {}, [&](size_t point) { return points[point].m; });
    const Search search(points, tolerance);
    const Choice along = search.Best(order);
    if (along.stepsBack == 0) return along.passes;
    std::ranges::reverse(order);
    const Choice against = search.Best(order);
    return against.stepsBack < along.stepsBack ? against.passes : along.passes;
}

}  // namespace ZEPH
