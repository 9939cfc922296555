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

}  // namespace ZEPH
