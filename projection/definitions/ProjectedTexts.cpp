// How a map is read from a text of any origin, and known again as one of the registry's.
//
// Texts name methods, parameters and maps in many ways, and round their numbers. So what counts is the map that they describe:
// of the registry's maps on the same geographic system, those are meant that move no point by more than a decimetre. Among these
// the claimed code comes first, then the exact name, then common words.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "projection/datum/TransformationCandidates.h"
#include "projection/definitions/ProjectedSystems.h"

namespace ZEPH::projection {

using namespace methods;

namespace {

// Six decimals of a degree are some centimetres.
constexpr double kMostMoved = 0.1;  // metres

bool AreSame(const ParameterValues& a, const ParameterValues& b) {
    return std::ranges::equal(a, b, [](double x, double y) { return Near(x, y) || !(IsGiven(x) || IsGiven(y)); });
}

// Whether a map shows the area of use of the registry's one on the same geographic system in the same place.
bool ShowsSame(const ProjCS& entry, const ProjCS& map, const Region& area) {
    if (!Equal(*entry.unit, *map.unit)) return false;
    if (entry.projection == map.projection && AreSame(entry.values, map.values)) return true;
    // Far from the equator, six decimals of a scale are metres.
    const double scale = entry.values[kScaleFactor], given = map.values[kScaleFactor];
    if (given != scale && std::abs(given - scale) < 1e-6 && IsRounded(given, scale)) {
        ProjCS exact = map;
        exact.values[kScaleFactor] = scale;
        return ShowsSame(entry, exact, area);
    }
    const auto &theirs = ProjectorOf(entry), &ours = ProjectorOf(map);
    if (!theirs || !ours) return false;
    constexpr double kDegree = std::numbers::pi / 180;
    const double west = (area.west - entry.geographic->primeMeridian->longitude) * kDegree;
    const double south = area.south * kDegree;
    const double width = (area.east - area.west + (area.east < area.west ? 360 : 0)) * kDegree;
    const double height = (area.north - area.south) * kDegree;
    // Most maps differ in the middle already.
    WKSPoint middle{west + width / 2, south + height / 2};
    std::array<WKSPoint, 4> corners{
        {{west, south}, {west + width, south}, {west, south + height}, {west + width, south + height}}};
    const auto lieTogether = [&](std::span<WKSPoint> points) {
        std::array<WKSPoint, 4> copies;
        const std::span others = std::span(copies).first(points.size());
        std::ranges::copy(points, others.begin());
        theirs->Forward(points);
        ours->Forward(others);
        return std::ranges::equal(points, others, [](const WKSPoint& a, const WKSPoint& b) {
            const bool isNowhere = std::isnan(a.x) && std::isnan(b.x);
            return isNowhere || (std::abs(a.x - b.x) <= kMostMoved && std::abs(a.y - b.y) <= kMostMoved);
        });
    };
    return lieTogether({&middle, 1}) && lieTogether(corners) && !(std::isnan(middle.x) && std::isnan(corners[0].x));
}

// Whatever the parameters are that the constants of their formulas come from.
bool ShareFormulas(const Method& a, const Method& b) { return a.name == b.name || a.make == b.make; }

struct ListedMap {
    int base, method, code;
    Region area;

