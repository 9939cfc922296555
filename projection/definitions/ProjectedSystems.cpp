// Projection methods and projected coordinate systems.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <tuple>

#include "projection/maps/Methods.h"
#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

using namespace methods;

namespace {

enum Column { kCode, kName, kBase, kMethodCode, kParameterList, kUnitCode, kAxes };
enum Geodetic3DColumn { k3DGeographic = 4 };
enum UnitColumn { kUnitFactor = 3 };

double Convert(double value, double from, double to) { return from == to ? value : WithoutDust(value * from / to); }

bool IsGiven(double value) { return !std::isnan(value); }
bool IsNumber(std::string_view word) { return word[0] >= '0' && word[0] <= '9'; }

const MethodParameter* ParameterAt(const Method& method, ParameterIndex index) {
    const auto found = std::ranges::find(method.parameters, index, &MethodParameter::index);
    return found == method.parameters.end() ? nullptr : &*found;
}

// As standard parallels, not as the latitudes of two points.
bool HasTwoParallels(const ProjCS& map) {
    constexpr int kSecondParallel = 8824;
    const auto parameters = ParametersOf(ValueOf(map.projection).code);
    return std::ranges::find(parameters, kSecondParallel, &MethodParameter::code) != parameters.end();
}

// Values as near to those of a map as whole turns bring its angles: an azimuth of 323 degrees is also written as one of -37,
// and longitudes likewise. A cone's two parallels may come in any order.
ParameterValues TurnedTowards(const ProjCS& map, ParameterValues values) {
    double &parallel = values[kStandardParallel1], &other = values[kStandardParallel2];
    const auto distanceTo = [&](ParameterIndex index) { return std::abs(parallel - map.values[index]); };
    if (HasTwoParallels(map) && distanceTo(kStandardParallel2) < distanceTo(kStandardParallel1)) {
        std::swap(parallel, other);
    }
    for (const MethodParameter& parameter : ParametersOf(ValueOf(map.projection).code)) {
        if (!IsAngle(parameter) || !IsGiven(map.values[parameter.index])) continue;
        const double turn = 2 * std::numbers::pi / map.geographic->unit->factor;
        double& angle = values[parameter.index];
        angle -= turn * std::round((angle - map.values[parameter.index]) / turn);
    }
    return values;
}

// How the plane lies on the paper. Any method's axes may count the other way: then they are scaled by -1.
bool IsAxisScale(ParameterIndex index) { return index == kXScale || index == kYScale; }

// Texts of different origin put the origin at one or the other of these.
constexpr std::pair<ParameterIndex, ParameterIndex> kTwins[] = {
    {kCentralMeridian, kLongitudeOfCenter},
    {kLongitudeOfCenter, kCentralMeridian},
    {kLatitudeOfOrigin, kLatitudeOfCenter},
    {kLatitudeOfCenter, kLatitudeOfOrigin},
};

// A value for a parameter that the method does not have changes nothing if it is this one.
double Neutral(ParameterIndex index, const ParameterValues& values) {
    if (index == kScaleFactor || IsAxisScale(index)) return 1;
    // A cone that touches at the latitude of its origin is often written with that as its parallel.
    if (index == kStandardParallel1 && IsGiven(values[kLatitudeOfOrigin])) return values[kLatitudeOfOrigin];
    // And a map that has only a parallel, with that as the latitude of its origin.
    if (index == kLatitudeOfOrigin && IsGiven(values[kStandardParallel1])) return values[kStandardParallel1];
    return 0;
}

// Fits the values to the method. Answers how badly they fit, in parameters that are missing or lay the plane
// otherwise than the method does by itself; or nothing when a value has no meaning there.
std::optional<int> Fit(const Method& method, ParameterValues& values, const Unit& linear, const Unit& angular) {
    for (const auto& [from, to] : kTwins) {
        if (IsGiven(values[from]) && !IsGiven(values[to]) && !ParameterAt(method, from) && ParameterAt(method, to)) {
            std::swap(values[from], values[to]);
        }
    }
    int misfits = 0;
    for (size_t i = 0; i < kParameterCount; ++i) {
        const auto index = static_cast<ParameterIndex>(i);
        double& value = values[index];
        if (const MethodParameter* parameter = ParameterAt(method, index)) {
            const double fallback = Convert(parameter->fallback, 1, FactorOf(*parameter, linear, angular));
            const bool laysPlane = IsAxisScale(index) || index == kPlaneRotation;
            misfits += !IsGiven(value) || (laysPlane && !Near(value, fallback));
            // A cone with one parallel touches there.
            if (!IsGiven(value)) value = index == kStandardParallel2 ? values[kStandardParallel1] : fallback;
        } else if (IsGiven(value)) {
            const bool isNeutral = value == 0 || Near(value, Neutral(index, values));
            if (!isNeutral && !IsAxisScale(index)) return std::nullopt;
            if (isNeutral) value = kNoValue;
        }
    }
    return misfits;
}

// Where a map's numbers are from.
enum class Source : uint8_t { Numbers, Text };

// The words of a map's name beside those of its geographic system, numbers first. The last two digits of a number count:
// California's zone 5 is also known as 0405.
std::vector<std::string> OwnWords(const ProjCS& map) {
    std::vector<std::string> words;
    std::ranges::set_difference(WordsOf(map.name), WordsOf(map.geographic->name), std::back_inserter(words));
    for (std::string& word : words) {
        if (!IsNumber(word)) continue;
        word.erase(0, word.size() - std::min<size_t>(word.size(), 2));
        if (word.size() == 2 && word[0] == '0') word.erase(0, 1);
    }
    std::ranges::sort(words);
    return words;
}

// How many words two names have in common; none when both have numbers, and other ones.
size_t CommonWords(const std::vector<std::string>& a, const std::vector<std::string>& b) {
    std::vector<std::string> common;
    std::ranges::set_intersection(a, b, std::back_inserter(common));
    const auto hasNumber = [](const std::vector<std::string>& words) { return std::ranges::any_of(words, IsNumber); };
    return hasNumber(a) && hasNumber(b) && !hasNumber(common) ? 0 : common.size();
}

// The registry rounds false eastings in feet, most to a thousandth, some to a hundredth.
bool IsOffsetAsRegistered(double value, double entry) {
    const bool hasDecimals = entry != std::round(entry);
    return std::abs(value - entry) < 5e-4 || (hasDecimals && NearFactor(std::round(value * 100) / 100, entry));
}

// Texts can have all numbers rounded.
bool SameButForRounding(const ProjCS& entry, ProjCS map, Source source, Compare compare) {
    map.values = TurnedTowards(entry, map.values);
    for (size_t i = 0; i < kParameterCount; ++i) {
        const bool isOffset = i == kFalseEasting || i == kFalseNorthing;
        const bool isRounded = (isOffset && IsOffsetAsRegistered(map.values[i], entry.values[i])) ||
                               (source == Source::Text && IsRounded(map.values[i], entry.values[i]));
        if (isRounded) map.values[i] = entry.values[i];
    }
    return SameBody(entry, map, compare);
}

// The registry's systems on a geographic one, with a method: those in use, or the others.
std::vector<int> MapsOn(const GeogCS& geographic, const Projection& method, bool areWithdrawn = false) {
    using Key = std::tuple<int, int, bool>;
    static const auto& codes = *new std::vector<std::pair<Key, int>>([] {
        const Table& table = Table::Of(TableFile::ProjectedSystems);
        std::vector<std::pair<Key, int>> rows;
        for (size_t i = 0; i < table.Size(); ++i) {
            const Row row = table.At(i);
            rows.push_back({{row.Integer(kBase), row.Integer(kMethodCode), row.IsDeprecated()}, row.Integer(kCode)});
        }
        std::ranges::sort(rows);
        return rows;
    }());
    std::vector<int> maps;
    const Key key{geographic.code, method.code, areWithdrawn};
    for (const auto& [same, code] : std::ranges::equal_range(codes, key, {}, &std::pair<Key, int>::first)) {
        maps.push_back(code);
    }
    return maps;
}

// The registry's system with the numbers of one that bears a name from elsewhere, such as
// "NAD_1983_StatePlane_Texas_Central_FIPS_4203". Of several, which differ in the order of their axes or in their area of use,
// it is the one with the fewest words that the name lacks, then that with the most in common. A text may have none of them.
// Null when there is none.
std::shared_ptr<const ProjCS> MapUnderAnotherName(const ProjCS& map, Source source) {
    if (!map.geographic->code) return nullptr;
    const std::vector<std::string> words = OwnWords(map);
    std::shared_ptr<const ProjCS> best;
    std::pair<size_t, size_t> fewest;
    for (const int code : MapsOn(*map.geographic, *map.projection)) {
        auto entry = Find(Of<ProjCS>{}, code);
        if (!entry || !SameButForRounding(*entry, map, source, Compare::All)) continue;
        const std::vector<std::string> known = OwnWords(*entry);
        const size_t common = CommonWords(words, known);
        if (common == 0 && source == Source::Numbers) continue;
        const std::pair others{known.size() - common, words.size() - common};
        if (best && others >= fewest) continue;
        fewest = others;
        best = std::move(entry);
    }
    return best;
}

std::shared_ptr<const ProjCS> MapWithNumbersOf(const ProjCS& map, Source source) {
    const auto geographic = SystemOn(*map.geographic);
    if (!geographic) return nullptr;
    for (const int code : MapsOn(*geographic, *map.projection)) {
        auto entry = Find(Of<ProjCS>{}, code);
        if (entry && SameButForRounding(*entry, map, source, Compare::Numbers)) return entry;
    }
    return nullptr;
}

// With the code and the numbers of the registry's system, if there is one. A text has its numbers also under a name that
// says nothing.
std::shared_ptr<const ProjCS> UnderItsCode(std::shared_ptr<const ProjCS> map, Source source) {
    if (map->code) return map;
    const auto named = MapUnderAnotherName(*map, source);
    const auto entry = named || source == Source::Numbers ? named : MapWithNumbersOf(*map, source);
    if (!entry) return map;
    ProjCS known = *map;
    known.code = ValueOf(named).code;
    Adopt(known, *entry);
    return std::make_shared<const ProjCS>(std::move(known));
}

// Several methods share a name; the values tell which of them is meant.
std::shared_ptr<const ProjCS> Make(std::string_view name, std::shared_ptr<const GeogCS> geographic,
                                   const Projection& projection, const ParameterValues& values,
                                   std::shared_ptr<const Unit> unit, std::shared_ptr<const Authority> authority) {
    const Method* named = FindMethod(projection.code);
    if (!geographic || !named || !unit || !(unit->kinds & kLinearUnit)) return nullptr;

    ProjCS system;
    const Method* best = nullptr;
    int fewest = 0;
    for (const Method& method : Methods()) {
        if (method.name != named->name) continue;
        ParameterValues fitted = values;
        const std::optional<int> misfits = Fit(method, fitted, *unit, *geographic->unit);
        if (!misfits || (best && (*misfits > fewest || (*misfits == fewest && &method != named)))) continue;
        best = &method;
        fewest = *misfits;
        system.values = fitted;
    }
    if (!best) return nullptr;

    system.kinds = kProjectedSystem;
    system.name = CutName(name, kMaxName);
    system.authority = std::move(authority);
    system.geographic = std::move(geographic);
    system.projection = Find(Of<Projection>{}, best->code);
    system.unit = std::move(unit);
    return UnderItsCode(Settle(std::move(system)), Source::Numbers);
}

// Whether the method's own formulas count to the west or south.
bool LaysOwnAxes(const Method& method) {
    return method.code == kTransverseMercatorSouth || method.code == kLambertWest || method.code == kBonneSouth ||
           ParameterAt(method, kXScale);
}

// A text can name the directions in which its numbers grow. Two that are the same belong to a map of a pole, where each
// direction leads to the south or north; the order of the two says nothing here.
std::vector<std::string> DirectionsIn(const TextNode& text) {
    std::vector<std::string> directions;
    for (const TextNode& part : text.Parts()) {
        if (part.Is("AXIS")) directions.push_back(part.Text(1));
    }
    const bool areTwo = directions.size() == 2 && NameKey(directions[0]) != NameKey(directions[1]);
    return areTwo ? directions : std::vector<std::string>();
}

// Krovak's method has two codes under one name. Where a text does not say how to turn its axes, their directions tell
// which of the two is meant.
const Method* TurnedAsAxes(const TextNode& text, const Method* named) {
    const std::vector<std::string> directions = DirectionsIn(text);
    if (!named || directions.empty() || !ParameterAt(*named, kXScale)) return named;
    const bool leadSouth = std::ranges::any_of(directions, [](const auto& d) { return SameName(d, "SOUTH"); });
    const auto isMeant = [&](const Method& method) {
        return method.name == named->name && (ParameterAt(method, kPlaneRotation)->fallback < 0) == leadSouth;
    };
    const auto found = std::ranges::find_if(Methods(), isMeant);
    return found == Methods().end() ? named : &*found;
}

void FollowAxes(const TextNode& text, const Method& method, ParameterValues& values) {
    if (LaysOwnAxes(method)) return;
    for (const std::string& direction : DirectionsIn(text)) {
        if (SameName(direction, "WEST") && !IsGiven(values[kXScale])) values[kXScale] = -1;
        if (SameName(direction, "SOUTH") && !IsGiven(values[kYScale])) values[kYScale] = -1;
    }
}

// What a text leaves unsaid, its code tells: which of several methods is meant by one name, and where the axes lead. All
// that the text does say must be so. Null when it is not. The system's name tells of the method, too, but does not turn
// the map round: South Africa's maps go by one name whichever way their numbers grow.
enum class Claim : uint8_t { Code, Name };
std::shared_ptr<const ProjCS> ByClaim(const TextNode& text, Claim claim, int code, const ProjCS& read,
                                      const ParameterValues& given) {
    // Other software draws these maps on a sphere, also where the registry's is the ellipsoid's.
    if (read.projection->code == kSphericalEquirectangular) return nullptr;
    const auto entry = Find(Of<ProjCS>{}, code);
    if (!entry || !Equal(*entry->geographic, *read.geographic) || !Equal(*entry->unit, *read.unit)) return nullptr;
    const Method& method = *FindMethod(entry->projection->code);
    const bool turnsRound = LaysOwnAxes(method) != LaysOwnAxes(*FindMethod(read.projection->code));
    if (claim == Claim::Name && turnsRound) return nullptr;
    ParameterValues values = given;
    if (!Fit(method, values, *entry->unit, *entry->geographic->unit)) return nullptr;
    values = TurnedTowards(*entry, values);
    // The registry itself has changed angles by what is millimetres on the ground, and files keep the old ones.
    constexpr double kRevisedBy = 2e-9;  // radians
    for (const MethodParameter& parameter : ParametersOf(entry->projection->code)) {
        const double registered = entry->values[parameter.index];
        double& value = values[parameter.index];
        const bool isRevised = std::abs(value - registered) * entry->geographic->unit->factor < kRevisedBy;
        if (claim == Claim::Code && IsAngle(parameter) && isRevised) value = registered;
    }
    for (size_t i = 0; i < kParameterCount; ++i) {
        const bool isOfAxes = IsAxisScale(static_cast<ParameterIndex>(i)) && !IsGiven(given[i]);
        if (isOfAxes && claim == Claim::Code && !text.Part("AXIS")) continue;
        if (IsGiven(values[i]) != IsGiven(entry->values[i])) return nullptr;
        if (!IsGiven(values[i])) continue;
        if (!Near(values[i], entry->values[i]) && !IsRounded(values[i], entry->values[i])) return nullptr;
    }
    return entry;
}

std::shared_ptr<const ProjCS> FromRow(const Row& row) {
    auto system = std::make_shared<ProjCS>();
    const Method* method = FindMethod(row.Integer(kMethodCode));
    const int base = row.Integer(kBase);
    system->kinds = kProjectedSystem;
    system->code = row.Integer(kCode);
    system->name = CutName(Identifier(row.Text(kName)), kMaxName);
    system->geographic = Find(Of<GeogCS>{}, base);
    if (!system->geographic) {
        const Row solid = Table::Of(TableFile::Geodetic3DSystems).Find(base);
        system->geographic = Find(Of<GeogCS>{}, solid.Integer(k3DGeographic));
    }
    system->unit = Find(Of<Unit>{}, row.Integer(kUnitCode));
    if (!method || !system->geographic || !system->unit) return nullptr;
    system->projection = Find(Of<Projection>{}, method->code);

    const auto set = [&](const MethodParameter& parameter, double value, double factor) {
        system->values[parameter.index] =
            Convert(value, factor, FactorOf(parameter, *system->unit, *system->geographic->unit));
    };
    for (const MethodParameter& parameter : method->parameters) set(parameter, parameter.fallback, 1);
    std::string_view list = row.Text(kParameterList);
    for (ListItem item; NextItem(list, item);) {
        const auto parameter = std::ranges::find(method->parameters, item.code, &MethodParameter::code);
        if (parameter == method->parameters.end()) return nullptr;
        // Two withdrawn maps of San Francisco give their scale of 1.000007 in parts per million.
        const bool isRatio = parameter->index == kScaleFactor;
        set(*parameter, item.Number(), isRatio ? 1 : Table::Of(TableFile::Units).Find(item.unit).Number(kUnitFactor));
    }
    if (!LaysOwnAxes(*method)) {
        if (row.Text(kAxes).find('W') != std::string_view::npos) system->values[kXScale] = -1;
        if (row.Text(kAxes).find('S') != std::string_view::npos) system->values[kYScale] = -1;
    }
    return row.IsDeprecated() ? OrSuccessor<ProjCS>(system) : system;
}

// A method by one of its names, with the alias that names it.
const Method* MethodByName(std::string_view name, const MethodAlias*& alias) {
    static const auto& names = *new NameIndex([] {
        NameIndex index;
        for (int i = 0; const Method& method : Methods()) index.Add(NameKey(method.name), i++);
        for (int i = 0; const MethodAlias& other : MethodAliases()) index.Add(NameKey(other.name), -++i);
        index.Finish();
        return index;
    }());
    const auto found = names.Find(NameKey(name));
    if (found.empty()) return nullptr;
    const int position = found.front().code;
    if (position >= 0) return &Methods()[static_cast<size_t>(position)];
    alias = &MethodAliases()[static_cast<size_t>(-position - 1)];
    return FindMethod(alias->code);
}

// Texts that have no name for the sphere's Mercator on ellipsoidal coordinates write the plain one, which lies up to
// 40 km beside it. Only the system's own name or code tells.
bool MeansWebMercator(std::string_view name, const Authority* authority, int method) {
    constexpr int kWebMercator = 3857;
    if (method != kMercatorByScale) return false;
    if (authority && authority->name == kRegistryName && authority->code == kWebMercator) return true;
    return SameName(name, ValueOf(Find(Of<ProjCS>{}, kWebMercator)).name);
}

// Of Mercator's map that is true to scale on a parallel.
double ScaleOnEquator(const ProjCS& map) {
    const double latitude = map.values[kStandardParallel1] * map.geographic->unit->factor;
    const double flattening = map.geographic->datum->spheroid->flattening, sine = std::sin(latitude);
    return std::cos(latitude) / std::sqrt(1 - flattening * (2 - flattening) * sine * sine);
}

// Some texts repeat the spheroid's axes among the parameters.
bool IsOfSpheroid(const Parameter& parameter, const TextNode& text) {
    const TextNode spheroid = text.Part("GEOGCS").Part("DATUM").Part("SPHEROID");
    const double semiMajor = spheroid.Number(1), inverse = spheroid.Number(2);
    const double semiMinor = inverse == 0 ? semiMajor : semiMajor * (1 - 1 / inverse);
    const bool isMajor = SameName(parameter.name, "semi_major");
    constexpr double kRounding = 1e-3;  // metres
    return (isMajor || SameName(parameter.name, "semi_minor")) &&
           std::abs(parameter.value - (isMajor ? semiMajor : semiMinor)) <= kRounding;
}

// Others say of that map in an EXTENSION alone that it is drawn as on a sphere: "+proj=merc +a=6378137 +b=6378137".
bool HidesItsSphere(const TextNode& text) {
    const std::string extension = text.Part("EXTENSION").Text(1);
    const auto valueOf = [&](std::string_view name) {
        const size_t start = extension.find(name);
        if (start == extension.npos) return std::string();
        return extension.substr(start + name.size(), extension.find(' ', start) - start - name.size());
    };
    const double flattening = text.Part("GEOGCS").Part("DATUM").Part("SPHEROID").Number(2);
    return flattening != 0 && !valueOf("+b=").empty() && valueOf("+a=") == valueOf("+b=");
}

}  // namespace

