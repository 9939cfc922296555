// The texture of a material in JSON.
//
//     "texture":"..."                      Base64 of a JPEG image, or of packed pixels
//     "textureUrl":"http://.../a.jpeg"     a JPEG image that a server publishes, or a file

#pragma once

#include "geometry/multipatch/Materials.h"
#include "platform/com/Boundary.h"
#include "platform/json/JsonValue.h"
#include "serialize/json/JsonSettings.h"

namespace ZEPH {

class JsonWriter;

void WriteTexture(JsonWriter& writer, const TextureRecord& texture, const JsonSettings& settings);

// Into the writer's current material, when there is one.
void ReadTexture(const JsonObject& material, const JsonSettings& settings, MaterialWriter& writer);

// Nothing for an absent member. Throws FailedCall for one of another kind.
template <class T>
std::optional<T> Member(const JsonObject& object, std::string_view name) {
    T value{};
    bool isThere = false;
    if (!object.TryGet(name, value, isThere)) throw FailedCall{E_INVALIDARG};
    return isThere ? std::optional(std::move(value)) : std::nullopt;
}

}  // namespace ZEPH
