/*
 * Makes a new spheroid out of the values given and the present ones, then passes it to Redefine
 * along with the labels. DefineEx is a front for Define that reads VARIANTs, while Define decides
 * what an omitted value means.
 */
#include "spatialref/components/Spheroid.h"

namespace ZEPH {

const ClassRow kSpheroidClass = RowOf<Spheroid>();

Spheroid::Spheroid() = default;
Spheroid::Spheroid(Definition definition, int32_t code) : Component(std::move(definition), code) {}
Spheroid::~Spheroid() = default;

// ISpheroidEdit

HRESULT Spheroid::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                         const char16_t* remarks, const double* semiMajorAxis, const double* flattening) {
    return AtBoundary([&] {
        // Axis and flattening are filled in independently. With 6378137 and 0.003 at present,
        // giving a flattening of 0 alone makes a sphere of radius 6378137.
        const auto& now = Current();
        auto made = projection::MakeSpheroid(ChooseName(name, now.name, "Undefined_Spheroid_Name"),
                                             semiMajorAxis ? *semiMajorAxis : now.semiMajor,
                                             flattening ? *flattening : now.flattening);
        return Redefine<ISpheroidEdit>(std::move(made), alias, abbreviation, remarks);
    });
}

HRESULT Spheroid::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                           const VARIANT* remarks, const VARIANT* semiMajorAxis, const VARIANT* flattening) {
    return AtBoundary([&] {
        const Arguments given(kClass, ISpheroidEdit::Id);
        // These must outlive the call to Define, which gets pointers to the texts they hold.
        const TextHolder texts[] = {given.Text(name, 410), given.Text(alias, 412), given.Text(abbreviation, 446),
                                    given.Text(remarks, 411)};
        const auto axis = given.Number(semiMajorAxis, 409), flat = given.Number(flattening, 408);
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(), AddressOf(axis), AddressOf(flat));
    });
}

}  // namespace ZEPH
