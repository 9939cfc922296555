// Spheroids, datums of both kinds and prime meridians.

#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

// Columns 0 and 1 are the code and the name in all of these tables, where Named reads them; the
// second enumerator of a pair is column 3.
enum SpheroidColumn { kSemiMajor = 2, kInverseFlattening };
enum DatumColumn { kSpheroidCode = 2, kPrimeMeridianCode };
enum MeridianColumn { kLongitude = 2 };

// For a row of the registry: the code is taken over, and the authority stays unset because
// AuthorityOf can derive it from the code.
template <class T>
std::shared_ptr<T> Named(Kind kind, const Row& row) {
    auto definition = std::make_shared<T>();
    definition->kinds = kind;
    definition->code = row.Integer(0);
    definition->name = CutName(Identifier(row.Text(1)), kMaxName);
    return definition;
}

// For a definition from a caller or a text. No code is set here; the result goes through Settle,
// which takes it over by value.
template <class T>
T Named(Kind kind, std::string_view name, std::shared_ptr<const Authority> authority) {
    T definition;
    definition.kinds = kind;
    definition.name = CutName(name, kMaxName);
    definition.authority = std::move(authority);
    return definition;
}

std::shared_ptr<const Spheroid> Make(std::string_view name, double semiMajor, double flattening,
                                     std::shared_ptr<const Authority> authority) {
    // The conditions are negated so that NaN fails them as well. A text without the number
    // delivers NaN, and so ends here with null.
    if (!(semiMajor > 0) || !std::isfinite(semiMajor) || !(flattening < 1 && flattening > -1)) return nullptr;
    auto spheroid = Named<Spheroid>(kSpheroid, name, std::move(authority));
    spheroid.semiMajor = semiMajor;
    // A flattening of 0, or one as small as 1e-310 whose inverse overflows, makes a sphere, since
    // Write could not state an infinite inverse.
    spheroid.flattening = std::isfinite(1 / flattening) ? flattening : 0;  // texts give the inverse
    return Settle(std::move(spheroid));
}

std::shared_ptr<const Datum> Make(std::string_view name, std::shared_ptr<const Spheroid> spheroid,
                                  std::shared_ptr<const Authority> authority) {
    // A spheroid that could not be read arrives as null and makes the whole datum fail.
    if (!spheroid) return nullptr;
    auto datum = Named<Datum>(kDatum, name, std::move(authority));
    datum.spheroid = std::move(spheroid);
    return Settle(std::move(datum));
}

std::shared_ptr<const PrimeMeridian> Make(std::string_view name, double longitude,
                                          std::shared_ptr<const Authority> authority) {
    // Written this way round so that NaN is refused together with longitudes of more than a full
    // turn.
    if (!(std::abs(longitude) <= 360)) return nullptr;
    auto meridian = Named<PrimeMeridian>(kPrimeMeridian, name, std::move(authority));
    meridian.longitude = longitude;
    return Settle(std::move(meridian));
}

}  // namespace

std::shared_ptr<const Spheroid> Find(Of<Spheroid>, int code) {
    static const auto& shelf = *new Shelf<Spheroid>(TableFile::Spheroids);
    return shelf.Get(code, [](const Row& row) {
        auto spheroid = Named<Spheroid>(kSpheroid, row);
        const double inverse = row.Number(kInverseFlattening);
        spheroid->semiMajor = row.Number(kSemiMajor);
        // The table has 0 as the inverse flattening of a sphere, which must not be divided by.
        spheroid->flattening = inverse == 0 ? 0 : 1 / inverse;
        return spheroid;
    });
}

std::shared_ptr<const Datum> Find(Of<Datum>, int code) {
    static const auto& shelf = *new Shelf<Datum>(TableFile::Datums);
    return shelf.Get(code, [](const Row& row) {
        auto datum = Named<Datum>(kDatum, row);
        datum->spheroid = Find(Of<Spheroid>{}, row.Integer(kSpheroidCode));
        return datum;
    });
}

