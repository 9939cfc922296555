// Geographic coordinate systems.

#include "platform/projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

enum Column { kCode, kName, kDatumCode, kUnitCode, kAxes };
// Columns of the datum table, not of the systems' own.
enum DatumColumn { kDatumName = 1, kDatumMeridian = 3 };

// Shared by systems read from text and those built from parts. Parts that failed to read arrive
// here as null and make the whole null, so callers needn't check them; a unit that isn't angular,
// such as the metre, is refused as well.
std::shared_ptr<const GeogCS> Make(std::string_view name, std::shared_ptr<const Datum> datum,
                                   std::shared_ptr<const PrimeMeridian> meridian, std::shared_ptr<const Unit> unit,
                                   std::shared_ptr<const Authority> authority) {
    if (!datum || !meridian || !unit || !(unit->kinds & kAngularUnit)) return nullptr;
    GeogCS system;
    system.kinds = kGeographicSystem;
    system.name = CutName(name, kMaxName);
    system.authority = std::move(authority);
    system.datum = std::move(datum);
    system.primeMeridian = std::move(meridian);
    system.unit = std::move(unit);
    return Settle(std::move(system));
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
        // A system's row holds no meridian: it comes from the row of its datum.
        system->primeMeridian =
            Find(Of<PrimeMeridian>{}, Table::Of(TableFile::Datums).Find(datum).Integer(kDatumMeridian));
        system->unit = Find(Of<Unit>{}, row.Integer(kUnitCode));
        // Comes before the question of a successor, so a deprecated row with a missing part gives
        // null.
        if (!system->datum || !system->primeMeridian || !system->unit) return std::shared_ptr<const GeogCS>();
        return row.IsDeprecated() ? OrSuccessor<GeogCS>(system) : system;
    });
}

// Many texts name a geographic system after its datum.
const NameIndex& NamesOf(Of<GeogCS>) {
    static const auto& names = *new NameIndex([] {
        NameIndex index = IndexNames(TableFile::GeographicSystems);
        const Table& systems = Table::Of(TableFile::GeographicSystems);
        const Table& datums = Table::Of(TableFile::Datums);
        for (size_t i = 0; i < systems.Size(); ++i) {
            const Row row = systems.At(i);
            // Without this, the name of a datum would lead to the copies and to deprecated systems
            // too.
            if (row.IsDeprecated() || row.Text(kAxes) != "NE") continue;  // the others are copies for drawing
            index.Add(NameKey(datums.Find(row.Integer(kDatumCode)).Text(kDatumName)), row.Integer(kCode));
        }
        index.Finish();
        return index;
    }());
    return names;
}

// Numbers decide first, and for Compare::Numbers they alone. Otherwise the names must agree as
// well, unless both share one datum object.
bool SameBody(const GeogCS& a, const GeogCS& b, Compare compare) {
    const Datum &datumA = ValueOf(a.datum), &datumB = ValueOf(b.datum);
    if (!SameBody(datumA, datumB, compare) || !SameBody(ValueOf(a.unit), ValueOf(b.unit), compare) ||
        !SameBody(ValueOf(a.primeMeridian), ValueOf(b.primeMeridian), compare)) {
        return false;
    }
    if (compare == Compare::Numbers || a.datum == b.datum) return true;
    // And many name the datum after the system.
    return SameName(datumA.name, datumB.name) || SameName(datumA.name, b.name) || SameName(a.name, datumB.name);
}

// Compares pointers, not contents: a datum with equal numbers in another object doesn't match. The
// system itself is left as it is.
bool Adopt(GeogCS& system, const GeogCS& entry) {
    return system.datum == entry.datum && system.primeMeridian == entry.primeMeridian && system.unit == entry.unit;
}

std::shared_ptr<const GeogCS> MakeGeogCS(std::string_view name, std::shared_ptr<const Datum> datum,
                                         std::shared_ptr<const PrimeMeridian> meridian,
                                         std::shared_ptr<const Unit> unit) {
    return Make(name, std::move(datum), std::move(meridian), std::move(unit), nullptr);
}

// A missing authority is no obstacle, unlike a missing datum, meridian or unit.
std::shared_ptr<const GeogCS> Read(Of<GeogCS>, const TextNode& text) {
    if (!text.Is("GEOGCS")) return nullptr;
    return Make(text.Text(0), Read(Of<Datum>{}, text.Part("DATUM")), Read(Of<PrimeMeridian>{}, text.Part("PRIMEM")),
                Read(Of<Unit>{}, text.Part("UNIT")), ReadAuthority(text));
}

void GeogCS::Write(TextWriter& text) const {
    // Make and Find set kinds only on systems they return with all three parts present, which is
    // what allows the pointers to be followed here; a system without kinds writes nothing.
    if (kinds) text.Open("GEOGCS", name).Part(*datum).Part(*primeMeridian).Part(*unit).Close(*this);
}

// A null unit keeps the present one. The authority isn't passed on, since its code stands for the
// system with its former unit; a unit that isn't angular gives null.
std::shared_ptr<const GeogCS> WithUnit(const GeogCS& system, std::shared_ptr<const Unit> angular) {
    return MakeGeogCS(system.name, system.datum, system.primeMeridian, angular ? std::move(angular) : system.unit);
}

}  // namespace ZEPH::projection
