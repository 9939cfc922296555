// A named number of a projection or of a system of heights.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

class Parameter final : public Component<Parameter, projection::Parameter, IParameterEdit, IRQDisplayName> {
public:
    using Main = IParameter;
    static constexpr ClassInfo kClass{CLSID_Parameter, u"Parameter", u"\"zeph.Parameter\"", kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{.kinds = projection::kParameter};

    Parameter();  // "new parameter"
    explicit Parameter(Definition definition, int32_t code = kFromDefinition);
    Parameter(const Parameter& other);  // a copy of one of a system stands for itself
    ~Parameter();

    // One that a coordinate system lists: it can be given another value, but cannot become another parameter.
    static ComPtr<Parameter> OfSystem(Definition definition);

    HRESULT PutValue(double value) override;
    HRESULT GetValue(double* value) override { return Give(value, Current().value); }
    HRESULT GetIndex(int32_t* index) override { return Give(index, Current().index); }
    HRESULT PutName(const char16_t* name) override;
    HRESULT PutIndex(int32_t index) override { return index == -1 ? S_OK : E_FAIL; }

    HRESULT GetDisplayName(BSTR* name) override;

    bool Refuses(Replacing) const { return belongsToSystem_; }
    static bool IsSameThing(const projection::Parameter& a, const projection::Parameter& b) { return a.name == b.name; }

private:
    HRESULT Change(std::string_view name, double value);

    bool belongsToSystem_ = false;
};

// Parameters as objects. The caller's array has room for 24 and is filled from the front.
HRESULT GiveParameters(IParameter** parameters, const projection::ParameterList& list, bool ofSystem);
HRESULT GiveParameters(SAFEARRAY** parameters, const projection::ParameterList& list);  // of a system
SAFEARRAY* NewParameterArray(const projection::ParameterList& list);

}  // namespace ZEPH
