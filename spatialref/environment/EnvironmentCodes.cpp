// Coordinate systems and their parts by the registry's codes.

#include "spatialref/components/Datums.h"
#include "spatialref/systems/GeographicCoordinateSystem.h"
#include "spatialref/components/MapProjection.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/components/Parameter.h"
#include "spatialref/components/PrimeMeridian.h"
#include "spatialref/systems/ProjectedCoordinateSystem.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/components/Spheroid.h"

namespace ZEPH {

ComPtr<ISpatialReferenceInfo> NewReference(const projection::SystemPair& systems) {
    if (!systems.horizontal) return systems.vertical ? Create<VerticalCoordinateSystem>(systems.vertical) : nullptr;
    if (systems.horizontal->kinds & projection::kGeographicSystem) {
        return static_cast<ISpatialReference3*>(Create<GeographicCoordinateSystem>(systems).Get());
    }
    return static_cast<ISpatialReference3*>(Create<ProjectedCoordinateSystem>(systems).Get());
}

namespace {

// What the code names is made by `make`; a code that names nothing of the kind is refused with the text of that number.
template <class Value, class I, class Make>
HRESULT GiveByCode(int32_t code, I** object, const GUID& interfaceId, uint16_t complaint, const Make& make) {
    if (!object) return E_POINTER;
    *object = nullptr;
    return AtBoundary([&] {
        auto definition = projection::ByCode<Value>(code);
        if (!definition) return PostError(SpatialReferenceEnvironment::kClass, interfaceId, InvalidArgument(complaint));
        *object = make(std::move(definition)).Detach();
        return S_OK;
    });
}

// A part remembers the code under which it was asked for.
template <class Component, class I>
HRESULT GivePart(int32_t code, I** part, uint16_t complaint, const GUID& interfaceId = ISpatialReferenceFactory::Id) {
    using Value = std::remove_const_t<typename Component::Definition::element_type>;
    return GiveByCode<Value>(code, part, interfaceId, complaint, [&](typename Component::Definition definition) {
        return Create<Component>(std::move(definition), code);
    });
}

}  // namespace

HRESULT SpatialReferenceEnvironment::CreateUnit(int32_t code, IUnit** unit) {
    if (!unit) return E_POINTER;
    *unit = nullptr;
    return AtBoundary([&] {
        if (auto known = projection::ByCode<projection::Unit>(code)) {
            const bool isLinear = known->kinds & projection::kLinearUnit;
            *unit = isLinear ? static_cast<IUnit*>(Create<LinearUnit>(std::move(known), code).Detach())
                             : static_cast<IUnit*>(Create<AngularUnit>(std::move(known), code).Detach());
            return S_OK;
        }
        return GivePart<AreaUnit>(code, unit, 301);
    });
}

HRESULT SpatialReferenceEnvironment::CreateSpheroid(int32_t code, ISpheroid** spheroid) {
    return GivePart<Spheroid>(code, spheroid, 402);
}

HRESULT SpatialReferenceEnvironment::CreateDatum(int32_t code, IDatum** datum) {
    return GivePart<Datum>(code, datum, 403);
}

HRESULT SpatialReferenceEnvironment::CreatePrimeMeridian(int32_t code, IPrimeMeridian** primeMeridian) {
    return GivePart<PrimeMeridian>(code, primeMeridian, 404);
}

HRESULT SpatialReferenceEnvironment::CreateProjection(int32_t code, IProjection** projection) {
    return GivePart<MapProjection>(code, projection, 405);
}

HRESULT SpatialReferenceEnvironment::CreateParameter(int32_t code, IParameter** parameter) {
    return GivePart<Parameter>(code, parameter, 406);
}

HRESULT SpatialReferenceEnvironment::CreateVerticalDatum(int32_t code, IVerticalDatum** datum) {
    return GivePart<VerticalDatum>(code, datum, 395, ISpatialReferenceFactory3::Id);
}

HRESULT SpatialReferenceEnvironment::CreateVerticalCoordinateSystem(int32_t code, IVerticalCoordinateSystem** system) {
    return GiveByCode<projection::VertCS>(code, system, ISpatialReferenceFactory3::Id, 445, [](auto definition) {
        return Create<VerticalCoordinateSystem>(std::move(definition));
    });
}

HRESULT SpatialReferenceEnvironment::CreateProjectedCoordinateSystem(int32_t code,
                                                                     IProjectedCoordinateSystem** system) {
    return GiveByCode<projection::ProjCS>(code, system, ISpatialReferenceFactory::Id, 300, [](auto definition) {
        return Create<ProjectedCoordinateSystem>(projection::SystemPair{std::move(definition), nullptr});
    });
}

HRESULT SpatialReferenceEnvironment::CreateGeographicCoordinateSystem(int32_t code,
                                                                      IGeographicCoordinateSystem** system) {
    return GiveByCode<projection::GeogCS>(code, system, ISpatialReferenceFactory::Id, 299, [](auto definition) {
        return Create<GeographicCoordinateSystem>(projection::SystemPair{std::move(definition), nullptr});
    });
}

HRESULT SpatialReferenceEnvironment::CreateSpatialReference(int32_t code, ISpatialReference** reference) {
    return GiveByCode<projection::CoordSys>(code, reference, ISpatialReferenceFactory::Id, 401, [](auto definition) {
        return Query<ISpatialReference>(NewReference({std::move(definition), nullptr}));
    });
}

}  // namespace ZEPH
