#include "projection/datum/TransformationCandidates.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <map>
#include <numbers>
#include <tuple>

#include "platform/os/Folders.h"
#include "projection/datum/TransformationCatalogue.h"

namespace ZEPH::projection {

namespace {

enum Column { kSource = 2, kTarget, kAccuracy = 8, kArea };
enum SystemColumn { kAxes = 4, kSystemArea };
constexpr double kUnknownAccuracy = 1e3;  // metres

double AccuracyIn(const Row& row) { return row.Text(kAccuracy).empty() ? kUnknownAccuracy : row.Number(kAccuracy); }

// How often a better one has taken its place. The latest can need a file that is not there: then the one before is best.
int TimesSuperseded(int code) {
    int times = 0;
    for (const Supersession& supersession : SupersessionsOf(code)) {
        if (!supersession.isOfSystem) times = std::max(times, 1 + TimesSuperseded(supersession.latest));
    }
    return times;
}

struct Entry {
    int code;      // 0: saved by a user
    int from, to;  // geographic systems
    int timesSuperseded;
    double accuracy;
    Region region;
    std::shared_ptr<const GeogTran> custom;

    std::shared_ptr<const GeogTran> Get() const { return custom ? custom : Find(Of<GeogTran>{}, code); }
};

Region AreaOfSystem(int code) {
    return AreaByCode(Table::Of(TableFile::GeographicSystems).Find(code).Integer(kSystemArea));
}

double WidthOf(const Region& r) { return r.east - r.west + (r.east < r.west ? 360 : 0); }

// Shifts between geographic systems, with those that lead away from or to a system at hand.
class Network {
public:
    static const Network& Registered(bool withWithdrawn) {
        if (withWithdrawn) {
            static const Network& all = *new Network(true);
            return all;
        }
        static const Network& inUse = *new Network(false);
        return inUse;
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

    explicit Network(bool withWithdrawn) {
        const Table& table = Table::Of(TableFile::Transformations);
        for (size_t i = 0; i < table.Size(); ++i) {
            const Row row = table.At(i);
            if (row.IsDeprecated() && !withWithdrawn) continue;
            const auto t = Find(Of<GeogTran>{}, table.Codes()[i]);
            if (!t || !t->method->isListed || t->from->code == t->to->code) continue;
            const Region area = AreaByCode(row.Integer(kArea));
            entries_.push_back(
                {t->code, t->from->code, t->to->code, TimesSuperseded(t->code), AccuracyIn(row), area, {}});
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
    double lost;  // what is not covered, in hundredths
    int timesSuperseded;
    double accuracy;
    int firstCode, secondCode;
    Chain chain;

    auto Key() const { return std::tuple(chain.size(), lost, timesSuperseded, accuracy, firstCode, secondCode); }
};

}  // namespace

Region AreaByCode(int code) {
    const Row row = Table::Of(TableFile::Areas).Find(code);
    if (row.Text(2).empty()) return {};  // some areas have a name only
    return {row.Number(2), row.Number(3), row.Number(4), row.Number(5)};
}

Step Reversed(const Step& step) {
    return {step.transformation, step.direction == Direction::Forward ? Direction::Reverse : Direction::Forward};
}

Region RegionOf(const GeogCS& system, const WKSEnvelope& box) {
    const double degrees = ValueOf(system.unit).factor * 180 / std::numbers::pi;
    const double meridian = ValueOf(system.primeMeridian).longitude;
    const double width = (box.xMax - box.xMin) * degrees;
    const double west = std::remainder(box.xMin * degrees + meridian, 360);
    if (!(width < 360)) return {-180, box.yMin * degrees, 180, box.yMax * degrees};
    return {west, box.yMin * degrees, west + width > 180 ? west + width - 360 : west + width, box.yMax * degrees};
}

Region AreaOfUse(const CoordSys& system) {
    if (system.kinds & kGeographicSystem) {
        return AreaOfSystem(ValueOf(RegisteredSystem(static_cast<const GeogCS&>(system))).code);
    }
    constexpr size_t kMapArea = 7;
    const Row row = Table::Of(TableFile::ProjectedSystems).Find(system.code);
    return row ? AreaByCode(row.Integer(kMapArea)) : AreaOfUse(*static_cast<const ProjCS&>(system).geographic);
}

Region AreaOfUse(const VertCS& heights) {
    return AreaByCode(Table::Of(TableFile::VerticalSystems).Find(heights.code).Integer(kSystemArea));
}

Region AreaOfUse(const Transformation& t) {
    return AreaByCode(Table::Of(TableFile::Transformations).Find(t.code).Integer(kArea));
}

// Names of areas begin with it: "Germany - onshore".
std::string_view CountryOf(const Transformation& t) {
    const int area = Table::Of(TableFile::Transformations).Find(t.code).Integer(kArea);
    const std::string_view name = Table::Of(TableFile::Areas).Find(area).Text(1);
    return name.substr(0, name.find(" - "));
}

bool IsSuperseded(const Transformation& t) {
    return !std::ranges::all_of(SupersessionsOf(t.code), &Supersession::isOfSystem);
}

double AccuracyOf(const Transformation& t) { return AccuracyIn(Table::Of(TableFile::Transformations).Find(t.code)); }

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

double SizeOf(const Region& r) {
    constexpr double degree = std::numbers::pi / 180;
    return WidthOf(r) * (std::sin(r.north * degree) - std::sin(r.south * degree));
}

double Coverage(const Region& region, const Region& by) {
    const auto common = Intersection(region, by);
    if (!common) return 0;
    const double size = SizeOf(region);
    return size > 0 ? std::min(1., SizeOf(*common) / size) : 1;  // a point is covered whole
}

bool Holds(const Region& r, double longitude, double latitude) {
    const double fromWest = longitude - r.west;
    return latitude >= r.south && latitude <= r.north && fromWest - 360 * std::floor(fromWest / 360) <= WidthOf(r);
}

// The registry has some datums once more as counted from another meridian. Answers the system from Greenwich for one on
// such a datum, by a longitude rotation that changes nothing else; 0 for all others.
static int SystemFromGreenwich(int code) {
    static const auto& twins = *new std::map<int, int>([] {
        std::map<int, int> made;
        const Table& table = Table::Of(TableFile::Transformations);
        for (size_t i = 0; i < table.Size(); ++i) {
            constexpr size_t kMethodCode = 4;
            constexpr int kLongitudeRotation = 9601;
            if (table.At(i).Integer(kMethodCode) != kLongitudeRotation) continue;
            const auto t = Find(Of<GeogTran>{}, table.Codes()[i]);
            if (!t || t->to->primeMeridian->longitude != 0) continue;
            const double degrees = t->values[kLongitudeRotationIndex] / 3600;
            if (std::abs(degrees - t->from->primeMeridian->longitude) < 1e-6) made.emplace(t->from->code, t->to->code);
        }
        return made;
    }());
    const auto found = twins.find(code);
    return found == twins.end() ? 0 : found->second;
}

// The registry has withdrawn some systems because their datum was another one under a wrong name, and says of the one on
// that datum alone how it lies. Answers this one; 0 for all others.
static int SystemUnderRightName(int code) {
    static const auto& renamed = *new std::map<int, int>([] {
        constexpr size_t kMethodCode = 4;
        constexpr int kLongitudeRotation = 9601;
        std::map<int, int> made;
        for (const Supersession& supersession : Supersessions()) {
            if (!supersession.isOfSystem) continue;
            const auto [found, isNew] = made.emplace(supersession.earlier, supersession.latest);
            if (!isNew) found->second = 0;  // one of several
        }
        const Table& transformations = Table::Of(TableFile::Transformations);
        for (size_t i = 0; i < transformations.Size(); ++i) {
            const Row row = transformations.At(i);
            if (row.Integer(kMethodCode) == kLongitudeRotation) continue;
            made.erase(row.Integer(kSource));
            made.erase(row.Integer(kTarget));
        }
        return made;
    }());
    const auto found = renamed.find(code);
    return found == renamed.end() ? 0 : found->second;
}

std::shared_ptr<const GeogCS> RegisteredSystem(const GeogCS& system) {
    auto known = system.code ? Find(Of<GeogCS>{}, system.code) : nullptr;
    const Row row = Table::Of(TableFile::GeographicSystems).Find(system.code);
    if (!known || row.IsDeprecated() || row.Text(kAxes) == "EN") {
        auto current = SystemOn(system);
        if (!current) current = SystemOn(ValueOf(system.datum));
        if (current) known = std::move(current);
    }
    for (const auto other : {SystemFromGreenwich, SystemUnderRightName}) {
        if (const int code = known ? other(known->code) : 0) known = Find(Of<GeogCS>{}, code);
    }
    return known;
}

bool OnSameDatum(const GeogCS& a, const GeogCS& b) {
    if (Equal(ValueOf(a.datum), ValueOf(b.datum))) return true;
    const auto registered = RegisteredSystem(a);
    return registered && registered == RegisteredSystem(b);
}

namespace {

// A system between which transformations are looked for. The registry's lead to its system on that datum, and users save
// some for systems of their own.
class End {
public:
    explicit End(const GeogCS& system) : system_(system), registered_(RegisteredSystem(system)) {}

    int Code() const { return ValueOf(registered_).code; }
    bool Is(const GeogCS& other) const {
        if (Equal(other, system_)) return true;
        return registered_ ? Equal(other, *registered_) : Equal(ValueOf(other.datum), ValueOf(system_.datum));
    }
    bool Is(const End& other) const { return Is(other.system_) || (registered_ && registered_ == other.registered_); }

private:
    const GeogCS& system_;
    std::shared_ptr<const GeogCS> registered_;
};

}  // namespace

std::vector<Chain> Candidates(const GeogCS& fromSystem, const GeogCS& toSystem, const CandidateQuery& query) {
    const End from(fromSystem), to(toSystem);
    if (from.Is(to)) return {};
    const auto customs = CustomTransformations(query.customFolder);
    const auto forEachAt = [&](const End& end, auto&& use) {
        if (end.Code()) Network::Registered(query.withWithdrawn).ForEachAt(end.Code(), use);
        for (const auto& t : customs) {
            if (end.Is(*t->from) || end.Is(*t->to)) {
                use(Entry{0, t->from->code, t->to->code, 0, kUnknownAccuracy, {}, t});
            }
        }
    };
    const Region start = AreaOfSystem(from.Code());
    const Region region = query.region.value_or(Intersection(start, AreaOfSystem(to.Code())).value_or(start));

    std::vector<Ranked> found;
    const auto rank = [&](const Region& covered, int timesSuperseded, double accuracy, int first, int second,
                          Chain chain) {
        const double coverage = Coverage(region, covered);
        if (coverage == 0) return;
        found.push_back({std::round(100 * (1 - coverage)), timesSuperseded, accuracy, first, second, std::move(chain)});
    };
    const auto leadsFrom = [](const Entry& entry, const End& end) {
        return entry.custom ? end.Is(*entry.custom->from) : entry.from == end.Code();
    };
    std::vector<Entry> last;
    forEachAt(to, [&](const Entry& entry) { last.push_back(entry); });
    forEachAt(from, [&](const Entry& entry) {
        const bool forward = leadsFrom(entry, from);
        const auto t = entry.Get();
        const GeogCS& middle = forward ? *t->to : *t->from;
        const Step first{t, forward ? Direction::Forward : Direction::Reverse};
        if (to.Is(middle)) {
            rank(entry.region, entry.timesSuperseded, entry.accuracy, entry.code, 0, {first});
            return;
        }
        for (const Entry& next : last) {
            const bool onwards = !leadsFrom(next, to);
            if ((onwards ? next.from : next.to) != middle.code || !middle.code) continue;
            const auto common = Intersection(entry.region, next.region);
            if (!common) continue;
            rank(*common, std::max(entry.timesSuperseded, next.timesSuperseded), entry.accuracy + next.accuracy,
                 entry.code, next.code, {first, {next.Get(), onwards ? Direction::Forward : Direction::Reverse}});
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