std::shared_ptr<const VerticalDatum> Find(Of<VerticalDatum>, int code) {
    static const auto& shelf = *new Shelf<VerticalDatum>(TableFile::VerticalDatums);
    return shelf.Get(code, [](const Row& row) { return Named<VerticalDatum>(kVerticalDatum, row); });
}

// Datums are tried first, so a code that stood in both tables would mean the Datum.
std::shared_ptr<const AnyDatum> Find(Of<AnyDatum>, int code) {
    if (auto datum = Find(Of<Datum>{}, code)) return datum;
    return Find(Of<VerticalDatum>{}, code);
}

std::shared_ptr<const PrimeMeridian> Find(Of<PrimeMeridian>, int code) {
    static const auto& shelf = *new Shelf<PrimeMeridian>(TableFile::PrimeMeridians);
    return shelf.Get(code, [](const Row& row) {
        auto meridian = Named<PrimeMeridian>(kPrimeMeridian, row);
        meridian->longitude = row.Number(kLongitude);
        return meridian;
    });
}

const NameIndex& NamesOf(Of<Spheroid>) {
    static const auto& names = *new NameIndex(IndexNames(TableFile::Spheroids));
    return names;
}
const NameIndex& NamesOf(Of<Datum>) {
    static const auto& names = *new NameIndex([] {
        NameIndex index = IndexNames(TableFile::Datums);
        // The tables have the abbreviations of companies instead of their names. Texts have the full ones, of which these are
        // the NameKeys.
        index.Add(0x9AD61B80D3E5E53F, 6246);
        // Additional keys go in before Finish, as they do in IndexNames.
        index.Add(0xA46027425257882B, 1081);
        index.Finish();
        return index;
    }());
    return names;
}
const NameIndex& NamesOf(Of<VerticalDatum>) {
    static const auto& names = *new NameIndex(IndexNames(TableFile::VerticalDatums));
    return names;
}
const NameIndex& NamesOf(Of<PrimeMeridian>) {
    static const auto& names = *new NameIndex(IndexNames(TableFile::PrimeMeridians));
    return names;
}

bool SameBody(const Spheroid& a, const Spheroid& b, Compare) {
    // A flattening that differs by 1e-12 moves the pole by some micrometres.
    return NearFactor(a.semiMajor, b.semiMajor) && std::abs(a.flattening - b.flattening) <= 1e-12;
}
// Flattenings are compared as inverses because texts round the inverse. For two spheres both
// inverses are infinite, which the comparison of numbers accepts as equal; a sphere against a
// flattened entry fails.
bool IsRounded(const Spheroid& spheroid, const Spheroid& entry) {
    return IsRounded(spheroid.semiMajor, entry.semiMajor) && IsRounded(1 / spheroid.flattening, 1 / entry.flattening);
}
bool IsRounded(const PrimeMeridian& meridian, const PrimeMeridian& entry) {
    // A millionth of a degree is about 11 cm at the equator. A longitude of 2.337229 passes for
    // 2.33722917, from which it differs by 1.7e-7.
    return std::abs(meridian.longitude - entry.longitude) <= 1e-6;
}
// Only the spheroids are compared here. Datums that share one are told apart by their names, which
// Equal checks in addition.
bool SameBody(const Datum& a, const Datum& b, Compare compare) {
    return SameBody(ValueOf(a.spheroid), ValueOf(b.spheroid), compare);
}
// There are no numbers to compare. Under Compare::All the bodies count as the same and the name
// decides; a comparison by anything less has nothing to go by and fails.
bool SameBody(const VerticalDatum&, const VerticalDatum&, Compare compare) { return compare == Compare::All; }
bool SameBody(const PrimeMeridian& a, const PrimeMeridian& b, Compare) { return Near(a.longitude, b.longitude); }

