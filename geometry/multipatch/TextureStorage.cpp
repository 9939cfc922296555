/*
 * Chooses, for each texture of a block of materials, the form in which it is written.
 * StoredTextures reads the scale of the thread once, finds the texture record of each material,
 * and sends it through Shrunk when there is a scale, or else through Compressed or a mere change
 * of the format number. It then builds a new block, in which all that is not a changed texture is
 * copied byte for byte.
 */
#include "geometry/multipatch/TextureStorage.h"

#include "geometry/multipatch/Materials.h"
#include "platform/com/Boundary.h"
#include "platform/images/Images.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"

namespace ZEPH {

static constexpr int kQuality = 75;
// It is the shorter side that counts: at a scale of 2, 130x65 becomes 65x32, but 64x512 stays.
static constexpr uint16_t kLeastShrunkSide = 65;

// By how much this thread divides the sides of textures.
static double TextureScale() {
    const auto properties = CreateObject<ITexturePersistenceProperties>(CLSID_TexturePersistenceProperties);
    VARIANT_BOOL shrinks = VARIANT_FALSE;
    double scale = 1;
    if (properties) {
        Check(properties->GetDownsampleTextures(&shrinks));
        Check(properties->GetTextureScale(&scale));
    }
    // Exactly 1 stands for "no shrinking", which StoredTextures tests for. It is also the answer
    // when the properties object cannot be had.
    return shrinks == VARIANT_TRUE && scale > 1 ? scale : 1;
}

namespace {

struct StoredTexture {
    uint16_t width, height;
    uint32_t format;
    std::vector<uint8_t> image;
};

}  // namespace

// Nothing when the texture stays as it is.
static std::optional<StoredTexture> Compressed(const TextureRecord& texture, uint32_t format) {
    std::vector<uint8_t> image =
        images::EncodeJpeg(texture.image, texture.width, texture.height, texture.channels, kQuality);
    // An image that saves no bytes is not worth its loss of quality: 4x4 pixels of 3 channels take
    // 48 bytes, fewer than their JPEG image.
    if (image.empty() || image.size() >= texture.image.size()) return std::nullopt;
    return StoredTexture{texture.width, texture.height, format, std::move(image)};
}

static std::optional<StoredTexture> Shrunk(const TextureRecord& texture, uint32_t format, double scale) {
    if (std::min(texture.width, texture.height) < kLeastShrunkSide || texture.channels == 0) return std::nullopt;
    std::vector<uint8_t> decoded;
    if (IsJpeg(texture.format)) {
        try {
            decoded = images::DecodeJpeg(texture.image, texture.width, texture.height, texture.channels);
        } catch (const FailedCall&) { return std::nullopt; }  // damaged: no reason to lose the whole surface
    }
    images::Picture picture = images::Shrink(decoded.empty() ? texture.image : decoded, texture.width, texture.height,
                                             texture.channels, scale);
    const TextureRecord pixels{texture.channels, picture.width, picture.height, kPixels, picture.pixels};
    // A JPEG texture is encoded again even if the block asks for pixels, and then keeps its own
    // format number.
    auto stored = IsJpeg(format) || IsJpeg(texture.format)
                      ? Compressed(pixels, IsJpeg(format) ? format : texture.format)
                      : std::nullopt;
    // Where JPEG does not pay, the shrunk pixels go in: 70x70 at a scale of 10 gives 7x7, which is
    // 147 bytes with 3 channels.
    if (!stored) stored = StoredTexture{picture.width, picture.height, kPixels, std::move(picture.pixels)};
    // The measure is the texture as it came, since a JPEG image can be smaller than its own shrunk
    // pixels.
    return stored->image.size() < texture.image.size() ? std::move(stored) : std::nullopt;
}

std::optional<MaterialBlock> StoredTextures(const MaterialBlock& materials) {
    const double scale = TextureScale();
    const uint32_t format = materials.format;
    if (scale == 1 && !IsJpeg(format)) return std::nullopt;

    std::vector<std::optional<MaterialRecord>> records;
    for (int32_t i = 0; i < materials.Count(); ++i) {
        records.push_back(FindRecord(materials, i, MaterialRecordKind::Texture));
    }
    // Pixels beside JPEG images were left so on purpose.
    const bool hasJpeg =
        std::ranges::any_of(records, [](const auto& record) { return record && IsJpeg(TextureOf(*record).format); });
    const auto store = [&](const TextureRecord& texture) -> std::optional<StoredTexture> {
        // With a scale, pixels beside JPEG images are encoded too: hasJpeg matters only at full
        // size.
        if (scale > 1) return Shrunk(texture, format, scale);
        if (!hasJpeg) return Compressed(texture, format);
        // At a scale of 1 the block is known to ask for JPEG here, because other formats have
        // returned above.
        if (!IsJpeg(texture.format) || texture.format == format) return std::nullopt;
        // Both numbers mean the same kind of image. To encode it anew would only blur it.
        return StoredTexture{texture.width, texture.height, format, {texture.image.begin(), texture.image.end()}};
    };

    MaterialWriter writer;
    bool isChanged = false;
    for (int32_t i = 0; i < materials.Count(); ++i) {
        writer.Begin();
        std::span<const uint8_t> rest = BytesOf(materials, i);
        const auto& record = records[static_cast<size_t>(i)];
        const auto stored = record ? store(TextureOf(*record)) : std::nullopt;
        if (stored) {
            // What lies before the texture record is written first and what lies behind it last,
            // so the records of a material keep their order.
            rest = writer.PutUpTo(*record, rest);
            writer.PutTexture({record->Byte(1), stored->width, stored->height, stored->format, stored->image});
            isChanged = true;
        }
        // Without a new texture this is the whole material. Each one is written, changed or not,
        // because parts refer to materials by their index.
        writer.PutBytes(rest);
    }
    return isChanged ? std::optional(writer.Take(format)) : std::nullopt;
}

}  // namespace ZEPH
