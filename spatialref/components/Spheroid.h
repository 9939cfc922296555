// An ellipsoid of revolution.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// An ellipsoid stored as its semi-major axis in meters and its flattening. The semi-minor axis is
// derived whenever it is asked for, so the three can never disagree, and Define accepts just the
// two stored values.
class Spheroid final : public Component<Spheroid, projection::Spheroid, ISpheroid, ISpheroidEdit> {
public:
    using Main = ISpheroid;
    static constexpr ClassInfo kClass{CLSID_Spheroid, u"Spheroid", u"\"zeph.Spheroid\"", kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{.kinds = projection::kSpheroid, .textSize = 6146};

    Spheroid();
    explicit Spheroid(Definition definition, int32_t code = kFromDefinition);
    ~Spheroid();

    HRESULT GetSemiMajorAxis(double* meters) override { return Give(meters, Current().semiMajor); }
    HRESULT GetSemiMinorAxis(double* meters) override {
        // A semi-major axis of 100 with a flattening of 0.01 gives 100 * (1 - 0.01) = 99. A
        // flattening of 0 gives back the semi-major axis, as for a sphere.
        return Give(meters, Current().semiMajor * (1 - Current().flattening));
    }
    HRESULT GetFlattening(double* flattening) override { return Give(flattening, Current().flattening); }

    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   const double* semiMajorAxis, const double* flattening) override;
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* semiMajorAxis, const VARIANT* flattening) override;
};

}  // namespace ZEPH
