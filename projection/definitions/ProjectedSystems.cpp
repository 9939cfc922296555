// Projection methods and projected coordinate systems.

#include "projection/definitions/ProjectedSystems.h"

#include <numbers>

namespace ZEPH::projection {

using namespace methods;

namespace {

// Column positions in a row of the projected systems table; FromRow reads by them, so they must
// follow the table's own order.
enum Column { kCode, kName, kBase, kMethodCode, kParameterList, kUnitCode, kAxes };
enum Geodetic3DColumn { k3DGeographic = 4 };
enum UnitColumn { kUnitFactor = 3 };

// Equal factors hand the value back untouched, so a number already in the right unit picks up no
// rounding. Otherwise 2000000 metres become 2000000 * 1 / 0.3048, about 6561679.79 feet.
double Convert(double value, double from, double to) { return from == to ? value : WithoutDust(value * from / to); }

// As standard parallels, not as the latitudes of two points.
bool HasTwoParallels(const ProjCS& map) {
    constexpr int kSecondParallel = 8824;
    const auto parameters = ParametersOf(ValueOf(map.projection).code);
    // The parameter's code decides and not its index, since the index alone would not tell a
    // parallel from the latitude of a point.
    return std::ranges::find(parameters, kSecondParallel, &MethodParameter::code) != parameters.end();
}

// Values as near to those of a map as whole turns bring its angles: an azimuth of 323 degrees is also written as one of -37,
// and longitudes likewise. A cone's two parallels may come in any order.
ParameterValues TurnedTowards(const ProjCS& map, ParameterValues values) {
    double &parallel = values[kStandardParallel1], &other = values[kStandardParallel2];
    const auto distanceTo = [&](ParameterIndex index) { return std::abs(parallel - map.values[index]); };
    // If the map has 33 and 45 and the values have 45 and 33, the first value is 0 from the map's
    // second parallel and 12 from its first, so the two change places. A missing value makes the
    // comparison false and leaves the order alone.
    if (HasTwoParallels(map) && distanceTo(kStandardParallel2) < distanceTo(kStandardParallel1)) {
        std::swap(parallel, other);
    }
    for (const MethodParameter& parameter : ParametersOf(ValueOf(map.projection).code)) {
        if (!IsAngle(parameter) || !IsGiven(map.values[parameter.index])) continue;
        // One full turn in the map's own angular unit, 360 for degrees, since the values are not
        // in radians.
        const double turn = 2 * std::numbers::pi / map.geographic->unit->factor;
        double& angle = values[parameter.index];
        // With 323 against the map's -37 the difference is 360, which rounds to one turn and
        // leaves -37. A difference below half a turn rounds to 0, so values that really differ
        // stay different.
        angle -= turn * std::round((angle - map.values[parameter.index]) / turn);
    }
    return values;
}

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

// Maps that the registry has withdrawn for a wrong datum, meridian or method, and the same ones with the right one. The earlier
// code means the later map, also in a text, since that is where the points lie.
constexpr CodeChange kCorrected[] = {
    {2063, 3461},  {2064, 3462},  {2170, 8686},  {2550, 2933},  {2934, 3000},  {2979, 3336},
    {3752, 3994},  {3787, 3912},  {4474, 5879},  {5458, 5559},  {5532, 5858},  {6517, 6880},
    {6604, 6879},  {21100, 3001}, {25700, 3002}, {26591, 3003}, {26592, 3004}, {27037, 7005},
    {27038, 7006}, {28402, 3833}, {28403, 3333}, {31275, 8677}, {31276, 8678}, {31277, 6316},
    {31279, 8679}, {31700, 3844}, {32061, 5559}, {32062, 5459}, {32663, 4087},
};

// Builds the map exactly as its row has it, withdrawn or not; Find decides about replacements.
// Null when the method, the base or the unit is unknown, or when the row gives a parameter that
// the method lacks.
std::shared_ptr<const ProjCS> FromRow(const Row& row) {
    auto system = std::make_shared<ProjCS>();
    const Method* method = FindMethod(row.Integer(kMethodCode));
    const int base = row.Integer(kBase);
    system->kinds = kProjectedSystem;
    system->code = row.Integer(kCode);
    system->name = CutName(Identifier(row.Text(kName)), kMaxName);
    system->geographic = Find(Of<GeogCS>{}, base);
    if (!system->geographic) {
        // The base can be a three-dimensional system, which the search above does not find. Its
        // own row then names the geographic system to use.
        const Row solid = Table::Of(TableFile::Geodetic3DSystems).Find(base);
        system->geographic = Find(Of<GeogCS>{}, solid.Integer(k3DGeographic));
    }
    system->unit = Find(Of<Unit>{}, row.Integer(kUnitCode));
    // This has to come before the values are set, since their conversion reads both units and the
    // method.
    if (!method || !system->geographic || !system->unit) return nullptr;
    system->projection = Find(Of<Projection>{}, method->code);

    // Brings a value from its own unit, given as a factor, into the units that the map keeps: its
    // linear unit for lengths, that of its geographic system for angles.
    const auto set = [&](const MethodParameter& parameter, double value, double factor) {
        system->values[parameter.index] =
            Convert(value, factor, FactorOf(parameter, *system->unit, *system->geographic->unit));
    };
    // The fallbacks go in first, with factor 1, so that the row's list overwrites those it names
    // and the others still have a value.
    for (const MethodParameter& parameter : method->parameters) set(parameter, parameter.fallback, 1);
    std::string_view list = row.Text(kParameterList);
    for (ListItem item; NextItem(list, item);) {
        const auto parameter = std::ranges::find(method->parameters, item.code, &MethodParameter::code);
        // A parameter that the method does not know would be lost silently and the points would
        // lie elsewhere, so there is no map at all.
        if (parameter == method->parameters.end()) return nullptr;
        // Two withdrawn maps of San Francisco give their scale of 1.000007 in parts per million.
        const bool isRatio = parameter->index == kScaleFactor;
        set(*parameter, item.Number(), isRatio ? 1 : Table::Of(TableFile::Units).Find(item.unit).Number(kUnitFactor));
    }
    // Methods that count to the west or south by their own formulas are left out, or the scale of
    // -1 would turn them back again.
    if (!LaysOwnAxes(*method)) {
        if (row.Text(kAxes).find('W') != std::string_view::npos) system->values[kXScale] = -1;
        if (row.Text(kAxes).find('S') != std::string_view::npos) system->values[kYScale] = -1;
    }
    return system;
}

}  // namespace

// Null when the method has no such parameter, which callers also use as a plain test. The pointer
// leads into the method's own list.
const MethodParameter* ParameterAt(const Method& method, ParameterIndex index) {
    const auto found = std::ranges::find(method.parameters, index, &MethodParameter::index);
    return found == method.parameters.end() ? nullptr : &*found;
}

bool LaysOwnAxes(const Method& method) {
    return method.code == kTransverseMercatorSouth || method.code == kLambertWest || method.code == kBonneSouth ||
           ParameterAt(method, kXScale);
}

// Works on the values in place: it moves twins to where the method wants them, fills what is
// missing and clears what is neutral. When it answers nothing, the values may be half changed, so
// callers pass a copy.
std::optional<int> Fit(const Method& method, ParameterValues& values, const Unit& linear, const Unit& angular) {
    for (const auto& [from, to] : kTwins) {
        // A central meridian moves to the longitude of the centre only if the method lacks the
        // first, has the second and nothing is given there. The swap leaves the old place empty,
        // so it is not judged as a stray value below.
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
            // A parameter adds at most 1. An axis scale or rotation that is given but differs from
            // the method's own counts like a missing one, which lets PartsOfMap prefer the variant
            // that lies the same way.
            misfits += !IsGiven(value) || (laysPlane && !Near(value, fallback));
            // A cone with one parallel touches there.
            if (!IsGiven(value)) value = index == kStandardParallel2 ? values[kStandardParallel1] : fallback;
        } else if (IsGiven(value)) {
            const bool isNeutral = value == 0 || Near(value, Neutral(index, values));
            // With no scale factor in the method, a scale of 1 is cleared but one of 0.9 rules the
            // method out. Axis scales are kept, because any map may be turned by them.
            if (!isNeutral && !IsAxisScale(index)) return std::nullopt;
            if (isNeutral) value = kNoValue;
        }
    }
    return misfits;
}

