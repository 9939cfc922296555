// A map projection method, without the values of its parameters.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// Keeps no parameter objects: they are made from the definition on each request.
class MapProjection final : public Component<MapProjection, projection::Projection, IProjection, IProjectionGEN> {
public:
    using Main = IProjection;
    static constexpr ClassInfo kClass{CLSID_Projection, u"Projection", u"\"zeph.Projection\"", kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{.kinds = projection::kProjection, .fixedWithinAnother = kByLoad};

    MapProjection();
    explicit MapProjection(Definition definition, int32_t code = kFromDefinition);
    ~MapProjection();

    // There is no usage text to give, so the caller's pointer is set to null.
    HRESULT GetUsage(BSTR* usage) override { return Give(usage, nullptr); }
    HRESULT GetDescription(BSTR* description) override { return Give(description, nullptr); }
    // The caller's array needs room for kParameterCount pointers, since unused places are written
    // as null. The SAFEARRAY overload allocates just as many elements as there are parameters.
    HRESULT GetDefaultParameters(IParameter** parameters) override;
    HRESULT GetDefinition(const void** definition) override { return LendDefinition(definition); }
    HRESULT GetDefaultParameters(SAFEARRAY** parameters) override;
};

}  // namespace ZEPH
