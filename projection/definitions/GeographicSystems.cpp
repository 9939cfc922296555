// Geographic coordinate systems.

#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

enum Column { kCode, kName, kDatumCode, kUnitCode, kAxes };
enum DatumColumn { kDatumName = 1, kDatumMeridian = 3 };

// The names by which a datum in use is known: its own and those of the systems on it.
struct KnownDatum {
    int code, system;  // 0: the name is the datum's
    std::vector<std::string> words;
};
const std::vector<KnownDatum>& KnownDatums() {
    static const auto& known = *new std::vector<KnownDatum>([] {
        std::vector<KnownDatum> names;
        const Table &datums = Table::Of(TableFile::Datums), &systems = Table::Of(TableFile::GeographicSystems);
        for (size_t i = 0; i < datums.Size(); ++i) {
            const Row row = datums.At(i);
            if (!row.IsDeprecated()) names.push_back({datums.Codes()[i], 0, WordsOf(row.Text(kDatumName))});
        }
        for (size_t i = 0; i < systems.Size(); ++i) {
            const Row row = systems.At(i);
            if (row.IsDeprecated() || row.Text(kAxes) != "NE") continue;  // the others are copies for drawing
            names.push_back({row.Integer(kDatumCode), systems.Codes()[i], WordsOf(row.Text(kName))});
        }
        return names;
    }());
    return known;
}

// The one datum of the registry, with this spheroid and meridian, whose name has the same words as that of an unknown
// one, or else all of them and more. Null when there is none or several.
std::shared_ptr<const Datum> DatumByWords(const Datum& unknown, const PrimeMeridian& meridian) {
    const std::vector<std::string> words = WordsOf(unknown.name);
    for (const bool isWhole : {true, false}) {
        std::shared_ptr<const Datum> found;
        for (const KnownDatum& known : KnownDatums()) {
            if (isWhole ? words.empty() || known.words != words : !IsShorterFor(words, known.words)) continue;
            auto datum = Find(Of<Datum>{}, known.code);
            const int itsMeridian = Table::Of(TableFile::Datums).Find(known.code).Integer(kDatumMeridian);
            if (!datum || datum == found || !SameBody(unknown, *datum, Compare::Numbers) ||
                !SameBody(meridian, ValueOf(Find(Of<PrimeMeridian>{}, itsMeridian)), Compare::Numbers)) {
                continue;
            }
            if (found) return nullptr;
            found = std::move(datum);
        }
        if (found) return found;
    }
    return nullptr;
}

std::shared_ptr<const GeogCS> Make(std::string_view name, std::shared_ptr<const Datum> datum,
                                   std::shared_ptr<const PrimeMeridian> meridian, std::shared_ptr<const Unit> unit,
                                   std::shared_ptr<const Authority> authority) {
    if (!datum || !meridian || !unit || !(unit->kinds & kAngularUnit)) return nullptr;
    if (!datum->code) {
        if (auto known = DatumByWords(*datum, *meridian)) datum = std::move(known);
    }
    GeogCS system;
    system.kinds = kGeographicSystem;
    system.name = CutName(name, kMaxName);
    system.authority = std::move(authority);
    system.datum = std::move(datum);
    system.primeMeridian = std::move(meridian);
    system.unit = std::move(unit);
    auto made = Settle(std::move(system));
    if (made->code || !made->datum->code) return made;
    // By the system's own name, shortened as the datum's may be.
    const auto entry = SystemOn(*made);
    const std::vector<std::string> words = WordsOf(made->name);
    const auto isNameOf = [&](const KnownDatum& known) {
        return known.code == made->datum->code && IsShorterFor(words, known.words);
    };
    if (!entry || std::ranges::none_of(KnownDatums(), isNameOf)) return made;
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

std::shared_ptr<const GeogCS> SystemOn(const GeogCS& system) {
    for (const KnownDatum& known : KnownDatums()) {
        if (!known.system || known.code != ValueOf(system.datum).code) continue;
        auto entry = Find(Of<GeogCS>{}, known.system);
        if (entry && SameBody(*entry, system, Compare::Numbers)) return entry;
    }
    return nullptr;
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

std::shared_ptr<const GeogCS> Read(Of<GeogCS>, const TextNode& text) {
    if (!text.Is("GEOGCS")) return nullptr;
    // Read as if they grew to the east, longitudes that grow to the west would lie on the other side of the globe.
    for (const TextNode& part : text.Parts()) {
        if (part.Is("AXIS") && (SameName(part.Text(1), "WEST") || SameName(part.Text(1), "SOUTH"))) return nullptr;
    }
    return Make(text.Text(0), Read(Of<Datum>{}, text.Part("DATUM")), Read(Of<PrimeMeridian>{}, text.Part("PRIMEM")),
                Read(Of<Unit>{}, text.Part("UNIT")), ReadAuthority(text));
}

void GeogCS::Write(TextWriter& text) const {
    if (kinds) text.Open("GEOGCS", name).Part(*datum).Part(*primeMeridian).Part(*unit).Close(*this);
}

std::shared_ptr<const GeogCS> WithUnit(const GeogCS& system, std::shared_ptr<const Unit> angular) {
    return MakeGeogCS(system.name, system.datum, system.primeMeridian, angular ? std::move(angular) : system.unit);
}

}  // namespace ZEPH::projection
