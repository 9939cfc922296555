// The operations that all kinds of definitions share.

#include "projection/definitions/Definitions.h"

#include <charconv>

#include "projection/definitions/Registry.h"
#include "projection/datum/TransformationCatalogue.h"

namespace ZEPH::projection {

namespace {

// Name and version are cut to the length that names of definitions have as well.
std::shared_ptr<const Authority> MakeAuthority(std::string_view name, int code, std::string_view version) {
    return std::make_shared<const Authority>(
        Authority{std::string(CutName(name, kMaxName)), code, std::string(CutName(version, kMaxName))});
}

}  // namespace

// The empty tag Of<T> selects the overload of Find that belongs to the type; those overloads are
// spread over the files of the single kinds.
template <class T>
std::shared_ptr<const T> ByCode(int code) {
    return Find(Of<T>{}, code);
}

template <class T>
std::shared_ptr<const T> FromText(std::string_view text) {
    const TextTree tree(text);
    const std::vector<TextNode> parts = tree.Root().Parts();
    // Exactly one item must stand at the top level. A malformed text leaves the root without parts
    // and so gives null here as well.
    return parts.size() == 1 ? Read(Of<T>{}, parts[0]) : nullptr;
}

// Works on a copy, since definitions are shared as const, and settles that copy anew. An empty
// definition gives null.
template <class T>
std::shared_ptr<const T> WithAuthority(const T& definition, const Authority& authority) {
    if (!definition.kinds) return nullptr;
    T copy = definition;
    copy.authority = MakeAuthority(authority.name, authority.code, authority.version);
    return Settle(std::move(copy));
}

#define ZEPH_DEFINITION(T)                            \
    template std::shared_ptr<const T> ByCode<T>(int); \
    template std::shared_ptr<const T> FromText<T>(std::string_view);
// The templates have their bodies in this source file, so each type needs its instantiation here
// or callers elsewhere will not link. AnyDatum and CoordSys go without WithAuthority: they are
// bases of the concrete kinds, and a copy through the base would lose the rest.
#define ZEPH_NAMED_DEFINITION(T) \
    ZEPH_DEFINITION(T)           \
    template std::shared_ptr<const T> WithAuthority<T>(const T&, const Authority&);

ZEPH_NAMED_DEFINITION(Unit)
ZEPH_NAMED_DEFINITION(AreaUnit)
ZEPH_NAMED_DEFINITION(Spheroid)
ZEPH_NAMED_DEFINITION(Datum)
ZEPH_NAMED_DEFINITION(VerticalDatum)
ZEPH_NAMED_DEFINITION(PrimeMeridian)
ZEPH_NAMED_DEFINITION(Parameter)
ZEPH_NAMED_DEFINITION(Projection)
ZEPH_NAMED_DEFINITION(GeogCS)
ZEPH_NAMED_DEFINITION(ProjCS)
ZEPH_NAMED_DEFINITION(VertCS)
ZEPH_NAMED_DEFINITION(GeogTran)
ZEPH_NAMED_DEFINITION(VertTran)
ZEPH_DEFINITION(AnyDatum)
ZEPH_DEFINITION(CoordSys)

std::shared_ptr<const CoordSys> Find(Of<CoordSys>, int code) {
    // Geographic systems are tried first, so a code known to both lookups would mean the
    // geographic one.
    if (auto geographic = Find(Of<GeogCS>{}, code)) return geographic;
    return Find(Of<ProjCS>{}, code);
}

std::shared_ptr<const CoordSys> Read(Of<CoordSys>, const TextNode& text) {
    if (text.Is("GEOGCS")) return Read(Of<GeogCS>{}, text);
    return Read(Of<ProjCS>{}, text);
}

// An authority that was set wins over the one that follows from the code. With neither, the result
// is an empty Authority, which TextWriter::Close takes as nothing to write. The version is filled
// in only for codes of the registry named by kRegistryName.
Authority AuthorityOf(const Definition& definition) {
    if (definition.authority) return *definition.authority;
    if (!definition.code) return {};
    const std::string_view registry = RegistryOf(definition.code);
    return {std::string(registry), definition.code, registry == kRegistryName ? std::string(kRegistryVersion) : ""};
}

// An authority without a version matches any version; one with a version must match exactly.
bool Names(const Authority& authority, const Definition& definition) {
    const Authority own = AuthorityOf(definition);
    return authority.name == own.name && authority.code == own.code &&
           (authority.version.empty() || authority.version == own.version);
}

std::shared_ptr<const Authority> ReadAuthority(const TextNode& text) {
    const TextNode part = text.Part("AUTHORITY");
    // Null means that the text names no authority, which differs from one whose code could not be
    // read: that keeps the code 0.
    if (!part) return nullptr;
    const std::string digits = part.Text(1);
    int code = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), code);
    return MakeAuthority(part.Text(0), code, part.Text(2));
}

std::string ToText(const Definition& definition, TextForm form) {
    TextWriter writer(form);
    definition.Write(writer);
    return writer.Take();
}

// Accepts one system alone, two next to each other in either order, or both within COMPD_CS. The
// name of the compound is a value and not a part, so the loop does not meet it. A part that fills
// neither place makes the whole text fail, and so does a text without any system.
std::optional<SystemPair> PairFromText(std::string_view text) {
    const TextTree tree(text);
    std::vector<TextNode> parts = tree.Root().Parts();
    if (parts.size() == 1 && parts[0].Is("COMPD_CS")) parts = parts[0].Parts();
    SystemPair pair;
    for (const TextNode& part : parts) {
        if (part.Is("AUTHORITY")) continue;
        if (auto horizontal = Read(Of<CoordSys>{}, part); horizontal && !pair.horizontal) {
            pair.horizontal = std::move(horizontal);
        } else if (auto vertical = Read(Of<VertCS>{}, part); vertical && !pair.vertical) {
            pair.vertical = std::move(vertical);
        } else {
            return std::nullopt;
        }
    }
    return pair.horizontal || pair.vertical ? std::optional(pair) : std::nullopt;
}

