/*
 * Turns shared datum definitions into COM objects and back, and lets callers redefine geodetic and
 * vertical datums. An object's definition is never altered in place: Define makes a new one and
 * passes it to Redefine together with the labels. DefineEx only unpacks its VARIANTs and then
 * calls Define, so both ways in follow the same rules. AnyDatumOf and WrapDatum are the two
 * directions for code that takes either kind.
 */
#include "spatialref/components/Datums.h"

#include "spatialref/components/Spheroid.h"

namespace ZEPH {

const ClassRow kDatumClass = RowOf<Datum>();

Datum::Datum() = default;
Datum::Datum(Definition definition, int32_t code) : DatumComponent(std::move(definition), code) {}
Datum::~Datum() = default;
const ClassRow kVerticalDatumClass = RowOf<VerticalDatum>();

VerticalDatum::VerticalDatum() = default;
VerticalDatum::VerticalDatum(Definition definition, int32_t code) : DatumComponent(std::move(definition), code) {}
VerticalDatum::~VerticalDatum() = default;

// An object of other origin is read by its text, first as a geodetic datum and, when that gives
// nothing, as a vertical one. A null datum gives null.
std::shared_ptr<const projection::AnyDatum> AnyDatumOf(IHVDatum* datum) {
    if (auto geodetic = DefinitionOf<Datum>(datum)) return geodetic;
    return DefinitionOf<VerticalDatum>(datum);
}

// Whatever is not geodetic ends up in a VerticalDatum; there is no third outcome.
ComPtr<IHVDatum> WrapDatum(std::shared_ptr<const projection::AnyDatum> datum) {
    if (auto geodetic = projection::As<projection::Datum>(datum)) return Create<Datum>(std::move(geodetic));
    return Create<VerticalDatum>(projection::As<projection::VerticalDatum>(datum));
}

// IDatum

HRESULT Datum::GetSpheroid(ISpheroid** spheroid) {
    // Makes a new object on each call around the shared definition, so editing the returned
    // spheroid leaves the datum unchanged.
    return GiveObject(spheroid, [&] { return Create<Spheroid>(Current().spheroid); });
}

// IDatumEdit

HRESULT Datum::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                      const char16_t* remarks, ISpheroid* spheroid) {
    return AtBoundary([&] {
        // A null name or spheroid keeps the present one. A new datum has no spheroid to keep, so
        // leaving it out there ends in SPATIALREF_E_UNDEFINED.
        auto made = projection::MakeDatum(ChooseName(name, Current().name, "Undefined_Datum_Name"),
                                          spheroid ? DefinitionOf<Spheroid>(spheroid) : Current().spheroid);
        return Redefine<IDatumEdit>(std::move(made), alias, abbreviation, remarks);
    });
}

HRESULT Datum::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                        const VARIANT* spheroid) {
    return AtBoundary([&] {
        const Arguments given(kClass, IDatumEdit::Id);
        // The holders own the converted texts and have to outlive the call to Define, which gets
        // bare pointers.
        const TextHolder texts[] = {given.Text(name, 331), given.Text(alias, 332), given.Text(abbreviation, 333),
                                    given.Text(remarks, 334)};
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(),
                      given.Object<ISpheroid>(spheroid, 335).Get());
    });
}

// IVerticalDatumEdit

HRESULT VerticalDatum::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                              const char16_t* remarks) {
    return AtBoundary([&] {
        auto made = projection::MakeVerticalDatum(ChooseName(name, Current().name, "Undefined_VerticalDatum_Name"));
        return Redefine<IVerticalDatumEdit>(std::move(made), alias, abbreviation, remarks);
    });
}

HRESULT VerticalDatum::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                                const VARIANT* remarks) {
    return AtBoundary([&] {
        const Arguments given(kClass, IVerticalDatumEdit::Id);
        const TextHolder texts[] = {given.Text(name, 439), given.Text(alias, 440), given.Text(abbreviation, 442),
                                    given.Text(remarks, 441)};
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get());
    });
}

}  // namespace ZEPH