std::optional<ProjCS> PartsOfMap(std::string_view name, std::shared_ptr<const GeogCS> geographic, const Method* named,
                                 const ParameterValues& values, std::shared_ptr<const Unit> unit) {
    if (!geographic || !named || !unit || !(unit->kinds & kLinearUnit)) return std::nullopt;
    ProjCS system;
    const Method* best = nullptr;
    int fewest = 0;
    // Several methods can share one name, so each of them is tried on a fresh copy of the values.
    for (const Method& method : Methods()) {
        if (method.name != named->name) continue;
        ParameterValues fitted = values;
        const std::optional<int> misfits = Fit(method, fitted, *unit, *geographic->unit);
        // Fewer misfits win, even over the named method: one with 0 beats a named one with 2. On a
        // tie the named method replaces the best so far; without it, the earlier in the list
        // stays.
        if (!misfits || (best && (*misfits > fewest || (*misfits == fewest && &method != named)))) continue;
        best = &method;
        fewest = *misfits;
        system.values = fitted;
    }
    if (!best) return std::nullopt;
    system.kinds = kProjectedSystem;
    system.name = CutName(name, kMaxName);
    // The geographic system and the unit are moved only now, since the loop above still reads
    // them.
    system.geographic = std::move(geographic);
    system.projection = Find(Of<Projection>{}, best->code);
    system.unit = std::move(unit);
    return system;
}

