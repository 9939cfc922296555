// Geographic coordinate systems.

#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

enum Column { kCode, kName, kDatumCode, kUnitCode, kAxes };
enum DatumColumn { kDatumName = 1, kDatumMeridian = 3 };

// clang-format off
// Names that other software gives to datums, where the words are not those of the registry.
constexpr struct { std::string_view name; int datum; } kOtherNames[] = {
    {"Anna 1 1965", 6708},                                            // Cocos Islands 1965
    {"Astro 1952", 6711},                                             // Marcus Island 1952
    {"Beacon E 1945", 6709},                                          // Iwo Jima 1945
    {"Bellevue IGN", 6714},                                           // Bellevue
    {"Camacupa", 6220},                                               // Camacupa 1948
    {"Canton 1966", 6716},                                            // Phoenix Islands 1966
    {"Chatham Island 1971", 6672},                                    // Chatham Islands Datum 1971
    {"Corrego Alegre", 6225},                                         // Corrego Alegre 1970-72
    {"DOS 71 4", 6710},                                               // Astro DOS 71
    {"Dealul Piscului 1933", 6316},                                   // Dealul Piscului 1930
    {"ED50 IGN", 6230},                                               // European Datum 1950
    {"European 1950 ED77", 6154},                                     // European Datum 1950(1977)
    {"Fort Desaix", 6625},                                            // Martinique 1938
    {"IG05(2012) Intermediate Datum", 1144},                          // IG05/12 Intermediate Datum
    {"ISTS 061 1968", 6722},                                          // South Georgia 1968
    {"ISTS 073 1969", 6724},                                          // Diego Garcia 1969
    {"Islands Network 1993", 6659},                                   // Islands Net 1993
    {"Islands Network 2004", 1060},                                   // Islands Net 2004
    {"Israel Geodetic Datum 2005", 1114},                             // Israeli Geodetic Datum 2005
    {"Karbala 1979 Polservice", 6743},                                // Karbala 1979
    {"Kerguelen Island 1949", 6698},                                  // IGN 1962 Kerguelen
    {"Kyrgyz Republic 2006", 1160},                                   // Kyrgyzstan Geodetic Datum 2006
    {"Lithuania 1994", 6126},                                         // Lithuania 1994 (ETRS89)
    {"Little Cayman 1961", 6726},                                     // Sister Islands Geodetic Datum 1961
    {"Mexican Datum of 1993", 1042},                                  // Mexico ITRF92
    {"Mporaloko", 6266},                                              // M'poraloko
    {"NAD 1927 Definition 1976", 6608},                               // North American Datum 1927 (1976)
    {"NAD83(CSRS)v1", 1192},                                          // North American Datum of 1983 (CSRS96)
    {"Nepal Nagarkot", 1111},                                         // Nepal 1981
    {"OSGB", 6277},                                                   // Ordnance Survey of Great Britain 1936
    {"Parametrop Zemp 1990", 6740},                                   // Parametry Zemli 1990
    {"Pico de Las Nieves", 6728},                                     // Pico de las Nieves 1984
    {"RGM 2004", 1036},                                               // Reseau Geodesique de Mayotte 2004
    {"RGSPM 2006", 1038},                                             // Reseau Geodesique de Saint Pierre et Miquelon 2006
    {"Reseau Geodesique de St Pierre et Miquelon 2006", 1038},        // Reseau Geodesique de Saint Pierre et Miquelon 2006
    {"Roma 1940", 6265},                                              // Monte Mario
    {"Roma 1940", 6806},                                              // Monte Mario (Rome)
    {"SGNP MARCARIO SOLIS", 1066},                                    // Sistema Geodesico Nacional de Panama MACARIO SOLIS
    {"SIRGAS", 6170},                                                 // Sistema de Referencia Geocentrico para America del Sur 1995
    {"SIRGAS-Chile", 1064},                                           // SIRGAS-Chile realization 1 epoch 2002
    {"Sainte Anne", 6622},                                            // Guadeloupe 1948
    {"Santo DOS 1965", 6730},                                         // Santo 1965
    {"Selvagem Grande 1938", 6616},                                   // Selvagem Grande
    {"Swiss TRF 1995", 6151},                                         // Swiss Terrestrial Reference System 1995
    {"Wake Eniwetok 1960", 6732},                                     // Marshall Islands 1960
};
// clang-format on

