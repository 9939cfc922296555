// Linear, angular and area units.

#include <cctype>
#include <vector>

#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

// Indices for the Row accessors, so the order here must be that of the table's columns, from 0.
enum Column { kCode, kName, kKind, kFactor, kDeprecated };

// A code missing from this list gives an empty abbreviation, not an error.
struct Abbreviation {
    int code;
    std::string_view text;
};
// clang-format off
constexpr Abbreviation kAbbreviations[] = {
    {1025, "mm"},   {1033, "cm"},      {110002, "dm"}, {9001, "m"},       {9036, "km"},   {110001, "in"},
    {9002, "ft"},   {9003, "ft (US)"}, {9096, "yd"},   {9093, "mi"},      {9035, "mi (US)"}, {9030, "nmi"},
    {9014, "fath"}, {9097, "ch"},      {9033, "ch (US)"}, {9098, "lk"},   {9034, "lk (US)"},
    {9101, "rad"},  {9109, "µrad"},    {9102, "°"},    {9103, "′"},       {9104, "″"},    {9105, "gr"},
};
// clang-format on

std::string_view AbbreviationOf(int code) {
    const auto found = std::ranges::find(kAbbreviations, code, &Abbreviation::code);
    return found == std::end(kAbbreviations) ? std::string_view{} : found->text;
}

// The square of a linear unit has the linear unit's code and this. The others are no squares.
constexpr int kSquare = 200000;
// These codes must stay below kSquare, and apart from the codes in the registry's table: the
// number alone tells an own unit from a square.
struct OwnAreaUnit {
    int code;
    std::string_view name, abbreviation;
    double factor;
};
// The factors are in square metres, as the squares of the linear factors are.
constexpr OwnAreaUnit kAreaUnits[] = {
    {190001, "Are", "a", 100},
    {190002, "Hectare", "ha", 10000},
    {190003, "Acre", "ac", 4046.8564224},
    {190004, "US survey acre", "ac (US)", 4046.872609874252},
};

// "metre" is shown as Meter and written so in texts.
std::string Shown(std::string_view registryName) {
    // Replaces the first "metre" and raises the first letter, so "kilometre" becomes "Kilometer".
    // An empty name stays empty.
    std::string name(registryName);
    if (const size_t metre = name.find("metre"); metre != name.npos) name.replace(metre, 5, "meter");
    // The cast to unsigned char is needed because toupper is undefined for negative values, which
    // the bytes of UTF-8 letters can be.
    if (!name.empty()) name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
    return name;
}

// Works on the part before " (" and puts the rest back unchanged: "Foot (US)" becomes "Feet (US)",
// "Inch" becomes "Inches". Without a bracket, find gives npos and min turns that into the whole
// length.
std::string Plural(const std::string& name) {
    const size_t end = std::min(name.find(" ("), name.size());
    std::string noun = name.substr(0, end);
    if (noun.ends_with("oot")) {  // Foot, US survey foot
        noun.replace(noun.size() - 3, 3, "eet");
    } else if (!noun.empty()) {
        noun += noun.ends_with("h") ? "es" : "s";
    }
    return noun + name.substr(end);
}

// An unknown code finds an empty row and so gives an empty name.
std::string ShownNameOf(int unitCode) { return Shown(Table::Of(TableFile::Units).Find(unitCode).Text(kName)); }

std::string SquareName(int unitCode) { return "Square " + ShownNameOf(unitCode); }

// Both kinds of unit are a name and a positive factor.
template <class T>
std::shared_ptr<const T> Make(std::string_view name, double factor, uint32_t kinds,
                              std::shared_ptr<const Authority> authority = nullptr) {
    constexpr double kMost = 1e30;  // beyond it, conversions and squares would overflow
    // Written as a negation so that NaN, which fails both comparisons, is refused together with
    // zero, negative and infinite factors.
    if (!(factor >= 1 / kMost && factor <= kMost)) return nullptr;
    T unit;
    unit.kinds = kinds;
    unit.name = CutName(name, kMaxName);
    unit.authority = std::move(authority);
    unit.factor = factor;
    return Settle(std::move(unit));
}