std::shared_ptr<const Projection> Find(Of<Projection>, int code) {
    static const auto* const projections = new Lazy<std::shared_ptr<const Projection>>[Methods().size()];
    const Method* method = FindMethod(code);
    if (!method) return nullptr;
    return projections[static_cast<size_t>(method - Methods().data())].Get([&] {
        auto projection = std::make_shared<Projection>();
        projection->kinds = kProjection;
        projection->code = code;
        projection->name = method->name;
        return projection;
    });
}

std::shared_ptr<const Projection> Settle(Projection projection) {
    return std::make_shared<const Projection>(std::move(projection));
}

std::shared_ptr<const ProjCS> Find(Of<ProjCS>, int code) {
    static const auto& shelf = *new Shelf<ProjCS>(TableFile::ProjectedSystems);
    return shelf.Get(code, FromRow);
}

// The same map in the units of another one.
static ProjCS InUnitsOf(const ProjCS& other, ProjCS map) {
    for (const MethodParameter& parameter : ParametersOf(map.projection->code)) {
        double& value = map.values[parameter.index];
        value = Convert(value, FactorOf(parameter, *map.unit, *map.geographic->unit),
                        FactorOf(parameter, *other.unit, *other.geographic->unit));
    }
    map.unit = other.unit;
    map.geographic = other.geographic;
    return map;
}

