#include "math/attributes/PassesByMs.h"

#include <algorithm>
#include <numeric>

namespace ZEPH {

namespace {

// From pass to pass of the points so far.
struct Way {
    size_t stepsBack = 0;
    double distances = 0;  // of the points from the line
};

struct Assignment {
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

    // For points that follow each other in this order.
    Assignment Best(std::span<const size_t> order) const {
        std::vector<Way> ways;  // to each pass of the point at hand
        for (const Pass& pass : points_[order[0]].passes) ways.push_back({0, pass.distance});
        std::vector<std::vector<uint32_t>> before(order.size());  // by pass, that of the point before
        for (size_t i = 1; i < order.size(); ++i)
            ways = GoOn(ways, points_[order[i - 1]], points_[order[i]], before[i]);
        size_t pass = BestOf(ways);
        Assignment assignment{std::vector<size_t>(order.size()), ways[pass].stepsBack};
        for (size_t i = order.size(); i-- > 0;) {
            assignment.passes[order[i]] = pass;
            if (i > 0) pass = before[i][pass];
        }
        return assignment;
    }

private:
    bool IsBetter(const Way& a, const Way& b) const {
        if (a.stepsBack != b.stepsBack) return a.stepsBack < b.stepsBack;
        return a.distances < b.distances - tolerance_;
    }
    uint32_t BestOf(const std::vector<Way>& ways) const {
        const auto isBetter = [this](const Way& a, const Way& b) { return IsBetter(a, b); };
        return static_cast<uint32_t>(std::ranges::min_element(ways, isBetter) - ways.begin());
    }

    // From the best ways to all passes of one point to those of the next. Points with one measure may come in any order.
    std::vector<Way> GoOn(const std::vector<Way>& ways, const MeasuredPoint& from, const MeasuredPoint& to,
                          std::vector<uint32_t>& before) const {
        const uint32_t best = BestOf(ways);
        const Way back{ways[best].stepsBack + (from.m != to.m), ways[best].distances};
        uint32_t onwards = 0, next = 0;  // the best of those before the pass at hand
        std::vector<Way> longer;
        for (const Pass& pass : to.passes) {
            for (; next < ways.size() && from.passes[next].along + leastStep_ <= pass.along; ++next) {
                if (IsBetter(ways[next], ways[onwards])) onwards = next;
            }
            const bool leadsBack = next == 0 || IsBetter(back, ways[onwards]);
            const Way& way = leadsBack ? back : ways[onwards];
            longer.push_back({way.stepsBack, way.distances + pass.distance});
            before.push_back(leadsBack ? best : onwards);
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
    const Assignment along = search.Best(order);
    if (along.stepsBack == 0) return along.passes;
    std::ranges::reverse(order);
    const Assignment against = search.Best(order);
    return against.stepsBack < along.stepsBack ? against.passes : along.passes;
}

}  // namespace ZEPH
