/*
 * Hands out the default parameters of a projection method, either in an array of the caller's or
 * in a new SAFEARRAY, as free objects that belong to no system.
 */
#include "spatialref/components/MapProjection.h"

#include "spatialref/components/Parameter.h"

namespace ZEPH {

const ClassRow kProjectionClass = RowOf<MapProjection>();

MapProjection::MapProjection() = default;
MapProjection::MapProjection(Definition definition, int32_t code) : Component(std::move(definition), code) {}
MapProjection::~MapProjection() = default;

HRESULT MapProjection::GetDefaultParameters(IParameter** parameters) {
    if (!parameters) return E_POINTER;
    // An undefined projection is turned away before GiveParameters clears the caller's places.
    if (!Held()) return E_FAIL;
    return AtBoundary([&] { return GiveParameters(parameters, DefaultParameters(*Held()), false); });
}

HRESULT MapProjection::GetDefaultParameters(SAFEARRAY** parameters) {
    if (!parameters) return E_POINTER;
    *parameters = nullptr;
    return AtBoundary([&] {
        *parameters = NewParameterArray(DefaultParameters(Current()));
        return S_OK;
    });
}

}  // namespace ZEPH