std::shared_ptr<const ProjCS> MapOfSamePlace(const ProjCS& map) {
    auto geographic = SystemOn(*map.geographic);
    if (!geographic) geographic = SystemOn(ValueOf(map.geographic->datum));
    if (!geographic || !Equal(ValueOf(geographic->primeMeridian), ValueOf(map.geographic->primeMeridian)))
        return nullptr;
    std::shared_ptr<const ProjCS> nearest;
    double least = INFINITY;
    std::vector<int> codes = MapsOn(*geographic, *map.projection);
    for (const int code : MapsOn(*geographic, *map.projection, true)) codes.push_back(code);
    for (const int code : codes) {
        auto entry = Find(Of<ProjCS>{}, code);
        if (!entry) continue;
        ProjCS moved = InUnitsOf(*entry, map);
        double way = 0;
        for (const ParameterIndex offset : {kFalseEasting, kFalseNorthing}) {
            if (!IsGiven(entry->values[offset]) || !IsGiven(moved.values[offset])) continue;
            way = std::hypot(way, (moved.values[offset] - entry->values[offset]) * entry->unit->factor);
            moved.values[offset] = entry->values[offset];
        }
        if (!(way < least) || !SameButForRounding(*entry, std::move(moved), Source::Numbers, Compare::Numbers))
            continue;
        least = way;
        nearest = std::move(entry);
    }
    return nearest;
}

