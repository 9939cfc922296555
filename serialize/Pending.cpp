// What waits for a part of the library that is not built yet. Each function is declared where it will stand for good;
// this file shrinks to nothing.

#include "serialize/json/JsonConverterGeometry.h"
#include "serialize/json/MultiPatchJson.h"

namespace ZEPH {

// serialize/json/MultiPatchJson.cpp

void WriteMultiPatch(JsonWriter&, std::string_view, IGeometry&, bool) { throw FailedCall{E_NOTIMPL}; }
ComPtr<IGeometry> NewMultiPatch(std::string_view, const JsonArray&, bool, ISpatialReference*) {
    throw FailedCall{E_NOTIMPL};
}

HRESULT JSONConverterGeometry::ReadMultiPatchFromObject(IJSONObject*, VARIANT_BOOL, IMultiPatch**) { return E_NOTIMPL; }

}  // namespace ZEPH
