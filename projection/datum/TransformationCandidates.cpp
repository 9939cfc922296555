#include "projection/datum/TransformationCandidates.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>
#include <tuple>

#include "platform/os/Folders.h"
#include "projection/datum/TransformationCatalogue.h"

namespace ZEPH::projection {

namespace {

enum Column { kSource = 2, kTarget, kAccuracy = 8, kArea };
constexpr double kUnknownAccuracy = 1e3;  // metres

struct Entry {
    int code;      // 0: saved by a user
    int from, to;  // geographic systems
    double accuracy;
    Region region;
    std::shared_ptr<const GeogTran> custom;

    std::shared_ptr<const GeogTran> Get() const { return custom ? custom : Find(Of<GeogTran>{}, code); }
};

Region AreaByCode(int code) {
    const Row row = Table::Of(TableFile::Areas).Find(code);
    if (row.Text(2).empty()) return {};  // some areas have a name only
    return {row.Number(2), row.Number(3), row.Number(4), row.Number(5)};
}

double WidthOf(const Region& r) { return r.east - r.west + (r.east < r.west ? 360 : 0); }

double SizeOf(const Region& r) {
    constexpr double degree = std::numbers::pi / 180;
    return WidthOf(r) * (std::sin(r.north * degree) - std::sin(r.south * degree));
}

// Shifts in use between geographic systems, with those that lead away from or to a system at hand.
class Network {
public:
    static const Network& Registered() {
        static const Network& network = *new Network;
        return network;
    }

    template <class Use>
    void ForEachAt(int system, Use&& use) const {
        const auto [first, last] = std::ranges::equal_range(bySystem_, system, {}, &Position::system);
        for (const Position& position : std::span(first, last)) use(entries_[position.entry]);
    }

private:
    struct Position {
        int system;
        size_t entry;
    };

    Network() {
        const Table& table = Table::Of(TableFile::Transformations);
        for (size_t i = 0; i < table.Size(); ++i) {
            const Row row = table.At(i);
            if (row.IsDeprecated()) continue;
            const auto t = Find(Of<GeogTran>{}, table.Codes()[i]);
            if (!t || !t->method->isListed || t->from->code == t->to->code) continue;
            const double accuracy = row.Text(kAccuracy).empty() ? kUnknownAccuracy : row.Number(kAccuracy);
            entries_.push_back({t->code, t->from->code, t->to->code, accuracy, AreaByCode(row.Integer(kArea)), {}});
        }
        for (size_t i = 0; i < entries_.size(); ++i) {
            bySystem_.push_back({entries_[i].from, i});
            bySystem_.push_back({entries_[i].to, i});
        }
        std::ranges::stable_sort(bySystem_, {}, &Position::system);
    }

    std::vector<Entry> entries_;
    std::vector<Position> bySystem_;
};

struct Ranked {
    double lost, accuracy;  // what is not covered, in hundredths
    int firstCode, secondCode;
    Chain chain;

