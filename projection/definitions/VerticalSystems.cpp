// Systems of heights and depths.

#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

// kName is also used on the table of vertical datums, so the name must be in the second column of
// both.
enum Column { kCode, kName, kDatumCode, kUnitCode, kDirection };
// Columns between the named ones are skipped, which is why some values are set by hand: the datum
// is column 2, the code of the three-dimensional system column 6.
enum GeographicColumn { kGeographicName = 1, kGeographicDatum, kGeographic3D = 6 };
enum Geodetic3DColumn { k3DKind = 2, k3DGeographic = 4 };

constexpr int kMetre = 9001;

// Heights above the spheroid of a geographic system have the code of the three-dimensional system on the same
// datum. Where the registry has none, the geographic system's own code and this.
constexpr int kOwnHeights = 100000;

// What is measured, and in what unit, says nothing of the datum.
Words WordsOfHeights(std::string_view name) {
    // Compared whole with the words that WordsOf gives, so an addition must be written in the same
    // form, in small letters. Names that differ in these words alone end up with the same list.
    constexpr std::string_view kOthers[] = {"height", "depth", "ft", "ftus", "ftintl"};
    Words words = WordsOf(name);
    std::erase_if(words,
                  [&](const std::string& word) { return std::ranges::find(kOthers, word) != std::end(kOthers); });
    return words;
}

// clang-format off
// Names that other software gives to vertical datums, where the words are not those of the registry.
constexpr struct { std::string_view name; int datum; } kOtherNames[] = {
    {"Baltic Sea", 5105},                                          // Baltic 1977
    {"Canadian Geodetic Vertical Datum of 2013", 1127},            // with (CGG2013)
    {"Canadian Geodetic Vertical Datum of 2013 CGG2013a", 1256},   // of its epochs, the one of 2010
    {"CGVD2013 CGG2013a", 1256},
    {"Chatham Island", 5169},                                      // Waitangi (Chatham Island) 1959
    {"Croatian Vertical Reference System 1971", 5207},             // Croatian Vertical Reference Datum 1971
    {"Deutches Haupthoehennetz 1985", 5182},                       // Deutsches
    {"Deutches Haupthoehennetz 1992", 5181},
    {"EVRS 2000", 5129},                                           // European Vertical Reference Frame 2000
    {"Fahud Height Datum 1993", 5124},
    {"Highest Astronomic Tide", 1082},                             // Astronomical
    {"IGN 1987", 5154},                                            // Martinique 1987
    {"IGN 1988", 5155},                                            // Guadeloupe 1988
    {"IGN 1989", 5156},                                            // Les Saintes
    {"Indonesian Geoid 2020", 1294},                               // version 1
    {"Lowest Astronomic Tide", 1080},
    {"Oostende", 5110},                                            // Ostend
    {"Papua New Guinea 2008", 1149},                               // PNG08
    {"Sea Level", 5113},                                           // Instantaneous Water Level
};
// clang-format on

// The names by which a vertical datum in use is known: its own, those of the systems on it, and some from elsewhere.
const std::vector<KnownName>& KnownDatums() {
    // Built at the first call from two tables and kOtherNames, then shared by KnownDatum and
    // OnKnownDatum. One datum can occur many times, once for each way of naming it.
    static const auto& known = *new std::vector<KnownName>([] {
        std::vector<KnownName> names;
        const Table &datums = Table::Of(TableFile::VerticalDatums), &systems = Table::Of(TableFile::VerticalSystems);
        for (size_t i = 0; i < datums.Size(); ++i) {
            const Row row = datums.At(i);
            if (!row.IsDeprecated()) AddName(names, datums.Codes()[i], WordsOfHeights(row.Text(kName)));
        }
        for (size_t i = 0; i < systems.Size(); ++i) {
            const Row row = systems.At(i);
            // The name is that of the system, but it is filed under the code of its datum, since
            // the datum is what is looked for.
            if (!row.IsDeprecated()) AddName(names, row.Integer(kDatumCode), WordsOfHeights(row.Text(kName)));
        }
        // These go through the same filter as the names from the tables, or the words could not be
        // compared.
        for (const auto& [name, datum] : kOtherNames) names.push_back({datum, WordsOfHeights(name)});
        return names;
    }());
    return known;
}

