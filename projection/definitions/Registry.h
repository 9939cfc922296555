// How definitions and the registry's rows meet: rows become shared objects, once each, and a definition
// that equals one takes its code. Every kind of definition offers the functions below; the general
// operations of Definitions.h stand on them.

#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "projection/definitions/DefinitionText.h"
#include "projection/definitions/Definitions.h"
#include "projection/definitions/Names.h"
#include "projection/definitions/Tables.h"

namespace ZEPH::projection {

inline constexpr std::string_view kRegistryName = "EPSG";
inline constexpr std::string_view kRegistryVersion = "10.076";
inline constexpr std::string_view kOwnName = "ZEPH";
constexpr std::string_view RegistryOf(int code) { return code > 32767 ? kOwnName : kRegistryName; }

// Names the kind to the functions that have no definition to tell it by.
template <class T>
struct Of {};

std::shared_ptr<const Unit> Find(Of<Unit>, int code);
std::shared_ptr<const AreaUnit> Find(Of<AreaUnit>, int code);
std::shared_ptr<const Spheroid> Find(Of<Spheroid>, int code);
std::shared_ptr<const AnyDatum> Find(Of<AnyDatum>, int code);
std::shared_ptr<const Datum> Find(Of<Datum>, int code);
std::shared_ptr<const VerticalDatum> Find(Of<VerticalDatum>, int code);
std::shared_ptr<const PrimeMeridian> Find(Of<PrimeMeridian>, int code);
std::shared_ptr<const Parameter> Find(Of<Parameter>, int code);
std::shared_ptr<const Projection> Find(Of<Projection>, int code);
std::shared_ptr<const CoordSys> Find(Of<CoordSys>, int code);
std::shared_ptr<const GeogCS> Find(Of<GeogCS>, int code);
std::shared_ptr<const ProjCS> Find(Of<ProjCS>, int code);
std::shared_ptr<const VertCS> Find(Of<VertCS>, int code);

// The registry's system with the datum, the meridian and the unit of one that bears another name; null when there is none.
std::shared_ptr<const GeogCS> SystemOn(const GeogCS&);
std::shared_ptr<const GeogCS> SystemOn(const Datum&);  // in whatever unit and from whatever meridian
// What the name of a withdrawn system means elsewhere: one in use, or null.
std::shared_ptr<const GeogCS> NamesakeInUse(const GeogCS&);

// From one part of a text; null when it describes nothing of the kind.
std::shared_ptr<const Unit> Read(Of<Unit>, const TextNode&);
std::shared_ptr<const AreaUnit> Read(Of<AreaUnit>, const TextNode&);
std::shared_ptr<const Spheroid> Read(Of<Spheroid>, const TextNode&);
std::shared_ptr<const AnyDatum> Read(Of<AnyDatum>, const TextNode&);
std::shared_ptr<const Datum> Read(Of<Datum>, const TextNode&);
std::shared_ptr<const VerticalDatum> Read(Of<VerticalDatum>, const TextNode&);
std::shared_ptr<const PrimeMeridian> Read(Of<PrimeMeridian>, const TextNode&);
std::shared_ptr<const Parameter> Read(Of<Parameter>, const TextNode&);
std::shared_ptr<const Projection> Read(Of<Projection>, const TextNode&);
std::shared_ptr<const CoordSys> Read(Of<CoordSys>, const TextNode&);
std::shared_ptr<const GeogCS> Read(Of<GeogCS>, const TextNode&);
std::shared_ptr<const ProjCS> Read(Of<ProjCS>, const TextNode&);
std::shared_ptr<const VertCS> Read(Of<VertCS>, const TextNode&);

// The AUTHORITY within a definition's text; null when there is none.
std::shared_ptr<const Authority> ReadAuthority(const TextNode&);

// Codes by NameKey.
const NameIndex& NamesOf(Of<Unit>);
const NameIndex& NamesOf(Of<AreaUnit>);
const NameIndex& NamesOf(Of<Spheroid>);
const NameIndex& NamesOf(Of<Datum>);
const NameIndex& NamesOf(Of<VerticalDatum>);
const NameIndex& NamesOf(Of<PrimeMeridian>);
const NameIndex& NamesOf(Of<GeogCS>);
const NameIndex& NamesOf(Of<ProjCS>);
const NameIndex& NamesOf(Of<VertCS>);
NameIndex IndexNames(TableFile);

// Whether two definitions agree in all but their own names; by numbers alone, the names of their
// parts do not count either.
enum class Compare { All, Numbers };
bool SameBody(const Unit&, const Unit&, Compare);
bool SameBody(const AreaUnit&, const AreaUnit&, Compare);
bool SameBody(const Spheroid&, const Spheroid&, Compare);
bool SameBody(const Datum&, const Datum&, Compare);
bool SameBody(const VerticalDatum&, const VerticalDatum&, Compare);
bool SameBody(const PrimeMeridian&, const PrimeMeridian&, Compare);
bool SameBody(const GeogCS&, const GeogCS&, Compare);
bool SameBody(const ProjCS&, const ProjCS&, Compare);
bool SameBody(const VertCS&, const VertCS&, Compare);
bool SameBody(const Parameter&, const Parameter&, Compare);

// Texts of other origin carry some 15 digits.
inline bool Near(double a, double b) { return std::abs(a - b) <= 1e-12 * std::max({1.0, std::abs(a), std::abs(b)}); }
inline bool NearFactor(double a, double b) { return std::abs(a - b) <= 1e-12 * std::abs(a); }

// Whether a number is an entry's as other software writes it: with six decimals, with nine digits, or with more.
bool IsRounded(double value, double entry);

// The same for definitions that are known by their names.
template <class T>
bool IsRounded(const T&, const T&) {
    return false;
}
bool IsRounded(const Unit&, const Unit& entry);
bool IsRounded(const Spheroid&, const Spheroid& entry);
bool IsRounded(const PrimeMeridian&, const PrimeMeridian& entry);  // to a tenth of a metre: sources differ

// The index of a projection's parameter, or -1 for any other parameter.
int IndexOf(const Parameter&);

// What one unit of a projection parameter's value is in metres, in radians or as a ratio.
struct MethodParameter;
bool IsAngle(const MethodParameter&);
double FactorOf(const MethodParameter&, const Unit& linear, const Unit& angular);

// Converting units leaves dust behind the fifteenth digit: 30.000000000000004. Values that carry more than
// dust there stay as they are.
double WithoutDust(double value);

// The registry's exact numbers replace the nearly equal ones. True when both are one thing then, names aside.
bool Adopt(Unit&, const Unit& entry);
bool Adopt(AreaUnit&, const AreaUnit& entry);
bool Adopt(Spheroid&, const Spheroid& entry);
bool Adopt(Datum&, const Datum& entry);
bool Adopt(VerticalDatum&, const VerticalDatum& entry);
bool Adopt(PrimeMeridian&, const PrimeMeridian& entry);
bool Adopt(GeogCS&, const GeogCS& entry);
bool Adopt(ProjCS&, const ProjCS& entry);
bool Adopt(VertCS&, const VertCS& entry);

// The objects of a table's rows. Like all that the registry's rows are made into, a shelf is never destroyed:
// threads may still ask when the process ends.
template <class T>
class Shelf {
public:
    using Handle = std::shared_ptr<const T>;

