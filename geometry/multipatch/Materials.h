// The materials of a surface, as the records that shape buffers hold. A material is a row of records: colour, texture,
// name and others. Nothing in them is believed: a walk checks each record before it steps on, and throws FailedCall
// with E_INVALIDARG for a bad one.
//
//     RecordWalk records(materials, 0);
//     while (const auto record = records.Next()) ...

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

std::span<const uint8_t> BytesOf(const MaterialBlock& materials, int32_t material);  // all its records

// The records of one material that mean something, in order. An empty material is a bad one.
class RecordWalk {
public:
    RecordWalk(const MaterialBlock& materials, int32_t material);
    std::optional<MaterialRecord> Next();

private:
    std::span<const uint8_t> rest_;
    const int32_t material_, materialCount_;
};

std::optional<MaterialRecord> FindRecord(const MaterialBlock& materials, int32_t material, MaterialRecordKind kind);
// The material's own texture, or the one that it shares.
std::optional<TextureRecord> FindTexture(const MaterialBlock& materials, int32_t material);
// Only the first record can name a material.
std::optional<std::string> NameOf(const MaterialBlock& materials, int32_t material);

// Whether all materials have the same records. Where these stand in their region does not matter.
bool AreEqual(const MaterialBlock& a, const MaterialBlock& b);

// Width and height of a baseline JFIF image.
struct ImageSize {
    uint16_t width, height;
};
std::optional<ImageSize> SizeOfJpeg(std::span<const uint8_t> image);

// From the bytes of a block: count, format, offsets and records. All records are checked.
MaterialBlock ReadMaterials(std::span<const uint8_t> block, size_t* bytesRead);

// The first version of a shape buffer's block, as one of today; nothing when the block is not a sound one.
std::optional<MaterialBlock> ReadFirstMaterials(std::span<const uint8_t> block);

// Materials that grow record by record. Their region of records begins with its own length. Throws FailedCall for more
// bytes than a block can count.
class MaterialWriter {
public:
    MaterialWriter() { materials_.records.resize(sizeof(int32_t)); }

    void Begin() { materials_.offsets.push_back(Size()); }  // the next material
    // Each value as wide as its type.
    template <class... T>
    void Put(MaterialRecordKind kind, T... values) {
        PutValue(kind);
        (PutValue(values), ...);
    }
    void PutName(std::string_view name);
    void PutTexture(const TextureRecord& texture);
    void PutBytes(std::span<const uint8_t> bytes);
    // For a record to be replaced: of the bytes it stands in, writes those before it and returns those after it.
    std::span<const uint8_t> PutUpTo(const MaterialRecord& record, std::span<const uint8_t> bytes);

    MaterialBlock Take(uint32_t format);  // of textures

private:
    int32_t Size() const { return static_cast<int32_t>(materials_.records.size()); }
    template <class T>
    void PutValue(const T& value) {
        PutBytes({reinterpret_cast<const uint8_t*>(&value), sizeof value});
    }

    MaterialBlock materials_;
};

// As materials that come after others, `first` in number: where they share a texture, they name it by its new number.
MaterialBlock RenumberedFrom(int32_t first, const MaterialBlock& materials);
// To add renumbered ones cannot fail once there is room.
void MakeRoomToAppend(MaterialBlock& all, const MaterialBlock& more);
void Append(MaterialBlock& all, MaterialBlock more) noexcept;

}  // namespace ZEPH