struct SystemOnDatum {
    int system, datum;
};
// All but the copies for drawing, and those that the registry has withdrawn at the end.
const std::vector<SystemOnDatum>& Systems() {
    static const auto& all = *new std::vector<SystemOnDatum>([] {
        const Table& table = Table::Of(TableFile::GeographicSystems);
        std::vector<SystemOnDatum> systems;
        for (const bool isWithdrawn : {false, true}) {
            for (size_t i = 0; i < table.Size(); ++i) {
                const Row row = table.At(i);
                if (row.IsDeprecated() != isWithdrawn || row.Text(kAxes) != "NE") continue;
                systems.push_back({table.Codes()[i], row.Integer(kDatumCode)});
            }
        }
        return systems;
    }());
    return all;
}

// The names by which a datum is known: its own, those of the systems on it, and some from elsewhere.
const std::vector<KnownName>& KnownDatums() {
    static const auto& known = *new std::vector<KnownName>([] {
        std::vector<KnownName> names;
        const Table &datums = Table::Of(TableFile::Datums), &systems = Table::Of(TableFile::GeographicSystems);
        for (size_t i = 0; i < datums.Size(); ++i) {
            AddName(names, datums.Codes()[i], WordsOf(datums.At(i).Text(kDatumName)));
        }
        for (const auto& [system, datum] : Systems()) {
            const Row row = systems.Find(system);
            if (!row.IsDeprecated()) AddName(names, datum, WordsOf(row.Text(kName)));
        }
        for (const auto& [name, datum] : kOtherNames) names.push_back({datum, WordsOf(name)});
        return names;
    }());
    return known;
}

// The registry's other names, mostly former ones.
const std::vector<KnownName>& OtherNames() {
    static const auto& other = *new std::vector<KnownName>([] {
        std::vector<KnownName> names;
        const Table& table = Table::Of(TableFile::DatumNames);
        for (size_t i = 0; i < table.Size(); ++i) {
            names.push_back({table.Codes()[i], WordsOf(table.At(i).Text(kDatumName))});
        }
        return names;
    }());
    return other;
}

std::shared_ptr<const PrimeMeridian> MeridianOf(int datum) {
    return Find(Of<PrimeMeridian>{}, Table::Of(TableFile::Datums).Find(datum).Integer(kDatumMeridian));
}

bool IsWithdrawn(int datum) { return Table::Of(TableFile::Datums).Find(datum).IsDeprecated(); }

// Other software writes these numbers with fewer digits, and has some from other sources.
bool AreClose(const Spheroid& a, const Spheroid& b) {
    constexpr double kMost = 0.5;  // metres
    const auto semiMinor = [](const Spheroid& spheroid) { return spheroid.semiMajor * (1 - spheroid.flattening); };
    return std::abs(a.semiMajor - b.semiMajor) <= kMost && std::abs(semiMinor(a) - semiMinor(b)) <= kMost;
}

// How well a datum of the registry suits the numbers of one that is unknown: 0 for not at all.
int FitOf(int code, const Datum& unknown, const PrimeMeridian& meridian) {
    const Datum& datum = ValueOf(Find(Of<Datum>{}, code));
    const PrimeMeridian& its = ValueOf(MeridianOf(code));
    if (!AreClose(ValueOf(datum.spheroid), ValueOf(unknown.spheroid)) || !IsRounded(meridian, its)) return 0;
    return 1 + 2 * SameBody(unknown, datum, Compare::Numbers) + !IsWithdrawn(code);
}

// The one datum of the registry that is known by the name of an unknown one, or else by that of the system on it. Null when
// there is none, or several with equally good numbers.
std::shared_ptr<const Datum> DatumKnownAs(const Datum& unknown, const PrimeMeridian& meridian,
                                          std::string_view system) {
    const auto fit = [&](int code) { return FitOf(code, unknown, meridian); };
    const Words words = WordsOf(unknown.name);
    int code = OneNamed(KnownDatums(), words, AreSame, fit);
    if (!code) code = OneNamed(OtherNames(), words, AreSame, fit);
    for (const auto isAlike : kLikenesses) code = code ? code : OneNamed(KnownDatums(), words, isAlike, fit);
    // Some say in brackets where it is in use. A number there would tell of another realization.
    const std::string_view full = unknown.name, inBrackets = full.substr(std::min(full.find('('), full.size()));
    if (!code && !inBrackets.empty() && inBrackets.find_first_of("0123456789") == inBrackets.npos) {
        code = OneNamed(KnownDatums(), WordsOf(full.substr(0, full.size() - inBrackets.size())), AreSame, fit);
    }
    return Find(Of<Datum>{}, code ? code : OneNamed(KnownDatums(), WordsOf(system), AreSame, fit));
}