// The one datum of the registry that is known by the name of an unknown one, or that itself.
std::shared_ptr<const AnyDatum> KnownDatum(std::shared_ptr<const AnyDatum> datum) {
    // Left alone are datums that already have a code, and geodetic ones, which stand for heights
    // above a spheroid. The pointer must not be null; Make has tested that before.
    if (datum->code || As<Datum>(datum)) return datum;
    const Words words = WordsOfHeights(datum->name);
    int code = 0;
    for (const auto isAlike : kLikenesses) {
        // The likenesses are tried in their order and the first that yields a code decides; those
        // after it are no longer asked. With no match the code stays 0 and the datum is returned
        // as it came.
        code = code ? code : OneNamed(KnownDatums(), words, isAlike, [](int) { return true; });
    }
    return code ? Find(Of<VerticalDatum>{}, code) : datum;
}

// The registry's system on the same datum, when the name is one by which the datum is known, or a short form of it:
// "EGM2008_Geoid", and "Newlyn" for the heights above the Ordnance Datum Newlyn.
std::shared_ptr<const VertCS> OnKnownDatum(std::shared_ptr<const VertCS> system) {
    const int datum = system->datum->code;
    const Words words = WordsOfHeights(system->name);
    // Restricts the search to names of the system's own datum, so that a likeness to another
    // datum's name does not count.
    const auto isDatum = [&](int code) { return code == datum; };
    const bool isNamedAfterIt = std::ranges::any_of(
        kLikenesses, [&](auto isAlike) { return OneNamed(KnownDatums(), words, isAlike, isDatum) != 0; });
    // A datum without a code has no rows to search for, and heights above a spheroid are not in
    // the table that is read below.
    if (!datum || IsAboveSpheroid(*system) || !isNamedAfterIt) return system;
    const Table& systems = Table::Of(TableFile::VerticalSystems);
    for (size_t i = 0; i < systems.Size(); ++i) {
        const Row row = systems.At(i);
        // Several systems may be on one datum, differing in unit or direction; the first one in
        // use that also passes SameBody is taken.
        if (row.IsDeprecated() || row.Integer(kDatumCode) != system->datum->code) continue;
        const auto entry = Find(Of<VertCS>{}, row.Integer(kCode));
        // Entries have a shift of 0, so a system with a real shift finds none here and is returned
        // unchanged.
        if (!entry || !SameBody(*entry, *system, Compare::All)) continue;
        // Works on a copy, since the system is shared and const. The copy keeps its own name and
        // authority and gains the code.
        VertCS known = *system;
        known.code = entry->code;
        // The result can be ignored: the shift is nearly that of the entry already, and datum and
        // unit were compared just before.
        Adopt(known, *entry);
        return std::make_shared<const VertCS>(std::move(known));
    }
    return system;
}

// The one way by which systems from texts and from callers are made, while those of the registry
// come from FromRow. It refuses bad input with null instead of throwing.
std::shared_ptr<const VertCS> Make(std::string_view name, std::shared_ptr<const AnyDatum> datum, double shift,
                                   double direction, std::shared_ptr<const Unit> unit,
                                   std::shared_ptr<const Authority> authority) {
    // A unit read from a text has the linear bit along with the angular one and passes; one known
    // to be angular does not. The finite tests stop NaN as well as infinity.
    if (!datum || !unit || !(unit->kinds & kLinearUnit) || !std::isfinite(shift) || !std::isfinite(direction)) {
        return nullptr;
    }
    VertCS system;
    system.kinds = kVerticalSystem;
    system.name = CutName(name, kMaxName);
    system.authority = std::move(authority);
    // Done before Settle, so that the system it is given already has the registry's datum where
    // that is known.
    system.datum = KnownDatum(std::move(datum));
    system.unit = std::move(unit);
    system.shift = shift;
    system.direction = direction;
    auto made = Settle(std::move(system));
    // The looser search by the datum's names is for systems that have no code after Settle.
    return made->code ? made : OnKnownDatum(made);
}