template <class T>
std::shared_ptr<const T> ReadUnit(const TextNode& text, uint32_t kinds) {
    // The keyword is the same for both kinds of unit, so the caller has to say by the kinds which
    // one it expects here.
    return text.Is("UNIT") ? Make<T>(text.Text(0), text.Number(1), kinds, ReadAuthority(text)) : nullptr;
}

}  // namespace

std::shared_ptr<const Unit> Find(Of<Unit>, int code) {
    // Allocated once and not freed, so that it can still be used while other static objects are
    // destroyed at exit.
    static const auto& shelf = *new Shelf<Unit>(TableFile::Units);
    return shelf.Get(code, [](const Row& row) -> std::shared_ptr<const Unit> {
        auto unit = std::make_shared<Unit>();
        if (row.Text(kKind) == "linear") unit->kinds = kLinearUnit;
        if (row.Text(kKind) == "angular") unit->kinds = kAngularUnit;
        unit->factor = row.Number(kFactor);
        // A missing factor is NaN and fails the comparison too, so it also ends here.
        if (!unit->kinds || !(unit->factor > 0)) return nullptr;  // a scale, or a way of writing degrees
        unit->code = row.Integer(kCode);
        unit->name = Identifier(Shown(row.Text(kName)));
        return unit;
    });
}

// Own units come from the array, squares from the row of their side. For example, 209036 is no own
// code, so 9036, the kilometre, is looked up and its factor of 1000 gives 1000000.
std::shared_ptr<const AreaUnit> Find(Of<AreaUnit>, int code) {
    static const auto& own = *new std::array<Lazy<std::shared_ptr<const AreaUnit>>, std::size(kAreaUnits)>;
    static const auto& squares = *new Shelf<AreaUnit>(TableFile::Units);
    const auto make = [&](const std::string& name, double factor) {
        auto unit = std::make_shared<AreaUnit>();
        unit->kinds = kAreaUnit;
        unit->code = code;
        unit->name = Identifier(name);
        unit->factor = factor;
        return unit;
    };
    const auto row = std::ranges::find(kAreaUnits, code, &OwnAreaUnit::code);
    if (row != std::end(kAreaUnits)) {
        // The position in kAreaUnits is also the slot in own, which has as many slots as the array
        // has rows.
        return own[row - kAreaUnits].Get([&] { return make(std::string(row->name), row->factor); });
    }
    // Keeps zero and negative codes from reaching the shelf below.
    if (code <= kSquare) return nullptr;
    return squares.Get(code - kSquare, [&](const Row& side) -> std::shared_ptr<const AreaUnit> {
        // Angular units share the table, and a square of one has no meaning here.
        if (side.Text(kKind) != "linear") return nullptr;
        return make(SquareName(code - kSquare), side.Number(kFactor) * side.Number(kFactor));
    });
}

const NameIndex& NamesOf(Of<Unit>) {
    static const auto& names = *new NameIndex([] {
        NameIndex index = IndexNames(TableFile::Units);
        // Must come before Finish, like the other additions.
        index.Add(NameKey("Foot_US"), 9003);  // its usual name in texts
        index.Finish();
        return index;
    }());
    return names;
}

const NameIndex& NamesOf(Of<AreaUnit>) {
    static const auto& names = *new NameIndex([] {
        NameIndex index;
        for (const OwnAreaUnit& unit : kAreaUnits) index.Add(NameKey(unit.name), unit.code);
        // Squares are not in a table, so their names are composed from those of the linear units:
        // "Square Meter" leads to 209001.
        for (int code : Codes(kLinearUnit)) index.Add(NameKey(SquareName(code)), kSquare + code);
        index.Finish();
        return index;
    }());
    return names;
}