const NameIndex& NamesOf(Of<ProjCS>) {
    static const auto& names = *new NameIndex(IndexNames(TableFile::ProjectedSystems));
    return names;
}

// Krovak's two methods are one, but for the rotation that a text may leave out.
static bool AreOneMethod(int a, int b) {
    if (a == b) return true;
    const Method *first = FindMethod(a), *second = FindMethod(b);
    return first && second && first->make == second->make && first->name == second->name;
}

bool SameBody(const ProjCS& a, const ProjCS& b, Compare compare) {
    if (!AreOneMethod(ValueOf(a.projection).code, ValueOf(b.projection).code) ||
        !SameBody(ValueOf(a.unit), ValueOf(b.unit), compare)) {
        return false;
    }
    const ParameterValues values = TurnedTowards(a, b.values);
    for (size_t i = 0; i < kParameterCount; ++i) {
        if (IsGiven(a.values[i]) != IsGiven(values[i])) return false;
        if (IsGiven(a.values[i]) && !Near(a.values[i], values[i])) return false;
    }
    const GeogCS &baseA = ValueOf(a.geographic), &baseB = ValueOf(b.geographic);
    return compare == Compare::Numbers ? SameBody(baseA, baseB, compare) : Equal(baseA, baseB);
}

bool Adopt(ProjCS& system, const ProjCS& entry) {
    system.values = entry.values;
    return system.geographic == entry.geographic && system.unit == entry.unit;
}