// Null when the datum or the unit could not be found, so a system from here has both.
std::shared_ptr<const VertCS> FromRow(int code, std::string_view name, std::shared_ptr<const AnyDatum> datum, int unit,
                                      double direction) {
    auto system = std::make_shared<VertCS>();
    system->kinds = kVerticalSystem;
    system->code = code;
    system->name = CutName(Identifier(name), kMaxName);
    system->datum = std::move(datum);
    system->unit = Find(Of<Unit>{}, unit);
    system->shift = 0;
    system->direction = direction;
    return system->datum && system->unit ? system : nullptr;
}

// The geographic system whose heights have the code, or 0.
int GeographicOf(int code) {
    // Two ways lead back to a geographic system: through the table of three-dimensional systems,
    // or by taking kOwnHeights off. The second must agree with EllipsoidalHeightCode, so that a
    // system has one code for its heights: if 4326 has 4979 in its column, then 4979 leads to 4326
    // and 104326 gives 0.
    const Row row = Table::Of(TableFile::Geodetic3DSystems).Find(code);
    if (row.Text(k3DKind) == "geographic") return row.Integer(k3DGeographic);
    return code > kOwnHeights && EllipsoidalHeightCode(code - kOwnHeights) == code ? code - kOwnHeights : 0;
}

}  // namespace

int EllipsoidalHeightCode(int geographicCode) {
    const Row row = Table::Of(TableFile::GeographicSystems).Find(geographicCode);
    // Without this test an unknown code would get a number of its own from the last line.
    if (!row) return 0;
    const int code = row.Integer(kGeographic3D);
    // An empty column reads as 0, which selects the made-up code: 4001 without an entry would give
    // 104001.
    return code ? code : kOwnHeights + geographicCode;
}

// Vertical systems hold one of two sorts of datum, and a geodetic one means that heights count
// from its spheroid.
bool IsAboveSpheroid(const VertCS& system) { return As<Datum>(system.datum) != nullptr; }

std::shared_ptr<const VertCS> Find(Of<VertCS>, int code) {
    static const auto& shelf = *new Shelf<VertCS>(TableFile::VerticalSystems);
    // Rows of the registry go first; the heights above spheroids are tried when these give
    // nothing.
    const auto found = shelf.Get(code, [](const Row& row) {
        // Whatever is not "down" counts as up, an empty column included.
        return FromRow(row.Integer(kCode), row.Text(kName), Find(Of<VerticalDatum>{}, row.Integer(kDatumCode)),
                       row.Integer(kUnitCode), row.Text(kDirection) == "down" ? -1 : 1);
    });
    if (found) return found;
    static const auto& heights = *new Shelf<VertCS>(TableFile::GeographicSystems);
    // This shelf is asked by the geographic code, not by the one that was requested; the system
    // made from the row gets the code of the heights again.
    return heights.Get(GeographicOf(code), [](const Row& row) {
        return FromRow(EllipsoidalHeightCode(row.Integer(kCode)), row.Text(kGeographicName),
                       Find(Of<Datum>{}, row.Integer(kGeographicDatum)), kMetre, 1);
    });
}

// Three sets of names lead to codes here: the full names, shortened ones, and those of geographic
// systems for the heights above their spheroids.
const NameIndex& NamesOf(Of<VertCS>) {
    static const auto& names = *new NameIndex([] {
        NameIndex index = IndexNames(TableFile::VerticalSystems);
        // Many texts leave out what is measured, or in what unit.
        const Table& heightSystems = Table::Of(TableFile::VerticalSystems);
        for (size_t i = 0; i < heightSystems.Size(); ++i) {
            const Row row = heightSystems.At(i);
            if (row.IsDeprecated()) continue;
            const std::string_view name = row.Text(kName);
            for (const std::string_view left : {" height", " depth", " ("}) {
                // Each ending is cut off separately: "Newlyn height (ft)" adds "Newlyn" and
                // "Newlyn height". Where an ending does not occur, find gives npos and the whole
                // name is added once more.
                index.Add(NameKey(name.substr(0, name.find(left))), row.Integer(kCode));
            }
        }
        const Table& systems = Table::Of(TableFile::GeographicSystems);
        for (size_t i = 0; i < systems.Size(); ++i) {
            const int code = systems.Codes()[i];
            index.Add(NameKey(systems.At(i).Text(kGeographicName)), EllipsoidalHeightCode(code));
        }
        // Comes last, after the names from both tables are in.
        index.Finish();
        return index;
    }());
    return names;
}