std::string ToText(const SystemPair& pair, TextForm form) {
    const std::string horizontal = pair.horizontal ? ToText(*pair.horizontal, form) : std::string();
    const std::string vertical = pair.vertical ? ToText(*pair.vertical, form) : std::string();
    // A system that is present but gave no text, for example because it was too long, must not
    // vanish silently: the result is then empty instead of half a pair.
    const bool complete = horizontal.empty() == !pair.horizontal && vertical.empty() == !pair.vertical;
    const std::string text = horizontal + (horizontal.empty() || vertical.empty() ? "" : ",") + vertical;
    return complete && text.size() <= kMaxText ? text : std::string();
}

bool Equal(const Definition& a, const Definition& b) {
    // Only kinds that both have in common count, so definitions of different kinds are unequal
    // without a look at their contents.
    const uint32_t kind = a.kinds & b.kinds;
    if (&a == &b || !kind) return kind != 0;  // nothing equals an empty definition
    // Definitions that the registry knows are recognised when they are made.
    if (kind != kParameter && (a.code || b.code)) {
        // The registry has some maps twice: with the axes in another order, which changes nothing here, for another area of
        // use, or withdrawn for the name alone.
        return a.code == b.code ||
               (kind == kProjectedSystem && a.code && b.code &&
                SameBody(static_cast<const ProjCS&>(a), static_cast<const ProjCS&>(b), Compare::All));
    }

    // The casts rely on the kind, which must match the real type of both definitions. Names are
    // compared in addition to the numbers.
    const auto equalAs = [&]<class T>(Of<T>) {
        return SameBody(static_cast<const T&>(a), static_cast<const T&>(b), Compare::All) && SameName(a.name, b.name);
    };
    // Linear and angular units are one type with two kinds, hence a mask in front of the switch.
    if (kind & (kLinearUnit | kAngularUnit)) return equalAs(Of<Unit>{});
    switch (kind) {
        case kGeographicSystem: return equalAs(Of<GeogCS>{});
        case kProjectedSystem: return equalAs(Of<ProjCS>{});
        case kVerticalSystem: return equalAs(Of<VertCS>{});
        case kGeographicTransformation: return equalAs(Of<GeogTran>{});
        case kVerticalTransformation: return equalAs(Of<VertTran>{});
        case kSpheroid: return equalAs(Of<Spheroid>{});
        case kDatum: return equalAs(Of<Datum>{});
        case kVerticalDatum: return equalAs(Of<VerticalDatum>{});
        case kPrimeMeridian: return equalAs(Of<PrimeMeridian>{});
        case kAreaUnit: return equalAs(Of<AreaUnit>{});
        case kParameter: return equalAs(Of<Parameter>{});
        default: return false;
    }
}

// The names of the map and its geographic system do not matter, but the datums go through Equal,
// where names or codes still count.
bool EqualWithoutNames(const ProjCS& a, const ProjCS& b) {
    if (&a == &b) return true;
    const Datum &datumA = ValueOf(ValueOf(a.geographic).datum), &datumB = ValueOf(ValueOf(b.geographic).datum);
    return SameBody(a, b, Compare::Numbers) && Equal(datumA, datumB);
}

// Tells whether a value is the entry written with fewer decimals. For 298.257224 against
// 298.257223563 there are 3 digits before the point, so it starts at 6 decimals; the difference of
// 4.37e-7 is 0.437 units of the last place, and the value passes. 298.2572 is 23.6 such units away
// and fails, as more decimals only make that number larger.
bool IsRounded(double value, double entry) {
    constexpr int kLeastDecimals = 6, kLeastDigits = 9, kMostDecimals = 12;
    if (value == entry || !std::isfinite(entry)) return value == entry;
    const int digitsBefore = entry == 0 ? 0 : static_cast<int>(std::floor(std::log10(std::abs(entry)))) + 1;
    // Large numbers start with fewer decimals: 6378137 has 7 digits before the point and starts at
    // 9 - 7 = 2.
    for (int decimals = std::min(kLeastDecimals, kLeastDigits - digitsBefore); decimals <= kMostDecimals; ++decimals) {
        const double scale = std::pow(10, decimals);
        // The value must itself have no more than this many decimals; otherwise it was not rounded
        // there and the next count is tried.
        const bool isWritten = NearFactor(std::round(value * scale) / scale, value);
        if (isWritten && std::abs(value - entry) * scale <= 0.5 + 1e-6) return true;
    }
    return false;
}

// Rounds to 15 significant digits and keeps the result only if it moves the value by about two
// steps of a double at most. A value one step of 5.7e-14 above 298.257223563 is off by 1.9e-16 of
// itself and is cleaned. For 1/3 the 15 digits are off by 1e-15 of it, so it stays as it is.
double WithoutDust(double value) {
    char buffer[32];
    const auto end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::scientific, 14).ptr;
    double rounded = value;
    std::from_chars(buffer, end, rounded);
    return std::abs(rounded - value) <= 4.5e-16 * std::abs(value) ? rounded : value;
}

// Withdrawn rows are indexed too, unlike in the lists of codes in use, so their names can still be
// looked up. Finish comes after the last Add.
NameIndex IndexNames(TableFile file) {
    const Table& table = Table::Of(file);
    NameIndex index;
    for (size_t i = 0; i < table.Size(); ++i) index.Add(NameKey(table.At(i).Text(1)), table.Codes()[i]);
    index.Finish();
    return index;
}

}  // namespace ZEPH::projection