    explicit Shelf(TableFile file) : table_(Table::Of(file)), objects_(new Lazy<Handle>[table_.Size()]) {}

    template <class Make>
    Handle Get(int code, Make&& make) const {
        const size_t index = table_.IndexOf(code);
        if (index == table_.Size()) return nullptr;
        return objects_[index].Get([&]() -> Handle { return make(table_.At(index)); });
    }

private:
    const Table& table_;
    std::unique_ptr<Lazy<Handle>[]> objects_;
};

// What the registry names in the place of a withdrawn system, or beside a transformation that there is a better one for.
struct Supersession {
    int earlier, latest;
    bool isOfSystem;
};
std::span<const Supersession> Supersessions();  // by the earlier code
std::span<const Supersession> SupersessionsOf(int earlier);

// The first of the systems that have replaced a withdrawn one, and that `fits`. Null when there is none.
template <class T, class Fits>
std::shared_ptr<const T> SuccessorOf(const T& system, Fits&& fits) {
    for (const Supersession& supersession : SupersessionsOf(system.code)) {
        const auto next = supersession.isOfSystem ? Find(Of<T>{}, supersession.latest) : nullptr;
        if (next && fits(*next)) return next;
    }
    return nullptr;
}

// A system that was replaced by one of the same name and definition is that one.
template <class T>
std::shared_ptr<const T> OrSuccessor(std::shared_ptr<const T> system) {
    auto next = SuccessorOf(*system, [&](const T& entry) {
        return SameName(entry.name, system->name) && SameBody(entry, *system, Compare::All);
    });
    return next ? std::move(next) : std::move(system);
}

// The registry's object that equals a definition, or null. Names decide. Where they do not, a definition may
// claim a code by its authority, and gets it when all numbers agree.
template <class T>
std::shared_ptr<const T> Recognise(const T& definition) {
    const Authority* authority = definition.authority.get();
    const bool claims = authority && authority->name == RegistryOf(authority->code);
    const auto findByName = [&](auto&& fits) {
        std::shared_ptr<const T> found;
        for (const auto& [key, code] : NamesOf(Of<T>{}).Find(NameKey(definition.name))) {
            if (found && !(claims && code == authority->code)) continue;
            auto entry = Find(Of<T>{}, code);
            if (entry && fits(*entry)) found = std::move(entry);
        }
        return found;
    };
    if (auto found = findByName([&](const T& entry) { return SameBody(entry, definition, Compare::All); })) {
        return found;
    }
    if (claims) {
        auto found = Find(Of<T>{}, authority->code);
        if (found && SameBody(*found, definition, Compare::Numbers)) return found;
    }
    return findByName([&](const T& entry) { return IsRounded(definition, entry); });
}

// Whether an authority says of a definition only what its code says.
bool Names(const Authority&, const Definition&);

// The last step of every way to make a definition: whatever equals the registry's object in all respects
// becomes that object, whatever only bears other names takes its code and its numbers.
template <class T>
std::shared_ptr<const T> Settle(T definition) {
    definition.code = 0;
    if (const std::shared_ptr<const T> entry = Recognise(definition)) {
        definition.code = entry->code;
        const bool same = Adopt(definition, *entry);
        if (definition.authority && Names(*definition.authority, *entry)) definition.authority = nullptr;
        if (same && !definition.authority && definition.name == entry->name) return entry;
    }
    return std::make_shared<const T>(std::move(definition));
}
std::shared_ptr<const Parameter> Settle(Parameter);
std::shared_ptr<const Projection> Settle(Projection);

}  // namespace ZEPH::projection