std::shared_ptr<const ProjCS> MakeProjCS(std::string_view name, std::shared_ptr<const GeogCS> geographic,
                                         std::shared_ptr<const Projection> projection, const ParameterList& parameters,
                                         std::shared_ptr<const Unit> unit) {
    ParameterValues values;
    values.fill(kNoValue);
    for (const auto& parameter : parameters) {
        if (!parameter) continue;
        const int index = IndexOf(*parameter);
        if (index < 0) return nullptr;
        values[static_cast<size_t>(index)] = parameter->value;
    }
    return Make(name, std::move(geographic), ValueOf(projection), values, std::move(unit), nullptr);
}

std::shared_ptr<const Projection> Read(Of<Projection>, const TextNode& text) {
    if (!text.Is("PROJECTION")) return nullptr;
    const MethodAlias* alias = nullptr;
    const Method* method = MethodByName(text.Text(0), alias);
    if (!method) return nullptr;
    // The code tells apart what shares a name.
    const auto authority = ReadAuthority(text);
    const Method* claimed = authority ? FindMethod(authority->code) : nullptr;
    auto found = Find(Of<Projection>{}, claimed && claimed->name == method->name ? claimed->code : method->code);
    return authority && !Names(*authority, *found) ? WithAuthority(*found, *authority) : found;
}

