// Chains that carry heights along.

#include <algorithm>
#include <cmath>
#include <tuple>

#include "projection/datum/TransformationCandidates.h"
#include "projection/datum/TransformationCatalogue.h"

namespace ZEPH::projection {

bool SameSurface(const VertCS& a, const VertCS& b) {
    return a.datum == b.datum || (a.datum && b.datum && Equal(*a.datum, *b.datum));
}

namespace {

bool IsAbove(const VertCS& heights, const GeogCS& system) {
    return IsAboveSpheroid(heights) && Equal(*heights.datum, ValueOf(system.datum));
}

std::vector<std::shared_ptr<const VertTran>> VerticalTransformations() {
    std::vector<std::shared_ptr<const VertTran>> all;
    for (const int code : Codes(kVerticalTransformation)) all.push_back(Find(Of<VertTran>{}, code));
    return all;
}

// Single steps that lead from one surface to another; `leads` gets both and the transformation. Those that lose least of
// the region come first, then those that no other one has superseded, then the most accurate ones.
template <class Leads>
std::vector<Step> VerticalSteps(const Region& region, Leads&& leads) {
    static const auto& all = *new std::vector(VerticalTransformations());
    std::vector<std::pair<std::tuple<double, bool, double>, Step>> found;
    for (const auto& t : all) {
        const bool forward = leads(*t->from, *t->to, *t);
        if (!forward && !leads(*t->to, *t->from, *t)) continue;
        const double coverage = Coverage(region, AreaOfUse(*t));
        if (coverage == 0) continue;
        const std::tuple rank(std::round(100 * (1 - coverage)), IsSuperseded(*t), AccuracyOf(*t));
        found.push_back({rank, {t, forward ? Direction::Forward : Direction::Reverse}});
    }
    std::ranges::stable_sort(found, {}, [](const auto& pair) { return pair.first; });
    std::vector<Step> steps;
    for (auto& [rank, step] : found) steps.push_back(std::move(step));
    return steps;
}

// Whose points are given in the system.
template <class From, class To>
std::vector<Step> VerticalSteps(const GeogCS& system, const CandidateQuery& query, From&& from, To&& to) {
    return VerticalSteps(query.region.value_or(AreaOfUse(system)),
                         [&](const VertCS& start, const VertCS& end, const VertTran& t) {
                             return (!t.horizontal || Equal(*t.horizontal, system)) && from(start) && to(end);
                         });
}

}  // namespace

std::vector<Chain> Candidates(const HeightSystem& from, const HeightSystem& to, const CandidateQuery& query) {
    if (!from.geographic || !from.vertical || !to.geographic || !to.vertical) return {};
    const auto isFrom = [&](const VertCS& v) { return SameSurface(v, *from.vertical); };
    const auto isTo = [&](const VertCS& v) { return SameSurface(v, *to.vertical); };
    const auto isAboveFrom = [&](const VertCS& v) { return IsAbove(v, *from.geographic); };
    const auto isAboveTo = [&](const VertCS& v) { return IsAbove(v, *to.geographic); };

    std::vector<Chain> chains;
    const bool oneSystem = Equal(*from.geographic, *to.geographic);
    if (oneSystem && SameSurface(*from.vertical, *to.vertical)) return chains;
    if (oneSystem) {
        for (const Step& step : VerticalSteps(*from.geographic, query, isFrom, isTo)) chains.push_back({step});
    }
    // Up to the ellipsoid, over to the other one, and down again; what stands above it already stays there.
    const auto ups = isAboveFrom(*from.vertical) ? std::vector<Step>(1)
                                                 : VerticalSteps(*from.geographic, query, isFrom, isAboveFrom);
    const auto downs =
        isAboveTo(*to.vertical) ? std::vector<Step>(1) : VerticalSteps(*to.geographic, query, isAboveTo, isTo);
    const auto overs = oneSystem ? std::vector<Chain>(1) : Candidates(*from.geographic, *to.geographic, query);
    const size_t direct = chains.size();
    for (const Chain& over : overs) {
        for (const Step& up : ups) {
            for (const Step& down : downs) {
                if (query.limit && chains.size() >= query.limit) return chains;
                Chain chain;
                if (up.transformation) chain.push_back(up);
                chain.insert(chain.end(), over.begin(), over.end());
                if (down.transformation) chain.push_back(down);
                // One step to the ellipsoid's own heights is among the direct ones.
                if (chain.size() > 1 || !direct) chains.push_back(std::move(chain));
            }
        }
    }
    if (query.limit && chains.size() > query.limit) chains.resize(query.limit);
    return chains;
}

bool ChainFits(const HeightSystem& from, const HeightSystem& to, const Chain& chain) {
    if (!from.geographic || !from.vertical || !to.geographic || !to.vertical) return false;
    const GeogCS* geographic = from.geographic.get();
    std::shared_ptr<const VertCS> vertical = from.vertical;
    for (const Step& step : chain) {
        const bool forward = step.direction == Direction::Forward;
        if (const auto t = As<GeogTran>(step.transformation)) {
            if (!Equal(forward ? *t->from : *t->to, *geographic)) return false;
            const GeogCS& next = forward ? *t->to : *t->from;
            if (IsAbove(*vertical, *geographic)) vertical = Find(Of<VertCS>{}, EllipsoidalHeightCode(next.code));
            geographic = &next;
        } else if (const auto v = As<VertTran>(step.transformation)) {
            if (!SameSurface(forward ? *v->from : *v->to, *vertical)) return false;
            vertical = forward ? v->to : v->from;
        }
        if (!vertical) return false;
    }
    return Equal(*geographic, *to.geographic) && SameSurface(*vertical, *to.vertical);
}

}  // namespace ZEPH::projection
