// Multipatches as JSON. Their patches stand as a shape buffer in Base64, in which each material has no more than its
// name. What a material is made of stands beside them in plain JSON:
//
//     {"hasZ":true,"materials":[{"name":"roof","color":[200,60,40,255],"texture":"..."}],"binaryPatches":"..."}

#pragma once

#include <string>

#include "platform/json/JsonValue.h"
#include "serialize/json/JsonSettings.h"
#include "serialize/json/JsonSource.h"
#include "zeph/Geometry.h"

namespace ZEPH {

void WriteMultiPatch(JsonWriter& writer, std::string_view name, IGeometry& multipatch, const JsonSettings& settings,
                     bool skipsReference);

// Without patches an empty one, whatever else is given.
ComPtr<IGeometry> NewMultiPatch(std::string_view patches, const JsonArray& materials, bool hasM,
                                ISpatialReference* reference, const JsonSettings& settings);

}  // namespace ZEPH
