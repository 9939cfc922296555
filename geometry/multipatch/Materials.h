// The materials of a surface, as the records that shape buffers hold. A material is a row of records: colour, texture,
// name and others. Nothing in them is believed: a walk checks each record before it steps on, and throws FailedCall
// with E_INVALIDARG for a bad one.

#pragma once

#include <cstring>
#include <optional>
#include <string>

#include "geometry/multipatch/PatchColumns.h"

namespace ZEPH {

enum class MaterialRecordKind : uint8_t {
    Color = 1,
    Texture = 2,
    Transparency = 3,
    Shininess = 4,
    SharedTexture = 5,  // the number of the material whose texture this one uses
    Cull = 6,
    FirstJpeg = 7,  // this and the next one are found in the first version of blocks only
    FirstSharedTexture = 8,
    EdgeColor = 9,
    EdgeWidth = 10,
    Pad = 11,
    Name = 12,
};

// How the pixels of a texture are kept.
enum TextureFormat : uint32_t { kOldPixels = 1, kPixels = 2, kJpeg = 3, kOtherJpeg = 4 };
constexpr bool IsJpeg(uint32_t format) { return format == kJpeg || format == kOtherJpeg; }

struct MaterialRecord {
    MaterialRecordKind kind;
    std::span<const uint8_t> bytes;  // with the kind

    uint8_t Byte(size_t i) const { return bytes[i]; }
    template <class T>
    T Number(size_t i) const {
        T value;
        std::memcpy(&value, bytes.data() + i, sizeof value);
        return value;
    }
};

struct TextureRecord {
    uint8_t channels;
    uint16_t width, height;
    uint32_t format;
    std::span<const uint8_t> image;
};
TextureRecord TextureOf(const MaterialRecord& record);

// Those that mean something, in order. An empty material is a bad one.
std::vector<MaterialRecord> RecordsOf(const MaterialBlock& materials, int32_t material);
std::optional<MaterialRecord> FindRecord(const MaterialBlock& materials, int32_t material, MaterialRecordKind kind);
// The material's own texture, or the one that it shares.
std::optional<TextureRecord> FindTexture(const MaterialBlock& materials, int32_t material);
std::string NameIn(const MaterialRecord& record);

// Width and height of a baseline JFIF image.
struct ImageSize {
    uint16_t width, height;
};
std::optional<ImageSize> SizeOfJpeg(std::span<const uint8_t> image);

// From the bytes of a block: count, format, offsets and records. All records are checked.
MaterialBlock ReadMaterials(std::span<const uint8_t> block, size_t* bytesRead);

// The first version of a shape buffer's block, as one of today; nothing when the block is not a sound one.
std::optional<MaterialBlock> ReadFirstMaterials(std::span<const uint8_t> block);

// Textures shared by materials from the number `first` on name materials that have moved up by `shift`.
void ShiftSharedTextures(MaterialBlock& materials, int32_t first, int32_t shift);

}  // namespace ZEPH