// Replaces rounded numbers with the exact ones of the entry. The result says whether the
// definition now agrees with the entry.
bool Adopt(Spheroid& spheroid, const Spheroid& entry) {
    spheroid.semiMajor = entry.semiMajor;
    spheroid.flattening = entry.flattening;
    return true;
}
// Compares pointers, not values: the spheroid must already be the object that the entry uses.
// Nothing is copied, so a datum with another spheroid is refused.
bool Adopt(Datum& datum, const Datum& entry) { return datum.spheroid == entry.spheroid; }
bool Adopt(VerticalDatum&, const VerticalDatum&) { return true; }
bool Adopt(PrimeMeridian& meridian, const PrimeMeridian& entry) {
    meridian.longitude = entry.longitude;
    return true;
}

std::shared_ptr<const Spheroid> MakeSpheroid(std::string_view name, double semiMajor, double flattening) {
    return Make(name, semiMajor, flattening, nullptr);
}
std::shared_ptr<const Datum> MakeDatum(std::string_view name, std::shared_ptr<const Spheroid> spheroid) {
    return Make(name, std::move(spheroid), nullptr);
}
std::shared_ptr<const VerticalDatum> MakeVerticalDatum(std::string_view name) {
    return Settle(Named<VerticalDatum>(kVerticalDatum, name, nullptr));
}
std::shared_ptr<const PrimeMeridian> MakePrimeMeridian(std::string_view name, double longitude) {
    return Make(name, longitude, nullptr);
}

std::shared_ptr<const Spheroid> Read(Of<Spheroid>, const TextNode& text) {
    if (!text.Is("SPHEROID") && !text.Is("ELLIPSOID")) return nullptr;
    // An inverse of 0 stands for a sphere. A missing one is NaN, which passes through the division
    // and is refused by Make.
    const double inverse = text.Number(2);
    return Make(text.Text(0), text.Number(1), inverse == 0 ? 0 : 1 / inverse, ReadAuthority(text));
}
std::shared_ptr<const Datum> Read(Of<Datum>, const TextNode& text) {
    if (!text.Is("DATUM")) return nullptr;
    // Without a SPHEROID part an absent node is read, which has no keyword and gives null, so the
    // datum is refused too.
    return Make(text.Text(0), Read(Of<Spheroid>{}, text.Part("SPHEROID")), ReadAuthority(text));
}
std::shared_ptr<const VerticalDatum> Read(Of<VerticalDatum>, const TextNode& text) {
    if (!text.Is("VDATUM") && !text.Is("VERT_DATUM")) return nullptr;
    return Settle(Named<VerticalDatum>(kVerticalDatum, text.Text(0), ReadAuthority(text)));
}
// Each reader checks its own keywords and gives null for others, so trying one after the other is
// enough to tell the two kinds apart.
std::shared_ptr<const AnyDatum> Read(Of<AnyDatum>, const TextNode& text) {
    if (auto datum = Read(Of<Datum>{}, text)) return datum;
    return Read(Of<VerticalDatum>{}, text);
}
std::shared_ptr<const PrimeMeridian> Read(Of<PrimeMeridian>, const TextNode& text) {
    if (!text.Is("PRIMEM")) return nullptr;
    return Make(text.Text(0), text.Number(1), ReadAuthority(text));
}

void Spheroid::Write(TextWriter& text) const {
    // An empty definition writes nothing, and its text is then empty.
    if (!kinds) return;
    // Reading turned the inverse into a flattening and this turns it back. Two divisions can leave
    // an error in the last digits, which would otherwise show up in the text.
    const double inverse = flattening == 0 ? 0 : WithoutDust(1 / flattening);
    text.Open("SPHEROID", name).Number(semiMajor).Number(inverse).Close(*this);
}
void Datum::Write(TextWriter& text) const {
    // The spheroid is followed without a test, so a datum that has its kind set must have one.
    // Make keeps to this by refusing null.
    if (kinds) text.Open("DATUM", name).Part(*spheroid).Close(*this);
}
void VerticalDatum::Write(TextWriter& text) const {
    if (kinds) text.Open("VDATUM", name).Close(*this);
}
void PrimeMeridian::Write(TextWriter& text) const {
    if (kinds) text.Open("PRIMEM", name).Number(longitude).Close(*this);
}

}  // namespace ZEPH::projection
