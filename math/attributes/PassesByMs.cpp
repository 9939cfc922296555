#include "math/attributes/PassesByMs.h"

#include <algorithm>
#include <numeric>

namespace ZEPH {

namespace {

// From pass to pass of the points so far.
struct Way {
    size_t stepsBack = 0;
    size_t shared = 0;     // with the point before
    double distances = 0;  // of the points from the line
};

struct Assignment {
    std::vector<size_t> passes;
    size_t stepsBack;
};

class Search {
public:
    Search(std::span<const MeasuredPoint> points, double tolerance) : points_(points), tolerance_(tolerance) {}

    // For points that follow each other in this order.
    Assignment Best(std::span<const size_t> order) const {
        std::vector<Way> ways;  // to each pass of the point at hand
        for (const Pass& pass : points_[order[0]].passes) ways.push_back({0, 0, pass.distance});
        std::vector<std::vector<uint32_t>> before(order.size());  // by pass, that of the point before
        for (size_t i = 1; i < order.size(); ++i)
            ways = GoOn(ways, points_[order[i - 1]], points_[order[i]], before[i]);
        // All points at one pass would say nothing of the way between them: the start and the finish of a tour are two.
        for (Way& way : ways) way.stepsBack += way.shared == order.size() - 1;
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
        if (std::abs(a.distances - b.distances) > tolerance_) return a.distances < b.distances;
        return a.shared < b.shared;
    }
    uint32_t BestOf(const std::vector<Way>& ways) const {
        const auto isBetter = [this](const Way& a, const Way& b) { return IsBetter(a, b); };
        return static_cast<uint32_t>(std::ranges::min_element(ways, isBetter) - ways.begin());
    }

    // From the best ways to all passes of one point to those of the next. Points with one measure may come in any order.
    std::vector<Way> GoOn(const std::vector<Way>& ways, const MeasuredPoint& from, const MeasuredPoint& to,
                          std::vector<uint32_t>& before) const {
        const uint32_t best = BestOf(ways);
        const bool isOrdered = from.m != to.m;
        uint32_t onwards = 0, next = 0;  // the best of those before the pass at hand
        std::vector<Way> longer;
        for (const Pass& pass : to.passes) {
            for (; next < ways.size() && from.passes[next].along + tolerance_ < pass.along; ++next) {
                if (IsBetter(ways[next], ways[onwards])) onwards = next;
            }
            Way way = ways[best];
            way.stepsBack += isOrdered;
            uint32_t start = best;
            const auto compare = [&](uint32_t other, bool isShared) {
                Way another = ways[other];
                another.shared += isShared;
                if (IsBetter(way, another)) return;
                way = another;
                start = other;
            };
            if (next < ways.size() && from.passes[next].along <= pass.along + tolerance_) compare(next, isOrdered);
            if (next > 0) compare(onwards, false);
            way.distances += pass.distance;
            longer.push_back(way);
            before.push_back(start);
        }
        return longer;
    }

    const std::span<const MeasuredPoint> points_;
    const double tolerance_;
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
