// All that the registry knows of a kind, and coordinate systems by name.

#include <algorithm>
#include <optional>

#include "platform/foundation/Containers.h"
#include "platform/base/Text.h"
#include "spatialref/components/Datums.h"
#include "spatialref/components/MapProjection.h"
#include "spatialref/components/PrimeMeridian.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/components/Spheroid.h"
#include "spatialref/components/Units.h"
#include "spatialref/components/VerticalCoordinateSystem.h"

namespace ZEPH {

// Lists

template <class Component>
static HRESULT GiveAll(IObjectSet** components, projection::Kind kind) {
    using Value = std::remove_const_t<typename Component::Definition::element_type>;
    return GiveObject(components, [&] {
        const auto all = ComPtr<IObjectSet>::Adopt(new ObjectSet);
        for (const int code : projection::Codes(kind)) {
            auto definition = projection::ByCode<Value>(code);
            if (!definition) continue;
            const auto component = Create<Component>(std::move(definition), code);
            Check(all->Add(Query<IUnknown>(static_cast<IClone*>(component.Get())).Get()));
        }
        return all;
    });
}

HRESULT SpatialReferenceEnvironment::CreatePredefinedProjections(IObjectSet** projections) {
    return GiveAll<MapProjection>(projections, projection::kProjection);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedLinearUnits(IObjectSet** units) {
    return GiveAll<LinearUnit>(units, projection::kLinearUnit);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedAngularUnits(IObjectSet** units) {
    return GiveAll<AngularUnit>(units, projection::kAngularUnit);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedDatums(IObjectSet** datums) {
    return GiveAll<Datum>(datums, projection::kDatum);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedPrimeMeridians(IObjectSet** primeMeridians) {
    return GiveAll<PrimeMeridian>(primeMeridians, projection::kPrimeMeridian);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedSpheroids(IObjectSet** spheroids) {
    return GiveAll<Spheroid>(spheroids, projection::kSpheroid);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedVerticalDatums(IObjectSet** datums) {
    return GiveAll<VerticalDatum>(datums, projection::kVerticalDatum);
}
HRESULT SpatialReferenceEnvironment::CreatePredefinedVerticalCoordinateSystems(IObjectSet** systems) {
    return GiveAll<VerticalCoordinateSystem>(systems, projection::kVerticalSystem);
}

// By name

static bool ContainsNoCase(std::u16string_view text, std::u16string_view part) {
    const auto same = [](char16_t a, char16_t b) { return ToLower(a) == ToLower(b); };
    return !std::ranges::search(text, part, same).empty() || part.empty();
}

namespace {

struct Listed {
    projection::ListedSystem system;
    bool isVertical;
};

std::vector<Listed> Listing(uint32_t kinds) {
    std::vector<Listed> all;
    for (const uint32_t some : {kinds & ~uint32_t{CoordinateSystemVertical}, kinds & CoordinateSystemVertical}) {
        for (auto& system : projection::Listing(some))
            all.push_back({std::move(system), some == CoordinateSystemVertical});
    }
    return all;
}

HRESULT CreateSystem(SpatialReferenceEnvironment& environment, const Listed& listed, ISpatialReferenceInfo** system) {
    if (listed.isVertical) {
        ComPtr<IVerticalCoordinateSystem> heights;
        const HRESULT result = environment.CreateVerticalCoordinateSystem(listed.system.code, heights.Receive());
        *system = Query<ISpatialReferenceInfo>(heights).Detach();
        return result;
    }
    ComPtr<ISpatialReference> reference;
    const HRESULT result = environment.CreateSpatialReference(listed.system.code, reference.Receive());
    *system = reference.Detach();
    return result;
}

}  // namespace

HRESULT SpatialReferenceEnvironment::SearchPredefinedSpatialReferences(uint32_t kinds, const char16_t* text,
                                                                       VARIANT_BOOL fullPathKeys,
                                                                       VARIANT_BOOL withObjects, IOptionSet** found) {
    return GiveObject(found, [&] {
        const auto matches = ComPtr<IOptionSet>::Adopt(new OptionSet);
        for (const Listed& listed : Listing(kinds)) {
            const auto& [code, name, region] = listed.system;
            const std::u16string path = ToUtf16(region + "/" + name);
            if (!ContainsNoCase(path, text ? text : u"")) continue;
            VariantHolder value;
            value.vt = VT_UNKNOWN;
            ComPtr<ISpatialReferenceInfo> object;
            const HRESULT created = withObjects ? CreateSystem(*this, listed, object.Receive()) : S_OK;
            if (created == E_OUTOFMEMORY) throw std::bad_alloc();  // any other failure leaves the value empty
            value.punkVal = object.Detach();
            Check(matches->SetProperty(fullPathKeys ? path.c_str() : ToUtf16(name).c_str(), &value));
        }
        return matches;
    });
}

HRESULT SpatialReferenceEnvironment::CreatePredefinedByName(const char16_t* name, uint32_t kinds,
                                                            ISpatialReferenceInfo** reference) {
    if (!name || !reference) return E_POINTER;
    *reference = nullptr;
    if (!*name) return E_INVALIDARG;
    return AtBoundary([&] {
        std::optional<HRESULT> result;
        const std::string wanted = ToUtf8(name);
        for (const Listed& listed : Listing(kinds)) {
            if (!EqualNoCase(std::string_view(listed.system.name), std::string_view(wanted))) continue;
            result = CreateSystem(*this, listed, reference);
            if (*reference) break;
        }
        return result ? *result
                      : PostError(kClass, ISpatialReferenceFactory4::Id, E_FAIL,
                                  u"No such system has this name: they are written as in \"WGS_84\".");
    });
}

}  // namespace ZEPH
