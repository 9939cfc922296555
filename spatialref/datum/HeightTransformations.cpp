#include "spatialref/datum/HeightTransformations.h"

#include <algorithm>

#include "projection/base/SharedSlot.h"
#include "spatialref/datum/DefaultRows.h"
#include "spatialref/datum/DefaultTransformations.h"
#include "spatialref/datum/HVCompositeDatumTransformation.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

using projection::Chain;
using projection::Direction;
using projection::HeightSystem;
using projection::VertCS;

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
    std::ranges::sort(rows, {}, EndsOf);
    auto table = std::make_shared<const Table>(std::move(rows));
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

bool IsReady(const projection::Step& step) {
    return LoadGrid(*step.transformation) != projection::GridState::Unavailable;
}

bool AreReady(const Chain& chain) { return std::ranges::all_of(chain, IsReady); }

// Appends the steps and lets go of those that undo one another.
void Append(Chain& chain, const Chain& more) {
    for (const projection::Step& step : more) {
        const bool undoes = !chain.empty() && chain.back().transformation == step.transformation &&
                            chain.back().direction != step.direction;
        if (undoes) chain.pop_back();
        else chain.push_back(step);
    }
}

Chain Reversed(Chain chain) {
    std::ranges::reverse(chain);
    for (auto& [transformation, direction] : chain) {
        direction = direction == Direction::Forward ? Direction::Reverse : Direction::Forward;
    }
    return chain;
}

// One end of the way, with the area in which both are in use, or else its own.
struct End {
    HeightSystem system;
    DatumEnds::Map map;
    projection::Region area;

    End(const projection::SystemPair& own, const projection::SystemPair& other)
        : system{GeographicOf(own), own.vertical}, map(MapOf(own)), area(AreaOfUse(*own.horizontal)) {
        if (const auto common = Intersection(area, AreaOfUse(*other.horizontal))) area = *common;
    }
};

// The step, if one is needed, from the surface of a system's heights up to an ellipsoid: sooner one whose data file is
// there. Nothing when the registry has none.
std::optional<Chain> StepUp(const End& end) {
    if (IsAboveSpheroid(*end.system.vertical)) return Chain();
    const std::vector<projection::Step> steps = StepsToEllipsoid(end.system, {end.area, 0, {}});
    if (steps.empty()) return std::nullopt;
    const auto ready = std::ranges::find_if(steps, IsReady);
    return Chain{ready == steps.end() ? steps.front() : *ready};
}

const projection::GeogCS* SystemOfPoints(const Chain& stepUp) {
    return stepUp.empty() ? nullptr : projection::As<projection::VertTran>(stepUp[0].transformation)->horizontal.get();
}

// A step that takes its points in a neighbouring system: they go there for it, and come back.
Chain FromAndBackTo(const projection::GeogCS& system, const Chain& step) {
    const projection::GeogCS* const taken = SystemOfPoints(step);
    const Chain over = taken ? DefaultTransformation(system, *taken) : Chain();
    Chain chain = over;
    Append(chain, step);
    Append(chain, Reversed(over));
    return chain;
}

// Up to an ellipsoid, over to the other one, and down again. All in all, positions take the way that they take without
// heights.
Chain OverEllipsoids(const End& from, const End& to) {
    const auto up = StepUp(from), down = StepUp(to);
    if (!up || !down) return {};
    if (up->empty() && !down->empty()) return Reversed(OverEllipsoids(to, from));  // there and back are one way
    const projection::GeogCS &start = *from.system.geographic, &end = *to.system.geographic;
    const Chain over = DefaultTransformation({from.system.geographic, to.system.geographic, from.map, to.map});
    const projection::GeogCS* const taken = SystemOfPoints(*up);
    Chain chain;
    if (taken && Equal(*taken, start)) {
        chain = *up;
        Append(chain, over);
    } else {
        chain = over;
        Append(chain, FromAndBackTo(end, *up));
    }
    Append(chain, Reversed(FromAndBackTo(end, *down)));
    return chain;
}

// From tide gauge to tide gauge, without an ellipsoid and its geoids. Each step takes its points in the system that it names.
Chain BetweenSurfaces(const End& from, const End& to, size_t mostSteps) {
    const VertCS &start = *from.system.vertical, &end = *to.system.vertical;
    if (IsAboveSpheroid(start) || IsAboveSpheroid(end)) return {};
    const std::vector<Chain> ways = ChainsBetweenSurfaces(start, from.area, end, to.area);
    const auto ready = std::ranges::find_if(ways, AreReady);
    if (ready == ways.end() || ready->size() > mostSteps) return {};
    Chain chain;
    for (const projection::Step& step : *ready) Append(chain, FromAndBackTo(*from.system.geographic, {step}));
    Append(chain, DefaultTransformation({from.system.geographic, to.system.geographic, from.map, to.map}));
    return chain;
}

// Where the table has no row.
Chain BestKnown(const projection::SystemPair& from, const projection::SystemPair& to) {
    if (!from.horizontal || !from.vertical || !to.horizontal || !to.vertical) return {};
    const auto &datum = from.vertical->datum, &newDatum = to.vertical->datum;
    if (datum == newDatum || (datum && newDatum && Equal(*datum, *newDatum))) return {};  // units and directions differ
    const End start(from, to), end(to, from);
    Chain best;
    if (Equal(*start.system.geographic, *end.system.geographic)) {
        const std::vector<Chain> direct = Candidates(start.system, end.system, {start.area, 5, {}});
        const auto ready = std::ranges::find_if(direct, AreReady);
        if (ready != direct.end()) return *ready;
        if (!direct.empty()) best = direct.front();
    }
    if (best.empty()) best = OverEllipsoids(start, end);
    // Two geoids are better than two steps between tide gauges, if their files are there.
    const Chain between = BetweenSurfaces(start, end, !best.empty() && AreReady(best) ? 1 : 2);
    return between.empty() ? best : between;
}

ComPtr<ITransformation> NewDefault(ISpatialReference* from, ISpatialReference* to) {
    Chain steps = ChainOfCodes(DefaultSteps(HeightSystemOf(from), HeightSystemOf(to)));
    if (steps.empty()) steps = BestKnown(SystemsOf(from), SystemsOf(to));
    if (steps.empty()) return nullptr;
    return Create<HVCompositeDatumTransformation>(ChainOf(steps, from, to));
}

template <class Default>
ComPtr<ITransformation> ChosenOr(ISpatialReference* from, ISpatialReference* to, TransformDirection& direction,
                                 const Default& theDefault) {
    const auto chosen =
        SpatialReferenceEnvironment::OfThread().Choices().FindChosen(HeightSystemOf(from), HeightSystemOf(to));
    direction = chosen.transformation ? chosen.direction : TransformDirection::Forward;
    return chosen.transformation ? Query<ITransformation>(chosen.transformation) : theDefault();
}

}  // namespace

ComPtr<ITransformation> HeightTransformationBetween(ISpatialReference* from, ISpatialReference* to,
                                                    TransformDirection& direction) {
    return ChosenOr(from, to, direction, [&] { return NewDefault(from, to); });
}

ComPtr<ITransformation> HeightTransformationInUse(ISpatialReference* from, ISpatialReference* to,
                                                  TransformDirection& direction) {
    return ChosenOr(from, to, direction, [&] {
        return SpatialReferenceEnvironment::OfThread().Choices().FindDefault(SystemsOf(from), SystemsOf(to),
                                                                             [&] { return NewDefault(from, to); });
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