    auto Key() const { return std::tuple(chain.size(), lost, accuracy, firstCode, secondCode); }
};

}  // namespace

Region RegionOf(const GeogCS& system, const WKSEnvelope& box) {
    const double degrees = ValueOf(system.unit).factor * 180 / std::numbers::pi;
    const double meridian = ValueOf(system.primeMeridian).longitude;
    const double width = (box.xMax - box.xMin) * degrees;
    const double west = std::remainder(box.xMin * degrees + meridian, 360);
    if (!(width < 360)) return {-180, box.yMin * degrees, 180, box.yMax * degrees};
    return {west, box.yMin * degrees, west + width > 180 ? west + width - 360 : west + width, box.yMax * degrees};
}

Region AreaOfUse(const GeogCS& system) {
    return AreaByCode(Table::Of(TableFile::GeographicSystems).Find(system.code).Integer(5));
}

Region AreaOfUse(const Transformation& t) {
    return AreaByCode(Table::Of(TableFile::Transformations).Find(t.code).Integer(kArea));
}

std::optional<Region> Intersection(const Region& a, const Region& b) {
    const double south = std::max(a.south, b.south), north = std::min(a.north, b.north);
    if (!(south <= north)) return std::nullopt;
    if (WidthOf(a) >= 360) return Region{b.west, south, b.east, north};
    if (WidthOf(b) >= 360) return Region{a.west, south, a.east, north};
    // In degrees east of a's western edge, b begins within a turn and may come round to a once more.
    const double begin = b.west - a.west - 360 * std::floor((b.west - a.west) / 360), end = begin + WidthOf(b);
    double west = begin, east = std::min(WidthOf(a), end);
    if (std::min(WidthOf(a), end - 360) >= std::max(0., east - west)) {
        west = 0;
        east = std::min(WidthOf(a), end - 360);
    }
    if (!(west <= east)) return std::nullopt;
    const auto position = [&](double x) { return x > 180 ? x - 360 : x; };
    return Region{position(a.west + west), south, position(a.west + east), north};
}

double Coverage(const Region& region, const Region& by) {
    const auto common = Intersection(region, by);
    if (!common) return 0;
    const double size = SizeOf(region);
    return size > 0 ? std::min(1., SizeOf(*common) / size) : 1;  // a point is covered whole
}

int TransformationCode(const GeogCS& system) {
    return system.code || !ValueOf(system.datum).code ? system.code : ValueOf(SystemOn(system)).code;
}

std::vector<Chain> Candidates(const GeogCS& from, const GeogCS& to, const CandidateQuery& query) {
    if (Equal(from, to)) return {};
    const auto customs = CustomTransformations(query.customFolder);
    const auto forEachAt = [&](const GeogCS& system, auto&& use) {
        if (system.code) Network::Registered().ForEachAt(system.code, use);
        for (const auto& t : customs) {
            if (Equal(*t->from, system) || Equal(*t->to, system)) {
                use(Entry{0, t->from->code, t->to->code, kUnknownAccuracy, {}, t});
            }
        }
    };
    const std::optional<Region> both = Intersection(AreaOfUse(from), AreaOfUse(to));
    const Region region = query.region.value_or(both.value_or(AreaOfUse(from)));

    std::vector<Ranked> found;
    const auto rank = [&](const Region& covered, double accuracy, int first, int second, Chain chain) {
        const double coverage = Coverage(region, covered);
        if (coverage == 0) return;
        found.push_back({std::round(100 * (1 - coverage)), accuracy, first, second, std::move(chain)});
    };
    const auto leads = [](const Entry& entry, const GeogCS& system) {
        return system.code ? entry.from == system.code : entry.custom && Equal(*entry.custom->from, system);
    };
    std::vector<Entry> last;
    forEachAt(to, [&](const Entry& entry) { last.push_back(entry); });
    forEachAt(from, [&](const Entry& entry) {
        const bool forward = leads(entry, from);
        const auto t = entry.Get();
        const GeogCS& middle = forward ? *t->to : *t->from;
        const Step first{t, forward ? Direction::Forward : Direction::Reverse};
        if (Equal(middle, to)) {
            rank(entry.region, entry.accuracy, entry.code, 0, {first});
            return;
        }
        for (const Entry& next : last) {
            const bool onwards = !leads(next, to);
            if ((onwards ? next.from : next.to) != middle.code || !middle.code) continue;
            const auto common = Intersection(entry.region, next.region);
            if (!common) continue;
            rank(*common, entry.accuracy + next.accuracy, entry.code, next.code,
                 {first, {next.Get(), onwards ? Direction::Forward : Direction::Reverse}});
        }
    });
    std::ranges::stable_sort(found, {}, &Ranked::Key);
    if (query.limit && found.size() > query.limit) found.resize(query.limit);
    std::vector<Chain> chains;
    for (Ranked& ranked : found) chains.push_back(std::move(ranked.chain));
    return chains;
}

std::vector<std::shared_ptr<const GeogTran>> CustomTransformations(const std::filesystem::path& folder) {
    constexpr size_t kTextAt = 16 + 2 + 4;
    std::vector<std::shared_ptr<const GeogTran>> transformations;
    for (const auto& file : FilesIn(folder, ".gtf")) {
        std::string content(kTextAt + kMaxText + 1, '\0');
        std::ifstream stream(file, std::ios::binary);
        content.resize(stream.read(content.data(), content.size()).gcount());
        if (content.size() <= kTextAt) continue;
        const auto byte = [&](size_t at) { return static_cast<size_t>(static_cast<unsigned char>(content[at])); };
        const size_t length = byte(18) | byte(19) << 8 | byte(20) << 16 | byte(21) << 24;
        if (length != content.size() - kTextAt) continue;
        if (auto t = FromText<GeogTran>(std::string_view(content).substr(kTextAt)))
            transformations.push_back(std::move(t));
    }
    return transformations;
}

}  // namespace ZEPH::projection