// Common end of the functions that make a map from numbers. The registry is searched for the same
// map, so that changed units or parameters can lead to a registered one, which then keeps the
// caller's name.
static std::shared_ptr<const ProjCS> Make(std::string_view name, std::shared_ptr<const GeogCS> geographic,
                                          const Projection& projection, const ParameterValues& values,
                                          std::shared_ptr<const Unit> unit) {
    auto parts = PartsOfMap(name, std::move(geographic), FindMethod(projection.code), values, std::move(unit));
    if (!parts) return nullptr;
    auto made = Settle(*std::move(parts));
    const auto entry = made->code ? nullptr : RegisteredMap(*made, Source::Numbers);
    return entry ? UnderNameOf(*made, entry) : made;
}

std::shared_ptr<const Projection> Find(Of<Projection>, int code) {
    // One slot for each method, by its position in the list. Maps of one method thus share one
    // object, and ShowsSame relies on that when it compares projections by pointer.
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

// Has a shelf apart from that of Find, since the two answer differently for one code: 2063 is the
// withdrawn map here, while Find gives 3461.
std::shared_ptr<const ProjCS> AsRegistered(int code) {
    static const auto& shelf = *new Shelf<ProjCS>(TableFile::ProjectedSystems);
    return shelf.Get(code, FromRow);
}

// The binary search needs kCorrected in ascending order of the earlier code; a new pair must go in
// its place and not at the end.
bool IsCorrected(int code) { return std::ranges::binary_search(kCorrected, code, {}, &CodeChange::earlier); }

std::shared_ptr<const ProjCS> Find(Of<ProjCS>, int code) {
    static const auto& shelf = *new Shelf<ProjCS>(TableFile::ProjectedSystems);
    return shelf.Get(code, [&](const Row& row) {
        const auto change = std::ranges::lower_bound(kCorrected, code, {}, &CodeChange::earlier);
        // The lower bound is only the first entry not below the code: 2065 lands on 2170. Without
        // the second test it would be taken for a corrected map.
        if (change != std::end(kCorrected) && change->earlier == code) return AsRegistered(change->latest);
        auto system = AsRegistered(code);
        // Other withdrawn maps go through OrSuccessor; those in use are returned as they are.
        return system && row.IsDeprecated() ? OrSuccessor(std::move(system)) : system;
    });
}

const NameIndex& NamesOf(Of<ProjCS>) {
    static const auto& names = *new NameIndex(IndexNames(TableFile::ProjectedSystems));
    return names;
}

// Krovak's two methods are one, but for the rotation that a text may leave out.
static bool AreOneMethod(int a, int b) {
    // Equal codes settle it at once, also when FindMethod knows neither.
    if (a == b) return true;
    const Method *first = FindMethod(a), *second = FindMethod(b);
    return first && second && first->make == second->make && first->name == second->name;
}

// Compares what the maps do and not what they are called. The cheap tests of method and unit come
// first, then the values within a tolerance, and the geographic systems last.
bool SameBody(const ProjCS& a, const ProjCS& b, Compare compare) {
    if (!AreOneMethod(ValueOf(a.projection).code, ValueOf(b.projection).code) ||
        !SameBody(ValueOf(a.unit), ValueOf(b.unit), compare)) {
        return false;
    }
    // The values of b are first brought next to those of a, or parallels in the other order and
    // angles a full turn apart would count as differences.
    const ParameterValues values = TurnedTowards(a, b.values);
    constexpr double kSameAngle = 1e-8 * std::numbers::pi / 180;  // a millimetre on the ground
    for (const MethodParameter& parameter : ParametersOf(ValueOf(a.projection).code)) {
        const double value = a.values[parameter.index], other = values[parameter.index];
        const bool isSameAngle =
            IsAngle(parameter) && std::abs(value - other) * a.geographic->unit->factor < kSameAngle;
        // The angular tolerance is absolute, in radians, hence the factor above; lengths and
        // scales have to pass Near.
        if (!isSameAngle && !Near(value, other)) return false;
    }
    // A missing axis scale means 1. Compared as it is, it would be unequal even to another missing
    // one, since NaN equals nothing.
    const auto scaleOf = [](double value) { return IsGiven(value) ? value : 1; };
    for (const ParameterIndex axis : {kXScale, kYScale}) {
        if (scaleOf(a.values[axis]) != scaleOf(values[axis])) return false;
    }
    const GeogCS &baseA = ValueOf(a.geographic), &baseB = ValueOf(b.geographic);
    return compare == Compare::Numbers ? SameBody(baseA, baseB, compare) : Equal(baseA, baseB);
}

// Takes over the entry's exact numbers in place of nearly equal ones. The answer is whether both
// parts are the very same objects, not merely equal ones.
bool Adopt(ProjCS& system, const ProjCS& entry) {
    system.values = entry.values;
    return system.geographic == entry.geographic && system.unit == entry.unit;
}

std::shared_ptr<const ProjCS> MakeProjCS(std::string_view name, std::shared_ptr<const GeogCS> geographic,
                                         std::shared_ptr<const Projection> projection, const ParameterList& parameters,
                                         std::shared_ptr<const Unit> unit) {
    ParameterValues values;
    // Places that no parameter fills must hold kNoValue and not 0, as Fit tells missing values
    // from given ones by it.
    values.fill(kNoValue);
    for (const auto& parameter : parameters) {
        if (!parameter) continue;
        const int index = IndexOf(*parameter);
        // A parameter without a place among the values makes no map. If two share a place, the
        // later one counts.
        if (index < 0) return nullptr;
        values[static_cast<size_t>(index)] = parameter->value;
    }
    return Make(name, std::move(geographic), ValueOf(projection), values, std::move(unit));
}

void Projection::Write(TextWriter& text) const {
    if (kinds) text.Open("PROJECTION", name).Close(*this);
}

// Other software knows these maps by names of their own, and under another name takes them for something else.
static std::string_view NameForOthers(const ProjCS& map) {
    // Matters only to the polar method with a parallel: one of -71 gives the South Pole name. A
    // missing parallel is not below 0 and gives the northern one.
    const bool isSouthern = map.values[kStandardParallel1] < 0;
    switch (map.projection->code) {
        case kPolarByParallel: return isSouthern ? "Stereographic_South_Pole" : "Stereographic_North_Pole";
        case kMercatorByScale: return map.values[kScaleFactor] == 1 ? "Mercator" : "Mercator_1SP";
    }
    return map.projection->name;
}

void ProjCS::Write(TextWriter& text) const {
    if (!kinds) return;
    // The name is changed on a copy, because the projection object is shared by other maps.
    Projection method = *projection;
    method.name = NameForOthers(*this);
    text.Open("PROJCS", name).Part(*geographic).Part(method);
    for (const auto& parameter : ParametersOf(*this)) {
        if (parameter) text.Parameter(parameter->name, parameter->value);
    }
    text.Part(*unit).Close(*this);
}

// The same map with its numbers in other units, so that the points stay where they are. Without a
// linear unit the map keeps its own.
std::shared_ptr<const ProjCS> WithUnits(const ProjCS& system, std::shared_ptr<const Unit> linear,
                                        std::shared_ptr<const Unit> angular) {
    if (!system.kinds) return nullptr;
    if (!linear) linear = system.unit;
    const auto geographic = WithUnit(*system.geographic, std::move(angular));
    if (!geographic) return nullptr;
    ParameterValues values = system.values;
    for (const MethodParameter& parameter : ParametersOf(system.projection->code)) {
        // Converts from the old pair of units to the new: a false easting of 500000 in metres
        // becomes 500 in kilometres. Axis scales outside the method's parameters are not visited
        // and keep their values.
        values[parameter.index] =
            Convert(values[parameter.index], FactorOf(parameter, *system.unit, *system.geographic->unit),
                    FactorOf(parameter, *linear, *geographic->unit));
    }
    return Make(system.name, geographic, *system.projection, values, std::move(linear));
}

std::shared_ptr<const ProjCS> WithParameter(const ProjCS& system, ParameterIndex index, double value) {
    // The range is tested first, as the next test reads the value at that index. A parameter that
    // the map does not have cannot be added this way.
    if (index >= kParameterCount || !IsGiven(system.values[index]) || !std::isfinite(value)) return nullptr;
    // On no map, whatever its other values are.
    const bool isBeyondPole =
        std::abs(value) * system.geographic->unit->factor > std::numbers::pi / 2 + kMostBeyondPole;
    // The scale factor has to be above 0; the bound of the pole holds only for indices in
    // kLatitudes. So 120 degrees is refused as a latitude but passes as a central meridian.
    if (index == kScaleFactor ? !(value > 0) : isBeyondPole && std::ranges::count(kLatitudes, index)) return nullptr;
    ParameterValues values = system.values;
    values[index] = value;
    return Make(system.name, system.geographic, *system.projection, values, system.unit);
}

ParameterList DefaultParameters(const Projection& projection) {
    ParameterList list;
    // The fallbacks are kept in metres and radians and shown here in metres and degrees: pi / 2
    // comes out as 90. Both units must be in the registry, as they are used without a test.
    const Unit &metre = *Find(Of<Unit>{}, 9001), &degree = *Find(Of<Unit>{}, 9102);
    for (const MethodParameter& parameter : ParametersOf(projection.code)) {
        const double value = Convert(parameter.fallback, 1, FactorOf(parameter, metre, degree));
        list[parameter.index] = MakeParameter(parameter.name, value);
    }
    return list;
}

// The list is indexed like the values, so places of parameters that the method lacks stay null;
// Write and MakeProjCS skip them.
ParameterList ParametersOf(const ProjCS& system) {
    ParameterList list;
    for (const MethodParameter& parameter : ParametersOf(ValueOf(system.projection).code)) {
        list[parameter.index] = MakeParameter(parameter.name, system.values[parameter.index]);
    }
    // Axis scales that the method does not have itself are added here, or a map turned to the west
    // or south would lose its direction when written or rebuilt from the list.
    for (const auto& [index, name] : {std::pair(kXScale, "X_Scale"), std::pair(kYScale, "Y_Scale")}) {
        if (!list[index] && IsGiven(system.values[index])) list[index] = MakeParameter(name, system.values[index]);
    }
    return list;
}

}  // namespace ZEPH::projection