    auto Key() const { return std::pair(base, method); }
};

// The registry's maps that a text may mean: those in use, and those that were corrected.
std::span<const ListedMap> MapsOn(int geographic, int method) {
    enum Column { kCode, kBase = 2, kMethodCode, kArea = 7 };
    static const auto& all = *new std::vector<ListedMap>([] {
        const Table& table = Table::Of(TableFile::ProjectedSystems);
        std::vector<ListedMap> maps;
        for (size_t i = 0; i < table.Size(); ++i) {
            const Row row = table.At(i);
            const int code = row.Integer(kCode);
            if (row.IsDeprecated() && !IsCorrected(code)) continue;
            maps.push_back({row.Integer(kBase), row.Integer(kMethodCode), code, AreaByCode(row.Integer(kArea))});
        }
        std::ranges::stable_sort(maps, {}, &ListedMap::Key);
        return maps;
    }());
    const auto found = std::ranges::equal_range(all, std::pair(geographic, method), {}, &ListedMap::Key);
    return {found.begin(), found.end()};
}

bool IsNumber(std::string_view word) { return word[0] >= '0' && word[0] <= '9'; }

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

}  // namespace

// Of several maps, which differ in the order of their axes or in their area of use, the name tells: the one with the fewest words
// that it lacks, then that with the most in common. Numbers that were set need one in common, since a changed map is another one.
std::shared_ptr<const ProjCS> RegisteredMap(const ProjCS& map, Source source) {
    if (!map.geographic->code) return nullptr;
    const bool isText = source == Source::Text;
    const std::vector<std::string> words = OwnWords(map);
    const auto find = [&](const auto& fits) {
        int best = 0;
        std::pair<size_t, size_t> fewest;
        for (const Method& method : Methods()) {
            if (!ShareFormulas(method, *FindMethod(map.projection->code))) continue;
            for (const ListedMap& listed : MapsOn(map.geographic->code, method.code)) {
                const auto entry = AsRegistered(listed.code);
                if (!entry || !fits(*entry, listed.area)) continue;
                const std::vector<std::string> known = OwnWords(*entry);
                const size_t common = CommonWords(words, known);
                if (!isText && (common == 0 || IsCorrected(listed.code))) continue;
                const std::pair others{known.size() - common, words.size() - common};
                if (best && others >= fewest) continue;
                fewest = others;
                best = listed.code;
            }
        }
        return Find(Of<ProjCS>{}, best);
    };
    // Most texts have the registry's numbers, which are sooner compared than points.
    auto entry = find([&](const ProjCS& known, const Region&) { return SameBody(known, map, Compare::All); });
    if (entry || !isText) return entry;
    return find([&](const ProjCS& known, const Region& area) { return ShowsSame(known, map, area); });
}

std::shared_ptr<const ProjCS> UnderNameOf(const ProjCS& map, const std::shared_ptr<const ProjCS>& entry) {
    const auto& geographic = Equal(*map.geographic, *entry->geographic) ? map.geographic : entry->geographic;
    const auto authority = map.authority && !Names(*map.authority, *entry) ? map.authority : nullptr;
    if (map.name == entry->name && map.unit == entry->unit && geographic == entry->geographic && !authority)
        return entry;
    const auto known = std::make_shared<ProjCS>(*entry);
    known->name = map.name;
    known->unit = map.unit;
    known->geographic = geographic;
    known->authority = authority;
    return known;
}

namespace {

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
// which of the two is meant. Without them it is the first, as Krovak drew it: to the south and west.
const Method* TurnedAsAxes(const std::vector<std::string>& directions, const Method* named) {
    if (!named || directions.empty() || !ParameterAt(*named, kXScale)) return named;
    const bool leadSouth = std::ranges::any_of(directions, [](const auto& d) { return SameName(d, "SOUTH"); });
    const auto isMeant = [&](const Method& method) {
        return method.name == named->name && (ParameterAt(method, kPlaneRotation)->fallback < 0) == leadSouth;
    };
    const auto found = std::ranges::find_if(Methods(), isMeant);
    return found == Methods().end() ? named : &*found;
}

void FollowAxes(const std::vector<std::string>& directions, const Method& method, ParameterValues& values) {
    if (LaysOwnAxes(method)) return;
    for (const std::string& direction : directions) {
        if (SameName(direction, "WEST") && !IsGiven(values[kXScale])) values[kXScale] = -1;
        if (SameName(direction, "SOUTH") && !IsGiven(values[kYScale])) values[kYScale] = -1;
    }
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

// Others say of Mercator's map in an EXTENSION alone that it is drawn as on a sphere: "+proj=merc +a=6378137 +b=6378137".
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

// What a text says of a map.
struct MapText {
    std::shared_ptr<const GeogCS> geographic;
    std::shared_ptr<const Unit> unit;
    const Method* method = nullptr;
    ParameterValues values;
    bool namesAxes = false;
};

// Texts have one name for a method and a variant of it, mostly that on a sphere.
constexpr std::pair<int, int> kVariants[] = {
    {kMercatorByScale, kPseudoMercator},
    {kMercatorByScale, kSphericalMercator},
    {kLambertAzimuthal, kSphericalLambertAzimuthal},
    {kEquirectangular, kSphericalEquirectangular},
    {kPlateCarree, kEquirectangular},
    {kPlateCarree, kOldEquirectangular},
    {kEqualAreaCylinder, kSphericalEqualAreaCylinder},
    {kAzimuthalEquidistant, kModifiedAzimuthal},
};

// What a text leaves unsaid, its code tells: which of several methods is meant by one name, and where the axes lead. All
// that the text does say must be so. The system's name tells of the method, too, but does not turn the map round: South
// Africa's maps go by one name whichever way their numbers grow.
enum class Claim : uint8_t { Code, Name };
bool CanMean(const MapText& text, const ProjCS& entry, Claim claim) {
    if (!Equal(*entry.geographic, *text.geographic) || !Equal(*entry.unit, *text.unit)) return false;
    const Method& method = *FindMethod(entry.projection->code);
    const bool isVariant = std::ranges::count(kVariants, std::pair(text.method->code, method.code));
    const bool turnsRound = LaysOwnAxes(method) != LaysOwnAxes(*text.method);
    const bool maySayWhere = claim == Claim::Code && !text.namesAxes;
    if (!isVariant && !ShareFormulas(method, *text.method) && !(turnsRound && maySayWhere)) return false;
    if (text.namesAxes && LaysOwnAxes(method) && &method != text.method) return false;
    ParameterValues values = text.values;
    if (!Fit(method, values, *entry.unit, *entry.geographic->unit)) return false;
    for (const ParameterIndex axis : {kXScale, kYScale}) {
        if (maySayWhere && !IsGiven(text.values[axis])) values[axis] = entry.values[axis];
    }
    if (AreSame(entry.values, values)) return true;
    ProjCS map = entry;
    map.values = values;
    return ShowsSame(entry, map, AreaOfUse(entry));
}

}  // namespace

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

// The values of a text, and the method that they belong to; no method when it makes no map.
static MapText ReadMap(const TextNode& text) {
    MapText read;
    ParameterValues& values = read.values;
    values.fill(kNoValue);
    for (const TextNode& part : text.Parts()) {
        if (!part.Is("PARAMETER")) continue;
        const auto parameter = Read(Of<Parameter>{}, part);
        if (!parameter) return {};
        const int index = IndexOf(*parameter);
        if (index >= 0) {
            values[static_cast<size_t>(index)] = parameter->value;
        } else if (parameter->value != 0 && !IsOfSpheroid(*parameter, text)) {
            return {};  // it would change the map, and nobody knows how
        }
    }
    const MethodAlias* alias = nullptr;
    MethodByName(text.Part("PROJECTION").Text(0), alias);
    if (alias && !IsGiven(values[alias->to])) values[alias->to] = values[alias->from];

    int method = ValueOf(Read(Of<Projection>{}, text.Part("PROJECTION"))).code;
    // The polar maps go by one name in many texts; that with a scale of its own is another method.
    if (alias && method == kPolarByParallel && IsGiven(values[kScaleFactor]) && values[kScaleFactor] != 1) {
        method = kPolarByScale;
    }
    // A latitude of its origin is the parallel that is true to scale.
    double& latitude = values[kLatitudeOfOrigin];
    if (method == kMercatorByScale && IsGiven(latitude) && latitude != 0 &&
        (!IsGiven(values[kScaleFactor]) || values[kScaleFactor] == 1)) {
        values[kStandardParallel1] = std::exchange(latitude, kNoValue);
    }
    // Some texts turn a map round by a scale below 0.
    if (method == kTransverseMercator && values[kScaleFactor] < 0) {
        method = kTransverseMercatorSouth;
        values[kScaleFactor] = -values[kScaleFactor];
    }
    read.geographic = Read(Of<GeogCS>{}, text.Part("GEOGCS"));
    read.unit = Read(Of<Unit>{}, text.Part("UNIT"));
    if (alias && alias->code == kPolarByScale) {
        const double fromEquator = std::abs(latitude) * ValueOf(ValueOf(read.geographic).unit).factor;
        if (!(fromEquator > std::numbers::pi / 2 - kMostBeyondPole)) return {};  // elsewhere it is another method
    }
    const std::vector<std::string> directions = DirectionsIn(text);
    read.method = TurnedAsAxes(directions, FindMethod(method));
    if (read.method) FollowAxes(directions, *read.method, values);
    read.namesAxes = !!text.Part("AXIS");
    if (alias && alias->name == "Mercator_Variant_C" && IsGiven(latitude)) {
        // Its northings count from a latitude of their own.
        const double start = std::exchange(latitude, kNoValue);
        const auto map = PartsOfMap("", read.geographic, read.method, values, read.unit);
        WKSPoint origin{map ? map->values[kCentralMeridian] : kNoValue, start};
        if (!map || Forward(*map, {&origin, 1}) == 0) return {};
        values[kFalseNorthing] = 2 * map->values[kFalseNorthing] - origin.y;
    }
    return read;
}

std::shared_ptr<const ProjCS> Read(Of<ProjCS>, const TextNode& text) {
    if (!text.Is("PROJCS")) return nullptr;
    const MapText read = ReadMap(text);
    const std::string name = text.Text(0);
    auto map = PartsOfMap(name, read.geographic, read.method, read.values, read.unit);
    if (!map) return nullptr;
    map->authority = ReadAuthority(text);
    const auto claims = [&](int code, Claim claim) {
        const auto entry = AsRegistered(code);
        return entry && CanMean(read, *entry, claim);
    };
    if (map->authority && map->authority->name == kRegistryName && claims(map->authority->code, Claim::Code)) {
        const int code = std::exchange(map->authority, nullptr)->code;
        return UnderNameOf(*map, Find(Of<ProjCS>{}, code));
    }
    for (const auto& [key, code] : NamesOf(Of<ProjCS>{}).Find(NameKey(name))) {
        if (claims(code, Claim::Name)) return UnderNameOf(*map, Find(Of<ProjCS>{}, code));
    }
    if (map->projection->code == kMercatorByScale && HidesItsSphere(text)) return nullptr;
    auto entry = RegisteredMap(*map, Source::Text);
    if (const auto inUse = entry ? nullptr : NamesakeInUse(*map->geographic)) {
        ProjCS other = *map;
        other.geographic = inUse;
        entry = RegisteredMap(other, Source::Text);
    }
    return entry ? UnderNameOf(*map, entry) : std::make_shared<const ProjCS>(*std::move(map));
}

}  // namespace ZEPH::projection