std::shared_ptr<const ProjCS> Read(Of<ProjCS>, const TextNode& text) {
    if (!text.Is("PROJCS")) return nullptr;
    ParameterValues values;
    values.fill(kNoValue);
    for (const TextNode& part : text.Parts()) {
        if (!part.Is("PARAMETER")) continue;
        const auto parameter = Read(Of<Parameter>{}, part);
        if (!parameter) return nullptr;
        const int index = IndexOf(*parameter);
        if (index >= 0) {
            values[static_cast<size_t>(index)] = parameter->value;
        } else if (parameter->value != 0 && !IsOfSpheroid(*parameter, text)) {
            return nullptr;  // it would change the map, and nobody knows how
        }
    }
    const MethodAlias* alias = nullptr;
    MethodByName(text.Part("PROJECTION").Text(0), alias);
    if (alias && !IsGiven(values[alias->to])) values[alias->to] = values[alias->from];

    const std::string name = text.Text(0);
    auto authority = ReadAuthority(text);
    auto projection = Read(Of<Projection>{}, text.Part("PROJECTION"));
    const int method = ValueOf(projection).code;
    if (MeansWebMercator(name, authority.get(), method)) {
        projection = Find(Of<Projection>{}, kPseudoMercator);
    } else if (method == kMercatorByScale && HidesItsSphere(text)) {
        return nullptr;
    }
    // The polar maps go by one name in many texts; that with a scale of its own is another method.
    if (alias && method == kPolarByParallel && IsGiven(values[kScaleFactor]) && values[kScaleFactor] != 1) {
        projection = Find(Of<Projection>{}, kPolarByScale);
    }
    // Some texts turn a map round by a scale below 0.
    if (method == kTransverseMercator && values[kScaleFactor] < 0) {
        projection = Find(Of<Projection>{}, kTransverseMercatorSouth);
        values[kScaleFactor] = -values[kScaleFactor];
    }
    if (const Method* known = TurnedAsAxes(text, FindMethod(ValueOf(projection).code))) {
        projection = Find(Of<Projection>{}, known->code);
        FollowAxes(text, *known, values);
    }
    auto geographic = Read(Of<GeogCS>{}, text.Part("GEOGCS"));
    const auto make = [&] {
        return Make(name, geographic, ValueOf(projection), values, Read(Of<Unit>{}, text.Part("UNIT")), authority);
    };
    auto read = make();
    const auto tryAgain = [&] {
        if (auto other = make(); other && other->code) read = std::move(other);
    };
    if (read && !read->code && read->projection->code == kMercatorByParallel) {
        // The registry has some such maps by their scale on the equator.
        values[kScaleFactor] = ScaleOnEquator(*read);
        values[kLatitudeOfOrigin] = 0;
        values[kStandardParallel1] = kNoValue;
        tryAgain();
    }
    if (read && !read->code && read->projection->code == kBehrmann) {
        // The registry has his map as the equal-area cylinder that it is.
        projection = Find(Of<Projection>{}, kEqualAreaCylinder);
        tryAgain();
    }
    if (read && !read->code) {
        if (auto inUse = NamesakeInUse(*geographic)) {
            geographic = std::move(inUse);
            tryAgain();
        }
    }
    if (!read) return nullptr;
    if (authority && authority->name == kRegistryName && authority->code != read->code) {
        if (auto claimed = ByClaim(text, Claim::Code, authority->code, *read, values)) return claimed;
    }
    // The exact name comes before one with words in common. It tells where the axes lead, unless the text does.
    const bool isSettled =
        read->code && (text.Part("AXIS") || SameName(ValueOf(Find(Of<ProjCS>{}, read->code)).name, name));
    for (const auto& [key, code] : NamesOf(Of<ProjCS>{}).Find(NameKey(name))) {
        if (isSettled) break;
        if (auto claimed = ByClaim(text, Claim::Name, code, *read, values)) return claimed;
    }
    return UnderItsCode(std::move(read), Source::Text);
}

