// The meridian from which a geographic coordinate system counts its longitudes.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// A prime meridian is a name and a longitude, kept in a definition that the base class holds.
// Reading goes through Current, which also answers for an object without a definition.
class PrimeMeridian final
    : public Component<PrimeMeridian, projection::PrimeMeridian, IPrimeMeridian, IPrimeMeridianEdit> {
public:
    using Main = IPrimeMeridian;
    static constexpr ClassInfo kClass{CLSID_PrimeMeridian, u"PrimeMeridian", u"\"zeph.PrimeMeridian\"",
                                      kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{.kinds = projection::kPrimeMeridian};

    PrimeMeridian();
    explicit PrimeMeridian(Definition definition, int32_t code = kFromDefinition);
    ~PrimeMeridian();

    HRESULT GetLongitude(double* degrees) override { return Give(degrees, Current().longitude); }

    // A null longitude keeps the present one: if 2.5 is held, passing just a new name gives a
    // meridian of that name at 2.5.
    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   const double* longitude) override;
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* longitude) override;
};

}  // namespace ZEPH
