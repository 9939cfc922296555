#include "spatialref/datum/HeightTransformations.h"

#include <algorithm>

#include "projection/base/SharedSlot.h"
#include "spatialref/datum/DefaultRows.h"
#include "spatialref/datum/HVCompositeDatumTransformation.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/ProjectionPairs.h"

namespace ZEPH {

using projection::Chain;
using projection::Direction;
using projection::HeightSystem;

namespace {

// Codes of the geographic systems and of their heights, then those of the steps, negative for reverse. Where both
// geographic codes are 0, the steps serve in any one system.
using Row = std::vector<int32_t>;
using Ends = std::array<int32_t, 4>;  // system, heights, system, heights
using Table = std::vector<Row>;

Ends EndsOf(const Row& row) { return {row[0], row[1], row[2], row[3]}; }

std::shared_ptr<const Table> SharedTable() {
    static auto& shared = *new projection::SharedSlot<Table>;  // threads may still project when the process ends
    if (auto table = shared.Get()) return table;
    auto rows = ReadDefaultRows("hvtdefaults", 5, 128);
    if (!rows) return nullptr;
    std::ranges::sort(*rows, {}, EndsOf);
    auto table = std::make_shared<const Table>(*std::move(rows));
    shared.Set(table);
    return table;
}

std::vector<int32_t> StepsBetween(const Table& table, const Ends& ends) {
    if (ends[0] == ends[2] && ends[1] == ends[3]) return {};
    const auto find = [&](const Ends& key) {
        const auto row = std::ranges::lower_bound(table, key, {}, EndsOf);
        return row != table.end() && EndsOf(*row) == key ? Row(row->begin() + 4, row->end()) : Row();
    };
    Row steps = find(ends);
    if (!steps.empty()) return steps;
    steps = find({ends[2], ends[3], ends[0], ends[1]});
    std::ranges::reverse(steps);
    for (int32_t& step : steps) step = -step;
    return steps;
}

std::vector<int32_t> DefaultSteps(const HeightSystem& from, const HeightSystem& to) {
    if (!from.geographic || !from.vertical || !to.geographic || !to.vertical) return {};
    const Ends ends{from.geographic->code, from.vertical->code, to.geographic->code, to.vertical->code};
    const auto table = *std::ranges::min_element(ends) > 0 ? SharedTable() : nullptr;
    if (!table) return {};
    Ends earlier = ends;
    for (int32_t& code : earlier) code = PreviousFactoryCode(code);
    for (const Ends& key : {ends, earlier}) {
        if (auto steps = StepsBetween(*table, key); !steps.empty()) return steps;
    }
    if (ends[0] != ends[2]) return {};
    for (const Ends& key : {ends, earlier}) {
        if (auto steps = StepsBetween(*table, {0, key[1], 0, key[3]}); !steps.empty()) return steps;
    }
    return {};
}

Chain ChainOfCodes(std::span<const int32_t> codes) {
    Chain chain;
    for (const int32_t code : codes) {
        std::shared_ptr<const projection::Transformation> step =
            projection::ByCode<projection::GeogTran>(std::abs(code));
        if (!step) step = projection::ByCode<projection::VertTran>(std::abs(code));
        if (!step) return {};  // half a way would be wrong and look right
        chain.push_back({std::move(step), code > 0 ? Direction::Forward : Direction::Reverse});
    }
    return chain;
}

// Where the table has no row: the best way that the registry knows, but sooner one whose data files are there.
Chain BestKnown(const HeightSystem& from, const HeightSystem& to) {
    if (!from.geographic || !from.vertical || !to.geographic || !to.vertical) return {};
    const auto &datum = from.vertical->datum, &newDatum = to.vertical->datum;
    if (datum == newDatum || (datum && newDatum && Equal(*datum, *newDatum))) return {};  // units and directions differ
    const std::vector<Chain> candidates = Candidates(from, to, {std::nullopt, 5, {}});
    const auto isReady = [](const Chain& chain) {
        return std::ranges::none_of(chain, [](const projection::Step& step) {
            return LoadGrid(*step.transformation) == projection::GridState::Unavailable;
        });
    };
    const auto ready = std::ranges::find_if(candidates, isReady);
    if (ready != candidates.end()) return *ready;
    return candidates.empty() ? Chain() : candidates[0];
}

ComPtr<ITransformation> NewDefault(ISpatialReference* from, ISpatialReference* to, const HeightSystem& start,
                                   const HeightSystem& end) {
    Chain steps = ChainOfCodes(DefaultSteps(start, end));
    if (steps.empty()) steps = BestKnown(start, end);
    if (steps.empty()) return nullptr;
    return Create<HVCompositeDatumTransformation>(ChainOf(steps, from, to));
}

template <class Default>
ComPtr<ITransformation> ChosenOr(const HeightSystem& start, const HeightSystem& end, TransformDirection& direction,
                                 const Default& theDefault) {
    const auto chosen = SpatialReferenceEnvironment::OfThread().Choices().FindChosen(start, end);
    direction = chosen.transformation ? chosen.direction : TransformDirection::Forward;
    return chosen.transformation ? Query<ITransformation>(chosen.transformation) : theDefault();
}

}  // namespace

ComPtr<ITransformation> HeightTransformationBetween(ISpatialReference* from, ISpatialReference* to,
                                                    TransformDirection& direction) {
    const HeightSystem start = HeightSystemOf(from), end = HeightSystemOf(to);
    return ChosenOr(start, end, direction, [&] { return NewDefault(from, to, start, end); });
}

ComPtr<ITransformation> HeightTransformationInUse(ISpatialReference* from, ISpatialReference* to,
                                                  TransformDirection& direction) {
    const HeightSystem start = HeightSystemOf(from), end = HeightSystemOf(to);
    return ChosenOr(start, end, direction, [&] {
        return SpatialReferenceEnvironment::OfThread().Choices().FindDefault(
            start, end, [&] { return NewDefault(from, to, start, end); });
    });
}

std::vector<ComPtr<ITransformation>> HeightCandidates(ISpatialReference* from, ISpatialReference* to,
                                                      const projection::CandidateQuery& query) {
    std::vector<ComPtr<ITransformation>> candidates;
    for (const Chain& chain : Candidates(HeightSystemOf(from), HeightSystemOf(to), query)) {
        candidates.push_back(Create<HVCompositeDatumTransformation>(ChainOf(chain, from, to)));
    }
    return candidates;
}

}  // namespace ZEPH
