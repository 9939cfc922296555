/*
 * Builds a complete new prime meridian from optional arguments and hands it to Redefine with the
 * labels, instead of editing the definition held. DefineEx turns its VARIANTs into texts and a
 * number and passes pointers to Define, so the rule for omitted values stands in one place.
 */
#include "spatialref/components/PrimeMeridian.h"

namespace ZEPH {

const ClassRow kPrimeMeridianClass = RowOf<PrimeMeridian>();

PrimeMeridian::PrimeMeridian() = default;
PrimeMeridian::PrimeMeridian(Definition definition, int32_t code) : Component(std::move(definition), code) {}
PrimeMeridian::~PrimeMeridian() = default;

// IPrimeMeridianEdit

HRESULT PrimeMeridian::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                              const char16_t* remarks, const double* longitude) {
    return AtBoundary([&] {
        // Current can be asked even when nothing is held, but in that case the longitude is taken
        // as 0 and not from it.
        const double present = Held() ? Held()->longitude : 0;  // a name alone stands for Greenwich
        auto made = projection::MakePrimeMeridian(ChooseName(name, Current().name, "Undefined_PrimeM_Name"),
                                                  longitude ? *longitude : present);
        return Redefine<IPrimeMeridianEdit>(std::move(made), alias, abbreviation, remarks);
    });
}

HRESULT PrimeMeridian::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                                const VARIANT* remarks, const VARIANT* longitude) {
    return AtBoundary([&] {
        const Arguments given(kClass, IPrimeMeridianEdit::Id);
        // Define receives bare pointers into these holders, so they have to live until it returns.
        const TextHolder texts[] = {given.Text(name, 382), given.Text(alias, 385), given.Text(abbreviation, 383),
                                    given.Text(remarks, 384)};
        const auto degrees = given.Number(longitude, 381);
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(), AddressOf(degrees));
    });
}

}  // namespace ZEPH
