// Multipatches as JSON: their patches as bytes, and their materials.

#pragma once

#include <string>

#include "platform/json/JsonValue.h"
#include "serialize/json/JsonSource.h"
#include "zeph/Geometry.h"

namespace ZEPH {

void WriteMultiPatch(JsonWriter& writer, std::string_view name, IGeometry& multipatch, bool skipsReference);
ComPtr<IGeometry> NewMultiPatch(std::string_view patches, const JsonArray& materials, bool hasM,
                                ISpatialReference* reference);

}  // namespace ZEPH