bool SameBody(const VertCS& a, const VertCS& b, Compare compare) {
    // The direction is compared exactly, the shift with a tolerance.
    if (!Near(a.shift, b.shift) || a.direction != b.direction || !SameBody(ValueOf(a.unit), ValueOf(b.unit), compare)) {
        return false;
    }
    const auto datumA = As<Datum>(a.datum), datumB = As<Datum>(b.datum);
    // The negations compare whether there is a geodetic datum at all: one above a spheroid and one
    // on a vertical datum differ. If both have one, the spheroidal datums are compared in full.
    if (!datumA != !datumB || (datumA && !SameBody(*datumA, *datumB, compare))) return false;
    // Vertical datums have no numbers to compare, so their names decide, unless the caller asked
    // for numbers alone.
    return compare == Compare::Numbers || SameName(ValueOf(a.datum).name, ValueOf(b.datum).name);
}

bool Adopt(VertCS& system, const VertCS& entry) {
    system.shift = entry.shift;
    // Compares pointers, not contents: true means that the system shares the very objects of the
    // entry. The direction needs no copying, as SameBody requires it to be equal.
    return system.datum == entry.datum && system.unit == entry.unit;
}

std::shared_ptr<const VertCS> MakeVertCS(std::string_view name, std::shared_ptr<const AnyDatum> datum, double shift,
                                         double direction, std::shared_ptr<const Unit> unit) {
    return Make(name, std::move(datum), shift, direction, std::move(unit), nullptr);
}

std::shared_ptr<const VertCS> Read(Of<VertCS>, const TextNode& text) {
    // Both spellings of the keyword occur in well-known text.
    if (!text.Is("VERTCS") && !text.Is("VERT_CS")) return nullptr;
    double shift = 0, direction = 1;
    std::shared_ptr<const AnyDatum> datum;
    for (const TextNode& part : text.Parts()) {
        // The first part that can be read as a datum is kept. If there is none, the null is
        // refused by Make.
        if (!datum) datum = Read(Of<AnyDatum>{}, part);
        // An axis and a Direction parameter set the same variable, so whichever stands later in
        // the text wins.
        if (part.Is("AXIS") && part.Text(1) == "DOWN") direction = -1;
        const auto parameter = Read(Of<Parameter>{}, part);
        if (!parameter) continue;
        if (SameName(parameter->name, "Vertical_Shift")) shift = parameter->value;
        if (SameName(parameter->name, "Direction")) direction = parameter->value;
    }
    return Make(text.Text(0), datum, shift, direction, Read(Of<Unit>{}, text.Part("UNIT")), ReadAuthority(text));
}

void VertCS::Write(TextWriter& text) const {
    // An empty system may have neither datum nor unit, and both are dereferenced below.
    if (!kinds) return;
    text.Open("VERTCS", name).Part(*datum);
    text.Parameter("Vertical_Shift", shift).Parameter("Direction", direction).Part(*unit).Close(*this);
}

std::shared_ptr<const VertCS> WithUnit(const VertCS& system, std::shared_ptr<const Unit> linear) {
    if (!system.unit) return nullptr;
    // No unit given means that the present one is kept.
    if (!linear) linear = system.unit;
    // The height in metres stays the same: a shift of 3 in metres becomes about 9.84 in feet of
    // 0.3048. It has to be worked out before linear is moved away.
    const double shift = WithoutDust(system.shift * system.unit->factor / linear->factor);
    // Made anew rather than copied, because another unit can mean another code, or none.
    return MakeVertCS(system.name, system.datum, shift, system.direction, std::move(linear));
}

ParameterList ParametersOf(const VertCS& system) {
    ParameterList list;
    // For an empty system the list is returned as it was created.
    if (system.kinds) {
        list[0] = MakeParameter("Vertical_Shift", system.shift);
        list[1] = MakeParameter("Direction", system.direction);
    }
    return list;
}

}  // namespace ZEPH::projection
