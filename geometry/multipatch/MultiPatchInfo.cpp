// Everything that a multipatch holds, by part and vertex, and its materials.

#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "platform/base/Text.h"
#include "platform/images/Images.h"
#include "zeph/Vectors.h"

namespace ZEPH {

static int32_t Number(size_t count) { return static_cast<int32_t>(count); }

HRESULT MultiPatch::GetVertexCount(int32_t* count) { return Give(count, Number(store_.Count())); }
HRESULT MultiPatch::GetPartCount(int32_t* count) { return Give(count, Number(columns_.PartCount())); }
HRESULT MultiPatch::GetMCount(int32_t* count) { return Give(count, IsAwareOf(kVertexM) ? Number(store_.Count()) : 0); }
HRESULT MultiPatch::GetNormalCount(int32_t* count) { return Give(count, Number(columns_.normals.size())); }
HRESULT MultiPatch::GetTextureCoordinateCount(int32_t* count) {
    return Give(count, columns_.textureDimension > 0 ? Number(store_.Count()) : 0);
}
HRESULT MultiPatch::GetIDCount(int32_t* count) {
    return Give(count, IsAwareOf(kVertexID) ? Number(store_.Count()) : 0);
}
HRESULT MultiPatch::GetMaterialCount(int32_t* count) { return Give(count, columns_.materials.Count()); }

// Parts

HRESULT MultiPatch::GetPartVertexCount(int32_t part, int32_t* count) {
    return Give(count, HasPart(part) ? Number(VerticesOfPart(static_cast<size_t>(part)).count) : 0);
}
HRESULT MultiPatch::GetPartType(int32_t part, MultiPatchPartType* type) {
    return Give(type, HasPart(part) ? columns_.Kind(static_cast<size_t>(part)) : MultiPatchPartType::TriangleStrip);
}
HRESULT MultiPatch::GetPartPriority(int32_t part, int32_t* priority) {
    const uint32_t bits = HasPart(part) ? columns_.words[static_cast<size_t>(part)] >> 10 & 0x3F : 0;
    return Give(priority, static_cast<int32_t>(bits) - (bits & 0x20 ? 0x40 : 0));
}
HRESULT MultiPatch::GetPartMaterial(int32_t part, int32_t* material) {
    return Give(material, HasPart(part) ? int32_t{MaterialOfPart(columns_.words[static_cast<size_t>(part)])} : 0);
}

// Vertices. The index may run on into the parts after this one.

std::optional<size_t> MultiPatch::VertexIn(int32_t part, int32_t vertex) const {
    if (!HasPart(part)) return std::nullopt;
    const int64_t index = int64_t{columns_.starts[static_cast<size_t>(part)]} + vertex;
    const bool isThere = index >= 0 && index < static_cast<int64_t>(store_.Count());
    return isThere ? std::optional(static_cast<size_t>(index)) : std::nullopt;
}

HRESULT MultiPatch::QueryPartVertex(int32_t part, int32_t vertex, WKSPointZ* position) {
    const auto i = VertexIn(part, vertex);
    return AtBoundary([&] { return Give(position, i ? Vertices().PositionZ(*i) : WKSPointZ{}); });
}
HRESULT MultiPatch::GetPartVertexM(int32_t part, int32_t vertex, double* m) {
    const auto i = VertexIn(part, vertex);
    return AtBoundary([&] { return Give(m, i && IsAwareOf(kVertexM) ? Vertices().M(*i) : 0); });
}
HRESULT MultiPatch::GetPartVertexID(int32_t part, int32_t vertex, int32_t* id) {
    const auto i = VertexIn(part, vertex);
    return AtBoundary([&] { return Give(id, i && IsAwareOf(kVertexID) ? Vertices().ID(*i) : 0); });
}
HRESULT MultiPatch::QueryPartNormal(int32_t part, int32_t vertex, IVector3D* normal) {
    if (!normal) return E_POINTER;
    const auto i = VertexIn(part, vertex);
    const VertexNormal n = i && columns_.hasNormals ? columns_.normals[*i] : VertexNormal{0, 0, 1};
    return normal->PutComponents(n[0], n[1], n[2]);
}
HRESULT MultiPatch::GetPartTextureCoordinateCount(int32_t part, int32_t* count) {
    return columns_.textureDimension > 0 ? GetPartVertexCount(part, count) : Give(count, 0);
}
HRESULT MultiPatch::QueryPartTextureCoordinate(int32_t part, int32_t index, WKSPoint* coordinate) {
    const auto i = VertexIn(part, index);
    if (!i || columns_.textureDimension == 0) return Give(coordinate, WKSPoint{});
    const auto dimension = static_cast<size_t>(columns_.textureDimension);
    const float* const values = &columns_.textures[*i * dimension];
    return Give(coordinate, WKSPoint{values[0], dimension > 1 ? values[1] : 0});
}

// Materials of parts

void MultiPatch::PutMaterials(MaterialBlock materials) {
    columns_.materials = std::move(materials);
    shownImage_ = nullptr;
    arrays_.clear();
}

template <class Read>
HRESULT MultiPatch::ReadMaterialOf(int32_t part, Read&& read) {
    return AtBoundary([&] {
        const int32_t material = HasPart(part) ? MaterialOfPart(columns_.words[static_cast<size_t>(part)]) : -1;
        if (material >= 0 && material < columns_.materials.Count()) read(material);
        return S_OK;
    });
}
template <class Number, class ValueOf>
HRESULT MultiPatch::GiveFromTexture(int32_t part, Number* answer, ValueOf&& valueOf) {
    if (!answer) return E_POINTER;
    *answer = 0;
    return ReadMaterialOf(part, [&](int32_t material) {
        if (const auto texture = FindTexture(columns_.materials, material)) *answer = valueOf(*texture);
    });
}
template <class Number, class ValueOf>
HRESULT MultiPatch::GiveFromRecord(int32_t part, MaterialRecordKind kind, Number* answer, ValueOf&& valueOf) {
    if (!answer) return E_POINTER;
    *answer = 0;
    return ReadMaterialOf(part, [&](int32_t material) {
        if (const auto record = FindRecord(columns_.materials, material, kind)) *answer = valueOf(*record);
    });
}

HRESULT MultiPatch::GetPartColor(int32_t part, int32_t* color) {
    return GiveFromRecord(part, MaterialRecordKind::Color, color, [](const MaterialRecord& record) {
        return record.Byte(1) | record.Byte(2) << 8 | record.Byte(3) << 16;
    });
}
HRESULT MultiPatch::GetPartTransparency(int32_t part, int32_t* transparency) {
    return GiveFromRecord(part, MaterialRecordKind::Transparency, transparency,
                          [](const MaterialRecord& record) { return record.Byte(1); });
}
HRESULT MultiPatch::IsPartCulled(int32_t part, VARIANT_BOOL* culled) {
    return GiveFromRecord(part, MaterialRecordKind::Cull, culled, [](const MaterialRecord&) { return VARIANT_TRUE; });
}
HRESULT MultiPatch::HasPartTexture(int32_t part, VARIANT_BOOL* hasTexture) {
    return GiveFromTexture(part, hasTexture, [](const TextureRecord& texture) {
        return ToVariantBool(texture.channels > 0 && texture.width > 0 && texture.height > 0);
    });
}
HRESULT MultiPatch::GetPartTextureHeight(int32_t part, int32_t* height) {
    return GiveFromTexture(part, height, [](const TextureRecord& texture) { return texture.height; });
}
HRESULT MultiPatch::GetPartTextureWidth(int32_t part, int32_t* width) {
    return GiveFromTexture(part, width, [](const TextureRecord& texture) { return texture.width; });
}
HRESULT MultiPatch::GetPartTextureChannels(int32_t part, int32_t* bytesPerPixel) {
    return GiveFromTexture(part, bytesPerPixel, [](const TextureRecord& texture) { return texture.channels; });
}

// The last image is kept as pixels: callers ask for one pixel after the other.
HRESULT MultiPatch::GetPartTexturePixel(int32_t part, int32_t row, int32_t column, uint32_t* pixel) {
    return GiveFromTexture(part, pixel, [&](const TextureRecord& texture) {
        if (texture.channels == 0 || row < 0 || column < 0 || row >= texture.height || column >= texture.width)
            return 0u;
        if (shownImage_ != texture.image.data()) {
            shownPixels_ = IsJpeg(texture.format)
                               ? images::DecodeJpeg(texture.image, texture.width, texture.height, texture.channels)
                               : std::vector<uint8_t>(texture.image.begin(), texture.image.end());
            shownImage_ = texture.image.data();
        }
        const size_t index = (size_t{texture.width} * static_cast<size_t>(row) + static_cast<size_t>(column));
        uint32_t value = 0;
        std::memcpy(&value, shownPixels_.data() + index * texture.channels,
                    std::min<size_t>(texture.channels, sizeof value));
        return value;
    });
}

// IMultiPatchImpl

HRESULT MultiPatch::HasMaterialName(int32_t material, VARIANT_BOOL* hasName) {
    uint32_t kind = 0;
    const bool isNamed = Succeeded(GetMaterialRecordKinds(material, 1, &kind)) &&
                         kind == static_cast<uint32_t>(MaterialRecordKind::Name);
    return AnswerOptional(hasName, isNamed);
}
HRESULT MultiPatch::GetMaterialName(int32_t material, BSTR* name) {
    if (!name) return E_POINTER;
    *name = nullptr;
    return AtBoundary([&] {
        const auto text = NameOf(columns_.materials, material);
        if (!text) return E_INVALIDARG;
        *name = NewText(ToUtf16(*text));
        return S_OK;
    });
}
HRESULT MultiPatch::GetMaterialRecordCount(int32_t material, uint32_t* count) {
    if (!count) return E_POINTER;
    *count = 0;
    return Done([&] {
        uint32_t found = 0;
        for (RecordWalk records(columns_.materials, material); records.Next();) ++found;
        *count = found;
    });
}
// Of fewer records than asked for, the kinds are told all the same.
HRESULT MultiPatch::GetMaterialRecordKinds(int32_t material, int32_t count, uint32_t* kinds) {
    if (!kinds) return E_POINTER;
    if (count < 0) return E_INVALIDARG;
    return AtBoundary([&] {
        RecordWalk records(columns_.materials, material);
        for (int32_t i = 0; i < count; ++i) {
            const auto record = records.Next();
            if (!record) return E_FAIL;
            kinds[i] = static_cast<uint32_t>(record->kind);
        }
        return S_OK;
    });
}
HRESULT MultiPatch::PutCompressTextures(VARIANT_BOOL compress) {
    compressesTextures_ = compress != VARIANT_FALSE;
    return S_OK;
}
HRESULT MultiPatch::GetCompressTextures(VARIANT_BOOL* compress) {
    return AnswerOptional(compress, compressesTextures_);
}

}  // namespace ZEPH