std::shared_ptr<const GeogCS> Make(std::string_view name, std::shared_ptr<const Datum> datum,
                                   std::shared_ptr<const PrimeMeridian> meridian, std::shared_ptr<const Unit> unit,
                                   std::shared_ptr<const Authority> authority) {
    if (!datum || !meridian || !unit || !(unit->kinds & kAngularUnit)) return nullptr;
    // The registry has a datum of its own for each meridian, and files name only one of them.
    if (!datum->code || !IsRounded(*meridian, ValueOf(MeridianOf(datum->code)))) {
        if (auto known = DatumKnownAs(*datum, *meridian, name)) datum = std::move(known);
    }
    const auto settleOn = [&](const std::shared_ptr<const Datum>& on) {
        const auto registered = MeridianOf(on->code);
        const bool isRegistered = registered && IsRounded(*meridian, *registered);
        GeogCS system;
        system.kinds = kGeographicSystem;
        system.name = CutName(name, kMaxName);
        system.authority = authority;
        system.datum = on;
        system.primeMeridian =
            isRegistered && !SameBody(*registered, *meridian, Compare::Numbers) ? registered : meridian;
        system.unit = unit;
        return Settle(std::move(system));
    };
    auto made = settleOn(datum);
    if (!made->code && IsWithdrawn(datum->code)) {
        // The registry can have withdrawn it because it was another one under a former name.
        const auto fit = [&](int code) { return FitOf(code, *datum, *meridian); };
        const int other = OneNamed(OtherNames(), WordsOf(datum->name), AreSame, fit);
        if (other) made = settleOn(Find(Of<Datum>{}, other));
    }
    if (made->code || !made->datum->code) return made;
    // Datum, meridian and unit decide, whatever the system is called.
    const auto entry = SystemOn(*made);
    if (!entry) return made;
    GeogCS known = *made;
    known.code = entry->code;
    Adopt(known, *entry);
    return std::make_shared<const GeogCS>(std::move(known));
}

}  // namespace

std::shared_ptr<const GeogCS> Find(Of<GeogCS>, int code) {
    static const auto& shelf = *new Shelf<GeogCS>(TableFile::GeographicSystems);
    return shelf.Get(code, [](const Row& row) {
        auto system = std::make_shared<GeogCS>();
        const int datum = row.Integer(kDatumCode);
        system->kinds = kGeographicSystem;
        system->code = row.Integer(kCode);
        system->name = CutName(Identifier(row.Text(kName)), kMaxName);
        system->datum = Find(Of<Datum>{}, datum);
        system->primeMeridian =
            Find(Of<PrimeMeridian>{}, Table::Of(TableFile::Datums).Find(datum).Integer(kDatumMeridian));
        system->unit = Find(Of<Unit>{}, row.Integer(kUnitCode));
        if (!system->datum || !system->primeMeridian || !system->unit) return std::shared_ptr<const GeogCS>();
        return row.IsDeprecated() ? OrSuccessor<GeogCS>(system) : system;
    });
}

// The first system on a datum that `fits`.
template <class Fits>
static std::shared_ptr<const GeogCS> FirstSystemOn(int datum, Fits&& fits) {
    for (const SystemOnDatum& known : Systems()) {
        if (!datum || known.datum != datum) continue;
        auto entry = Find(Of<GeogCS>{}, known.system);
        if (entry && fits(*entry)) return entry;
    }
    return nullptr;
}

std::shared_ptr<const GeogCS> SystemOn(const GeogCS& system) {
    return FirstSystemOn(ValueOf(system.datum).code,
                         [&](const GeogCS& entry) { return SameBody(entry, system, Compare::Numbers); });
}
std::shared_ptr<const GeogCS> SystemOn(const Datum& datum) {
    return FirstSystemOn(datum.code, [](const GeogCS&) { return true; });
}