void Projection::Write(TextWriter& text) const {
    if (kinds) text.Open("PROJECTION", name).Close(*this);
}

// Other software knows these maps by names of their own, and under another name takes them for something else.
static std::string_view NameForOthers(const ProjCS& map) {
    const bool isSouthern = map.values[kStandardParallel1] < 0;
    switch (map.projection->code) {
        case kPolarByParallel: return isSouthern ? "Stereographic_South_Pole" : "Stereographic_North_Pole";
        case kMercatorByScale: return map.values[kScaleFactor] == 1 ? "Mercator" : "Mercator_1SP";
    }
    return map.projection->name;
}

void ProjCS::Write(TextWriter& text) const {
    if (!kinds) return;
    Projection method = *projection;
    method.name = NameForOthers(*this);
    text.Open("PROJCS", name).Part(*geographic).Part(method);
    for (const auto& parameter : ParametersOf(*this)) {
        if (parameter) text.Parameter(parameter->name, parameter->value);
    }
    text.Part(*unit).Close(*this);
}

std::shared_ptr<const ProjCS> WithUnits(const ProjCS& system, std::shared_ptr<const Unit> linear,
                                        std::shared_ptr<const Unit> angular) {
    if (!system.kinds) return nullptr;
    if (!linear) linear = system.unit;
    const auto geographic = WithUnit(*system.geographic, std::move(angular));
    if (!geographic) return nullptr;
    ParameterValues values = system.values;
    for (const MethodParameter& parameter : ParametersOf(system.projection->code)) {
        values[parameter.index] =
            Convert(values[parameter.index], FactorOf(parameter, *system.unit, *system.geographic->unit),
                    FactorOf(parameter, *linear, *geographic->unit));
    }
    return Make(system.name, geographic, *system.projection, values, std::move(linear), nullptr);
}

