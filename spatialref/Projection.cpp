/*
 * Gives the default parameters of a projection, as interface pointers or as a new array, and hands
 * out its definition as a bare pointer.
 */
#include "spatialref/Projection.h"

#include "spatialref/Parameter.h"

namespace ZEPH {

const ClassRow kProjectionClass = RowOf<Projection>();

HRESULT Projection::GetDefaultParameters(IParameter** parameters) {
    if (!parameters) return E_POINTER;
    // Held() is dereferenced below, so an object without a definition has to be turned away first.
    if (!Held()) return E_FAIL;
    return AtBoundary([&] { return GiveParameters(parameters, DefaultParameters(*Held()), false); });
}

HRESULT Projection::GetDefinition(const void** definition) {
    return Give(definition, static_cast<const projection::Definition*>(Held().get()));
}

HRESULT Projection::GetDefaultParameters(SAFEARRAY** parameters) {
    if (!parameters) return E_POINTER;
    *parameters = nullptr;
    return AtBoundary([&] {
        *parameters = NewParameterArray(DefaultParameters(Current()));
        return S_OK;
    });
}

}  // namespace ZEPH