std::shared_ptr<const GeogCS> NamesakeInUse(const GeogCS& system) {
    if (!IsWithdrawn(ValueOf(system.datum).code)) return nullptr;
    const auto datum = DatumKnownAs(*system.datum, *system.primeMeridian, system.name);
    return datum && !IsWithdrawn(datum->code) ? SystemOn(*datum) : nullptr;
}

// Many texts name a geographic system after its datum.
const NameIndex& NamesOf(Of<GeogCS>) {
    static const auto& names = *new NameIndex([] {
        NameIndex index = IndexNames(TableFile::GeographicSystems);
        const Table& systems = Table::Of(TableFile::GeographicSystems);
        const Table& datums = Table::Of(TableFile::Datums);
        for (size_t i = 0; i < systems.Size(); ++i) {
            const Row row = systems.At(i);
            if (row.IsDeprecated() || row.Text(kAxes) != "NE") continue;  // the others are copies for drawing
            index.Add(NameKey(datums.Find(row.Integer(kDatumCode)).Text(kDatumName)), row.Integer(kCode));
        }
        index.Finish();
        return index;
    }());
    return names;
}

bool SameBody(const GeogCS& a, const GeogCS& b, Compare compare) {
    const Datum &datumA = ValueOf(a.datum), &datumB = ValueOf(b.datum);
    if (!SameBody(datumA, datumB, compare) || !SameBody(ValueOf(a.unit), ValueOf(b.unit), compare) ||
        !SameBody(ValueOf(a.primeMeridian), ValueOf(b.primeMeridian), compare)) {
        return false;
    }
    if (datumA.code && datumB.code) return datumA.code == datumB.code;
    if (compare == Compare::Numbers || a.datum == b.datum) return true;
    // And many name a datum after the system.
    const auto isNamedAfter = [](const Datum& datum, const GeogCS& system) {
        return !datum.code && SameName(datum.name, system.name);
    };
    return SameName(datumA.name, datumB.name) || isNamedAfter(datumA, b) || isNamedAfter(datumB, a);
}

bool Adopt(GeogCS& system, const GeogCS& entry) {
    system.datum = entry.datum;
    return system.primeMeridian == entry.primeMeridian && system.unit == entry.unit;
}

std::shared_ptr<const GeogCS> MakeGeogCS(std::string_view name, std::shared_ptr<const Datum> datum,
                                         std::shared_ptr<const PrimeMeridian> meridian,
                                         std::shared_ptr<const Unit> unit) {
    return Make(name, std::move(datum), std::move(meridian), std::move(unit), nullptr);
}

// By the standard a meridian counts in the unit of its system, and in most texts in degrees. What makes a known one of its
// number tells.
static std::shared_ptr<const PrimeMeridian> MeridianIn(const TextNode& text, const Unit& unit) {
    auto meridian = Read(Of<PrimeMeridian>{}, text);
    if (!meridian || meridian->code) return meridian;
    const double degrees = meridian->longitude * unit.factor * 180 / std::numbers::pi;
    auto inUnit = MakePrimeMeridian(meridian->name, degrees);
    return inUnit && inUnit->code ? std::move(inUnit) : std::move(meridian);
}

std::shared_ptr<const GeogCS> Read(Of<GeogCS>, const TextNode& text) {
    if (!text.Is("GEOGCS")) return nullptr;
    // Read as if they grew to the east, longitudes that grow to the west would lie on the other side of the globe.
    for (const TextNode& part : text.Parts()) {
        if (part.Is("AXIS") && (SameName(part.Text(1), "WEST") || SameName(part.Text(1), "SOUTH"))) return nullptr;
    }
    auto unit = Read(Of<Unit>{}, text.Part("UNIT"));
    auto meridian = MeridianIn(text.Part("PRIMEM"), ValueOf(unit));
    return Make(text.Text(0), Read(Of<Datum>{}, text.Part("DATUM")), std::move(meridian), std::move(unit),
                ReadAuthority(text));
}

void GeogCS::Write(TextWriter& text) const {
    if (kinds) text.Open("GEOGCS", name).Part(*datum).Part(*primeMeridian).Part(*unit).Close(*this);
}

std::shared_ptr<const GeogCS> WithUnit(const GeogCS& system, std::shared_ptr<const Unit> angular) {
    return MakeGeogCS(system.name, system.datum, system.primeMeridian, angular ? std::move(angular) : system.unit);
}

}  // namespace ZEPH::projection