std::shared_ptr<const ProjCS> WithParameter(const ProjCS& system, ParameterIndex index, double value) {
    if (index >= kParameterCount || !IsGiven(system.values[index]) || !std::isfinite(value)) return nullptr;
    // On no map, whatever its other values are.
    const bool isBeyondPole =
        std::abs(value) * system.geographic->unit->factor > std::numbers::pi / 2 + kMostBeyondPole;
    if (index == kScaleFactor ? !(value > 0) : isBeyondPole && std::ranges::count(kLatitudes, index)) return nullptr;
    ParameterValues values = system.values;
    values[index] = value;
    return Make(system.name, system.geographic, *system.projection, values, system.unit, nullptr);
}

ParameterList DefaultParameters(const Projection& projection) {
    ParameterList list;
    const Unit &metre = *Find(Of<Unit>{}, 9001), &degree = *Find(Of<Unit>{}, 9102);
    for (const MethodParameter& parameter : ParametersOf(projection.code)) {
        const double value = Convert(parameter.fallback, 1, FactorOf(parameter, metre, degree));
        list[parameter.index] = MakeParameter(parameter.name, value);
    }
    return list;
}

ParameterList ParametersOf(const ProjCS& system) {
    ParameterList list;
    for (const MethodParameter& parameter : ParametersOf(ValueOf(system.projection).code)) {
        list[parameter.index] = MakeParameter(parameter.name, system.values[parameter.index]);
    }
    for (const auto& [index, name] : {std::pair(kXScale, "X_Scale"), std::pair(kYScale, "Y_Scale")}) {
        if (!list[index] && IsGiven(system.values[index])) list[index] = MakeParameter(name, system.values[index]);
    }
    return list;
}

}  // namespace ZEPH::projection
