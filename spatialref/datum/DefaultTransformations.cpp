#include "spatialref/datum/DefaultTransformations.h"

#include <algorithm>
#include <tuple>

#include "spatialref/datum/DefaultRows.h"
#include "spatialref/systems/ProjectionPairs.h"

namespace ZEPH {

using projection::Chain;
using projection::Direction;

namespace {

struct DefaultStep {
    int32_t code;  // 0: there is none
    bool isReversed;
};

struct Default {
    int32_t from, to;
    DefaultStep steps[2];

    auto Key() const { return std::tie(from, to); }
};
using Table = std::vector<Default>;

// Two systems, then two codes, each with 1 for reverse.
std::shared_ptr<const Table> Read() {
    constexpr size_t kNumbers = 6;
    auto table = std::make_shared<Table>();
    for (const auto& row : ReadDefaultRows("gtdefaults", kNumbers, kNumbers))
        table->push_back({row[0], row[1], {{row[2], row[3] != 0}, {row[4], row[5] != 0}}});
    std::ranges::sort(*table, {}, &Default::Key);
    return table;
}

// Read when it is first needed. As long as that fails, it is tried again.
std::shared_ptr<const Table> SharedTable() {
    static auto& shared = *new projection::SharedSlot<Table>;  // threads may still project when the process ends
    auto table = shared.Get();
    if (table) return table;
    table = Read();
    shared.Set(table);
    return table;
}

const Default* Find(const Table& table, int32_t from, int32_t to) {
    const auto found = std::ranges::lower_bound(table, std::tie(from, to), {}, &Default::Key);
    return found != table.end() && found->from == from && found->to == to ? &*found : nullptr;
}

// In the order and directions in which the steps lead from the first system to the second.
Chain ChainBetween(const Table& table, int32_t from, int32_t to) {
    if (from == to) return {};
    const Default* const asStored = Find(table, from, to);
    const Default* const stored = asStored ? asStored : Find(table, to, from);
    Chain chain;
    if (!stored) return chain;
    for (const auto& [code, isReversed] : stored->steps) {
        if (code == 0) continue;
        auto transformation = projection::ByCode<projection::GeogTran>(code);
        if (!transformation) return {};
        const bool runsForward = isReversed == !asStored;
        chain.push_back({std::move(transformation), runsForward ? Direction::Forward : Direction::Reverse});
    }
    if (!asStored) std::ranges::reverse(chain);
    return chain;
}

}  // namespace

// Where the table has no row for two systems, the way over WGS 84 serves, if both halves of it are known: half a shift
// would be wrong and look right.
static Chain OverWgs84(const Table& table, int32_t from, int32_t to) {
    constexpr int32_t kWgs84 = 4326;
    Chain chain = ChainBetween(table, from, kWgs84);
    const Chain rest = ChainBetween(table, kWgs84, to);
    if (chain.empty() || rest.empty()) return {};
    chain.insert(chain.end(), rest.begin(), rest.end());
    return chain;
}

Chain DefaultTransformation(const projection::GeogCS& from, const projection::GeogCS& to) {
    const auto source = projection::RegisteredSystem(from), target = projection::RegisteredSystem(to);
    const auto table = source && target && source != target ? SharedTable() : nullptr;
    if (!table) return {};
    Chain chain = ChainBetween(*table, source->code, target->code);
    if (chain.empty())
        chain = ChainBetween(*table, PreviousFactoryCode(source->code), PreviousFactoryCode(target->code));
    return chain.empty() ? OverWgs84(*table, source->code, target->code) : chain;
}

// Where all steps are good. Nothing when these places have nothing in common.
static std::optional<projection::Region> ReachOf(const Chain& chain) {
    std::optional<projection::Region> reach = projection::Region();
    for (const projection::Step& step : chain) {
        if (reach) reach = Intersection(*reach, AreaOfUse(*step.transformation));
    }
    return reach;
}

static bool NeedsFile(const Chain& chain) {
    return std::ranges::any_of(chain, [](const projection::Step& step) {
        const auto transformation = projection::As<projection::GeogTran>(step.transformation);
        return transformation && transformation->method->UsesGrid();
    });
}

// Where both maps are in use. Of neighbours, which share a border or a narrow strip at most, the smaller one counts,
// whichever way the points go. Nothing without a map.
static std::optional<projection::Region> PlaceOf(const DatumEnds& systems) {
    if (!systems.fromMap && !systems.toMap) return std::nullopt;
    if (!systems.fromMap || !systems.toMap) return AreaOfUse(systems.fromMap ? *systems.fromMap : *systems.toMap);
    constexpr double kStrip = 0.01;
    projection::Region small = AreaOfUse(*systems.fromMap), large = AreaOfUse(*systems.toMap);
    if (SizeOf(large) < SizeOf(small)) std::swap(small, large);
    return Coverage(small, large) > kStrip ? Intersection(small, large) : small;
}

static double AccuracyOf(const Chain& chain) {
    double meters = 0;
    for (const projection::Step& step : chain) meters += AccuracyOf(*step.transformation);
    return meters;
}

constexpr double kBulk = 0.5;

// The table's choice is good for most of the place that two systems have in common, which can be a continent. A map of a
// small part that it does not reach takes another one, but no much coarser detour as long as it reaches some of the map.
// Maps of islands are mostly sea, and theirs reaches little of them, which must do. But where the choice itself reaches little
// of the continent, it is what all maps there have in common.
static Chain ChoiceFor(const DatumEnds& systems, const std::optional<projection::Region>& place) {
    constexpr double kLittle = 0.1, kNothing = 0.01, kMuchCoarser = 5;
    Chain chain = DefaultTransformation(*systems.from, *systems.to);
    const auto reach = chain.empty() || !place ? std::nullopt : ReachOf(chain);
    if (!reach || Coverage(*reach, *place) >= kBulk) return chain;
    const double covered = Coverage(*place, *reach);
    if (covered >= kBulk) return chain;
    const auto continent = Intersection(AreaOfUse(*systems.from), AreaOfUse(*systems.to));
    const bool takesLittle = covered < kNothing && continent && Coverage(*continent, *reach) >= kLittle;
    const auto isCoarseDetour = [&](const Chain& other) {
        return other.size() > chain.size() && AccuracyOf(other) > kMuchCoarser * AccuracyOf(chain);
    };
    for (const Chain& other : Candidates(*systems.from, *systems.to, {place, 0, {}})) {  // the widest come first
        const auto itsReach = ReachOf(other);
        if (!itsReach || NeedsFile(other)) continue;
        if (covered >= kNothing && isCoarseDetour(other)) continue;
        const double coverage = Coverage(*place, *itsReach);
        if (coverage >= kBulk || (takesLittle && coverage >= kNothing && other.size() <= chain.size())) return other;
    }
    return chain;
}

// Of two countries the smaller one. Nothing where both maps show several.
static std::optional<projection::Region> CountryShownBy(const DatumEnds& systems) {
    std::optional<projection::Region> smallest;
    for (const auto& map : {systems.fromMap, systems.toMap}) {
        const auto country = map ? CountryAround(*map) : std::nullopt;
        if (country && (!smallest || SizeOf(*country) < SizeOf(*smallest))) smallest = country;
    }
    return smallest;
}

// Neighbouring zones of a country have corners in common, which must stay one point. So they all take what suits the whole
// country, unless it misses the map or is coarser than the map's own.
static Chain FindFor(const DatumEnds& systems) {
    const auto place = PlaceOf(systems), country = CountryShownBy(systems);
    Chain own = ChoiceFor(systems, place);
    if (own.empty() || !country) return own;
    Chain common = ChoiceFor(systems, country);
    const auto reach = ReachOf(common);
    const bool suits = reach && Coverage(*place, *reach) >= kBulk && AccuracyOf(common) <= AccuracyOf(own);
    return suits ? common : own;
}

Chain DefaultTransformation(const DatumEnds& systems) {
    struct Known {
        DatumEnds systems;
        Chain chain;
    };
    using Latest = std::vector<Known>;
    constexpr size_t kMost = 16;
    static auto& shared = *new projection::SharedSlot<Latest>;  // programs may start a thread for each request
    const auto known = shared.Get();
    if (known) {
        const auto found = std::ranges::find(*known, systems, &Known::systems);
        if (found != known->end()) return found->chain;
    }
    const DatumEnds right = OnRightDatums(systems);
    if (Equal(*right.from, *right.to)) return {};
    Chain chain = FindFor(right);
    if (chain.empty()) return chain;  // the table may still have to come
    auto latest = std::make_shared<Latest>();
    latest->push_back({systems, chain});
    if (known) latest->insert(latest->end(), known->begin(), known->begin() + std::min(known->size(), kMost - 1));
    shared.Set(std::move(latest));
    return chain;
}

}  // namespace ZEPH