// The kinds need to share just one bit, since a unit made from a name and a factor has both.
// Entries of the registry have one, which keeps metre and radian apart although the factor of both
// is 1.
bool SameBody(const Unit& a, const Unit& b, Compare) { return NearFactor(a.factor, b.factor) && (a.kinds & b.kinds); }
bool SameBody(const AreaUnit& a, const AreaUnit& b, Compare) { return NearFactor(a.factor, b.factor); }

bool IsRounded(const Unit& unit, const Unit& entry) {
    return unit.kinds & entry.kinds && IsRounded(unit.factor, entry.factor);
}

// Taking over the kinds narrows a unit that could be linear or angular to the one that the entry
// is.
bool Adopt(Unit& unit, const Unit& entry) {
    unit.factor = entry.factor;
    unit.kinds = entry.kinds;
    return true;
}

bool Adopt(AreaUnit& unit, const AreaUnit& entry) {
    unit.factor = entry.factor;
    return true;
}

std::shared_ptr<const Unit> MakeUnit(std::string_view name, double factor) {
    // A name and a factor do not tell a length from an angle, so both bits are set until an entry
    // is adopted.
    return Make<Unit>(name, factor, kLinearUnit | kAngularUnit);
}
std::shared_ptr<const AreaUnit> MakeAreaUnit(std::string_view name, double factor) {
    return Make<AreaUnit>(name, factor, kAreaUnit);
}
std::shared_ptr<const Unit> Read(Of<Unit>, const TextNode& text) {
    return ReadUnit<Unit>(text, kLinearUnit | kAngularUnit);
}
std::shared_ptr<const AreaUnit> Read(Of<AreaUnit>, const TextNode& text) { return ReadUnit<AreaUnit>(text, kAreaUnit); }

void Unit::Write(TextWriter& text) const {
    if (kinds) text.Open("UNIT", name).Number(factor).Close(*this);
}
void AreaUnit::Write(TextWriter& text) const {
    if (kinds) text.Open("UNIT", name).Number(factor).Close(*this);
}

UnitTexts TextsOf(const Unit& unit) {
    // Without a code there is no row to look in, so the unit's own name serves as singular and
    // plural, and the abbreviation is empty.
    if (!unit.code) return {{}, unit.name, unit.name};
    const std::string name = ShownNameOf(unit.code);
    return {std::string(AbbreviationOf(unit.code)), name, Plural(name)};
}

UnitTexts TextsOf(const AreaUnit& unit) {
    if (!unit.code) return {{}, unit.name, unit.name};
    const auto own = std::ranges::find(kAreaUnits, unit.code, &OwnAreaUnit::code);
    // Has to come before the subtraction below, which would make -9999 of the code 190001.
    if (own != std::end(kAreaUnits)) {
        return {std::string(own->abbreviation), std::string(own->name), Plural(std::string(own->name))};
    }
    std::string side(AbbreviationOf(unit.code - kSquare));
    // The sign goes before a qualifier: "ft (US)" becomes "ft² (US)", and "m", which has no space,
    // becomes "m²".
    if (!side.empty()) side.insert(std::min(side.find(' '), side.size()), "²");
    const std::string name = SquareName(unit.code - kSquare);
    return {side, name, Plural(name)};
}

std::shared_ptr<const AreaUnit> SquareOf(const Unit& linear) {
    // An angular unit passes this test but gets null from Find, which squares linear units alone.
    return linear.code ? Find(Of<AreaUnit>{}, kSquare + linear.code) : nullptr;
}

std::shared_ptr<const Unit> SideOf(const AreaUnit& unit) {
    // Own area units such as the hectare have codes below kSquare and therefore no side.
    return unit.code > kSquare ? Find(Of<Unit>{}, unit.code - kSquare) : nullptr;
}

}  // namespace ZEPH::projection
